// Shares of shocks, and shocks that can't be divided into them.

#include "closure/shock_shares.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "registry/components.h"
#include "registry/rxcomp.h"
#include "registry/rxinc1.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/run_position.h"

// Works out which part of each shock a pass applies, and refuses shocks that would leave some pass
// without a usable level to start from. kgpshk() hands each entry of closure::shocks to the
// passShare() for a Shock, which settles what stretch the value belongs to and leaves the
// arithmetic to the other passShare(). Percentages there are measured from the level reached, with
// 100 as the level at the start, so a level of zero before a pass can't be worked with.
// refuseImpossibleShocks() looks for such levels beforehand, for each number of steps it is given.
bool stepsGrowEqually() {
  // Approximate runs keep to the usual shares: later ones must begin at the levels that these lead to.
  const bool hasLaterOnes = rxcomp::numcp() > 0 && kgpf1.subintervals > 1;
  return debugs("equal percentages") && setup::options.method == Method::Euler &&
         !setup::options.automatic.on && !kgpf1.approximateRun && !hasLaterOnes;
}

float passShare(Measure measure, double whole, const ShockShare& share) {
  // The power below needs a positive base, so shocks of -100 per cent or less take the usual
  // shares even when equal growth is wanted.
  if (measure == Measure::Percent && whole > -100 && stepsGrowEqually()) {
    const auto part = static_cast<float>(share.length / share.steps);
    // A shock of 21 per cent in 2 steps gives 100 * (1.21^0.5 - 1) = 10 on each pass, and 10 per
    // cent twice compounds to 21.
    return static_cast<float>(100 * (std::pow(1 + whole / 100, part) - 1));
  }
  const double step = whole * share.length / share.steps;
  // Measure::Latest gets the whole value on each pass. Other measures that aren't percentages get
  // equal parts: 30 over a length of 0.5 in 3 steps gives 5.
  if (measure != Measure::Percent) return static_cast<float>(measure == Measure::Latest ? whole : step);
  // With whole 20, done 0.5, length 0.5 and 2 steps, a step is 5. Before pass 2 the level is 100 +
  // 10 + 5 = 115, so that pass applies 500 / 115, about 4.35 per cent.
  const double level = 100 + whole * share.done + (share.pass - 1) * step;
  if (level == 0) {
    say("\n Error partitioning shock.\n Levels value is zero before this substep.");
    fail("E-Will not be able to partition shock");
  }
  return static_cast<float>(step * 100 / level);
}

float passShare(const Shock& shock, const ShockShare& share) {
  // A local shock is meant for one subinterval, so it is shared out as if that were the whole
  // simulation: nothing done before, and length 1.
  const ShockShare local{0, 1, share.pass, share.steps};
  return passShare(rxinc1::vctp(shock.variable), shock.value, shock.isLocal ? local : share);
}

std::vector<float> kgpshk(const ShockShare& share) {
  Routine here{"KGPSHK"};
  std::vector<float> shocks;
  for (const Shock& shock : closure::shocks) shocks.push_back(passShare(shock, share));
  return shocks;
}

namespace {

/// Where a level would be zero before a pass that must go on from there.
struct ZeroLevel {
  int subinterval, passes;  ///< so many have been done in the subinterval
};
std::optional<ZeroLevel> zeroLevel(float shock, int steps, int subintervals, Method method) {
  const int passes = passesOf(method, steps);
  for (int subinterval = 1; subinterval <= subintervals; ++subinterval) {
    // The very first pass starts from 100, so subinterval 1 begins with one pass done. The level
    // after the last pass isn't tested, since no pass of that subinterval starts from it.
    for (int done = subinterval > 1 ? 0 : 1; done < passes; ++done) {
      const double all = static_cast<double>(steps) * subintervals;
      // This is the level multiplied by the number of all steps, which avoids a division. A shock
      // of -200 in 4 steps gives 2 * -200 + 400 = 0, so the level is zero after 2 passes.
      if (((subinterval - 1.0) * steps + done) * shock + 100 * all == 0) return ZeroLevel{subinterval, done};
    }
  }
  return std::nullopt;
}

/// Shows the statement that gave a shock.
void showStatement(const Shock& shock) {
  if (shock.statement == 0) return;
  takeUp(shock.statement);
  reach(2);
  cmsep();
}

void refuseZeroLevel(const Shock& shock, const ZeroLevel& zero, int passes, bool severalSubintervals,
                     bool midpointWorks) {
  showStatement(shock);
  say("\n The shock of {} per cent to {}\n  would result in that variable being exactly zero (in",
      shock.value, kgcvac(VariableNo{shock.variable}, shock.component));
  if (severalSubintervals) {
    say("  levels) during subinterval number {},\n  after {} passes of the {}-pass simulation.",
        zero.subinterval, zero.passes, passes);
  } else {
    say("  levels) after {} passes of the {}-pass simulation.", zero.passes, passes);
  }
  say(" This would make it impossible to assign a shock to this\n  percentage-change variable on pass "
      "number {}.\n To rectify this, either change the number of passes\n  in this simulation or change "
      "the shock slightly.",
      zero.passes + 1);
  if (midpointWorks) {
    say("\n You may be able to apply this shock if you use the\n  midpoint method rather than Gragg's method.");
    ovmanref::manreftt("ovd3.12.2");
  }
  fail("E-Will not be able to partition shock");
}

/// Gragg's last step starts from where the whole shock leads: next to a level of zero it would be huge.
void refuseHugeLastStep(const Shock& shock, int steps, int subintervals) {
  const double all = static_cast<double>(steps) * subintervals;
  // The size of the shock is taken as 100, which is close enough near -100. In 10 steps, -99.99
  // gives about 100,000 and passes, while -99.999 gives about 1,000,000 and doesn't.
  const auto last = static_cast<float>(100 / all / ((shock.value + 100.0) / 100));
  if (std::abs(last) < 200'000) return;
  showStatement(shock);
  say("\n %% The shock of {} per cent to {}\n  would result in that variable being very close to zero\n  (in "
      "levels) prior to the last Gragg step in subinterval number {}.",
      shock.value, kgcvac(VariableNo{shock.variable}, shock.component), subintervals);
  say(" That would result in a very large shock of {} to\n  that component on this last Gragg step.\n As a "
      "consequence, numerical results after that step\n  would be completely unreliable",
      last);
  say("\n Hence Gragg's method is not suitable for this simulation.\n We STRONGLY recommend that you change "
      "to the \n  midpoint method [\"method = midpoint ;\"] or\n  to Euler's method [\"method = Euler ;\"]");
  say(" [If you want to insist on Gragg, you can put the statement\n   \"debug options = 223 ;\" in your "
      "Command file\n   but we STRONGLY recommend against doing that.]");
  // The debug switch turns the failure into a warning, and the run goes on.
  if (!debugs("any shocks for Gragg")) fail("E-Gragg not suitable this shock");
  noteWarning("W-Gragg not suitable this shock");
}

}  // namespace

void refuseImpossibleShocks(const std::vector<int>& steps, int subintervals, Method method) {
  Routine here{"KGPSHK"};
  for (const Shock& shock : closure::shocks) {
    if (rxinc1::vctp(shock.variable) != Measure::Percent) continue;
    const auto zeroWith = [&](Method used) {
      // The inner lambda copies used, a parameter that is gone by the time none_of() calls it.
      return [&, used](int n) { return zeroLevel(shock.value, n, subintervals, used).has_value(); };
    };
    for (const int n : steps) {
      if (const auto zero = zeroLevel(shock.value, n, subintervals, method)) {
        // Midpoint is suggested only if it meets no zero level for any of the step numbers, not
        // just for this one.
        refuseZeroLevel(shock, *zero, passesOf(method, n), subintervals > 1,
                        method == Method::Gragg && std::ranges::none_of(steps, zeroWith(Method::Midpoint)));
      }
      // At a distance of 0.1 from -100 the last step is at most 100,000, below the limit in
      // refuseHugeLastStep(), so this test skips nothing that would be refused there.
      if (std::abs(shock.value + 100) < 0.1F && method == Method::Gragg)
        refuseHugeLastStep(shock, n, subintervals);
    }
  }
}

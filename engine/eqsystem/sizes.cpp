// Sizes of the model, worked out in 64 bits and compared with what positions in the system can hold.

#include "eqsystem/sizes.h"

#include <cstdint>
#include <limits>
#include <string>

#include "registry/components.h"
#include "registry/rxinc1.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"

namespace {

// Positions are held as int, so 2,147,483,647 is the largest total that passes.
constexpr std::int64_t most = std::numeric_limits<int>::max();

void refuseAbove(std::int64_t total, const char* what, const char* where, const char* code) {
  if (total <= most) return;
  say("\n %% It seems that there are more than {} {}\n     {}.\n    At present Orvane does not allow this.",
      most, what, where);
  ovmanref::manreftt("ovd9.4.1.1");
  fail(code);
}

/// A count as users read it: 9999, 12 thousand or 3 million.
std::string ovrpsize(std::int64_t count) {
  if (count < 10'000) return std::to_string(count);
  if (count < 10'000'000) return std::to_string(count / 1000) + " thousand";
  return std::to_string(count / 1'000'000) + " million";
}

}  // namespace

// Gives each variable the number of columns before its first one, so that component c stands in
// column colbf(v) + c. For a system variable with 4 components, a backsolved one with 5 and a
// system one with 2, colbf becomes 0, 4, 4 and totcol 6. Equations get their rows in the same way.
void kgpreq() {
  Routine here{"KGPREQ"};
  std::int64_t columns = 0, rows = 0;
  rxinc1::ncp.assign(rxinc1::numvc(), 0);
  rxinc1::colbf.assign(rxinc1::numvc(), 0);
  for (int v = 1; v <= rxinc1::numvc(); ++v) {
    const std::int64_t components = rxinc1::vcpgch(v) ? componentsOf(VariableNo{v}) : 0;
    // Checked before the count is narrowed to int. It also keeps the running sum far from the
    // limit of 64 bits.
    refuseAbove(components, "components", "of one variable", "E-Too many columns");
    rxinc1::ncp(v) = static_cast<int>(components);
    rxinc1::colbf(v) = static_cast<int>(columns);
    // Only variables of the system move the next beginning on. The others still get ncp, but share
    // their colbf with whatever follows; the search in placeOfColumn relies on that by taking the
    // last variable that begins before the column.
    if (rxinc1::vcstat(v) == Status::System) columns += components;
    refuseAbove(columns, "columns", "in the Equations Matrix", "E-Too many columns");
  }
  rxinc1::neq.assign(rxinc1::numeq(), 0);
  rxinc1::rowbf.assign(rxinc1::numeq(), 0);
  for (int e = 1; e <= rxinc1::numeq(); ++e) {
    const std::int64_t components = rxinc1::eqpgch(e) ? componentsOf(EquationNo{e}) : 0;
    refuseAbove(components, "rows", "in the Equations Matrix", "E-Too many rows");
    rxinc1::neq(e) = static_cast<int>(components);
    rxinc1::rowbf(e) = static_cast<int>(rows);
    if (rxinc1::eqstat(e) == EquationStatus::System) rows += components;
    // Checked after each equation, so that the next rowbf and the final totrow fit into an int.
    refuseAbove(rows, "rows", "in the Equations Matrix", "E-Too many rows");
  }
  rxinc1::smnd.assign(rxinc1::numvc(), true);  // until the closure tells which variables matter
  rxinc1::totcol = static_cast<int>(columns);
  rxinc1::totrow = static_cast<int>(rows);
}

// Needs neq from kgpreq. The limits are tested before anything is printed, so a model that is too
// large gets no report.
void kgapr2() {
  Routine here{"KGAPR2"};
  struct Group {
    int blocks = 0;
    std::int64_t components = 0;
  };
  Group all, condensed, backsolved, substituted, omitted, equations;
  for (int v = 1; v <= rxinc1::numvc(); ++v) {
    const Status status = rxinc1::vcstat(v);
    // Counted afresh instead of taken from ncp, where variables without vcpgch have 0.
    const std::int64_t size = componentsOf(VariableNo{v});
    // A status other than the three named here counts as substituted out.
    Group& group = status == Status::System       ? condensed
                   : status == Status::Backsolved ? backsolved
                   : status == Status::Omitted    ? omitted
                                                  : substituted;
    for (Group* counted : {&all, &group}) ++counted->blocks, counted->components += size;
  }
  int blocks = 0;
  for (int e = 1; e <= rxinc1::numeq(); ++e) {
    blocks += rxinc1::eqstat(e) == EquationStatus::System;
    if (rxinc1::eqstat(e) == EquationStatus::System) equations.components += rxinc1::neq(e);
  }
  // Each group may fit into an int while their sum doesn't, so the sums are tested separately.
  refuseAbove(condensed.components + backsolved.components, "total",
              "components in all condensed+backsolved variables",
              "E-Too many condensed+backsolved components");
  refuseAbove(equations.components + backsolved.components, "components",
              "of endogenous (including backsolved) variables", "E-Too many endog+backsolved components");
  const auto describe = [](int variables, std::int64_t components, int equationBlocks, std::int64_t rows) {
    say("     {} variables comprising {} components\n"
        " and {} equation blocks comprising {} separate equations.",
        variables, ovrpsize(components), equationBlocks, ovrpsize(rows));
  };
  say("\n ------- MODEL REPORT ------\n The un-condensed model contains:");
  // Each backsolved or substituted component stands for one equation that left the system. With
  // 100 equations left, 20 components backsolved and 30 substituted, the un-condensed model has
  // 150.
  describe(all.blocks, all.components, rxinc1::numeq(),
           equations.components + backsolved.components + substituted.components);
  say("\n     {} variables (comprising {} components) will be backsolved for.", backsolved.blocks,
      ovrpsize(backsolved.components));
  say("     {} variables (comprising {} components) were substituted out.", substituted.blocks,
      ovrpsize(substituted.components));
  say("     {} variables (comprising {} components) were omitted.", omitted.blocks,
      ovrpsize(omitted.components));
  say("\n So the condensed model contains:");
  describe(condensed.blocks, condensed.components, blocks, equations.components);
  say(" ------- END OF MODEL REPORT ------\n");
}

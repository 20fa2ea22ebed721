// The sets of a run and how they lie in each other, for somebody who looks for the reason of a strange
// result.

#include "dataio/set_report.h"

#include "registry/rxinc5.h"
#include "support/messages.h"

void reportSets() {
  using namespace rxinc5;
  say(" NUMST={}, NUMSS={}\n TPSTEL={}, NSSMP={}", numst(), numss(), rxinc3::stel.size(),
      rxinc6::ssmp.size());
  for (int s = 1; s <= numst(); ++s) {
    if (!hasNames(s)) continue;
    say(" {}, ELAD={}", stnm(s), elad(s));
    for (int i = 1; i <= ssz(s); ++i) say("  {}", elementName(s, i));
  }
  for (int r = 1; r <= numss(); ++r) {
    say(" {} in {}, SSMPST={}", stnm(ssltsn(r)), stnm(ssbgsn(r)), ssmpst(r));
    for (int i = 0; ssmpst(r) > 0 && i < ssz(ssltsn(r)); ++i) say("  {}", rxinc6::ssmp(ssmpst(r) + i));
  }
}

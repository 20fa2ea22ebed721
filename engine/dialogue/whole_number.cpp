// Asking for whole numbers.

#include "dialogue/whole_number.h"

#include "dataio/number_input.h"
#include "dialogue/basic_options.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/settings.h"

// Reads integers typed at the terminal; the two bounded variants repeat the question until the
// answer lies in range, both ends included.
int ovinnt() {
  return ovini2(terminalLines(), 1).front();
}

int ovinim(int least) {
  Routine here{"OVINIM"};
  while (true) {
    const int answer = ovinnt();
    if (answer >= least) return answer;
    say("\n Your response must be greater than or equal to {}.", least);
    refuseInBatch();
    say(" Please enter your response again.");
  }
}

int ovbet(int least, int most) {
  Routine here{"OVBET"};
  while (true) {
    // Least must not exceed most, or no answer can end the loop. With bounds 1 and 5, 5 is
    // returned, while 6 gets the second message below.
    const int answer = ovinnt();
    if (answer >= least && answer <= most) return answer;
    if (answer < least)
      say("\n Your input {} is lower than expected.\n  It must be at least {}.", answer, least);
    if (answer > most)
      say("\n Your input {} is larger than expected.\n  It must not be more than {}.", answer, most);
    if (!settings.askAgain) fail("E-INVALID INPUT IN NON-RECOVERY MODE");
    say("\n Please input the integer again.\n  (It must be between {} and {}.)", least, most);
  }
}

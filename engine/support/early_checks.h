#pragma once
// What can be known to fail is refused before anything is computed. Rooms hand in their checks while the run
// is set up; the driver carries them out at the end of the preliminary pass, when the sets are known.

#include <functional>

/// Hands in a check, which says what is wrong and fails.
void checkEarly(std::function<void()> check);

/// Carries out all checks, in the order in which they were handed in, and forgets them.
void runEarlyChecks();

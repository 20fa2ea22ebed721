/*
 * Keeps a list of checks, filled during setup and emptied when it is run.
 */
#include "support/early_checks.h"

#include <utility>
#include <vector>

namespace {
std::vector<std::function<void()>> checks;
}

void checkEarly(std::function<void()> check) {
  checks.push_back(std::move(check));
}

void runEarlyChecks() {
  // The list is emptied first, so it stays empty even if a check throws.
  for (const std::function<void()>& check : std::exchange(checks, {})) check();
}

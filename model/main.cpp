// The program that simulates the economy.

#include "driver/run.h"
#include "support/system.h"
#include "tarsalo/program.h"

int main(int count, char** words) {
  return run(tarsalo_model::program, programPath(), count, words);
}

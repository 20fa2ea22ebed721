// The program of a model.

#include "driver/run.h"
#include "support/system.h"
#include MODEL_HEADER

int main(int count, char** words) {
  return run(MODEL::program, programPath(), count, words);
}

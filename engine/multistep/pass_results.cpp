// Blocks of values, five to a line; of a variable that is followed in part each with the number of its
// component.

#include "multistep/pass_results.h"

#include <span>

#include "registry/rxinc1.h"
#include "support/failure.h"
#include "support/numbers.h"
#include "support/run_position.h"

namespace {

// Writes solutions as text under headings that tell the pass. A Block puts its heading into the
// file when it is constructed, and its variable method then adds the followed components of one
// variable. kgesl makes a block for each part of the pass and a last one for the results so far,
// so blocks have to be made in the order in which they are to stand in the file.
class Block {
 public:
  Block(TextFile& text, std::string_view name, std::size_t part) : text_(text) {
    text_.writeLine("");
    const auto also = [](const char* what, int number) {
      return number == 0 ? "" : what + rightAligned(number, 3);
    };
    text_.writeLine("  ------> KSTEP = " + rightAligned(kgpf1.pass, 3) +
                    " NSTEP = " + rightAligned(kgpf1.passes, 3) + also(" CORRECTION = ", kgpf1.correction) +
                    also(" SUBTOTAL = ", static_cast<int>(part)));
    text_.writeLine("");
    text_.writeLine("  " + std::string(name));
  }

  void variable(const ResultVariable& variable, const Selection& followed, std::span<const Solution> parts) {
    if (followed.count(variable.number) == 0) return;
    text_.writeLine("   --> variable '" + rxinc1::vcnam(variable.number) + "'");
    // A variable followed in full needs no component numbers, as position tells them; otherwise
    // each value gets a line of its own with its number.
    const bool isWhole = followed.count(variable.number) == variable.components;
    for (const Solution& part : parts) {
      std::string line;
      for (int c = 1; c <= variable.components; ++c) {
        const std::string value = accuracyField(part[variable.start + c - 1]);
        if (isWhole) {
          line += ' ' + value;
          // Seven components give lines of five and two. With ten, both conditions hold at the
          // last one, but the line is still written just once.
          if (c % 5 == 0 || c == variable.components) text_.writeLine(line), line.clear();
        } else if (followed.has(variable.number, c)) {
          text_.writeLine(" " + rightAligned(c, 10) + "  " + value);
        }
      }
    }
  }

 private:
  TextFile& text_;
};

}  // namespace

void kgesl(AccuracyFile& file, const std::vector<ResultVariable>& variables, const Selection& followed,
           const SolutionParts& pass, const SolutionParts& results) {
  Routine here{"KGESL"};
  for (std::size_t i = 1; i <= pass.size(); ++i) {
    // With three parts i runs 1, 2, 3 and part is 1, 2, 0; with a single part it is 0 at once.
    const std::size_t part = i % pass.size();  // the whole comes last
    Block block(file.text(), "FULSOL", part);
    for (const ResultVariable& one : variables)
      block.variable(one, followed, std::span(pass).subspan(part, 1));
  }
  Block block(file.text(), "MSTSOL", 0);
  for (const ResultVariable& one : variables) block.variable(one, followed, results);
}

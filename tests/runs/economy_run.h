#pragma once
// Runs of the sample economy, with the files and the closure of its Command file.

#include "run_test.h"

class EconomyRun : public RunTest {
 protected:
  static void makeEconomy(const std::vector<std::string>& options = {}) {
    std::vector<std::string> words{std::filesystem::path(PROGRAM).string(), "."};
    words.insert(words.end(), options.begin(), options.end());
    ASSERT_EQ(runProgram(ECONOMY, words, "economy.out"), 0) << contentOf("economy.out");
  }

  /// Writes a data file anew, with values that the two functions may change by the name of the header.
  static void rewrite(const std::string& file, const auto& changeReals, const auto& changeTexts) {
    har::Reader old(file);
    har::Writer changed(file + ".new");
    for (const har::Header& header : old.headers()) {
      if (header.type == har::Type::Texts) {
        std::vector<std::string> values = old.texts(header.name);
        changeTexts(header.name, values);
        changed.texts(header.name, header.longName, values, 12);
      } else {
        std::vector<float> values = old.reals(header.name).values;
        changeReals(header.name, values);
        changed.reals(header, values);
      }
    }
    changed.close();
    std::filesystem::rename(file + ".new", file);
  }

  /// What the sample's Command file says before its shocks, followed by other ones.
  static std::string commands(const std::string& shocks) {
    const std::string sample = contentOf(SAMPLE);
    return sample.substr(0, sample.find("\nshock ")) + "\nverbal description = A test;\n" + shocks;
  }
};

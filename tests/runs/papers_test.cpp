// What the papers tell a user is so, and what they tell him to type works as it stands.

#include <cstdlib>

#include "economy_run.h"
#include "setup/statement_forms.h"
#include "support/messages.h"

namespace {

// Checks that the README, the page on countries, the manual's examples and the remarks in the
// sample Command file agree with what the programs do. The constructor makes an economy for each
// test. type() runs commands of a page as a shell script, rounded() and valueOn() turn results
// into the figures of the README, and expectBalance() reads the check of a country. Tests work in
// the current folder and take texts from the project, so the typed commands find copies or links
// there.
class Papers : public EconomyRun {
 protected:
  Papers() : readme(contentOf(project / "README.md")) {
    makeEconomy({"--households", "96", "--survey", "96"});
  }

  /// Types the commands of a page that begin so, in a folder whose build/ has the programs.
  Ending type(const std::string& page, const std::string& beginning) const {
    std::filesystem::create_directory_symlink(project / "tools", "tools");
    // No error if the folder is there already, as when a test has made build/sample.
    std::filesystem::create_directories("build");
    for (const char* folder : {"model", "country"}) {
      std::filesystem::create_directory_symlink(
          std::filesystem::path(PROGRAM).parent_path().parent_path().parent_path() / folder,
          std::filesystem::path("build") / folder);
    }
    // Pages indent commands by four spaces, and an empty line ends the block. If the page ends
    // first, the length is huge and substr takes the rest.
    const std::size_t start = page.find("    " + beginning);
    write("typed.sh", page.substr(start, page.find("\n\n", start) - start) + '\n');
    const int status = runProgram("/bin/bash", {"typed.sh"}, "typed.out");
    return {status, contentOf("typed.out")};
  }

  // With the default form 1.26 becomes +1.3. Other forms drop the plus sign or add a percent sign,
  // written %%.
  static std::string rounded(double value, const char* form = "%+.1f") {
    char text[32];
    std::snprintf(text, sizeof text, form, value);
    return text;
  }
  /// The first value of a coefficient on a file with all of them.
  static double valueOn(const std::string& file, std::string_view coefficient) {
    har::Reader values(file);
    const auto header = std::ranges::find(values.headers(), coefficient, &har::Header::coefficient);
    return values.reals(header->name).values.at(0);
  }

  /// What check.txt tells above GDP must be 0.
  static void expectBalance(const std::string& folder) {
    std::istringstream text(contentOf(folder + "/check.txt"));
    int values = 0;
    for (std::string line; std::getline(text, line) && line.find("EXPGDP") == std::string::npos;) {
      std::string element;
      double value;
      // Headings and other lines without a name followed by a number don't count.
      if (!(std::istringstream(line) >> element >> value)) continue;
      EXPECT_NEAR(value, 0, 0.001) << line;
      ++values;
    }
    // The loop alone would pass if it found no values, so all 32 must have been read.
    EXPECT_EQ(values, 3 * 5 + 1 + 16);
  }

  // Must stay declared before readme: members are initialized in this order, and readme is read
  // through this path.
  const std::filesystem::path project = std::filesystem::path(SAMPLE).parent_path().parent_path();
  const std::string readme;
};

TEST_F(Papers, ExamplesOfTheManualRunWithTheSample) {
  std::string examples;
  for (const StatementForm& example : extraForms) examples += std::string(example.form) + '\n';
  SolutionReader solution = simulate(PROGRAM, contentOf(SAMPLE) + examples);
  EXPECT_EQ(har::Reader("more.har").texts("FOOD"), (std::vector<std::string>{"food", "crops"}));
  EXPECT_EQ(har::Reader("more.har").reals("XCOM").values, solution.changes("x0com"));
  EXPECT_THAT(contentOf("report.txt"), testing::HasSubstr("Home goods in food"));
  EXPECT_THAT(contentOf("sheet.csv"), testing::HasSubstr(" crops "));
  EXPECT_THAT(contentOf("run.dis"), testing::HasSubstr("Change of poverty"));
}

TEST_F(Papers, TheReadmeTellsTheResultsOfTheSample) {
  const auto expectTold = [this](const std::string& result, const std::string& figures) {
    EXPECT_THAT(readme, testing::HasSubstr(filled("| {} | {} |", result, figures)));
  };
  const std::string sample = contentOf(SAMPLE),
                    poverty =
                        "xfile (new) POVERTY \"poverty.har\" ;\nxwrite (postsim) FGT to file POVERTY "
                        "header \"OLD\" ;\nxwrite (postsim) H_FGT to file POVERTY header \"NEW\" ;\n";
  // The UDC file is needed below for the saving of government after the simulation.
  SolutionReader solution = simulate(PROGRAM, sample + poverty + "UDC file = yes ;\n");
  for (const auto& [result, variable] : {std::pair{"Imports", "x0cif_c"},
                                         {"Consumer prices", "p3tot"},
                                         {"Employment", "employ_i"},
                                         {"Exports", "x4tot"},
                                         {"Real GDP", "x0gdpexp"},
                                         {"Household consumption", "x3tot"}}) {
    expectTold(result, rounded(solution.changes(variable)[0]) + "%");
  }
  har::Reader indices("poverty.har");
  const std::vector<float> before = indices.reals("OLD").values, after = indices.reals("NEW").values;
  expectTold("People in poverty", rounded(before[0], "%.1f") + " to " + rounded(after[0], "%.1f%%"));
  // A relative change: a gap falling from 0.05 to 0.04 gives 100 * (0.04 / 0.05 - 1) = -20.0%.
  expectTold("Poverty gap", rounded(100 * (after[1] / before[1] - 1)) + "%");
  const auto saving = [](const char* file) {
    return 100 * valueOn(file, "VSAVGOV") / valueOn(file, "V0GDPEXP");
  };
  expectTold("Saving of government",
             rounded(saving("run.slc"), "%.1f") + " to " + rounded(saving("run.udc"), "%.1f%% of GDP"));
  // The change is a share of GDP, so 0.01 is told as +1.0%.
  expectTold("Trade balance", rounded(100 * solution.changes("delB")[0]) + "% of GDP");

  // The closure that the Command file has as a remark.
  std::string unborrowed = sample;
  const std::string remark = "!   swap delB";
  // Blanking the exclamation mark turns the remark into a statement.
  unborrowed.replace(unborrowed.find(remark), 1, " ");
  // This writes poverty.har anew, so OLD and NEW of the first run had to be read before. The name
  // sober keeps the first solution apart.
  SolutionReader sober = simulate(PROGRAM, unborrowed + poverty, "sober");
  std::string plain = readme;
  std::ranges::replace(plain, '\n', ' ');
  EXPECT_THAT(
      plain,
      testing::HasSubstr(filled(
          "consumption gains {}% instead of {}%, GDP {}% instead of {}%, and the share of the poor stays at {}%",
          rounded(sober.changes("x3tot")[0], "%.1f"), rounded(solution.changes("x3tot")[0], "%.1f"),
          rounded(sober.changes("x0gdpexp")[0], "%.1f"), rounded(solution.changes("x0gdpexp")[0], "%.1f"),
          rounded(har::Reader("poverty.har").reals("NEW").values[0], "%.1f"))));
}

TEST_F(Papers, AllStatementsThatTheSampleRemarksWork) {
  const std::string sample = contentOf(SAMPLE), remark = "\n!   ";
  int remarks = 0;
  // at is the line break, so the exclamation mark is at + 1. Each round changes a fresh copy, so
  // one remark at a time becomes a statement.
  for (std::size_t at = 0; (at = sample.find(remark, at + 1)) != std::string::npos; ++remarks) {
    std::string other = sample;
    other[at + 1] = ' ';
    simulate(PROGRAM, other);
  }
  EXPECT_GT(remarks, 0);
}

TEST_F(Papers, TheReadmesCommandsWorkAsTyped) {
  // As ./run leaves the build.
  std::filesystem::create_directories("build/sample");
  for (const char* file : {"basedata.har", "groups.har"})
    std::filesystem::copy(file, std::filesystem::path("build/sample") / file);
  write("build/sample/sample.cmf", contentOf(SAMPLE));
  simulate(PROGRAM, contentOf(SAMPLE));
  // The typed commands set the sample's report beside a run of the user's own, so it must exist
  // before they start.
  std::filesystem::copy("run.txt", "build/sample/sample.txt");
  const Ending ending = type(readme, "cd build/sample");
  EXPECT_EQ(ending.status, 0);
  EXPECT_THAT(ending.told, testing::ContainsRegex("sample +mine\n(.*\n)+ .*H_FGT headcount"));
  EXPECT_THAT(ending.told, testing::HasSubstr("(The program has completed without error.)"));
}

TEST_F(Papers, ACountryOfOnesOwnGoesFromTablesToASimulation) {
  // Without a recursive option this copies just the files directly in the folder. The typed
  // commands then write to the copy and not to the project.
  std::filesystem::copy(project / "country", "country");
  std::filesystem::create_directories("model");
  std::filesystem::copy(SAMPLE, "model/sample.cmf");
  const Ending ending = type(contentOf("country/README.md"), "cd country");
  EXPECT_EQ(ending.status, 0);
  EXPECT_THAT(ending.told, testing::HasSubstr("GDP by spending"));
  EXPECT_THAT(ending.told, testing::HasSubstr("real GDP"));
  EXPECT_THAT(contentOf("country/sample.log"), testing::Not(testing::HasSubstr("%%")));
  expectBalance("country");
}

TEST_F(Papers, ACountryBalancesWithAllTaxesMarginsAndStocks) {
  const std::filesystem::path country = project / "country";
  std::filesystem::copy(country / "tables.txt", "tables.txt");
  EXPECT_EQ(run(ALLTAXES, "makedata", contentOf(country / "makedata.cmf")).status, 0);
  har::Reader data("basedata.har");
  // The F matters: the values are floats, and 0.1 as a double would not equal them.
  for (const char* header : {"V1MR", "V2MR", "V4MR", "V1TX", "V2TX", "V4TX", "V5TX", "V1PT", "V1OC", "V6BS"})
    EXPECT_THAT(data.reals(header).values, testing::Each(0.1F)) << header;
  EXPECT_THAT(data.reals("MAKE").values, testing::Each(testing::Gt(0)));
  EXPECT_EQ(run(PROGRAM, "check", contentOf(country / "check.cmf")).status, 0);
  expectBalance(".");
}

TEST_F(Papers, ThePageOnCountriesListsAllHeadersOfTheData) {
  const std::string page = contentOf(project / "country/README.md");
  for (const auto& [title, file] :
       {std::pair{"\nBASEDATA\n", "basedata.har"}, {"\nGROUPS\n", "groups.har"}}) {
    // The list starts with the line under the table's head, so each row has a line break before
    // it.
    const std::size_t start = page.find("|---|", page.find(title)), end = page.find("\n\n", start);
    const std::string list = page.substr(start, end - start);
    const std::vector<har::Header> headers = har::Reader(file).headers();
    // Three rows give three line breaks if an empty line follows, as end lies before it. At the
    // end of the page the last row's own break is counted too, hence the 1 taken off.
    EXPECT_EQ(std::ranges::count(list, '\n') - (end == std::string::npos), std::ssize(headers));
    for (const har::Header& header : headers) {
      std::string sets, label = header.longName;
      for (const har::Argument& argument : header.arguments)
        sets += (sets.empty() ? "" : ", ") + argument.set;
      if (header.type == har::Type::Texts) {  // "Set COM commodities", "Mapping HOU2GEN gender of ..."
        sets = label.starts_with("Set") ? "names" : "";
        // In "Set COM commodities" the second space is at 7, so the label becomes "commodities".
        label = label.substr(label.find(' ', label.find(' ') + 1) + 1);
      }
      const std::size_t row = list.find(filled("\n| {} | {}", header.name, sets));
      // ASSERT, because substr below would throw with npos.
      ASSERT_NE(row, std::string::npos) << header.name;
      EXPECT_THAT(list.substr(row, list.find('\n', row + 1) - row), testing::HasSubstr("| " + label));
    }
  }
}

}  // namespace

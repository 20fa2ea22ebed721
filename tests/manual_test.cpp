// References to the manual.

#include <gmock/gmock.h>

#include <algorithm>
#include <sstream>

#include "observed.h"
#include "setup/statement_forms.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/system.h"

namespace {

using namespace ovmanref;
using testing::ElementsAre;

/// The manual as it lies beside the program.
std::string manualText() {
  // The path starts at the program and not at the working folder, since main.cpp runs the tests
  // inside a new temporary folder.
  return contentOf(programPath().parent_path() / "../model/tarsalo/ovmanual.htm");
}

TEST(Manual, HoldsEveryTopicOfThisProgram) {
  const std::string text = manualText();
  std::istringstream manual(text);
  const std::optional<Edition> edition = ovreadhtmmanrefs(manual);
  ASSERT_TRUE(edition);
  EXPECT_EQ(edition->date, editionDate);
  // The counts are asserted before the loop, so that each index into topics also has a row. Both
  // lists must have the same order too.
  ASSERT_EQ(edition->rows.size(), std::size(topics));
  for (std::size_t i = 0; i < std::size(topics); ++i) {
    const Topic& topic = topics[i];
    const Edition::Row& row = edition->rows[i];
    EXPECT_EQ(row.id, topic.id);
    EXPECT_EQ(row.section, topic.section);
    EXPECT_EQ(row.title, topic.title);
    EXPECT_NE(text.find("id=\"" + row.id + "\">" + row.section + ' ' + row.title + '<'), std::string::npos)
        << row.id;
  }
}

TEST(Manual, ExplainsEveryStatement) {
  std::string text = manualText();
  // The ampersand comes after the two angle signs: "&amp;lt;" then ends as "&lt;", where the
  // opposite order would turn it into "<".
  for (const auto& [entity, sign] :
       {std::pair{"&lt;", "<"}, {"&gt;", ">"}, {"&amp;", "&"}, {"<code>", "`"}, {"</code>", "`"}}) {
    // The search resumes at the sign just put in. It ends because each sign is shorter than what
    // it replaces.
    for (std::size_t at = 0; (at = text.find(entity, at)) != std::string::npos;)
      text.replace(at, std::string_view(entity).size(), sign);
  }
  const auto expectExplained = [&text](const StatementForm& statement) {
    if (statement.form.empty()) return;
    // Without this check an empty text could match an empty description in the manual.
    EXPECT_FALSE(statement.about.empty()) << statement.form;
    EXPECT_NE(text.find(filled("`{}`</dt>\n<dd>{}</dd>", statement.form, statement.about)), std::string::npos)
        << statement.form;
  };
  std::ranges::for_each(statementForms, expectExplained);
  std::ranges::for_each(extraForms, expectExplained);
}

TEST(Manual, ReferencesFitTheLine) {
  const auto reference = [](std::string_view title) { return ovfmtmrtts({"ovd2.3.1", "10.1", title}); };
  // With its TopicID this line has 78 characters and stays whole.
  EXPECT_THAT(
      reference("Set statements"),
      ElementsAre("  [See Section 10.1 of the Orvane Manual, \"Set statements\".][TopicID:ovd2.3.1]"));
  // The TopicID would bring this line from 77 characters to 95, so it moves down undivided.
  EXPECT_THAT(reference("The SET statement and its forms"),
              ElementsAre("  [See Section 10.1 of the Orvane Manual, \"The SET statement and its forms\".]",
                          "  [TopicID:ovd2.3.1]"));
  // The first line stops at 75 characters, because the word "line" and its space would make it 80.
  EXPECT_THAT(reference("A long title that needs a second line in every case"),
              ElementsAre("  [See Section 10.1 of the Orvane Manual, \"A long title that needs a second",
                          "   line in every case\".][TopicID:ovd2.3.1]"));
  // A title without spaces cannot be split, so all of it moves to the second line.
  EXPECT_THAT(reference(std::string(45, 'x')),
              ElementsAre("  [See Section 10.1 of the Orvane Manual,",
                          "   \"" + std::string(45, 'x') + "\".][TopicID:ovd2.3.1]"));
}

TEST(Manual, DamagedTablesAreNotUsed) {
  const std::string row = "ovd3.7.5            5.4         Newton's method\n";
  const auto isRead = [](const std::string& table) {
    std::istringstream manual("<html>\n BeginHelpIDs\n" + table);
    return ovreadhtmmanrefs(manual).has_value();
  };
  // The intact table must be read first: each of the next three differs from it in one place, so a
  // refusal can only come from that difference.
  EXPECT_TRUE(isRead("   1  20111010  20  12  70\n" + row + "EndHelpIDs"));
  EXPECT_FALSE(isRead("   1  20111310  20  12  70\n" + row + "EndHelpIDs"));
  EXPECT_FALSE(isRead("   2  20111010  20  12  70\n" + row + "EndHelpIDs"));
  EXPECT_FALSE(isRead("   1  20111010  20  12  70\n" + row));
  EXPECT_FALSE(isRead("   x  20111010\n"));
}

}  // namespace

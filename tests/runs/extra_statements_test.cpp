// Statements of the model's language in a Command file: what they write, show and copy, and how mistakes in
// them are told.

#include "../longer_file.h"
#include "market_test.h"
#include "support/settings.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Adds statements of the model's language, most of them written with a leading x, to a good
// Command file of the market model and checks how the run ends. runWith puts them behind fixed
// shocks, and the tests then open the files that the run wrote or search the text that it told.
// Tests of mistakes hand pairs of a statement and a part of its message to expectRefusals, which
// starts one run per pair. Data that a test adds must be written and closed before the run, since
// the program opens those files itself.
class ExtraStatements : public MarketTest {
 protected:
  // The line break at the end matters: what runWith appends starts on a line of its own, from
  // which a place such as "character number 8" is counted. Bread gets the larger shock, 20 against
  // 10, so a ranking by x has a definite order.
  static constexpr const char* shocks =
      "shock need(\"apples\") = 10 ;\nshock need(\"bread\") = 20 ;\nmethod = euler ;\nsteps = 1 ;\n";

  // The statements follow complete shocks and a method, so a refusal is due to them and not to
  // something lacking before them. A test that shocks need in its own way has to call commands
  // directly instead.
  static Ending runWith(const std::string& statements) {
    return run(MARKET, "run", commands(shocks + statements));
  }
  /// Each statement must end a run before its simulation, with this among what it tells.
  static void expectRefusals(std::initializer_list<std::pair<std::string, const char*>> cases) {
    for (const auto& [statement, expected] : cases) {
      const Ending ending = runWith(statement);
      // EXPECT rather than ASSERT lets the remaining cases run after one has failed, and the
      // streamed statement tells which one it was.
      EXPECT_EQ(ending.status, 1) << statement;
      EXPECT_THAT(ending.told, HasSubstr(expected)) << statement;
      // This holds only if nothing has simulated successfully in this directory before, as a
      // failing run leaves an earlier Solution file in place.
      EXPECT_FALSE(std::filesystem::exists("run.sl4"));
    }
  }
};

TEST_F(ExtraStatements, WriteValuesOfTheModelBeforeAndAfterTheSimulation) {
  // CHEAP holds apples, so DEAR is bread alone and a write over DEAR gives a single number. ORDER
  // ranks by x, which has values only after the simulation, and so it stands between xpostsim
  // (begin) and (end). The qualifier (postsim) does the same for a single write outside that part.
  const Ending ending = runWith(R"(
xfile (new) MORE "<cmf>-more.har" ;
xset CHEAP # below two # (apples) ;
xsubset CHEAP is subset of GOODS ;
xset DEAR = GOODS - CHEAP ;
xwrite VALUE to file MORE header "ALL" longname "Spent in all" ;
xwrite (all,d,DEAR) VALUE(d) to file MORE header "DEAR" ;
xwrite VALUE("bread") to file MORE header "BRED" ;
xwrite(set) DEAR to file MORE header "SET" ;
xpostsim(begin) ;
xset ORDER = GOODS ranked down by x ;
xwrite (set) ORDER to file MORE header "ORDR" ;
xwrite (all,d,DEAR) x(d) to file MORE header "X" ;
xpostsim (end) ;
xwrite (postsim) VALUE to file MORE header "NEW" ;
xwrite (postsim) SPENT to file MORE header "SUM" ;
xfile (new, gams) OTHER "other.gms" ;
xwrite (postsim) SPENT to file OTHER ;)");
  // The checks below open files that a failed run may not have made, so the test stops here in
  // that case.
  ASSERT_EQ(ending.status, 0) << ending.told;
  EXPECT_THAT(contentOf("other.gms"), HasSubstr("SCALAR SPENT"));
  // The statement named the file <cmf>-more.har, and <cmf> stands for the name of the Command file
  // without its ending, here run.
  har::Reader file("run-more.har");
  // These are the values from before the simulation, though the same file also receives results
  // from after it.
  EXPECT_THAT(file.reals("ALL").values, ElementsAre(60, 160));
  EXPECT_EQ(file.find("ALL")->longName, "Spent in all");
  EXPECT_THAT(file.reals("DEAR").values, ElementsAre(160));
  EXPECT_THAT(file.reals("BRED").values, ElementsAre(160));
  EXPECT_THAT(file.texts("SET"), ElementsAre("bread"));
  // Ranked down by x, bread with its shock of 20 comes before apples with 10, the reverse of their
  // order in GOODS.
  EXPECT_THAT(file.texts("ORDR"), ElementsAre("bread", "apples"));
  // Position 1 is bread, the second element of GOODS and the only one in DEAR.
  const std::vector<float> x = SolutionReader("run.sl4").changes("x");
  EXPECT_THAT(file.reals("X").values, ElementsAre(x.at(1)));
  // VALUE after the simulation: apples must exceed the earlier 60, and SPENT must be the sum of
  // both goods up to float rounding.
  const std::vector<float> spent = file.reals("NEW").values;
  EXPECT_GT(spent.at(0), 60);
  EXPECT_FLOAT_EQ(file.reals("SUM").values.at(0), spent.at(0) + spent.at(1));
}

TEST_F(ExtraStatements, MakeSetsInEveryWay) {
  // Neither name is a good of the model, so the union with GOODS has four different elements.
  har::Writer more("sets.har");
  more.texts("NAME", "", {"cheese", "dates"}, 12);
  more.close();
  // The numbers at PICK are places in GOODS counted from 1, so 2 means bread. TWIN gives the same
  // place twice and serves the refusal at the end of the test.
  har::Writer data = longer("market.har");
  data.integers("PICK", "", {2});
  data.integers("TWIN", "", {2, 2});
  data.close();
  // The Command file also assigns others.har to SETS, but the xfile statement already names
  // sets.har. That name wins, and the run goes on after telling that the other isn't used. PICKED
  // has a size but no names, so its link to GOODS comes from the number read at PICK.
  const Ending ending = runWith(R"(
xfile SETS "sets.har" ;
file SETS = others.har ;
xfile (new) MORE "more.har" ;
xset READ read elements from file SETS header "NAME" ;
xset LIST (c1 - c3, c05 - c07, apples) ;
xset ALL = GOODS union READ - "bread" ;
xset BOTH = (LIST union READ) intersect GOODS ;
xset KINDS (a, b) ;
xset PAIRS = KINDS x GOODS ;
xset DEAR = GOODS ranked down by VALUE ;
xset (intertemporal) YEARS (t[-1] - t[2]) ;
xset (non_intertemporal) COPY = YEARS ;
xset PICKED size 1 ;
xsubset (by_numbers) PICKED is subset of GOODS read element numbers from file DATA header "PICK" ;
xwrite (set) LIST to file MORE header "LIST" ;
xwrite (set) ALL to file MORE header "ALL" ;
xwrite (set) BOTH to file MORE header "BOTH" ;
xwrite (set) PAIRS to file MORE header "PAIR" ;
xwrite (set) DEAR to file MORE header "DEAR" ;
xwrite (set) COPY to file MORE header "COPY" ;
xwrite (all,p,PICKED) VALUE(p) to file MORE header "PICK" ;)");
  ASSERT_EQ(ending.status, 0) << ending.told;
  EXPECT_THAT(ending.told, HasSubstr("The name 'others.har' isn't used: logical file 'SETS'"));
  har::Reader file("more.har");
  // A range keeps the width of its numbers: c05 - c07 gives c05, c06 and c07. ALL is apples,
  // bread, cheese and dates without bread. In a product the first set runs fastest, so a_apples
  // and b_apples come before a_bread. The range t[-1] - t[2] has 2 + 1 + 1 = 4 elements, named t-1
  // to t2.
  const std::pair<const char*, std::vector<std::string>> sets[]{
      {"LIST", {"c1", "c2", "c3", "c05", "c06", "c07", "apples"}},
      {"ALL", {"apples", "cheese", "dates"}},
      {"BOTH", {"apples"}},
      {"PAIR", {"a_apples", "b_apples", "a_bread", "b_bread"}},
      {"DEAR", {"bread", "apples"}},
      {"COPY", {"t-1", "t0", "t1", "t2"}}};
  for (const auto& [header, elements] : sets) EXPECT_EQ(file.texts(header), elements) << header;
  EXPECT_THAT(file.reals("PICK").values, ElementsAre(160));
  EXPECT_THAT(har::Reader("after.har").integers("PICK").values, ElementsAre(2));  // for the next run
  // TWIN has as many numbers as TWINS has elements, so it is the repeated 2 that must be told and
  // not a wrong size.
  EXPECT_THAT(runWith("xset TWINS size 2 ;\nxsubset (by_numbers) TWINS is subset of GOODS "
                      "read element numbers from file DATA header \"TWIN\" ;\n")
                  .told,
              HasSubstr("found two equal to 2."));
}

TEST_F(ExtraStatements, ShocksCanComeFromAFileThatTheRunWrites) {
  // No sizes.har exists when the run starts, so the write of ELASTICITY must be finished before
  // the shocks are read. The usual shocks are left out here, because they would shock need a
  // second time.
  const Ending ending = run(MARKET, "run", commands(R"(
method = euler ;
steps = 1 ;
xfile (new) SIZES "sizes.har" ;
xwrite ELASTICITY to file SIZES header "ELAS" ;
shock need = file sizes.har header "ELAS" ;)"));
  ASSERT_EQ(ending.status, 0) << ending.told;
  // Both elasticities are 1, so the file gives need a shock of 1 for each good.
  EXPECT_THAT(SolutionReader("run.sl4").changes("need"), ElementsAre(1, 1));
}

TEST_F(ExtraStatements, TransferWhatTheModelDoesNotUse) {
  // The model reads neither NOTE nor MORE, so both count as unread in the transfers below.
  har::Writer more = longer("market.har");
  more.texts("NOTE", "", {"kept"}, 12);
  more.texts("MORE", "", {"too"}, 12);
  more.close();
  // With postsim = no, the set LATE may name the absent header NONE without ending the run, while
  // the transfer and the write of the sets beside it are still done. On COPY, SOLD arrives by name
  // although the model reads it, and (ifheaderexists) lets the missing NONE pass. VALUE is put at
  // MORE before the last transfer, which therefore meets a header that is already taken.
  const Ending ending = runWith(R"(
postsim = no ;
xfile (new) EARLY "early.har" ;
xfile (new) NAMES "names.har" ;
xpostsim (begin) ;
xset LATE read elements from file DATA header "NONE" ;
xtransfer "NOTE" from file DATA to file EARLY ;
xwrite (allsets) to file NAMES ;
xpostsim (end) ;
xfile (new) COPY "copy.har" ;
xtransfer unread from file DATA to updated file ;
xtransfer "SOLD" from file DATA to file COPY ;
xtransfer (ifheaderexists) "NONE" from file DATA to file COPY ;
xwrite VALUE to file COPY header "MORE" ;
xtransfer unread from file DATA to file COPY ;)");
  ASSERT_EQ(ending.status, 0) << ending.told;
  har::Reader updated("after.har"), copy("copy.har");
  EXPECT_THAT(updated.texts("NOTE"), ElementsAre("kept"));
  EXPECT_THAT(updated.texts("MORE"), ElementsAre("too"));
  // These don't wait for reports.
  EXPECT_THAT(har::Reader("early.har").texts("NOTE"), ElementsAre("kept"));
  EXPECT_THAT(har::Reader("names.har").texts("GOOD"), ElementsAre("apples", "bread"));
  EXPECT_THAT(copy.texts("NOTE"), ElementsAre("kept"));
  EXPECT_THAT(copy.reals("SOLD").values, ElementsAre(60, 80));
  // The numbers of VALUE stand here and not the text from the data: a transfer of unread headers
  // leaves out what has already been written to the file.
  EXPECT_THAT(copy.reals("MORE").values, ElementsAre(60, 160));
  // The model reads PRIC, so it isn't among the unread headers.
  EXPECT_FALSE(copy.has("PRIC"));
}

/// A finished simulation would be lost if its updated data couldn't be written.
TEST_F(ExtraStatements, PutNothingTwiceOnAFile) {
  // This has to be set before the writer is used, since the data get two headers that count as
  // one.
  settings.doubleHeaders = Settings::DoubleHeaders::Ignore;
  har::Writer more = longer("market.har");
  // ZZ1 and zz1 differ only in case and are taken for the same header, on which the refusals that
  // name zz1 rest.
  for (const char* header : {"NOTE", "XXCR", "ZZ1", "zz1"}) more.texts(header, "", {"a", "b"}, 12);
  more.close();
  // The pieces are joined in different orders because the message depends on which statement comes
  // first. With set in front, NOTE has already been read when the transfer comes; with set behind,
  // it is the later read that would put NOTE on the updated data again. It is the same with sets
  // and rest. The actual name of O comes from the line of the Command file, not from the xfile
  // statement.
  const std::string set = "xset NEW read elements from file DATA header \"NOTE\" ;\n",
                    toUpdated = "from file DATA to updated file ;\n",
                    out = "xfile (new) O ;\nfile O = o.har ;\n", sets = "xwrite (allsets) to file O ;\n",
                    rest = "xtransfer unwritten from file DATA to file O ;\n";
  // A header that has been read goes to the updated data anyway, so transferring it there too is
  // refused. XXCR is in the data, so (ifheaderexists) doesn't let its transfer pass as nothing to
  // do.
  expectRefusals(
      {{"xtransfer \"GOOD\" " + toUpdated, "A previous READ statement means is a write"},
       {set + "xtransfer \"NOTE\" " + toUpdated, "A previous READ statement means is a write"},
       {"xtransfer \"NOTE\" " + toUpdated + set, "\"NOTE\" would stand twice on the updated version"},
       {"xtransfer (ifheaderexists) \"XXCR\" " + toUpdated, "\"XXCR\" would stand twice"},
       {"xtransfer unread " + toUpdated, "\"zz1\" would stand twice"},
       {out + "xtransfer unread from file DATA to file O ;\nxwrite (postsim) x to file O header \"X\" ;\n",
        "\"zz1\" would stand twice"},
       {out + sets + rest, "an earlier WRITE(ALLSETS) to this file"},
       {out + rest + sets, "an earlier write to this same file"}});
}

TEST_F(ExtraStatements, TellEveryMistakeWithItsPlace) {
  // A statement stands twice where two parts of its message matter: VALEU begins at character 8,
  // after the six letters of xwrite and a space. The subset A of GOODS is declared in the postsim
  // part, so the write behind it, which is done before the simulation, can't rely on it although
  // it comes later in the file.
  expectRefusals({
      {"xwrite VALEU to terminal ;", "character number 8."},
      {"xwrite VALEU to terminal ;", "Unknown coefficient."},
      {"xwrite (all,g,GOODS) VALUE to terminal ;", "ALL index 'g' expected in one argument."},
      {"xwrite VALUE(\"pears\") to terminal ;", "Element 'pears' is not an element of set 'GOODS'."},
      {"xdisplay x ;", "A variable must not occur here.\n   [Put this statement between"},
      {"xdisplay (all,g,GOODS: VALUE > 100) VALUE(g) ;", "Conditionals not allowed here."},
      {"xfile (new, text, header) F ;", "File form [HEADER/TEXT/GAMS] has already been specified."},
      {"xfile (new, gams) F ;\nxpostsim (begin) ;\nxwrite x to file F ;\nxpostsim (end) ;",
       "not allowed in the Postsim"},
      {"xset A (apples) ;\nxpostsim (begin) ;\nxsubset A is subset of GOODS ;\nxpostsim (end) ;\n"
       "xwrite (all,a,A) VALUE(a) to terminal ;",
       "Expected index \"a\" to range over (a subset of) \"GOODS\"."},
      {"xset GOODS (a) ;", "This has already been used as a set."},
      {"xwrite VALUE to file DATA header \"VAL\" ;", "Wrong file type to write to."},
      {"xwrite (all,g,GOODS)(all,s,SEASONS) PART(g) to terminal ;",
       "to range over (a subset of) \"SEASONS\"."},
      {"xsubset (by_numbers) GOODS is subset of GOODS ;",
       "Cannot be 'BY_NUMBERS' as both sets have elements"},
      {"xtransfer \"SOLD\" from file DATA to updated file ;", "A previous READ statement means is a write"},
      {"xset OTHER = (all,g,GOODS: VALUE(g) > 1) ;", "sets defined by a condition are not"},
      {"xwrite (postsim) VALUE(\"pears\") to terminal ;",
       "Element 'pears' is not an element of set 'GOODS'."},
  });
}

TEST_F(ExtraStatements, TellWhatASetStatementLacks) {
  // Several cases lie just beyond a limit: the size 1234567890 has 10 characters where 9 are
  // allowed, and abcdefghijklm has 13 letters where 12 are. The range t[0] - t[9] has 9 - 0 + 1 =
  // 10 elements, which contradicts size 5 and maximum size 5 with a different message for each. In
  // c1 - c012 one number is padded with a zero and the other isn't. SEASONS has no element names,
  // which set equality and ranking need.
  expectRefusals({
      {"xset A size 1234567890 ;", "Set sizes are restricted to 9 characters."},
      {"xset A size 3.5 ;", "Set sizes cannot contain a decimal point."},
      {"xset A # label # ;", "Expecting 'MAXIMUM', 'SIZE' or '('."},
      {"xset A size 10 (a) ;", "Expecting ';' or 'READ ELEMENTS FROM ...'."},
      {"xset A maximum size 10 ;", "Expecting 'SIZE <coef>' or 'READ ELEMENTS FROM ...'."},
      {"xset (intertemporal) A size 10 ;", "Expecting '(', ';' or 'READ ELEMENTS FROM ...'."},
      {"xset (intertemporal) A maximum size 10 ;",
       "Expecting '(', 'SIZE <coef>' or 'READ ELEMENTS FROM ...'."},
      {"xset (intertemporal) A size 10 read elements from file DATA header \"GOOD\" ;",
       "\"READ ELEMENTS\" is not allowed for intertemporal sets."},
      {"xset (intertemporal) ;", "It cannot be used as a SET name."},
      {"xset (intertemporal \"x\" A (a) ;", "Expecting \")\" to end SET qualifier."},
      {"xset sum (a) ;", "It cannot be used as a SET name."},
      {"xfile sum ;", "It cannot be used as the name of a FILE."},
      {"xset A = ;", "Expecting first set name as part of set complement statement."},
      {"xset A = GOODS + \"abcdefghijklm\" ;", "Set element names are restricted to 12 characters."},
      {"xset A = GOODS SEASONS ;", "Expecting \"x\", \"ranked\" or \";\"  in set product/ranked/equality."},
      {"xset A = GOODS x ;", "Expecting second set name as part of set product statement."},
      {"xset A = SEASONS ;", "Sets in set equality statements must have element names."},
      {"xset A = SEASONS ranked up by PART ;", "Sets in set union/intersect/prod/complement/ranked"},
      {"xset (intertemporal) T (t[0] - t[2]) ;\nxset A = T union GOODS ;",
       "of the form \"set1 = set2 <etc> ;\"."},
      {"xset (intertemporal) A = GOODS x GOODS ;",
       "The set qualifier \"(INTERTEMPORAL)\" is not allowed in SET"},
      {"xset (intertemporal) T (t[0] - t[2]) ;\nxset (intertemporal) A = T ;",
       "SET statements of the form \"SET (INTERTEMPORAL) set1 = set2 ;\""},
      {"xset A = GOODS ranked up by x ;", "This variable \"x\" is only allowed in Postsim statements."},
      {"xset (foo) A (a) ;", "Unexpected SET qualifier. Expected 'INTERTEMPORAL' or"},
      {"xset () A (a) ;", "Expecting a SET qualifier 'INTERTEMPORAL' or 'NON_INTERTEMPORAL'."},
      {"xset A size x ;", "Unknown coefficient."},
      {"xset (intertemporal) A (t[x]) ;", "Variables are not expected here."},
      {"xset (intertemporal) A maximum size 5 (t[0] - t[9]) ;",
       "The fixed number 10 of elements does not agree with the"},
      {"xset (intertemporal) A size 5 (t[0] - t[9]) ;",
       "Number of elements 10 does not agree with set size 5"},
      {"xset (intertemporal) A = GOODS union GOODS ;",
       "Intertemporal sets must have fixed elements or intertemporal elements."},
      {"xset (intertemporal) A (t[]) ;",
       "Expecting coefficient or integer as part of intertemporal element."},
      {"xset (intertemporal) A (t[0] - t[1] - t[10]) ;",
       "Expecting ')' as part of intertemporal element specification."},
      {"xset A (c1 - c012) ;", "Expected 'c1 - c12' or 'c01 - c12'"},
      {"xset A (a, b) ;\nxset B (c, a) ;\nxset C = A + B ;", "since element \"a\" is in both sets."},
      {"xwrite (postsim) x(\"pears\") to terminal ;", "Element 'pears' is not an element of set 'GOODS'."},
  });
}

TEST_F(ExtraStatements, SetsWithoutNamesKnowTheirPlaces) {
  // The numbers have a file of their own here, so the model's data stay unchanged.
  har::Writer places("places.har");
  places.integers("PICK", "", {2});
  places.close();
  // PICKED knows no names, just place 2 of GOODS. The complement must therefore go by places:
  // without place 2, place 1 remains, which is apples with a VALUE of 60.
  const Ending ending = runWith(R"(
xfile PLACES "places.har" ;
xfile (new) MORE "more.har" ;
xset PICKED size 1 ;
xsubset (by_numbers) PICKED is subset of GOODS read element numbers from file PLACES header "PICK" ;
xset REST = GOODS - PICKED ;
xset PAIRS = PICKED x GOODS ;
xwrite (all,r,REST) VALUE(r) to file MORE header "REST" ;)");
  ASSERT_EQ(ending.status, 0) << ending.told;
  har::Reader more("more.har");
  EXPECT_THAT(more.reals("REST").values, ElementsAre(60));
  // The product has 1 x 2 = 2 elements, and without names from PICKED it is told by its size.
  EXPECT_THAT(ending.told, HasSubstr("Set 'PAIRS'\n   [Set has size 2.]"));
}

TEST_F(ExtraStatements, TellWhatIsWrongWithFilesWritesAndTransfers) {
  expectRefusals({
      {"xwrite sum to terminal ;", "Syntax error in Command file"},
      {"xwrite sum to terminal ;", "Looking for a quantifier or a coefficient name."},
      {"xfile (new) F ;\nxwrite (allsets) to file F header \"SETS\" ;",
       "(Neither header nor long name allowed here.)"},
      {"xfile (new) F ;\nxtransfer unread from file DATA to file F ;\nxtransfer unwritten from file DATA to file F ;",
       "This transfers all unwritten from file \"DATA\" to file \"F\"."},
      {"xfile A 5 ;", "Expected actual file name, information or ';'."},
      {"xfile A \"a.har\" 5 ;", "Expected information or ';'."},
      {"xfile A #a file# 5 ;", "Expected actual file name or ';'."},
      {"xfile A #a file# \"a.har\" 5 ;", "Expected ';'."},
      {"xfile (new, text, spreadsheet, separator = \";\" A ;", "Expected ')'."},
      {"xset A (\u00e9) ;", "Unexpected character '\u00e9'."},
      {"xfile A \"b\" \"c\" ;", "More than one actual file name given. All but the first are ignored."},
      {"xfile (new, text, sse, separator = \",\", separator = \";\") A ;",
       "Spreadsheet output separator character has already been specified."},
      {"xfile (new, text) F ;\nxwrite VALUE to file F header \"A\" longname \"b\" ;",
       "Longname specified but file is not Header Array file."},
      {"xtransfer (header) \"SOLD\" from file DATA to updated file ;", "Expecting 'IFHEADEREXISTS'."},
      {"xtransfer (ifheaderexists) SOLD from file DATA to updated file ;",
       "Expecting header after qualifier (IFHEADEREXISTS)."},
      {"xdisplay (postsim, VALUE ;", "Expecting ')' to end a DISPLAY qualifier."},
      {"xdisplay VALUE(\"a\",\"b\",\"c\",\"d\",\"e\",\"f\",\"g\",\"h\") ;",
       "Number of arguments must not exceed 7."},
  });
}

}  // namespace

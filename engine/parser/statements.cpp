// Files, subsets and transfers, and what all statements have in common.

#include "parser/statements.h"

#include <algorithm>
#include <array>
#include <utility>
#include <variant>

#include "registry/elements.h"
#include "registry/rxinc5.h"
#include "support/messages.h"

namespace language {
namespace {

using Kind = Statement::Kind;

/// What a word in brackets before the name of a file tells. One of each kind may stand there, and some need
/// others before them.
using FileQualifier = std::variant<FileOrigin, FileForm, TextOrder>;
// Picked by the index of the variant, as are the flags in fileQualifiers(), so these texts must
// stay in the order of its types.
constexpr std::string_view qualifierKinds[]{" File origin [OLD/NEW]", " File form [HEADER/TEXT/GAMS]",
                                            " Text file output order [COL_ORDER/ROW_ORDER/SPREADSHEET/SSE]"};
// The type of a word's value is its kind: OLD and FOR_UPDATES are both a FileOrigin, so
// fileQualifiers() notes the second one if both are given.
constexpr std::pair<std::string_view, FileQualifier> fileWords[]{
    {"OLD", FileOrigin::Old},
    {"NEW", FileOrigin::New},
    {"FOR_UPDATES", FileOrigin::ForUpdates},
    {"HEADER", FileForm::HeaderArray},
    {"TEXT", FileForm::Text},
    {"GAMS", FileForm::OtherSystem},
    {"COL_ORDER", TextOrder::Columns},
    {"ROW_ORDER", TextOrder::Rows},
    {"SPREADSHEET", TextOrder::Spreadsheet},
    {"SSE", TextOrder::Labelled},
};
constexpr std::string_view expectedFileWord =
    " Expected file qualifier [OLD/NEW], [HEADER/TEXT/GAMS],\n"
    "  [COL_ORDER/ROW_ORDER/SPREADSHEET/SSE] or 'SEPARATOR'.";

constexpr std::size_t longestActualName = 40, longestLongName = 70;

}  // namespace

// Runs the reader of one statement and gathers its complaints: first those noted on the way, then
// the one that broke it off. The notes are emptied before and after, so no statement inherits the
// mistakes of another.
std::vector<Complaint> StatementReader::mistakesIn(const std::function<void()>& statement) {
  noted_.clear();
  try {
    statement();
  } catch (const Complaint& complaint) {
    // end() throws a complaint without a message just to break off after notes; it has nothing to
    // tell and is dropped.
    if (!complaint.message.empty()) noted_.push_back(complaint);
  }
  return std::exchange(noted_, {});
}

// Reads a list such as (word, word) and returns the words in lower case, in their order. The
// result is empty when no bracket stands here. The scanner itself moves only once the whole list
// has been read, so a thrown complaint leaves it before the bracket.
std::vector<std::string> StatementReader::qualifiers(std::initializer_list<std::string_view> allowed,
                                                     std::string_view otherWord, std::string_view noEnd) {
  std::vector<std::string> result;
  Scanner ahead = scanner_;
  // A bracket that begins with ALL isn't a list of qualifiers and is left for the caller to read.
  if (!ahead.accept("(") || ahead.peek().is("ALL")) return result;
  do {
    const Token word = ahead.next();
    if (std::ranges::none_of(allowed, [&word](std::string_view other) { return word.is(other); }))
      throw syntaxError(word.position, std::string(otherWord));
    if (has(result, lowerCase(word.text)))
      note(word.position, filled("Qualifier \"{}\" has already been specified.", word.text));
    result.push_back(lowerCase(word.text));
    // The value of ORIG_LEVEL becomes an entry of its own right behind it, in the case it was
    // written in: ORIG_LEVEL = 1.5 gives "orig_level" and "1.5". For the other words, continue
    // goes to the loop's condition, which looks for a comma.
    if (!word.is("ORIG_LEVEL")) continue;
    ahead.expect("=");
    const Token level = ahead.next();
    if (!level.isName() && level.kind != Token::Kind::Integer && level.kind != Token::Kind::Real)
      throw syntaxError(level.position, "Expecting a coefficient or a number.");
    result.push_back(level.text);
  } while (allowed.size() > 1 && ahead.accept(","));
  ahead.expect(")", noEnd);
  scanner_ = ahead;
  return result;
}

bool StatementReader::has(const std::vector<std::string>& words, std::string_view word) {
  // Compares exactly, so callers must ask in lower case, the form in which qualifiers() stores the
  // words.
  return std::ranges::find(words, word) != words.end();
}

void StatementReader::label(std::string& label) {
  // If the label is filled already, none of those found here counts as the first: they are noted
  // and read past.
  for (bool isFirst = label.empty(); scanner_.peek().kind == Token::Kind::Label; isFirst = false) {
    const Token token = scanner_.next();
    if (isFirst) {
      label = trimmed(token.text);
    } else {
      note(token.position, " More than one lot of information given.  All but the first are ignored.");
    }
  }
}

// Reads the name of something to be declared. Operators are turned down with a message of their
// own, whereas an integer is let through to ovchname. What ovchname finds wrong is noted, and the
// name is returned all the same so that the rest of the statement can be checked.
std::string StatementReader::newName(const NameKind& kind, std::string_view message) {
  const Token name = scanner_.next();
  if (name.kind == Token::Kind::Operator) {
    const bool isFile = kind.name == std::string_view(names::logicalFile.name);
    throw Complaint{name.position,
                    filled(" {} is reserved as an operator.\n It cannot be used as {}.", name.text,
                           isFile ? "the name of a FILE" : "a " + upperCase(kind.name) + " name"),
                    ovmanref::KnownTopic("ovd2.4.2.1")};
  }
  if (!name.isName() && name.kind != Token::Kind::Integer) {
    throw syntaxError(name.position, message.empty()
                                         ? filled(" Expecting the name of a {}.", lowerCase(kind.name))
                                         : std::string(message));
  }
  if (const std::string wrong = ovchname(kind, name.text); !wrong.empty()) note(name.position, " " + wrong);
  return name.text;
}

// Demands the closing ";" and then breaks the statement off if anything was noted. file(),
// subset() and transfer() add to the model only after this call, so a noted mistake keeps their
// results out of it.
void StatementReader::end(std::string_view message) {
  scanner_.expect(";", message);
  if (!noted_.empty()) throw Complaint{};
}

void StatementReader::place(Statement& statement) {
  // One counter serves statements of different kinds, so item numbers follow the order in which
  // they are added.
  statement.item = ++lastItem_;
  statement.source = source_;
}

Statement& StatementReader::add(Statement statement) {
  place(statement);
  model_.formulas.push_back(std::move(statement));
  return model_.formulas.back();
}

int StatementReader::knownSet(std::string_view message) {
  const Token name = scanner_.name(message);
  const int number = numberOf(model_.sets, name.text);
  // Thrown, not noted, because callers use the number at once to look the set up, and 0 belongs to
  // no set.
  if (!number) throw Complaint{name.position, " Unknown set."};
  return number;
}

int StatementReader::knownFile(std::string_view message) {
  const Token name = scanner_.name(message);
  const int number = numberOf(model_.files, name.text);
  // An unknown file is just noted and gives 0, so that reading goes on. Callers must test for 0
  // before they look the file up.
  if (!number) note(name.position, " Unknown logical file.");
  return number;
}

/// [(qualifiers)] name ["actual name"] [#label#]
void StatementReader::file() {
  FileDeclaration file;
  const bool hasQualifiers = scanner_.accept("(");
  if (hasQualifiers) fileQualifiers(file);
  std::size_t position = scanner_.peek().position;
  file.name = newName(names::logicalFile,
                      hasQualifiers ? " Expected logical file name." : " Expected logical file name or '('.");
  if (numberOf(model_.files, file.name))
    note(position, " This has already been used as a logical file name.");

  bool hasName = false, hasLabel = false;
  // The actual name and the label may come in either order. label() takes a whole run of labels at
  // once.
  for (Token token = scanner_.peek(); token.kind == Token::Kind::Quoted || token.kind == Token::Kind::Label;
       token = scanner_.peek()) {
    if (token.kind == Token::Kind::Label) {
      label(file.label);
      hasLabel = true;
    } else if (std::exchange(hasName, true)) {
      // The extra name has to be read past, or the loop would see the same token again without
      // end.
      scanner_.next();
      note(token.position, " More than one actual file name given. All but the first are ignored.");
    } else {
      actualName(file);
    }
  }
  // The message names what could still have come here, judged by what has been found.
  end(hasName && hasLabel ? " Expected ';'."
      : hasName           ? " Expected information or ';'."
      : hasLabel          ? " Expected actual file name or ';'."
                          : " Expected actual file name, information or ';'.");
  // Numbers start at 1, which leaves 0 free to mean that no such file is known.
  file.number = static_cast<int>(model_.files.size()) + 1;
  model_.files.push_back(file);
}

void StatementReader::actualName(FileDeclaration& file) {
  const Token name = scanner_.next();
  // A name that breaks these rules is noted and still stored; end() then keeps the file from being
  // declared.
  if (name.text.size() > longestActualName)
    note(name.position, filled(" Actual file names are restricted to {} characters.", longestActualName));
  if (trimmed(name.text).empty())
    note(name.position, " First character cannot be part of a legal file name.");
  file.actualName = name.text;
}

/// OLD|NEW, HEADER|TEXT|..., order of values, SEPARATOR = "c")
void StatementReader::fileQualifiers(FileDeclaration& file) {
  std::array<bool, std::size(qualifierKinds)> seen{};
  bool hasSeparator = false;
  int count = 0;
  do {
    ++count;
    const Token word = scanner_.name(expectedFileWord);
    if (word.is("SEPARATOR")) {
      if (std::exchange(hasSeparator, true))
        note(word.position, " Spreadsheet output separator character has already been specified.");
      separator(file, word.position);
      // Goes to the loop's condition, so more qualifiers may follow after a comma.
      continue;
    }
    const auto* const known =
        std::ranges::find_if(fileWords, [&word](const auto& one) { return word.is(one.first); });
    if (known == std::end(fileWords)) throw syntaxError(word.position, std::string(expectedFileWord));
    const FileQualifier qualifier = known->second;
    // Judged by the words read so far, so their order counts: NEW and TEXT must stand before
    // SPREADSHEET, and NEW before GAMS.
    const bool isNew = file.origin == FileOrigin::New;
    if (std::exchange(seen[qualifier.index()], true)) {
      note(word.position, filled("{} has already been specified.", qualifierKinds[qualifier.index()]));
    } else if (std::holds_alternative<TextOrder>(qualifier) && !(isNew && file.form == FileForm::Text)) {
      note(word.position, " This is only valid for a NEW, TEXT file.");
    } else if (qualifier == FileQualifier(FileForm::OtherSystem) && !isNew) {
      note(word.position, " This is only valid for a NEW file.");
    } else if (qualifier == FileQualifier(FileOrigin::ForUpdates) &&
               scanner_.dialect() == Dialect::CommandFile) {
      note(word.position, " File qualifier FOR_UPDATES is not allowed in \"extra\" statements.");
    }
    // The value is taken over even after a note, since later words are judged by it; the note
    // stops the statement at end().
    if (const auto* origin = std::get_if<FileOrigin>(&qualifier)) file.origin = *origin;
    if (const auto* form = std::get_if<FileForm>(&qualifier)) file.form = *form;
    if (const auto* order = std::get_if<TextOrder>(&qualifier)) file.order = *order;
  } while (scanner_.accept(","));
  // One word of each kind and a SEPARATOR make four, so from the fourth on the message no longer
  // offers a comma.
  scanner_.expect(")", count > 3 ? " Expected ')'." : " Expected ',' or ')'.");
}

/// = "c", or "TAB"
void StatementReader::separator(FileDeclaration& file, std::size_t position) {
  // The comparison counts on TextOrder having Spreadsheet and Labelled behind the other orders. As
  // the order is looked up at this moment, its word must stand before SEPARATOR.
  if (file.order < TextOrder::Spreadsheet)
    note(position, " This is only valid for a NEW, TEXT file with SPREADSHEET or SSE order.");
  scanner_.expect("=", " Expected '=' following 'SEPARATOR'.");
  const std::string text = scanner_.quoted(" Expecting \"<ch>\" - SEPARATOR character.");
  if (text.size() != 1 && !sameName(text, "TAB"))
    note(position, " The separator must be one character or TAB.");
  // A single character stands for itself, and TAB in whatever case becomes the tab character. A
  // text of another length has been noted above.
  file.separator = text.size() == 1 ? text[0] : '\t';
}

std::string StatementReader::header() {
  const std::size_t position = scanner_.peek().position;
  std::string header = scanner_.quoted(" Expecting a header.");
  if (header.size() > 4) {
    note(position, " Headers must not have more than 4 characters.");
  } else if (trimmed(header).empty()) {
    note(position, " Headers must contain an nonblank character.");
  } else if (sameName(header.substr(0, 2), "XX")) {
    // Case doesn't matter here: "xxAB" is refused like "XXAB".
    note(position, " Headers beginning with XX are reserved for system use.");
  }
  return header;
}

Place StatementReader::location(Access access) {
  const bool reads = access == Access::Read || access == Access::ReadElements;
  // Lists of elements and whole collections of sets go through Header Array files alone, so for
  // these two the terminal is refused and a text file is noted.
  const bool needsArrays = access == Access::ReadElements || access == Access::WriteAllSets;
  scanner_.expect(reads ? "FROM" : "TO");
  std::size_t position = scanner_.peek().position;
  Place place;
  if (scanner_.accept("TERMINAL")) {
    if (needsArrays) throw Complaint{position, " Header Array file required here."};
    // The terminal is marked by -1, so it can't be mistaken for the 0 of an unknown file.
    place.file = -1;
    return place;
  }
  scanner_.expect("FILE", " Expecting 'FILE' or 'TERMINAL'.");
  position = scanner_.peek().position;
  place.file = knownFile(" Expecting a logical file name.");
  const bool isKnown = place.file != 0;
  // Number 0 can't be looked up, so a default declaration stands in for an unknown file. The
  // checks of its origin are skipped then, as knownFile() has already noted the name.
  const FileDeclaration file = isKnown ? numbered(model_.files, place.file) : FileDeclaration{};
  const bool hasArrays = file.form == FileForm::HeaderArray;
  if (isKnown && reads && file.origin != FileOrigin::Old) note(position, " Wrong file type to read from.");
  // An update may go only to a file declared FOR_UPDATES, and other output only to a NEW one.
  const FileOrigin writable = access == Access::Update ? FileOrigin::ForUpdates : FileOrigin::New;
  if (isKnown && !reads && file.origin != writable) note(position, " Wrong file type to write to.");
  if (needsArrays && !hasArrays) note(position, " Header Array file expected.");
  // Writing all sets takes no header, so a HEADER behind the file is left unread here.
  if (access == Access::WriteAllSets) return place;

  position = scanner_.peek().position;
  if (!scanner_.accept("HEADER")) {
    // Leaving the header out is fine for a text file but not for a Header Array file.
    if (isKnown && hasArrays) note(position, " Header not specified but file is Header Array file.");
    return place;
  }
  if (!hasArrays) note(position, " Header specified but file is not Header Array file.");
  place.header = header();
  // A long name is looked for only with Access::Write. Elsewhere the word LONGNAME stays unread
  // and meets whatever the caller expects next.
  if (access != Access::Write || !scanner_.accept("LONGNAME")) return place;
  position = scanner_.peek().position;
  if (!hasArrays) note(position, " Longname specified but file is not Header Array file.");
  place.longName = scanner_.quoted(" Expecting a long name.");
  if (place.longName->size() > longestLongName)
    note(position, filled(" Long names must not have more than {} characters.", longestLongName));
  return place;
}

void StatementReader::addSubset(int small, int big) {
  SubsetDeclaration relation;
  relation.small = small;
  relation.big = big;
  addSubset(std::move(relation));
}

// Gives the relation its number, stores it and adds the statement for it. Both set numbers must be
// real ones, since both sets are looked up. The relation belongs to the post-simulation part if
// the current section or either of its sets does.
void StatementReader::addSubset(SubsetDeclaration relation) {
  relation.number = static_cast<int>(model_.subsets.size()) + 1;
  relation.postSimulation = inPostSimulation_ || numbered(model_.sets, relation.small).postSimulation ||
                            numbered(model_.sets, relation.big).postSimulation;
  Statement statement;
  statement.kind = Kind::Subset;
  // Copied before the relation is moved into the list; afterwards its fields shouldn't be read.
  statement.number = relation.number;
  statement.postSimulation = relation.postSimulation;
  model_.subsets.push_back(std::move(relation));
  add(std::move(statement));
}

/// [(BY_ELEMENTS|BY_NUMBERS)] small IS SUBSET OF big [READ ELEMENT NUMBERS FROM FILE f HEADER "h"]
void StatementReader::subset() {
  const bool byNumbers = has(
      qualifiers({"by_elements", "by_numbers"}, " Expecting a SUBSET qualifier (BY_ELEMENTS or BY_NUMBERS)."),
      "by_numbers");
  SubsetDeclaration relation;
  relation.small = setOfRelation(byNumbers, " Expecting name of the small set.");
  scanner_.expect("IS");
  scanner_.expect("SUBSET");
  scanner_.expect("OF");
  const std::size_t position = scanner_.peek().position;
  relation.big = setOfRelation(byNumbers, " Expecting name of the big set.");
  // Skipped after a note, so that sets already found unfit aren't compared with each other.
  if (noted_.empty()) checkRelation(relation, byNumbers, position);
  if (byNumbers) {
    scanner_.expect("READ");
    scanner_.expect("ELEMENT");
    scanner_.expect("NUMBERS");
    relation.place = location(Access::ReadElements);
  }
  // Looks for the same pair in the same direction; a relation the other way round is another one.
  const auto isSame = [&relation](const SubsetDeclaration& one) {
    return one.small == relation.small && one.big == relation.big;
  };
  if (std::ranges::any_of(model_.subsets, isSame))
    note(position, " This subset declaration has been made before.");
  end();
  std::vector<int> chain;
  // Asked before the relation is added, so that the answer rests on earlier ones alone. The
  // outcome is just told, and the relation is declared in either case.
  if (subsetChain(model_, relation.small, relation.big, chain, inPostSimulation_)) {
    say("Declaration of '{}' as a SUBSET of '{}'.\n%% Information only.\n"
        "    This subset relation is a consequence of earlier subset declarations.",
        numbered(model_.sets, relation.small).name, numbered(model_.sets, relation.big).name);
  }
  addSubset(std::move(relation));
}

int StatementReader::setOfRelation(bool byNumbers, std::string_view message) {
  const std::size_t position = scanner_.peek().position;
  // knownSet() throws for an unknown name, so the number can be used below without a test for 0.
  const int number = knownSet(message);
  // In a model's description a relation belongs to the reports when one of its sets does.
  checkSet(number, inPostSimulation_ || scanner_.dialect() == Dialect::Model, position);
  const SetDeclaration& set = numbered(model_.sets, number);
  // A relation by elements compares names, which an unnamed set lacks. A relation by numbers reads
  // them from a file and can do without, but not for intertemporal sets.
  if (!byNumbers && set.unnamed)
    note(position, " Cannot be a subset (BY_ELEMENTS) as no elements of it have been specified.");
  if (byNumbers && set.intertemporal)
    note(position, " Intertemporal sets are not allowed in SUBSET (BY_NUMBERS).");
  return number;
}

/// What is known of two sets must not speak against the relation.
void StatementReader::checkRelation(const SubsetDeclaration& relation, bool byNumbers, std::size_t position) {
  const SetDeclaration &small = numbered(model_.sets, relation.small),
                       &big = numbered(model_.sets, relation.big);
  if (small.intertemporal != big.intertemporal) {
    note(position,
         filled(" Sets '{}' and '{}' are of different types; one is\n  intertemporal, the other is not.",
                small.name, big.name));
  }
  if (byNumbers && !small.unnamed && !big.unnamed)
    note(position, " Cannot be 'BY_NUMBERS' as both sets have elements specified.");
  const bool isCounted = small.source == SetDeclaration::Source::Periods;
  // Two sets of periods are compared by stem and ends, since names exist for them only when no
  // parameter is involved.
  if (isCounted && big.source == small.source) return checkEnds(small, big, position);
  // If just the small set is counted, or the elements of either aren't known yet, there is nothing
  // to compare here and the relation stands.
  if (isCounted || !hasKnownElements(small) || !hasKnownElements(big)) return;
  const NameIndex places(big.elements);
  int last = 0;
  for (const std::string& name : small.elements) {
    const int place = places.position(name);
    if (place == 0) {
      // Places count from 1, and 0 means the name isn't there. In an intertemporal set each place
      // must follow the last: with t1, t2, t3 in the big set, a small one of t1 and t3 has places
      // 1 and 3, and since 3 isn't 1 + 1 a gap is noted. Names not found leave the last place as
      // it was.
      note(position, filled(" Element '{}' of the first set is not in this set.", name));
    } else if (small.intertemporal && last > 0 && place != last + 1) {
      note(position, " This intertemporal set has a gap in its elements.");
    }
    if (place > 0) last = place;
  }
}

/// Ends that hang on different parameters are compared when the program runs.
void StatementReader::checkEnds(const SetDeclaration& small, const SetDeclaration& big,
                                std::size_t position) {
  if (!sameName(small.stem, big.stem))
    note(position, " The sets have different intertemporal elements stems.");
  // Numbers are comparable only with the same parameter, or none, at both first ends. If the big
  // set is t[0] - t[N] and the small one t[1] - t[N+1], the first ends pass as 1 isn't below 0,
  // but the last ones are noted because 1 is above 0.
  if (small.first.parameter == big.first.parameter && small.first.number < big.first.number)
    note(position, filled(" The first element of '{}' is not in '{}'.", small.name, big.name));
  if (small.last.parameter == big.last.parameter && small.last.number > big.last.number)
    note(position, filled(" The last element of '{}' is not in '{}'.", small.name, big.name));
}

/// "header"|UNREAD|UNWRITTEN
void StatementReader::transferredHeaders(Statement& statement) {
  const Token what = scanner_.next();
  const bool isUnwritten = what.is("UNWRITTEN"), isHeader = what.kind == Token::Kind::Quoted;
  // Just a note, so UNREAD or UNWRITTEN after the qualifier is still read below and the rest of
  // the statement gets checked.
  if (statement.onlyIfThere && !isHeader)
    note(what.position, " Expecting header after qualifier (IFHEADEREXISTS).");
  if (isHeader) {
    // Only the length is tested: unlike header(), this lets blank headers and those beginning with
    // XX through.
    statement.place.header = what.text;
    if (what.text.size() > 4) note(what.position, " Headers are limited to 4 characters.");
  } else if (what.is("UNREAD") || isUnwritten) {
    // These two values stand in the header's place, and transfer() compares with them later to
    // tell them from a single header.
    statement.place.header = isUnwritten ? rxinc5::allUnwritten : rxinc5::allUnread;
  } else {
    throw syntaxError(what.position,
                      statement.onlyIfThere
                          ? " Expecting header."
                          : " Expecting header or \"UNREAD\" or \"UNWRITTEN\" or \"(IFHEADEREXISTS)\".");
  }
}

/// FILE f, a Header Array file of this kind.
int StatementReader::transferFile(FileOrigin wanted, std::string_view message) {
  scanner_.expect("FILE");
  const std::size_t position = scanner_.peek().position;
  const int number = knownFile(message);
  // The unknown name has been noted already, and 0 can't be looked up.
  if (number == 0) return number;
  const FileDeclaration& file = numbered(model_.files, number);
  // Both checks only note, so a file with the wrong form and the wrong origin gets both messages.
  if (file.form != FileForm::HeaderArray) {
    note(position,
         filled(" Transfer statements only apply to Header Array files.\n  Logical file \"{}\" is not a "
                "Header Array file.",
                file.name));
  }
  if (file.origin != wanted)
    note(position, filled(" {} file required here.", wanted == FileOrigin::Old ? "Old" : "New"));
  return number;
}

/// [(IFHEADEREXISTS)] "header"|UNREAD|UNWRITTEN FROM FILE f TO FILE g|UPDATED FILE
void StatementReader::transfer() {
  Statement statement;
  statement.kind = Kind::Transfer;
  statement.postSimulation = inPostSimulation_;
  // A single qualifier is possible, so any result at all means it was given.
  statement.onlyIfThere = !qualifiers({"ifheaderexists"}, " Expecting 'IFHEADEREXISTS'.").empty();
  transferredHeaders(statement);
  scanner_.expect("FROM");
  statement.place.file =
      transferFile(FileOrigin::Old, " Expecting logical name of file original data is on.");
  scanner_.expect("TO");
  const std::size_t position = scanner_.peek().position;
  if (scanner_.accept("UPDATED")) {
    scanner_.expect("FILE");
    statement.toUpdated = true;
    // In a model's description the updates may come later.
    const bool isKnown = statement.place.file != 0 && scanner_.dialect() == Dialect::CommandFile;
    if (isKnown && !numbered(model_.files, statement.place.file).updated) {
      note(position,
           filled(" Nothing on file '{}' is being\n   updated, so no updated version of it is written.\n"
                  "  Hence transferring to updated version is not allowed.",
                  numbered(model_.files, statement.place.file).name));
    }
    // Checked in both dialects, unlike the test above. Behind TO UPDATED FILE, UNREAD and single
    // headers remain possible.
    if (statement.place.header == rxinc5::allUnwritten) {
      note(position,
           " \"Transfer Unwritten from File xx to Updated File\" is not allowed\n"
           "  Use \"Transfer Unread (etc)\" instead.");
    }
  } else {
    statement.otherPlace.file =
        transferFile(FileOrigin::New, " Expecting logical name of file data is to be transferred to.");
  }
  // checkTarget() is called only when the source is known and the target is either the updated
  // file or a known one; the rest has been noted.
  if (statement.place.file != 0 && (statement.toUpdated || statement.otherPlace.file != 0))
    checkTarget(statement, position);
  end();
  // Transfers are numbered among themselves: with two in the list already, this one gets 3. The
  // count must be taken before add(), or the statement would count itself.
  statement.number =
      1 + static_cast<int>(std::ranges::count(model_.formulas, Kind::Transfer, &Statement::kind));
  add(std::move(statement));
}

void StatementReader::postSimulationSection() {
  scanner_.expect("(", " Expected '('.");
  const Token word = scanner_.next();
  if (!word.is("BEGIN") && !word.is("END"))
    throw syntaxError(word.position, " Expected \"BEGIN\" or \"END\".");
  // Holds for the statements that follow until the other word is met: declarations and formulas
  // take their post-simulation mark from it. It is set as soon as the word is read, before the
  // rest of the statement is checked.
  inPostSimulation_ = word.is("BEGIN");
  scanner_.expect(")", " Expected ')'.");
  end(" Expected ';'.");
}

}  // namespace language

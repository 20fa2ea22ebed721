// Each key is a row of one table: what value it has, and the statement that it stands for.

#include "setup/keys.h"

#include <algorithm>
#include <array>
#include <cctype>

#include "setup/command_file.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/settings.h"

namespace {

// Turns words of the command line such as "-si=4" into statements that win over those of the
// Command file. checkKeys passes the words through checked, which finds the row, tests the value
// by its kind and fails at the first bad word; no statement is touched in this pass. carryOut then
// takes one accepted key, tells the user and hands the filled-in statement to replaceStatement,
// relying on the earlier tests without repeating them. Since kgrcmf clears the list of statements
// when it starts, keys must be carried out after the Command file is read.
enum class Value { None, Whole, Real, Text, Pair, Steps, Calculations };

}  // namespace

/// A key and the statement that it stands for, with {} for its value.
struct Key {
  std::string_view name;
  // Decides both the test in checkValue and whether partsOf splits the value.
  Value value;
  // In the statement, {} must be a word of its own, because carryOut compares whole words; it
  // takes in all parts of a list. The message needs two {} for a Pair and at most one otherwise;
  // an empty message tells nothing.
  std::string_view statement, told;
};

namespace {

constexpr Key keys[] = {
    {"si", Value::Whole, "subintervals = {} ;", "[Using {} subintervals (command line)]"},
    {"meth", Value::Text, "method = {} ;", "[Method is \"{}\" (command line)]"},
    {"shm", Value::None, "share_memory yes ;", ""},
    {"nrp", Value::None, "NRP = yes ;", "[Will not reuse pivots (command line)]"},
    {"aa", Value::None, "automatic accuracy = yes ;", "[Doing automatic accuracy (command line)]"},
    {"ap", Value::Real, "accuracy percent = {} ;", "[Automatic accuracy percent set to {} (command line).]"},
    {"af", Value::Whole, "accuracy figures = {} ;", "[Automatic accuracy figures set to {} (command line).]"},
    {"ac", Value::Text, "accuracy criterion = {} ;",
     "[Automatic accuracy criterion set to {} (command line).]"},
    {"aaflsi", Value::Whole, "aaflsi = {} ;", ""},
    {"aaflsia", Value::Whole, "aaflsia = {} ;", ""},
    {"aafllast", Value::None, "aafllast = yes ;", ""},
    {"csifludexsi", Value::Whole, "csifludexsi = {} ;", " [CSIFLUDEXSI set to {} (command line)]"},
    {"csiflud", Value::Pair, "csiflud = {} ;", " [CSIFLUD set to KSINT={}, KMSTSL={} (command line)]"},
    {"tr", Value::None, "LU decompose transpose = yes ;", "[Will LU decompose transpose (command line)]"},
    {"m28", Value::None, "M28 = yes ;", "[Will use MA28 (command line)]"},
    {"nosim", Value::None, "simulation = no ;", "[Not doing a simulation (command line)]"},
    {"nps", Value::None, "postsim = no ;", "[Postsim processing suppressed (from command line)]"},
    {"udc", Value::None, "UDC file = yes ;", "[Will produce UDC file (command line).]"},
    {"steps", Value::Steps, "key-steps = {} ;", " [Steps set as {} (from command line).]"},
    {"msc", Value::Calculations, "msc = {} ;", ""},
    {"deb", Value::Whole, "", "[DEBG({}) set (from command line)]"},
    {"serv1", Value::None, "servants = 1 ;", "[Will be master with 1 servants (from command line)]"},
    {"serv2", Value::None, "servants = 2 ;", "[Will be master with 2 servants (from command line)]"},
    {"likeserv1", Value::None, "likeserv = 1 ;", ""},
    {"likeserv2", Value::None, "likeserv = 2 ;", ""},
};

// A row whose keywords match no known statement stops the build. Only the part before {} is
// tested; without {}, find gives npos and substr keeps the whole statement.
static_assert(std::ranges::all_of(keys, [](const Key& key) {
  return phrases::isKnown(key.statement.substr(0, key.statement.find("{}")));
}));

/// What is wrong with a value that should be a number that isn't negative.
std::string whyNoNumber(std::string_view value) {
  // Tested first, so that "-5" is called negative and not just unreadable; a lone "-" falls
  // through to the last answer.
  if (value.size() > 1 && value.front() == '-' && ovchtr(value)) return "negative";
  std::string refusal;
  ovctip(value, &refusal);
  // Callers come here after ovctip has refused the value, so one made of digits alone can only
  // have failed by its size. "3.5" has a point and is told as not a whole number.
  const bool isLarge = !value.empty() && value.find_first_not_of("0123456789") == std::string_view::npos;
  return isLarge ? "too large: " + refusal : "not a whole number";
}

[[noreturn]] void refuseValue(const GivenKey& given, std::string_view why, const std::string& code) {
  say("\n %% The value \"{}\" of \"-{}=\" on the command line\n  is {}.", given.value, given.key->name, why);
  fail(code);
}

void checkValue(const GivenKey& given, bool hasValue) {
  const auto& [key, word, value] = given;
  const std::string noInteger = filled("E-{} string not a positive integer", key->name);
  // Read before the kind is known; an empty result matters only to Pair and Steps.
  const std::optional<std::vector<int>> list = ovpli(value);
  switch (key->value) {
    case Value::None:
      // What counts is the "=", not the text after it: "-nrp=" is refused as well as "-nrp=no".
      if (!hasValue) return;
      say("\n %% Found {} on the command line.\n  The key \"-{}\" has no value: leave it out if you don't want what it asks "
          "for.",
          word, key->name);
      fail(filled("E-Unexpected value after \"-{}\" on command line", key->name));
    case Value::Whole:
      if (!ovctip(value)) refuseValue(given, whyNoNumber(value), noInteger);
      return;
    case Value::Real:
      if (!ovchtr(value)) refuseValue(given, "not a number", noInteger);
      return;
    case Value::Pair:
      if (!list || list->size() != 2)
        refuseValue(given, "not a pair of whole numbers", "E-Expect two integers after \"-csiflud=\"");
      return;
    case Value::Steps:
      if (!list || list->size() > 3) {
        refuseValue(given, "not a list of up to 3 whole numbers",
                    "E-Expect up to 3 integers after \"-steps=\" on command line");
      }
      return;
    case Value::Calculations: {
      constexpr std::array<std::string_view, 6> known{"1", "2", "3", "12", "13", "23"};
      if (value.empty()) fail("E-No values after -msc= on command line");
      // Compared as text, so the order of digits matters: "12" is accepted, "21" is not.
      if (std::ranges::find(known, value) == known.end())
        fail(filled("E-Unexpected value after \"msc=\" on command line:{}", value));
      return;
    }
    case Value::Text:
      return;
  }
}

/// Keys that begin alike, of which some have a meaning and others don't.
void refuseUnknown(const std::string& word, const std::string& name, bool hasValue) {
  // The two valid names with this beginning are found in the table before, so what arrives here is
  // something like "aaflsix". A missing or bad value is told ahead of the unknown name.
  if (name.starts_with("aaflsi")) {
    const std::size_t sign = word.find('=');
    if (!hasValue || !ovctip(word.substr(sign + 1))) fail("E-aaflsi string not a positive integer");
    fail(filled("E-Unexpected AAFLSI word:{}", name));
  }
  if (name.starts_with("servant")) {
    say("\n %% Found {} on the command line.\n  The program starts its servants itself:\n"
        "  -serv1, -serv2 or the statement \"servants = 2 ;\" ask for them.",
        word);
    fail(hasValue ? "E-Unexpected -servantx on command line"
                  : "E-Expect \"=\" after -servantx on command line");
  }
  fail(filled("E-Unexpected option on command line: {}", name));
}

// Fails or returns a key whose value carryOut can use as it stands. The result points into the
// constant table, so the pointer stays valid for the whole run.
GivenKey checked(const std::string& word) {
  if (!word.starts_with('-')) {
    say("\n %% Found {} on the command line.\n  It belongs to no key.", word);
    fail("E-Found unknown options on command line");
  }
  const std::size_t sign = word.find('=');
  const bool hasValue = sign != std::string::npos;
  // Capitals are accepted only before a "=": "-SI=4" finds "si", while a key without "=" must be
  // typed as it stands in the table.
  const std::string name = hasValue ? lowerCase(word.substr(1, sign - 1)) : word.substr(1);
  const Key* const key = std::ranges::find(keys, name, &Key::name);
  // Every path through refuseUnknown ends in fail; the next lines use the row and need that.
  if (key == std::end(keys)) refuseUnknown(word, name, hasValue);
  GivenKey given{key, word, hasValue ? word.substr(sign + 1) : ""};
  checkValue(given, hasValue);
  // Both "-meth" and "-meth=" arrive with an empty value and get this default, so the statement
  // has a word after its "=".
  if (name == "meth" && given.value.empty()) given.value = "gragg";
  if (name != "deb") return given;
  // Can be dereferenced without a test, since checkValue has already accepted the value as a whole
  // number.
  const int number = *ovctip(given.value);
  // The number must be an index into debg, with 0 left out.
  if (number < 1 || number >= static_cast<int>(kgdebg::debg.size())) fail("E-\"-deb=\" value out of range");
  return given;
}

/// The parts of a value that is a list.
std::vector<std::string> partsOf(const GivenKey& given) {
  // Other kinds stay one word even if the value contains blanks or commas.
  if (given.key->value != Value::Pair && given.key->value != Value::Steps) return {given.value};
  std::string list = given.value;
  std::ranges::replace(list, ',', ' ');
  return wordsOf(list);
}

}  // namespace

std::vector<GivenKey> checkKeys(const std::vector<std::string>& words) {
  std::vector<GivenKey> given;
  std::ranges::transform(words, std::back_inserter(given), checked);
  return given;
}

void carryOut(const GivenKey& given) {
  const Key& key = *given.key;
  const std::vector<std::string> parts = partsOf(given);
  // A Pair fills two places in its message; Steps are shown as typed, in one place, though the
  // statement gets them as separate words.
  if (!key.told.empty())
    messages::write(key.told, key.value == Value::Pair ? parts : std::vector{given.value});
  // This key has no statement, so it must leave before one is put together.
  if (key.name == "deb") return setDebugSwitches({*ovctip(given.value)});
  std::vector<std::string> words;
  for (const std::string& word : wordsOf(key.statement)) {
    if (word == "{}") {
      // "-csiflud=3,5" gives the words csiflud, =, 3, 5 and ;.
      words.insert(words.end(), parts.begin(), parts.end());
    } else {
      words.push_back(word);
    }
  }
  // The word as typed goes along, so that later messages can name the key instead of a line in the
  // file.
  replaceStatement(words, given.word);
}

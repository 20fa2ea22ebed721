#pragma once
// The words of the model language. A scanner is a place in a text: to look ahead, copy it.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "support/manual/references.h"

namespace language {

/// A model's own description also has comments, numbers with exponents, conditions and mappings.
enum class Dialect { Model, CommandFile };

struct Token {
  enum class Kind { Operator, Name, Integer, Real, Quoted, Label, Position, End };
  Kind kind = Kind::End;
  std::string text;
  std::size_t position = 0;  ///< of its first character

  /// Whether it is this operator or word, whatever its case.
  bool is(std::string_view word) const;
  bool isName() const { return kind == Kind::Name; }
};

/// What is wrong with a statement, and where. Thrown, it ends the reading of that statement, not the run.
struct Complaint {
  std::size_t position = 0;
  std::string message;
  std::optional<ovmanref::KnownTopic> topic = {};  ///< of the manual, if that explains more
  bool isSyntax = false;  ///< the words don't follow the form of the statement; else one of them doesn't fit
};

/// A mistake in the form of a statement.
inline Complaint syntaxError(std::size_t position, std::string message) {
  return {position, std::move(message), {}, true};
}

/// Readers call themselves for each bracket and each sign, so only so many can be open at once.
constexpr int mostOpen = 200;
Complaint tooManyBrackets(std::size_t position);

/// Tells what is wrong; where, the caller has told.
void tell(const Complaint& complaint);

class Scanner {
 public:
  Scanner(std::string_view text, Dialect dialect, std::size_t begin = 0)
      : text_(text), at_(begin), dialect_(dialect) {}

  Token next();
  Token peek() const { return Scanner(*this).next(); }
  /// Steps over the next token if it is this operator or word.
  bool accept(std::string_view word);
  /// Demands it; the message says what was expected.
  void expect(std::string_view word, std::string_view message = {});
  /// Demands a name; words that also are operators count as names here.
  Token name(std::string_view message);
  int integer(std::string_view message);
  std::string quoted(std::string_view message);

  /// Steps behind the next ";", also when what stands before it can't be read.
  void skipStatement();
  Dialect dialect() const { return dialect_; }
  std::size_t position() const { return at_; }
  /// What was read from there on, as it stands.
  std::string textSince(std::size_t begin) const { return std::string(text_.substr(begin, at_ - begin)); }

 private:
  char at(std::size_t position) const { return position < text_.size() ? text_[position] : '\0'; }
  void skipBlanks();
  Token enclosed(char quote);
  Token word();
  std::size_t numberLength() const;

  std::string_view text_;
  std::size_t at_ = 0;
  Dialect dialect_;
};

}  // namespace language

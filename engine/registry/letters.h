#pragma once
// What files tell by one letter. Memory holds enumerations, the value of each enumerator is its letter; yes
// and no are 'y' and 'n'.

#include <algorithm>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "support/statement_kind.h"

/// What condensation made of a variable.
enum class Status : char { System = 'c', Backsolved = 'b', Substituted = 's', Omitted = 'o' };

/// What condensation made of an equation.
enum class EquationStatus : char { System = 'c', Backsolving = 'b', Eliminated = 'e' };

/// How a variable tells its change: in percent, as a difference, or as one that is whole in every pass, so
/// that the latest counts.
enum class Measure : char { Percent = 'p', Change = 'c', Latest = 'n' };

/// How much of an array a statement reads or writes.
enum class ArrayPart : char {
  Whole = 's',
  Elements = 'c',  ///< some arguments are fixed at an element
  Subsets = 'S'    ///< some arguments run over subsets
};

/// What the elements of an array are. Coefficients are never texts.
enum class DataType : char { Real = 'r', Whole = 'i', Text = 'c' };

/// How much of a coefficient gets values.
enum class Assigned : char { All = 'a', Some = 's', None = 'n' };

/// Of what an update tells the change: a product of prices and quantities, or the values themselves.
enum class UpdateKind : char { Product = 'p', Change = 'c' };

/// Where a set's elements come from.
enum class SetSource : char {
  Listed = 'f',
  Periods = 'i',  ///< from a first to a last one
  Read = 'r',
  Equal = '=',  ///< the same as another's
  Expression = 'E',
  Condition = 'F',  ///< those of a set that meet a condition
  Ranked = 'R',     ///< those of a set in the order of some values
  Product = 'p'     ///< all pairs of two sets
};

/// Where a set's size comes from.
enum class SizeSource : char { Fixed = 'f', Coefficient = 'c', Periods = 'i', Elements = 'e' };

enum class SetType : char { Ordinary = 'n', Intertemporal = 'i' };

/// Where the relation between a set and its subset comes from.
enum class SubsetSource : char {
  Names = 'e',
  Numbers = 'n',  ///< on a file
  Set = 'f',      ///< made with the set itself
  Rest = 'C'      ///< what remains when a set without names is taken away
};

/// Of the model's data files; the third is text for another modelling system.
enum class FileForm : char { HeaderArray = 'h', Text = 't', OtherSystem = 'g' };

/// Of the model's data files: read, written, or for updated values only.
enum class FileOrigin : char { Old, New, ForUpdates };

/// Of the values on a text file; the last one is a spreadsheet with the names of elements.
enum class TextOrder : char { Rows, Columns, Spreadsheet, Labelled };

/// Who names the real file behind a logical one.
enum class NamedBy : char { User = 'u', Model = 'a' };

/// What a write statement is about.
enum class Written : char { Coefficient = 'c', Other = 'v' };

/// The letters of a type; none where any letter will do.
template <class T>
inline constexpr std::string_view lettersOf;
template <>
inline constexpr std::string_view lettersOf<Status> = "cbso";
template <>
inline constexpr std::string_view lettersOf<EquationStatus> = "cbe";
template <>
inline constexpr std::string_view lettersOf<Measure> = "pcn";
template <>
inline constexpr std::string_view lettersOf<DataType> = "ri";
template <>
inline constexpr std::string_view lettersOf<Assigned> = "asn";
template <>
inline constexpr std::string_view lettersOf<UpdateKind> = "pc";
template <>
inline constexpr std::string_view lettersOf<ArrayPart> = "scS";
template <>
inline constexpr std::string_view lettersOf<SetSource> = "fir=EFRp";
template <>
inline constexpr std::string_view lettersOf<SizeSource> = "fcie";
template <>
inline constexpr std::string_view lettersOf<SetType> = "ni";
template <>
inline constexpr std::string_view lettersOf<SubsetSource> = "enfC";
template <>
inline constexpr std::string_view lettersOf<FileForm> = "htg";
template <>
inline constexpr std::string_view lettersOf<NamedBy> = "ua";
template <>
inline constexpr std::string_view lettersOf<Written> = "cv";
template <>
inline constexpr std::string_view lettersOf<bool> = "yn";

template <class T>
char letterOf(T value) {
  if constexpr (std::is_same_v<T, bool>) return value ? 'y' : 'n';
  return static_cast<char>(value);
}

/// The words of a type whose values files tell by more than a letter, in the order of the values.
template <class T>
inline constexpr std::span<const std::string_view> wordsFor;
template <>
inline constexpr std::span<const std::string_view> wordsFor<StatementKind>{statementKinds};
inline constexpr std::string_view fileOrigins[] = {"old", "new", "wuv"},
                                  textOrders[] = {"row", "col", "sso", "sse"};
template <>
inline constexpr std::span<const std::string_view> wordsFor<FileOrigin>{fileOrigins};
template <>
inline constexpr std::span<const std::string_view> wordsFor<TextOrder>{textOrders};

/// How many letters tell a value on files.
template <class T>
inline constexpr int codeWidth = wordsFor<T>.empty() ? 1 : static_cast<int>(wordsFor<T>.back().size());

/// How a value stands on files.
template <class T>
std::string codeOf(T value) {
  if constexpr (wordsFor<T>.empty()) return {letterOf(value)};
  return std::string(wordsFor<T>[static_cast<std::size_t>(value)]);
}

/// Nothing where nobody knows the code.
template <class T>
std::optional<T> fromCode(std::string_view code) {
  if constexpr (!wordsFor<T>.empty()) {
    const auto found = std::ranges::find(wordsFor<T>, code);
    if (found == wordsFor<T>.end()) return std::nullopt;
    return static_cast<T>(found - wordsFor<T>.begin());
  } else {
    const char letter = code.empty() ? ' ' : code.front();
    if (!lettersOf<T>.empty() && lettersOf<T>.find(letter) == std::string_view::npos) return std::nullopt;
    if constexpr (std::is_same_v<T, bool>) return letter == 'y';
    return static_cast<T>(letter);
  }
}

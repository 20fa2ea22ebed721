#pragma once
// How statements stand on the auxiliary statement file. Each list of fields is written once and serves both
// the translator that writes the file and the program that reads it.

#include <array>
#include <cstddef>
#include <filesystem>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "harfile/record_file.h"
#include "registry/statement_file.h"

namespace axs {

inline constexpr int version = 62;  ///< of the file; the program takes no other
inline constexpr std::size_t wordsInRecord = 7499;
inline constexpr std::string_view blankLongName = " % Blank long name %";

/// One record, read or written field by field.
class Fields {
 public:
  explicit Fields(RecordReader& from) : from_(&from) { from.skip(4); }
  explicit Fields(RecordWriter& to) : to_(&to) { to.text("", 4); }

  void text(std::string& value, int width);
  /// A letter, or an enumeration by its letters; refuses those that nobody knows.
  template <class T>
  void code(T& value) {
    std::string code = codeOf(value);
    text(code, codeWidth<T>);
    const std::optional<T> known = fromCode<T>(code);
    if (!known) refuseCode(code);
    value = *known;
  }
  void integer(int& value);
  void logical(bool& value);
  /// As many numbers as the list has; a reader sizes it first.
  void integers(std::vector<int>& values);
  /// How many entries a list has.
  void size(std::vector<int>& values);

 private:
  [[noreturn]] static void refuseCode(const std::string& code);

  RecordReader* from_ = nullptr;
  RecordWriter* to_ = nullptr;
};

/// The full words of a generated statement, in items of four characters.
using Words = std::vector<std::string>;

/// One statement under its item number; submatrices go by their place.
struct Entry {
  int key = 0;
  std::variant<SetStatement, SubsetStatement, DataStatement, SubmatrixRecord, Words> statement;
};

/// All that the file tells of a model's statements. The counts of its header stand in the registry.
struct Contents {
  std::string creation;
  std::string description;                   ///< the name of the model's description
  std::array<std::vector<Entry>, 4> stages;  ///< as in Stage
};

void write(const std::filesystem::path& path, const Contents& contents);
Contents read(const std::filesystem::path& path);

// The records of each statement.
void layout(Fields& record, SetStatement& statement);
void layout(Fields& record, SubsetStatement& statement);
void layout(Fields& record, SubmatrixRecord& statement);

// A data statement takes several records; which ones depends on those before.
void headLayout(Fields& record, DataStatement& statement);
void mappingLayout(Fields& record, DataStatement& statement);  ///< only MappingWrite
void descriptionLayout(Fields& record, DataStatement& statement, int& longNameLength);
void argumentLayout(Fields& record, DataStatement& statement);  ///< only forms 'c' and 'S'

}  // namespace axs

#pragma once
// Header Array files: named arrays of texts, integers and reals, with the names of their sets and elements.
// A file is read through an index of its headers and written whole: it appears under its name when it is
// complete.

#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "harfile/record_file.h"
#include "support/store.h"

namespace ovbas1 {
/// When headers are written in version 2, which long names need.
enum class Version2 { Never, IfNeeded, Always };
inline Version2 writehav2char = Version2::Never;
inline bool writesparseha = true;                 ///< real arrays with many zeros are written sparse
inline bool echosparseheaderreadswrites = false;  ///< tell of each sparse array read or written
}  // namespace ovbas1

namespace har {

enum class Type {
  Texts,          ///< 1C
  Integers,       ///< 2I, rows by columns
  Matrix,         ///< 2R, rows by columns
  LabelledReals,  ///< RE, up to seven dimensions with the names of their sets
  PlainReals,     ///< RL, the same without names
  List            ///< of the bare layout: texts or numbers, whichever it is asked for
};

/// What is known of one argument of a labelled array.
struct Argument {
  enum class Kind {
    Known,    ///< a set whose elements are named
    Unknown,  ///< a set without names
    Element   ///< one element of a set
  };
  std::string set;
  Kind kind = Kind::Unknown;
  std::vector<std::string> elements = {};  ///< names of a known set, or the one element
  int position = 0;                        ///< of the one element in its set
};

/// A header as it stands on the file, without its values.
struct Header {
  std::string name = {};  ///< compared without regard to case
  std::string longName = {};
  Type type = Type::PlainReals;
  bool sparse = false;
  Extents sizes = {};  ///< texts: number and length; matrices: rows and columns
  int rank = 0;  ///< number of arguments of a labelled array, 7 for an array without names, 2 for the others
  std::string coefficient = {};
  std::vector<Argument> arguments = {};
  bool argumentsKnown = true;  ///< the arguments stand for all sizes above 1
  bool labelled = true;        ///< the sets of the arguments are known
};

/// Why a header can't be written as the settings ask for; empty when it can.
std::string_view reasonNotToWrite(const Header& header);

struct Integers {
  int rows = 0, columns = 1;
  std::vector<int> values;  ///< column by column
};

struct Reals {
  Extents sizes;
  std::vector<float> values;  ///< first argument fastest
};

/// Files opened and arrays read and written are told to the user when the settings say so; not while one of
/// these lives.
class Unnoticed {
 public:
  Unnoticed();
  ~Unnoticed();
  Unnoticed(const Unnoticed&) = delete;
  Unnoticed& operator=(const Unnoticed&) = delete;

 private:
  bool arrays_, openings_;  ///< what the settings said
};

/// An array of any type with all there is to know of it.
struct Array {
  Header header;
  std::variant<std::vector<std::string>, Integers, Reals> values;
};

struct Slice {
  std::string problem;  ///< why the values can't be taken; empty when they could
  int argument = 0;     ///< the one that the element belongs to
  Reals values;         ///< the size of that argument is 1
};

/// How a file is laid out. It stands in the file's header XXWT, which belongs among the first six; a file
/// without one has the bare layout.
enum class Layout {
  HeaderArray,  ///< ha
  Bare          ///< 4b: behind many names stand single records and lists, without a word on what they are
};

/// What stands behind one name of the bare layout. Reader and writer know its order.
class BareReader {
 public:
  BareReader(RecordFile& file, std::int64_t begin) : file_(&file), next_(begin) {}
  RecordReader record();  ///< behind its blanks; lives until the next call
  std::vector<std::string> texts();
  std::vector<int> integers();
  std::vector<float> reals();

 private:
  template <class Read>
  auto take(Read read);
  RecordFile* file_;
  std::int64_t next_;
  std::string bytes_;
};

class BareWriter {
 public:
  explicit BareWriter(RecordFile& file) : file_(file) {}
  BareWriter& record(const RecordWriter& content);
  BareWriter& list(const std::vector<std::string>& texts, int width);
  BareWriter& list(const std::vector<int>& values);
  BareWriter& list(const std::vector<float>& values);

 private:
  RecordFile& file_;
};

/// A Header Array file opened for reading. An array is looked at when somebody asks for it: every reader
/// fails with a message that names the file and the header when the array is missing, of another type or
/// damaged.
class Reader {
 public:
  explicit Reader(const std::filesystem::path& path);
  ~Reader();
  Reader(Reader&&) noexcept;
  Reader& operator=(Reader&&) noexcept;
  const std::filesystem::path& path() const;

  std::vector<std::string> names() const;  ///< of all headers, in the order of the file
  bool has(std::string_view name) const;
  const Header* find(std::string_view name) const;  ///< nothing when there is no such header
  const std::vector<Header>& headers() const;       ///< all, which must be sound

  Layout layout();
  /// What stands behind a name that must be there.
  BareReader bare(std::string_view name);

  std::vector<std::string> texts(std::string_view name);  ///< each as long as it is, without trailing blanks
  Integers integers(std::string_view name);
  Reals reals(std::string_view name);  ///< 2R, RE and RL

  // The same when the amount of data must be this; it is checked before anything is read.
  std::vector<std::string> texts(std::string_view name, int number);
  Integers integers(std::string_view name, int rows, int columns);
  Reals reals(std::string_view name, const Extents& sizes);  ///< sizes of 1 may stand elsewhere

  /// The values of a labelled array at one element of one of its sets.
  Slice slice(std::string_view name, std::string_view element);

  /// Whatever stands at this place among all names: a name may be there twice.
  Array array(std::size_t place);

 private:
  std::vector<std::string> texts(const Header& header);
  Integers integers(const Header& header);
  Reals reals(const Header& header);

  struct File;
  std::unique_ptr<File> file_;
};

/// A Header Array file being written under a working name, its headers in the order of the calls. close()
/// checks for double headers and gives the file its own name; a writer that is dropped before leaves nothing
/// behind.
class Writer {
 public:
  explicit Writer(const std::filesystem::path& path, Layout layout = Layout::HeaderArray);
  ~Writer();
  Writer(Writer&&) noexcept;
  Writer& operator=(Writer&&) noexcept;
  Layout layout() const;

  void texts(std::string_view name, std::string_view longName, const std::vector<std::string>& values,
             int width = 0);  ///< width 0: as long as the longest
  void integers(std::string_view name, std::string_view longName, const std::vector<int>& values,
                int rows = -1,
                int columns = 1);  ///< rows -1: as many as there are values
  void matrix(std::string_view name, std::string_view longName, const std::vector<float>& values,
              int rows = -1, int columns = 1);
  /// RE when the header names its arguments or its type says so, else RL. Takes name, long name, coefficient,
  /// sizes and arguments.
  void reals(const Header& header, const std::vector<float>& values);
  // An array, or in the bare layout a mere list.
  void list(std::string_view name, std::string_view longName, const std::vector<std::string>& values,
            int width);
  void list(std::string_view name, std::string_view longName, const std::vector<int>& values);
  void list(std::string_view name, std::string_view longName, const std::vector<float>& values);
  /// Begins a name of the bare layout, which has four letters.
  BareWriter bare(std::string_view name);

  bool has(std::string_view name) const;  ///< whether this header has been written
  /// An array as it was read, in the form that the settings ask for.
  void write(const Array& array);
  /// Copies one array from another file.
  void copy(Reader& from, std::string_view name);
  void close();

 private:
  struct File;
  std::unique_ptr<File> file_;
};

}  // namespace har

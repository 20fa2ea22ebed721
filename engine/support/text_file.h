#pragma once
// Text files that the program reads and writes, line by line.

#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

#include "support/constants.h"
#include "support/files.h"
#include "support/messages.h"

/// Whether a file begins like a text; one that isn't there does too.
bool isText(const std::filesystem::path& name);

class TextFile {
 public:
  enum class Mode {
    Read,
    Create,  ///< a result: appears under its name when it is closed, and not at all when it is dropped
    Append   ///< goes on after the last line of an existing file, which may lack its end
  };

  /// Opens the file. False when that can't be done; the user has been told why.
  bool open(const std::filesystem::path& name, Mode mode, int width = constants::lineWidth);
  bool isOpen() const { return file_ != nullptr; }
  const std::filesystem::path& name() const { return name_; }

  /// The next line without its end; false after the last one.
  bool readLine(std::string& line);
  int line() const { return line_; }  ///< number of the last line read
  void rewind();
  /// What is written from here on can be taken back: cutBack() ends the file at a mark again.
  long mark() const { return std::ftell(file_.get()); }
  void cutBack(long mark);

  /// Writes a message, broken into lines that fit the file's width.
  template <class... Values>
  void say(messages::Text<std::type_identity_t<Values>...> text, const Values&... values) {
    for (const std::string& line : messages::lines(text.text, {messages::shown(values)...}, width_))
      writeLine(line);
  }
  /// Writes one line as it is.
  void writeLine(std::string_view line);

  void close();  ///< the file is whole
  /// A new file that isn't stays under its working name, and the user is told.
  void keepIncomplete();
  /// Lets keepIncomplete() replace a file that an earlier run has left so.
  void makeLasting() { new_.makeLasting(); }

 private:
  struct Closer {
    void operator()(std::FILE* file) const { std::fclose(file); }
  };
  void skipByteOrderMark();
  void endLastLine();
  void finish();
  NewFile new_;  // outlives the open stream
  std::unique_ptr<std::FILE, Closer> file_;
  std::filesystem::path name_;
  int width_ = constants::lineWidth;
  int line_ = 0;
};

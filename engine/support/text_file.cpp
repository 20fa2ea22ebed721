// Text files, line by line.

#include "support/text_file.h"

#include <unistd.h>

#include <cerrno>

#include "support/failure.h"

namespace fs = std::filesystem;

/// No line of a text is longer.
constexpr std::size_t longestLine = 100'000'000;

// Only a zero byte in what startOf() gives makes the file no text.
bool isText(const fs::path& name) {
  return startOf(placeOf(name)).find('\0') == std::string::npos;
}

bool TextFile::open(const fs::path& name, Mode mode, int width) {
  // The old stream must be closed before the new file behind it is let go.
  file_.reset();
  new_ = {};
  if (mode == Mode::Create) new_ = NewFile(name);
  const fs::path place = mode == Mode::Create ? new_.place() : placeOf(name);
  const char* const how = mode == Mode::Read ? "r" : mode == Mode::Create ? "w" : "r+";
  // On Linux, fopen() opens a directory for reading without complaint, so the error is set by
  // hand.
  if (std::error_code ignored; fs::is_directory(place, ignored)) {
    errno = EISDIR;
  } else {
    file_.reset(std::fopen(place.c_str(), how));
  }
  if (!file_) {
    tellNotOpened(name, mode == Mode::Create, errno);
    return false;
  }
  if (mode == Mode::Read) skipByteOrderMark();
  // Must be set before endLastLine(), whose messages use it.
  name_ = name;
  if (mode == Mode::Append) endLastLine();
  width_ = width;
  tellOpened(mode == Mode::Read     ? "Opened, as text, existing file"
             : mode == Mode::Create ? "Opened new text file"
                                    : "Opened, for writing, text file",
             name);
  return true;
}

bool TextFile::readLine(std::string& line) {
  line.clear();
  ++line_;
  int c = 0;
  while ((c = std::getc(file_.get())) != EOF && c != '\n') {
    line += static_cast<char>(c);
    if (line.size() <= longestLine) continue;
    ::say("\n %% Line {} of the file \b'{}'\b has no end.", line_, name_.string());
    fail("E-Line too long");
  }
  if (std::ferror(file_.get())) ovrerr(name_);
  if (line.ends_with('\r')) line.pop_back();
  // A last line without an end still counts: "a\nb" gives "a", then "b", then false.
  return c != EOF || !line.empty();
}

void TextFile::rewind() {
  line_ = 0;
  std::rewind(file_.get());
  skipByteOrderMark();
}

/// Some editors begin a text with it. What comes through a pipe can be looked at, but not read again.
void TextFile::skipByteOrderMark() {
  constexpr std::string_view mark = "\xEF\xBB\xBF";
  const int first = std::getc(file_.get());
  char rest[2] = {};
  if (first != static_cast<unsigned char>(mark.front())) {
    // One byte can be put back even on a pipe; rewinding is left for files whose first byte fits
    // the mark and whose next ones don't.
    std::ungetc(first, file_.get());
  } else if (std::fread(rest, 1, 2, file_.get()) != 2 || std::string_view(rest, 2) != mark.substr(1)) {
    std::rewind(file_.get());
  }
}

/// Some editors leave the last line open, or put a Control-Z at the end, behind which nothing may follow.
void TextFile::endLastLine() {
  std::string text;
  for (int c = 0; (c = std::getc(file_.get())) != EOF;) text += static_cast<char>(c);
  if (std::ferror(file_.get())) ovrerr(name_);
  // "a\n", Control-Z and a line end become "a\n"; without a Control-Z nothing is cut.
  if (const std::size_t last = text.find_last_not_of(" \t\r\n");
      last != std::string::npos && text[last] == '\x1a')
    text.resize(last);
  // Needed even when nothing is cut: a stream must be positioned between reading and writing.
  cutBack(std::ssize(text));
  if (!text.empty() && text.back() != '\n') writeLine("");
}

void TextFile::cutBack(long mark) {
  // fseek() comes first, since it also writes out the buffer; text still waiting there would
  // otherwise land behind the cut.
  if (std::fseek(file_.get(), mark, SEEK_SET) != 0 || ftruncate(fileno(file_.get()), mark) != 0)
    ovwerr(name_);
}

void TextFile::writeLine(std::string_view line) {
  std::fwrite(line.data(), 1, line.size(), file_.get());
  // The stream remembers a failure of fwrite() above, so one look at the end is enough.
  if (std::putc('\n', file_.get()) == EOF || std::ferror(file_.get())) ovwerr(name_);
}

void TextFile::finish() {
  // Released first, so that the stream isn't closed twice. Buffered text is written by fclose(),
  // whose failure is therefore a failed write.
  if (file_ && std::fclose(file_.release()) != 0) ovwerr(name_);
}

void TextFile::close() {
  finish();
  // Comes after finish(), so that the name goes to a file whose text has been written out.
  new_.keep();
}

void TextFile::keepIncomplete() {
  finish();
  new_.keepIncomplete();
}

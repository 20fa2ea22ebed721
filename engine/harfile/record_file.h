#pragma once
// Binary files of records, each framed by its length in bytes (4 bytes, little-endian) before and after.
// Files of older programs, whose lengths take one to four bytes, can be read too.

#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

/// The bytes of one record, taken apart from the front. Asking for more than the record holds is a failure
/// that names the file.
class RecordReader {
 public:
  RecordReader(std::string_view bytes, const std::filesystem::path& file) : bytes_(bytes), file_(&file) {}
  std::string text(std::size_t length);
  std::int32_t integer();
  float real();
  bool logical();
  void skip(std::size_t length);
  std::size_t left() const { return bytes_.size() - at_; }
  /// Copies this many bytes out of the record.
  void copy(void* target, std::size_t bytes);
  /// The next bytes as they stand; they live as long as the record.
  std::string_view take(std::size_t length);

 private:
  std::string_view bytes_;
  std::size_t at_ = 0;
  const std::filesystem::path* file_;
};

/// A record being put together.
class RecordWriter {
 public:
  RecordWriter& text(std::string_view value, std::size_t length);  ///< padded or cut to the length
  RecordWriter& integer(std::int64_t value);
  RecordWriter& real(float value) { return copy(&value, sizeof value); }
  RecordWriter& logical(bool value);
  RecordWriter& copy(const void* source, std::size_t bytes);
  void clear() { bytes_.clear(); }
  const std::string& bytes() const { return bytes_; }

 private:
  std::string bytes_;
};

/// One open record file. Reading and writing go on where the last record ended; a write cuts off all that
/// followed.
class RecordFile {
 public:
  enum class Mode { Read, Create };
  RecordFile() = default;
  RecordFile(const std::filesystem::path& path, Mode mode);
  ~RecordFile();
  RecordFile(RecordFile&& other) noexcept;
  RecordFile& operator=(RecordFile&& other) noexcept;

  bool isOpen() const { return file_ != nullptr; }
  const std::filesystem::path& path() const { return path_; }
  /// The next record, or no more than its first bytes; false at the end of the file. A record cut off or
  /// framed wrongly is a failure, and nothing larger than the file is ever allocated for it.
  bool read(std::string& bytes, std::size_t atMost = std::string::npos);
  void write(const RecordWriter& record) { write(record.bytes()); }
  void write(std::string_view bytes) { write(bytes, {}); }
  /// Writes one record from two pieces, so that a large one needn't be put together first.
  void write(std::string_view start, std::string_view rest);
  void rewind() { seek(packed_ ? 1 : 0); }
  std::int64_t position() const { return at_; }
  std::int64_t size() const { return size_; }
  void seek(std::int64_t position);  ///< to a place that position() gave
  void truncate();                   ///< cuts off all that follows the current position
  void close();                      ///< fails when what was written can't be stored

 private:
  enum class Doing { Nothing, Reading, Writing };
  void turnTo(Doing next);
  std::int64_t length();
  struct Frame {
    std::string before, after;
  };
  Frame frame(std::int64_t length) const;
  void get(void* target, std::size_t bytes);
  void put(const void* source, std::size_t bytes);

  std::FILE* file_ = nullptr;
  std::vector<char> buffer_;  ///< for writing; the stream's own is smaller than a record
  std::filesystem::path path_;
  std::int64_t at_ = 0;
  std::int64_t size_ = 0;
  Doing doing_ = Doing::Nothing;
  bool packed_ = false;  ///< lengths take one to four bytes
};

/// Tells the user that a file doesn't hold what it should, and fails.
[[noreturn]] void failDamaged(const std::filesystem::path& file, std::string_view code = "E--READ ERROR");

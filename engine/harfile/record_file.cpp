// Record files: the physical layer under every binary file of the system. Lengths that a file claims are
// compared with the size it has before anything is allocated or read.

#include "harfile/record_file.h"

#include <unistd.h>

#include <algorithm>
#include <bit>
#include <cerrno>
#include <cstring>
#include <limits>
#include <utility>

#include "support/failure.h"
#include "support/files.h"
#include "support/messages.h"
#include "support/settings.h"

namespace {
constexpr std::size_t bufferSize = 1 << 16;  // two of the longest records that the system writes

/// A file with packed lengths begins with this byte, and a Header Array file then with a record of 4 bytes.
constexpr unsigned char packedStart[] = {0xFD, 4 << 2};

/// A packed length: the two lowest bits tell how many bytes follow the first one.
std::string packed(std::int64_t length) {
  const int more = length < 1 << 6 ? 0 : length < 1 << 14 ? 1 : length < 1 << 22 ? 2 : 3;
  std::string bytes;
  for (std::int64_t left = length << 2 | more; std::ssize(bytes) <= more; left >>= 8)
    bytes += static_cast<char>(left & 0xFF);
  return bytes;
}
}  // namespace

static_assert(std::endian::native == std::endian::little, "records are written as they stand in memory");

void failDamaged(const std::filesystem::path& file, std::string_view code) {
  say("\n %% The file {}\n    is damaged, or isn't a file of the kind expected.", file.string());
  fail(code);
}

std::string_view RecordReader::take(std::size_t length) {
  if (length > left()) failDamaged(*file_, "E--END OF FILE DURING READ");
  const std::string_view taken = bytes_.substr(at_, length);
  at_ += length;
  return taken;
}

std::string RecordReader::text(std::size_t length) {
  return std::string(take(length));
}

void RecordReader::copy(void* target, std::size_t bytes) {
  const std::string_view taken = take(bytes);
  if (bytes > 0) std::memcpy(target, taken.data(), bytes);
}

std::int32_t RecordReader::integer() {
  std::int32_t value;
  copy(&value, sizeof value);
  return value;
}

float RecordReader::real() {
  float value;
  copy(&value, sizeof value);
  return value;
}

bool RecordReader::logical() {
  return integer() != 0;
}

void RecordReader::skip(std::size_t length) {
  take(length);
}

RecordWriter& RecordWriter::copy(const void* source, std::size_t bytes) {
  if (bytes > 0) bytes_.append(static_cast<const char*>(source), bytes);
  return *this;
}

RecordWriter& RecordWriter::text(std::string_view value, std::size_t length) {
  bytes_.append(value.substr(0, length));
  bytes_.append(length - std::min(length, value.size()), ' ');
  return *this;
}

RecordWriter& RecordWriter::integer(std::int64_t value) {
  require(std::in_range<std::int32_t>(value), "E-Number too large for a record");
  const auto stored = static_cast<std::int32_t>(value);
  return copy(&stored, sizeof stored);
}

RecordWriter& RecordWriter::logical(bool value) {
  return integer(value ? 1 : 0);
}

RecordFile::RecordFile(const std::filesystem::path& path, Mode mode) : path_(path) {
  // The run reads its own files by name while they still have a working name.
  const std::filesystem::path place = mode == Mode::Create ? path : placeOf(path);
  std::error_code wrong;  // also where a folder, a device or a pipe stands: it has no size
  if (mode == Mode::Read) size_ = static_cast<std::int64_t>(std::filesystem::file_size(place, wrong));
  if (!wrong) file_ = std::fopen(place.c_str(), mode == Mode::Read ? "rb" : "w+b");
  if (file_ == nullptr) {
    tellNotOpened(path, mode == Mode::Create, wrong ? wrong.value() : errno);
    fail("E-Unable to open file");
  }
  if (mode == Mode::Create) {  // long records are read past the stream's buffer, but written through it
    buffer_.resize(bufferSize);
    std::setvbuf(file_, buffer_.data(), _IOFBF, bufferSize);
    return;
  }
  unsigned char start[sizeof packedStart] = {};
  packed_ =
      std::fread(start, 1, sizeof start, file_) == sizeof start && std::ranges::equal(start, packedStart);
  if (packed_ && settings.echoOpenings) say("[Reading Lahey file \b\"{}\".]", path.string());
  rewind();
}

RecordFile::~RecordFile() {
  if (file_ != nullptr) std::fclose(file_);
}

RecordFile::RecordFile(RecordFile&& other) noexcept {
  *this = std::move(other);
}

RecordFile& RecordFile::operator=(RecordFile&& other) noexcept {
  std::swap(file_, other.file_);
  std::swap(buffer_, other.buffer_);
  std::swap(path_, other.path_);
  std::swap(at_, other.at_);
  std::swap(size_, other.size_);
  std::swap(doing_, other.doing_);
  std::swap(packed_, other.packed_);
  return *this;
}

/// Between reading and writing the stream has to find its place anew.
void RecordFile::turnTo(Doing next) {
  if (doing_ == next) return;
  if (fseeko(file_, at_, SEEK_SET) != 0) ovrerr(path_);
  doing_ = next;
}

void RecordFile::get(void* target, std::size_t bytes) {
  if (bytes == 0 || std::fread(target, 1, bytes, file_) == bytes) return;
  if (std::ferror(file_)) ovrerr(path_);
  failDamaged(path_, "E--END OF FILE DURING READ");
}

void RecordFile::put(const void* source, std::size_t bytes) {
  if (bytes > 0 && std::fwrite(source, 1, bytes, file_) != bytes) ovwerr(path_);
}

std::int64_t RecordFile::length() {
  std::uint32_t length = 0;
  if (!packed_) {
    get(&length, sizeof length);
    return static_cast<std::int32_t>(length);
  }
  get(&length, 1);
  get(reinterpret_cast<char*>(&length) + 1, length & 3);
  return length >> 2;
}

/// The bytes before and after a record. Behind it a packed length stands backwards, and counts itself.
RecordFile::Frame RecordFile::frame(std::int64_t length) const {
  std::string bytes(4, ' ');
  if (!packed_) {
    std::memcpy(bytes.data(), &length, bytes.size());
    return {bytes, bytes};
  }
  bytes = packed(length);
  std::string after = packed(length + std::ssize(bytes));
  std::ranges::reverse(after);
  return {bytes, after};
}

bool RecordFile::read(std::string& bytes, std::size_t atMost) {
  if (at_ >= size_) return false;
  turnTo(Doing::Reading);
  doing_ = Doing::Nothing;  // until the record is whole, the stream isn't where at_ says
  const std::int64_t length = this->length();
  const auto [before, after] = frame(length);
  const std::int64_t whole = std::ssize(before) + length + std::ssize(after);
  if (length < 0 || whole > size_ - at_) failDamaged(path_, "E--END OF FILE DURING READ");
  const std::size_t wanted = std::min(static_cast<std::size_t>(length), atMost);
  bytes.resize(wanted);
  get(bytes.data(), wanted);
  const std::int64_t rest = length - static_cast<std::int64_t>(wanted);
  if (rest > 0 && fseeko(file_, rest, SEEK_CUR) != 0) ovrerr(path_);
  std::string found(after.size(), ' ');
  get(found.data(), found.size());
  if (found != after) failDamaged(path_);
  at_ += whole;
  doing_ = Doing::Reading;
  return true;
}

void RecordFile::write(std::string_view start, std::string_view rest) {
  require(std::in_range<std::int32_t>(start.size() + rest.size()), "E-Record too long");
  turnTo(Doing::Writing);
  if (at_ < size_) truncate();
  const auto length = static_cast<std::int32_t>(start.size() + rest.size());
  put(&length, sizeof length);
  put(start.data(), start.size());
  put(rest.data(), rest.size());
  put(&length, sizeof length);
  at_ += length + std::int64_t{8};
  size_ = at_;
}

void RecordFile::seek(std::int64_t position) {
  require(position >= 0 && position <= size_, "E-Bad file position");
  at_ = position;
  doing_ = Doing::Nothing;
}

void RecordFile::truncate() {
  if (std::fflush(file_) != 0 || ftruncate(fileno(file_), at_) != 0) ovwerr(path_);
  size_ = at_;
}

void RecordFile::close() {
  if (file_ != nullptr && std::fclose(std::exchange(file_, nullptr)) != 0) ovwerr(path_);
}

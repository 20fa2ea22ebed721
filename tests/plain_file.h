/*
 * Splits a whole binary file into records when constructed and files them under the names that
 * precede them. The readers then find a header by name and pick numbers or texts out of its kept
 * bytes at fixed offsets. The caller chooses the reader that fits the header's layout; a missing
 * name or a frame whose two lengths differ throws.
 */
#pragma once
// Reads a binary file record by record, from the description of the format alone: what the engine writes is
// tested with other code than its own.

#include <cstdint>
#include <cstring>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

class PlainFile {
 public:
  /// What follows the record with a name, up to the next name.
  struct Header {
    std::string name;
    std::vector<std::string> records;
  };

  explicit PlainFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) throw std::runtime_error("no file " + path);
    std::stringstream content;
    content << file.rdbuf();
    const std::string bytes = content.str();
    for (std::size_t at = 0; at < bytes.size();) {
      // The length stands in four bytes before and again after the contents, so a record of 6
      // bytes takes up 14 in the file.
      const auto length = static_cast<std::size_t>(integer(bytes, at));
      std::string record = bytes.substr(at + 4, length);
      if (integer(bytes, at + 4 + length) != static_cast<int>(length)) throw std::runtime_error("bad frame");
      at += length + 8;
      // Four blanks mark a record as data of the latest name, so the file has to begin with a
      // name; any other record opens a new header.
      if (record.substr(0, 4) == "    ") {
        headers_.back().records.push_back(std::move(record));
      } else {
        headers_.push_back({trimmed(record), {}});
      }
    }
  }

  const std::vector<Header>& headers() const { return headers_; }
  bool has(const std::string& name) const {
    for (const Header& header : headers_) {
      if (header.name == name) return true;
    }
    return false;
  }
  const std::vector<std::string>& records(const std::string& name) const {
    for (const Header& header : headers_) {
      if (header.name == name) return header.records;
    }
    throw std::runtime_error("no header " + name);
  }

  // Arrays with a type, of the first version: 1C, 2I, and 2R, RE or RL.
  std::string longName(const std::string& name) const { return trimmed(records(name)[0].substr(10, 70)); }
  std::vector<std::string> texts(const std::string& name) const {
    const auto& all = records(name);
    return textsIn(all, 1, static_cast<std::size_t>(integer(all[0], 88)));
  }
  std::vector<int> integers(const std::string& name) const { return matrix<int>(records(name)); }
  std::vector<float> reals(const std::string& name) const {
    const auto& all = records(name);
    const std::string type = all[0].substr(4, 2);
    if (type == "2R") return matrix<float>(all);
    std::size_t next = 1;
    if (type == "RE") {
      // The first record here holds the number of groups. Each group begins with a record that
      // tells at byte 4 how many records it takes, itself included, and is skipped as a whole.
      int groups = integer(all[next++], 4);
      for (; groups > 0; --groups) next += static_cast<std::size_t>(integer(all[next], 4));
    }
    std::size_t size = 1;
    for (std::size_t k = 0; k < 7; ++k) size *= static_cast<std::size_t>(integer(all[0], 84 + 4 * k));
    std::vector<float> values;
    if (all[0].substr(6, 4) == "FULL") {
      // Values stand in every second record. The first two are skipped, and the step of 2 passes
      // over the record between one block of values and the next.
      for (next += 2; next < all.size(); next += 2) append(values, all[next], 8);
      return values;
    }
    // Places that the records do not mention stay 0.
    values.resize(size);
    for (++next; next < all.size(); ++next) {
      const auto here = static_cast<std::size_t>(integer(all[next], 12));
      for (std::size_t i = 0; i < here; ++i) {
        // Places come first, counted from 1, and then as many values: with here = 2 the places are
        // at bytes 16 and 20 and their values at 24 and 28.
        const auto place = static_cast<std::size_t>(integer(all[next], 16 + 4 * i));
        values.at(place - 1) = real(all[next], 16 + 4 * (here + i));
      }
    }
    return values;
  }

  // Lists of the bare layout: number k, from 0, behind so many other records.
  std::vector<int> integerList(const std::string& name, int k = 0, std::size_t behind = 0) const {
    return list<int>(records(name), k, behind);
  }
  std::vector<float> realList(const std::string& name, int k = 0, std::size_t behind = 0) const {
    return list<float>(records(name), k, behind);
  }
  std::vector<std::string> textList(const std::string& name, std::size_t width) const {
    return textsIn(records(name), 0, width);
  }

  static int integer(const std::string& bytes, std::size_t at) {
    std::int32_t value = 0;
    std::memcpy(&value, bytes.substr(at, 4).data(), 4);
    return value;
  }
  static float real(const std::string& bytes, std::size_t at) {
    float value = 0;
    std::memcpy(&value, bytes.substr(at, 4).data(), 4);
    return value;
  }

 private:
  static std::string trimmed(const std::string& text) {
    return text.substr(0, text.find_last_not_of(' ') + 1);
  }

  template <class T>
  static void append(std::vector<T>& values, const std::string& record, std::size_t from) {
    const std::size_t before = values.size(), here = (record.size() - from) / 4;
    values.resize(before + here);
    if (here > 0) std::memcpy(values.data() + before, record.data() + from, 4 * here);
  }
  template <class T>
  static std::vector<T> matrix(const std::vector<std::string>& records) {
    std::vector<T> values;
    for (std::size_t i = 1; i < records.size(); ++i) append(values, records[i], 32);
    return values;
  }
  template <class T>
  static std::vector<T> list(const std::vector<std::string>& records, int k, std::size_t at) {
    // The number at byte 4 tells how many records remain in the list, counting this one. On the
    // first record that is the whole list, so adding it leads to the next list.
    for (; k > 0; --k) at += static_cast<std::size_t>(integer(records.at(at), 4));
    std::vector<T> values;
    for (int left = integer(records.at(at), 4); left > 0; --left) append(values, records.at(at++), 16);
    return values;
  }
  static std::vector<std::string> textsIn(const std::vector<std::string>& records, std::size_t at,
                                          std::size_t width) {
    std::vector<std::string> texts;
    for (int left = integer(records.at(at), 4); left > 0; --left, ++at) {
      // Byte 12 holds the number of texts in this record; they follow from byte 16, each padded to
      // the given width.
      for (int i = 0; i < integer(records.at(at), 12); ++i)
        texts.push_back(trimmed(records[at].substr(16 + width * static_cast<std::size_t>(i), width)));
    }
    return texts;
  }

  std::vector<Header> headers_;
};

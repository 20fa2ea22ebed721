#pragma once
// The index of a Header Array file: what stands at every header, and where its values begin.

#include <string>
#include <vector>

#include "harfile/header_array.h"
#include "harfile/record_file.h"

namespace har {

/// Where the records with the values of one header lie.
struct Place {
  std::int64_t begin = 0, end = 0;
};

struct Index {
  std::vector<Header> headers;
  std::vector<Place> places;  ///< one a header
};

/// Reads the header records of the whole file and steps over the values.
Index readIndex(RecordFile& file);

/// The next record, which must begin with blanks, behind them.
RecordReader nextRecord(RecordFile& file, std::string& bytes);

/// The records of one data part. Each tells how many are still to come, its own counted.
class Part {
 public:
  explicit Part(RecordFile& file) : file_(file) {}
  RecordReader next();  ///< behind the count; lives until the next call
  bool more() const { return left_ > 1; }

 private:
  RecordFile& file_;
  std::string bytes_;
  int left_ = 0;
};

/// A list of texts, without their trailing blanks. Width 0: as wide as the records show.
std::vector<std::string> readTexts(RecordFile& file, int number, int width);

/// What holds in every sound file; otherwise the file is damaged.
void expect(bool holds, const RecordFile& file, std::string_view code = "E--READ ERROR");

}  // namespace har

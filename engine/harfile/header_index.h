#pragma once
// The index of a Header Array file: the names of its arrays and the places of their records. What an array is
// shows when somebody asks for it, so one that can't be read does no harm to the others.

#include <string>
#include <vector>

#include "harfile/header_array.h"
#include "harfile/record_file.h"

namespace har {

/// Where the records of one array lie, behind the one with its name.
struct Place {
  std::string name;
  std::int64_t begin = 0, end = 0;
};

/// Steps over all records of the file.
std::vector<Place> readIndex(RecordFile& file);

/// What precedes the values of an array. The file then stands at the first record with values.
Header readHeader(RecordFile& file, const Place& place);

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

/// A list of texts, without their trailing blanks. Number -1 and width 0: as the records show.
std::vector<std::string> readTexts(RecordFile& file, int number, int width);

/// What holds in every sound array; otherwise it can't be read, for this reason.
void expect(bool holds, const RecordFile& file, std::string_view code = "E--READ ERROR",
            std::string_view reason = "is damaged");

}  // namespace har

#pragma once
// Room for the entries of a block while its pivots are chosen. It stays from one analysis to the next, so
// that only the first ones have to find out how much they need.

#include <cstdint>
#include <vector>

namespace lu {

/// When the room is full it can be packed before it grows.
enum class Packing { Never, Few, Always };

struct RoomSettings {
  std::int64_t start = 0;  ///< entries that it has place for at first; 0: twice those of the matrix
  Packing packing = Packing::Never;
  float growth = 1.25F;  ///< new size relative to what is needed
  bool operator==(const RoomSettings&) const = default;
};

class Room {
 public:
  /// The entries of rows, or of columns, line by line with gaps between them.
  struct Lines {
    std::vector<int> crossing, place;
    std::vector<float> value;  ///< columns only
  };
  Lines rows, columns;

  RoomSettings settings;
  bool silent = false;  ///< for analyses that the user doesn't know of

  /// Begins an analysis of a matrix with this many entries.
  void begin(std::int64_t entries, int size);
  /// Notes how many places an analysis would have taken so far if nothing had ever been packed.
  void note(std::int64_t places);
  /// Whether lines should be packed now; they have to be told to pack when it answers yes.
  bool packsFirst();
  /// Makes place for this many entries, at most `most`.
  void grow(std::int64_t needed, std::int64_t most);
  /// Gives the memory back; what has been needed stays known.
  void release();

  std::int64_t size() const { return size_; }
  std::int64_t needed() const { return needed_; }    ///< by the analysis that began last
  std::int64_t largest() const { return largest_; }  ///< by any of them
  int timesGrown() const { return timesGrown_; }
  int timesPacked() const { return timesPacked_; }

  double growing = 0, packing = 0;  ///< seconds of processor time that it took

 private:
  void resize(std::int64_t size);

  std::int64_t size_ = 0, needed_ = 0, largest_ = 0;
  int timesGrown_ = 0, timesPacked_ = 0;
};

}  // namespace lu

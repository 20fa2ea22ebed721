#pragma once
// Values of the model's coefficients and variables. Generated code knows each array's type and rank and uses Array;
// everything that reaches values by number uses View.

#include <array>
#include <cassert>
#include <cstdint>
#include <vector>

#include "support/store.h"

/// The values of one coefficient or variable: positions count from one, the first argument runs fastest.
template <class T, int Rank>
class Array {
 public:
  void allocate(const std::array<int, Rank>& sizes, T fill) {
    sizes_ = sizes;
    std::int64_t total = 1;
    for (int size : sizes) total *= size;
    values_.assign(static_cast<std::size_t>(total), fill);
  }
  void release() { values_ = {}, sizes_ = {}; }

  template <class... Positions>
  T& operator()(Positions... positions) {
    static_assert(sizeof...(Positions) == Rank);
    return values_[at(positions...)];
  }
  template <class... Positions>
  const T& operator()(Positions... positions) const {
    static_assert(sizeof...(Positions) == Rank);
    return values_[at(positions...)];
  }

  int size(int k) const { return sizes_[static_cast<std::size_t>(k - 1)]; }
  T* data() { return values_.data(); }
  std::int64_t count() const { return static_cast<std::int64_t>(values_.size()); }

 private:
  template <class... Positions>
  std::size_t at(Positions... positions) const {
    const std::array<int, Rank> position{positions...};
    std::size_t offset = 0;
    for (std::size_t k = Rank; k-- > 0;) {
      assert(position[k] >= 1 && position[k] <= sizes_[k]);
      offset = offset * static_cast<std::size_t>(sizes_[k]) + static_cast<std::size_t>(position[k] - 1);
    }
    return offset;
  }

  std::array<int, Rank> sizes_{};
  std::vector<T> values_;
};

/// Any coefficient or variable, reached by its number: type, rank, extents and where the values lie. Good until the
/// next allocation.
struct View {
  char type = ' ';  ///< 'r' real, 'i' integer, ' ' no array
  int rank = 0;
  Extents sizes;
  void* values = nullptr;

  explicit operator bool() const { return values != nullptr; }
  std::int64_t count() const { return sizes.product(); }
  float* reals() const { return static_cast<float*>(values); }
  int* integers() const { return static_cast<int*>(values); }
};

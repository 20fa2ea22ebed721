#pragma once
// Values of the model's coefficients and variables. Generated code knows each array's type and rank and uses
// Array and Values; everything that reaches values by number uses View.

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>
#include <cstdint>
#include <type_traits>
#include <vector>

#include "registry/letters.h"
#include "support/allocation.h"
#include "support/failure.h"
#include "support/store.h"

/// Any coefficient or variable, reached by its number: type, rank, extents and where the values lie. Good
/// until the next allocation.
struct View {
  DataType type = DataType::Real;
  int rank = 0;  ///< 0: no array
  Extents sizes;
  void* values = nullptr;

  explicit operator bool() const { return rank > 0; }
  std::int64_t count() const { return sizes.product(); }
  float* reals() const { return static_cast<float*>(values); }
  int* integers() const { return static_cast<int*>(values); }
};

/// Where the values of one array lie, as the loops of a statement use them. Positions count from one, the
/// first argument runs fastest. Good until the next allocation.
template <class T, int Rank>
class Values {
 public:
  Values(T* values, const Extents& sizes) : values_(values) {
    for (int k = 0; k < Rank; ++k) sizes_[k] = sizes(k + 1);
  }

  template <class... Positions>
  T& operator()(Positions... positions) const {
    static_assert(sizeof...(Positions) == Rank);
    const std::array<int, Rank> position{positions...};
    std::ptrdiff_t offset = 0;
    for (std::size_t k = Rank; k-- > 0;) {
      assert(position[k] >= 1 && position[k] <= sizes_[k]);
      offset = offset * sizes_[k] + (position[k] - 1);
    }
    return values_[offset];
  }

 private:
  T* values_;
  std::array<std::ptrdiff_t, Rank> sizes_{};
};

/// The room of one array, whatever its type and rank. An array without elements is allocated all the same.
class Storage {
 public:
  virtual void allocate(const Extents& sizes, float fill) = 0;
  virtual void release() = 0;
  virtual View view() = 0;  ///< empty while there is no room

 protected:
  constexpr Storage() = default;
  ~Storage() = default;
};

/// The values of one coefficient or variable. One without arguments has a single element.
template <class T, int Rank>
class Array final : public Storage {
 public:
  constexpr Array() = default;

  void allocate(const Extents& sizes, float fill) override {
    allocation::assign(values_, sizes.product(), asValue(fill));
    sizes_ = sizes;
    allocated_ = true;
  }
  void release() override {
    values_ = {};
    allocated_ = false;
  }
  View view() override {
    if (!allocated_) return {};
    return {std::is_same_v<T, float> ? DataType::Real : DataType::Whole, Rank, sizes_, values_.data()};
  }

  /// The values for the loops of a statement. A statement that runs before its arrays are there is a fault of
  /// the program.
  Values<T, Rank> values() {
    require(allocated_, "E-No room for the values of a coefficient or variable");
    return {values_.data(), sizes_};
  }
  /// The one element of a coefficient or variable without arguments.
  T& value() { return values()(1); }

  template <class... Positions>
  T& operator()(Positions... positions) {
    return values()(positions...);
  }

 private:
  static T asValue(float fill) {
    if constexpr (std::is_same_v<T, int>) {
      constexpr float most = 2147483520.0F;  // the largest real that is a whole number of 32 bits
      fill = std::isnan(fill) ? 0 : std::clamp(fill, -most, most);
    }
    return static_cast<T>(fill);
  }

  std::vector<T> values_;
  Extents sizes_;
  bool allocated_ = false;
};

#pragma once
// Containers that count from one, as the model, its files and the messages do.

#include <array>
#include <cassert>
#include <cstdint>
#include <type_traits>
#include <vector>

/// A growing array whose first element is number 1. Debug builds check every index.
template <class T>
class Store {
 public:
  using Element = std::conditional_t<std::is_same_v<T, bool>, unsigned char, T>;

  Store() = default;
  explicit Store(std::int64_t size, const T& value = T()) : values_(size, value) {}

  Element& operator()(std::int64_t i) {
    assert(i >= 1 && i <= size());
    return values_[i - 1];
  }
  const Element& operator()(std::int64_t i) const {
    assert(i >= 1 && i <= size());
    return values_[i - 1];
  }

  int size() const { return static_cast<int>(values_.size()); }
  bool empty() const { return values_.empty(); }
  void resize(std::int64_t size, const T& value = T()) { values_.resize(size, value); }
  void assign(std::int64_t size, const T& value) { values_.assign(size, value); }
  void push_back(const T& value) { values_.push_back(value); }
  void clear() { values_.clear(); }
  Element* data() { return values_.data(); }
  const Element* data() const { return values_.data(); }
  auto begin() { return values_.begin(); }
  auto end() { return values_.end(); }
  auto begin() const { return values_.begin(); }
  auto end() const { return values_.end(); }
  std::vector<Element>& all() { return values_; }
  const std::vector<Element>& all() const { return values_; }

 private:
  std::vector<Element> values_;
};

/// A list for each thing. Files hold how long the lists are, and all entries end to end.
template <class T>
using Lists = Store<std::vector<T>>;

template <class T>
std::vector<int> lengthsOf(const Lists<T>& lists) {
  std::vector<int> lengths;
  for (const std::vector<T>& list : lists) lengths.push_back(static_cast<int>(list.size()));
  return lengths;
}

template <class T>
std::vector<T> joined(const Lists<T>& lists) {
  std::vector<T> all;
  for (const std::vector<T>& list : lists) all.insert(all.end(), list.begin(), list.end());
  return all;
}

template <class T>
int entriesOf(const Lists<T>& lists) {
  int entries = 0;
  for (const std::vector<T>& list : lists) entries += static_cast<int>(list.size());
  return entries;
}

/// The extents of up to seven arguments, counted from one; those beyond an array's own are 1.
struct Extents {
  std::array<int, 7> value{1, 1, 1, 1, 1, 1, 1};
  int& operator()(int k) { return value[k - 1]; }
  int operator()(int k) const { return value[k - 1]; }
  std::int64_t product() const {
    std::int64_t total = 1;
    for (int extent : value) total *= extent;
    return total;
  }
  bool operator==(const Extents&) const = default;
};

/// Extents of this many arguments; braces alone would make the others 0.
template <class... Sizes>
Extents extentsOf(Sizes... sizes) {
  static_assert(sizeof...(sizes) <= 7);
  Extents result;
  int k = 0;
  ((result(++k) = sizes), ...);
  return result;
}

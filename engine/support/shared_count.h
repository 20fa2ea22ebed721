#pragma once
// A number that a process and its copies count up together.

#include <atomic>

class SharedCount {
 public:
  SharedCount();
  SharedCount(const SharedCount&) = delete;
  SharedCount& operator=(int value) {
    *value_ = value;
    return *this;
  }
  int operator++() { return ++*value_; }
  operator int() const { return *value_; }

 private:
  std::atomic<int> alone_ = 0;  ///< where the system has no room to share, each process counts for itself
  std::atomic<int>* value_ = &alone_;
};

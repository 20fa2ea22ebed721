#pragma once
// Messages that wait until something else has been told that explains them.

#include <functional>
#include <string>
#include <vector>

/// As long as one lives all messages wait; then they are told.
class HeldMessages {
 public:
  HeldMessages();
  ~HeldMessages();
  HeldMessages(const HeldMessages&) = delete;
  HeldMessages& operator=(const HeldMessages&) = delete;

  /// Tells at once what this function tells, and then all that has waited.
  void tellAfter(const std::function<void()>& first);

 private:
  std::vector<std::string> lines_;
  std::vector<std::string>* before_;
};

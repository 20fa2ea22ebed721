#pragma once
// Rows or columns of a matrix that hold nothing, or only zeros: no system with them can be solved.

#include <functional>
#include <string>
#include <vector>

#include "support/messages.h"

enum class Content : char { Nothing, Zeros, Values };

/// What each row, or each column, holds. They count from one.
class LineContents {
 public:
  explicit LineContents(int lines) : contents_(lines) {}

  void add(int line, float value) {
    Content& content = contents_[line - 1];
    if (value != 0) {
      content = Content::Values;
    } else if (content == Content::Nothing) {
      content = Content::Zeros;
    }
  }

  /// Names those with this content under a heading; answers whether there are any.
  bool tell(Content content, messages::Text<> heading, const std::function<std::string(int)>& nameOf) const;

 private:
  std::vector<Content> contents_;
};

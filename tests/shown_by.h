#pragma once
// What the user is told.

#include <gtest/gtest.h>

#include <cstdio>
#include <functional>
#include <string>

/// What the terminal shows while something runs.
inline std::string shownBy(const std::function<void()>& work) {
  testing::internal::CaptureStdout();
  work();
  std::fflush(stdout);
  return testing::internal::GetCapturedStdout();
}

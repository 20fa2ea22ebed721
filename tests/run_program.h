#pragma once
// Runs another program, as a shell does.

#include <unistd.h>

#include <cstdio>
#include <string>
#include <vector>

#include "support/system.h"

/// Answers the exit status of a program, whose output goes to a file.
inline int runProgram(std::string program, std::vector<std::string> words, const std::string& output) {
  ChildProcess process([&] {
    std::vector<char*> arguments{program.data()};
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    if (std::freopen(output.c_str(), "w", stdout)) dup2(STDOUT_FILENO, STDERR_FILENO);
    return execv(program.c_str(), arguments.data());
  });
  return process.wait();
}

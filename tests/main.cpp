// Runs each test in a process and a folder of its own, as CTest does: the engine's data live as long as the
// process, and the folder goes with all that the test leaves there. A single test stays in this process, for
// the debugger.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

namespace {

/// The exit status of a piece of work in a copy of this process.
int statusOf(const std::function<int()>& work) {
  std::fflush(stdout);
  const pid_t child = fork();
  if (child == 0) std::exit(work());
  int status = 1;
  if (child < 0 || waitpid(child, &status, 0) < 0) return 1;
  return WIFEXITED(status) ? WEXITSTATUS(status) : 1;
}

int runInNewFolder() {
  namespace fs = std::filesystem;
  std::string folder = fs::temp_directory_path() / "test-XXXXXX";
  if (!mkdtemp(folder.data())) return std::perror(folder.c_str()), 1;
  fs::current_path(folder);
  const int status = RUN_ALL_TESTS();
  fs::current_path("/");
  fs::remove_all(folder);
  return status;
}

/// The names of the tests that the filter lets through.
std::vector<std::string> chosenTests() {
  std::FILE* const list = std::tmpfile();
  if (!list) return {};
  statusOf([&] {
    dup2(fileno(list), STDOUT_FILENO);
    GTEST_FLAG_SET(list_tests, true);
    return RUN_ALL_TESTS();
  });
  std::rewind(list);
  std::vector<std::string> tests;
  std::string suite;
  for (char line[500]; std::fgets(line, sizeof line, list);) {
    const std::string text = line, name = text.substr(0, text.find_first_of("#\n"));
    if (name.front() != ' ') {
      suite = name.substr(0, name.find(' '));
    } else {
      tests.push_back(suite + name.substr(2, name.find(' ', 2) - 2));
    }
  }
  std::fclose(list);
  return tests;
}

}  // namespace

int main(int count, char** words) {
  testing::InitGoogleMock(&count, words);
  const std::vector<std::string> tests =
      GTEST_FLAG_GET(list_tests) ? std::vector<std::string>{} : chosenTests();
  if (tests.size() < 2) return runInNewFolder();
  std::vector<std::string> failed;
  for (const std::string& test : tests) {
    GTEST_FLAG_SET(filter, test);
    if (statusOf(runInNewFolder) != 0) failed.push_back(test);
  }
  std::printf("%zu tests, %zu failed\n", tests.size(), failed.size());
  for (const std::string& test : failed) std::printf("FAILED %s\n", test.c_str());
  return failed.empty() ? 0 : 1;
}

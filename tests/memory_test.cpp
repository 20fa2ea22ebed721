// The passes of a simulation need the same arrays again and again: from the third one on they ask for no more
// memory.

#include <gmock/gmock.h>

#include <cstdlib>
#include <fstream>
#include <new>

#include "driver/run.h"
#include "sample_economy.h"
#include "support/run_position.h"

namespace {
constexpr std::size_t large = 64 << 10;
int largeRequests[2] = {};  // on the first pass, on the third
}  // namespace

[[gnu::noinline]] void* operator new(std::size_t size) {
  if (size > large && kgpf1.pass == 1) ++largeRequests[0];
  if (size > large && kgpf1.pass == 3) ++largeRequests[1];
  void* const memory = std::malloc(size);
  if (memory == nullptr) throw std::bad_alloc();
  return memory;
}
[[gnu::noinline]] void operator delete(void* memory) noexcept {
  std::free(memory);
}
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept {
  std::free(memory);
}

namespace {

TEST(Memory, IsAskedForOnTheFirstPassesOnly) {
  const std::filesystem::path data = sampleData({"--goods", "100", "--households", "60", "--survey", "60"});
  std::ifstream sample(SAMPLE_INSTRUCTIONS);
  std::ofstream commands("run.cmf");
  for (std::string line; std::getline(sample, line);) {
    if (line.starts_with("log file")) line = "log only = run.log ;";
    if (line.starts_with("method")) line = "method = euler ;";
    if (line.starts_with("steps")) line = "steps = 4 ;";
    commands << line << '\n';
  }
  commands.close();
  std::string program = "tarsalo", key = "-cmf", file = "run.cmf";
  char* words[] = {program.data(), key.data(), file.data()};
  EXPECT_EQ(run(tarsalo_model::program, TARSALO_MODEL, 3, words), 0);
  EXPECT_GT(largeRequests[0], 100);
  EXPECT_EQ(largeRequests[1], 0);
}

}  // namespace

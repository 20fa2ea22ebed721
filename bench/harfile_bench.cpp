// Writing and reading a real array of 20 million values, beside plain fwrite and fread of the same bytes.

#include <benchmark/benchmark.h>

#include <cstdio>
#include <filesystem>
#include <vector>

#include "harfile/header_array.h"

namespace {

// Must equal the product of the sizes in writeArray, 200 x 1000 x 100 = 20,000,000, because both
// ways write the same values. At 4 bytes a value that is 80 million bytes.
constexpr std::size_t number = 20'000'000;
const std::vector<float> values(number, 1.5F);
const std::filesystem::path path = std::filesystem::temp_directory_path() / "harfile_bench.har";

void writePlainly(benchmark::State& state) {
  for ([[maybe_unused]] auto turn : state) {
    std::FILE* file = std::fopen(path.c_str(), "wb");
    if (std::fwrite(values.data(), sizeof(float), number, file) != number)
      state.SkipWithError("write failed");
    std::fclose(file);
  }
}

void readPlainly(benchmark::State& state) {
  for ([[maybe_unused]] auto turn : state) {
    // Made inside the loop, so that allocating and zeroing the memory counts in the time of every
    // turn.
    std::vector<float> read(number);
    std::FILE* file = std::fopen(path.c_str(), "rb");
    if (std::fread(read.data(), sizeof(float), number, file) != number) state.SkipWithError("read failed");
    std::fclose(file);
    benchmark::DoNotOptimize(read.data());
  }
}

void writeArray(benchmark::State& state) {
  const har::Unnoticed quietly;
  const har::Header header{.name = "DATA", .sizes = extentsOf(200, 1000, 100)};
  for ([[maybe_unused]] auto turn : state) {
    har::Writer writer(path);
    writer.reals(header, values);
    // Closes within the turn, so that finishing the file is measured too and the next turn opens
    // it anew.
    writer.close();
  }
}

void readArray(benchmark::State& state) {
  const har::Unnoticed quietly;
  for ([[maybe_unused]] auto turn : state) {
    har::Reader reader(path);
    benchmark::DoNotOptimize(reader.reals("DATA").values.data());
  }
}

// Attached to the last benchmark only: removing the file earlier would leave readPlainly or
// readArray nothing to open.
void removeFile(const benchmark::State&) {
  std::filesystem::remove(path);
}

}  // namespace

// Each reads what the one before it wrote.
BENCHMARK(writePlainly)->Unit(benchmark::kMillisecond)->Iterations(20);
BENCHMARK(readPlainly)->Unit(benchmark::kMillisecond)->Iterations(20);
BENCHMARK(writeArray)->Unit(benchmark::kMillisecond)->Iterations(20);
BENCHMARK(readArray)->Unit(benchmark::kMillisecond)->Iterations(20)->Teardown(removeFile);

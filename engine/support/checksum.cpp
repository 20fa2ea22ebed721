/*
 * Folds a file's bytes, read in blocks, into one 64-bit number.
 */
#include "support/checksum.h"

#include <fstream>
#include <vector>

#include "support/files.h"

std::uint64_t checksumOf(const std::filesystem::path& name) {
  std::ifstream file(name, std::ios::binary);
  std::uint64_t sum = 0xcbf29ce484222325;  // FNV-1a
  std::vector<char> bytes(1 << 16);
  do {
    file.read(bytes.data(), std::ssize(bytes));
    // The last block is usually short and ends the loop, but its bytes still count.
    for (std::streamsize i = 0; i < file.gcount(); ++i) {
      sum ^= static_cast<unsigned char>(bytes[i]);
      sum *= 0x100000001b3;
    }
  } while (file);
  // A loop that ended without end-of-file met an error.
  if (!file.eof()) ovrerr(name);
  return sum;
}

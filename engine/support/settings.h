#pragma once
// What holds for the whole run: how the user is spoken to, what is echoed, what becomes of some files at the
// end. Written while the run is set up, read everywhere.

#include <bitset>
#include <filesystem>
#include <string>

struct Settings {
  std::string program;    ///< the program's identification line
  std::string signature;  ///< a shorter one that names the model: by it the program signs its files
  int version = 41000;

  bool askAgain = true;     ///< a bad answer is asked for again; false in batch runs, where it is an error
  bool fullPrompts = true;  ///< false: brief prompts

  bool echoOpenings = true;  ///< tell of every file that is opened
  bool echoArrays = true;    ///< tell of headers read and written

  /// What double headers on a Header Array file mean; after the first two the run fails.
  enum class DoubleHeaders { DeleteFile, KeepFile, Warn, Ignore } doubleHeaders = DoubleHeaders::DeleteFile;

  bool keepTemporaryLog = false;  ///< the LOG file of a run that names none stays

  std::filesystem::path deleteAfterSuccess;  ///< deleted at the end of a run without error; empty for none
  std::filesystem::path deleteAfterError;    ///< deleted at the end of a run with an error
};

inline Settings settings;

namespace kgdebg {
inline std::bitset<401> debg;  ///< debug switches 1 to 400
}

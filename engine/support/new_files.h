#pragma once
// The files that a run makes. Until a new file is whole it lies beside its name under a working name that no
// other file has (run.sl4.unfinished), and results take their names together, at the end of the run. One
// table tells how far each has come; whoever asks for a file by name finds it there. On the signals that end
// a run, working files go.

#include <filesystem>
#include <optional>
#include <system_error>

/// How far a new file has come.
enum class Progress {
  Written,  ///< it isn't whole yet
  Whole,    ///< it waits for its name
  Named
};

/// A file that is being written. One that is dropped before it is whole is deleted.
class NewFile {
 public:
  NewFile() = default;
  /// Creates the empty file under its working name. A failure names the file and the reason.
  explicit NewFile(const std::filesystem::path& name);
  /// Creates an empty file that may get another name later. It isn't open when that can't be done, or when
  /// there is such a file already; errno tells which.
  static NewFile at(const std::filesystem::path& place);
  ~NewFile() { remove(); }
  NewFile(NewFile&& other) noexcept { swap(other); }
  NewFile& operator=(NewFile&& other) noexcept {
    swap(other);
    return *this;
  }

  bool isOpen() const { return entry_ != nullptr; }
  const std::filesystem::path& name() const { return name_; }
  /// Where it lies now. A device takes what is written as it comes.
  const std::filesystem::path& place() const;

  /// The file is whole: it takes its name, and the place of an earlier file; the user is told of that.
  void keep();
  /// It isn't, but may be useful: it stays under its working name, and the user is told.
  void keepIncomplete();
  /// Lets keepIncomplete() replace a text that an earlier run has left so, which begins with the same line.
  /// The file stays locked, so that no other run takes it for such a text.
  void makeLasting();
  /// It takes this name at once.
  std::error_code rename(const std::filesystem::path& name);
  void leave() noexcept;  ///< it stays where it is, and is no new file any more
  void remove() noexcept;

 private:
  void swap(NewFile& other) noexcept;
  std::filesystem::path name_;
  struct NewFileEntry* entry_ = nullptr;
};

/// From here on files that are whole wait for the end of the run before they take their names, so that
/// results of two runs never lie side by side. Copies of this process don't wait.
void holdNewFiles();
/// All that are whole take their names together; one that can't stays under its working name, and the call
/// fails at last. One that would replace a file that is still needed stays there too, and after a failure all
/// do. The user is told.
void nameNewFiles(bool hasFailed = false);

/// How far the run has come with a new file of this name; nothing when it makes none.
std::optional<Progress> progressOf(const std::filesystem::path& name);
/// Where a file lies now: under its working name when it waits for its own.
std::filesystem::path placeOf(const std::filesystem::path& name);

/// Lets the signals that end a run delete its working files first. Each process heeds its own.
void deleteWorkingFilesOnSignals();

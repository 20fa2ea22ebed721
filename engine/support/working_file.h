#pragma once
// A file under a name that nobody chose, while the run writes it. A lock tells other runs that it is in use;
// what a run leaves behind that was broken off has none, and the next run takes it over. On the signals that
// end a run, working files go.

#include <filesystem>
#include <string>

class WorkingFile {
 public:
  WorkingFile() = default;
  /// Creates the empty file, or takes it over. Fails silently: then it isn't open, and errno tells why,
  /// EEXIST when another run or another file has the name.
  explicit WorkingFile(const std::filesystem::path& name);
  ~WorkingFile() { remove(); }
  WorkingFile(WorkingFile&& other) noexcept { swap(other); }
  WorkingFile& operator=(WorkingFile&& other) noexcept {
    swap(other);
    return *this;
  }

  bool isOpen() const { return lock_ >= 0; }
  const std::filesystem::path& name() const { return name_; }
  /// It takes another name and is no working file any more.
  void rename(const std::filesystem::path& name, std::error_code& error);
  void leave() noexcept;  ///< it stays where it is
  void remove() noexcept;

 private:
  void swap(WorkingFile& other) noexcept;
  std::filesystem::path name_;
  int lock_ = -1;                    ///< the open file that holds the lock
  struct Doomed* doomed_ = nullptr;  ///< its entry for the signals
};

/// Lets the signals that end a run delete its working files first. Only this process heeds them, not its
/// copies.
void deleteWorkingFilesOnSignals();

/// Whether this process is a copy of the one that began the run.
bool isCopyOfRun();

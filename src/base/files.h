#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// Whole files in and out. What can't be done throws a FileError that names the file and the reason.
struct FileError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Nothing where there is no such file.
std::optional<std::string> ReadFile(const std::string& path);

// Replaces the file and makes its folder. Whoever ends the process or cuts the power finds the old file or the new one,
// never a part. When many files are written, ask for Later and call SyncFiles once behind them: then only a power cut
// in between can harm.
enum class FileSync { Now, Later };
void WriteFile(const std::string& path, std::string_view bytes, FileSync sync = FileSync::Now);
void SyncFiles(const std::string& folder);
// The same for bytes that come in pieces: `write` hands them over one by one. If it throws, the old file stays.
using TakeBytes = std::function<void(std::string_view)>;
void WriteFile(const std::string& path, const std::function<void(const TakeBytes& take)>& write, FileSync sync);

// For logs and records: makes the file and its folder at the first line.
void AppendFile(const std::string& path, std::string_view bytes);

bool FileExists(const std::string& path);
std::uint64_t FileSize(const std::string& path);  // 0 where there is no such file
// Paths of all files in the folder and below it, relative to it and in order; none where there is no such folder.
std::vector<std::string> ListFiles(const std::string& folder);
void MakeFolders(const std::string& folder);
// Removing what isn't there is no error.
void RemoveFile(const std::string& path);
void RemoveFolder(const std::string& folder);

// Keeps other processes from a folder that only one can use at a time. However its process ends, the folder is free.
class FolderLock {
 public:
  // Makes the folder, for this user alone: others could read what is in it, and hold it. Throws where another process
  // does.
  explicit FolderLock(const std::string& folder);
  FolderLock(const FolderLock&) = delete;
  FolderLock& operator=(const FolderLock&) = delete;
  ~FolderLock();

 private:
  int folder_;
};

// What can still be written below the path, which need not exist yet.
std::uint64_t FreeSpace(const std::string& path);

// The path of a name that came from outside: an archive's entry, a server's list. Throws for a name that is absolute or
// leads out of the folder.
std::string SafeJoin(const std::string& folder, std::string_view name);

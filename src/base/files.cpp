#include "base/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <system_error>

namespace {
namespace fs = std::filesystem;

[[noreturn]] void Fail(const char* operation, const std::string& path, int error = errno) {
  throw FileError(std::string(operation) + ' ' + path + ": " + std::generic_category().message(error));
}

void Check(const std::error_code& error, const char* operation, const std::string& path) {
  if (error) Fail(operation, path, error.value());
}

class OpenFile {
 public:
  OpenFile(const std::string& path, int flags) : file_(open(path.c_str(), flags | O_CLOEXEC, 0666)), path_(path) {}
  OpenFile(const OpenFile&) = delete;
  OpenFile& operator=(const OpenFile&) = delete;
  ~OpenFile() {
    if (IsOpen()) close(file_);
  }

  bool IsOpen() const { return file_ >= 0; }

  std::string ReadAll() const {
    struct stat info;
    if (fstat(file_, &info) != 0) Fail("reading", path_);
    // The size is a first guess: files of the system have none, others may grow meanwhile.
    std::string bytes(static_cast<std::size_t>(info.st_size) + 1, '\0');
    std::size_t size = 0;
    while (true) {
      if (size == bytes.size()) bytes.resize(2 * size);
      const ssize_t count = read(file_, bytes.data() + size, bytes.size() - size);
      if (count < 0 && errno == EINTR) continue;
      if (count < 0) Fail("reading", path_);
      if (count == 0) break;
      size += static_cast<std::size_t>(count);
    }
    bytes.resize(size);
    return bytes;
  }

  void WriteAll(std::string_view bytes) const {
    while (!bytes.empty()) {
      const ssize_t count = write(file_, bytes.data(), bytes.size());
      if (count < 0 && errno == EINTR) continue;
      if (count < 0) Fail("writing", path_);
      bytes.remove_prefix(static_cast<std::size_t>(count));
    }
  }

  void Sync() const {
    if (fsync(file_) != 0) Fail("writing", path_);
  }

  int Number() const { return file_; }

 private:
  int file_;
  const std::string& path_;
};

std::string FolderOf(const std::string& path) {
  const std::string folder = fs::path(path).parent_path();
  return folder.empty() ? "." : folder;
}
}  // namespace

std::optional<std::string> ReadFile(const std::string& path) {
  const OpenFile file(path, O_RDONLY);
  if (file.IsOpen()) return file.ReadAll();
  if (errno != ENOENT && errno != ENOTDIR) Fail("opening", path);
  return std::nullopt;
}

void WriteFile(const std::string& path, std::string_view bytes, FileSync sync) {
  WriteFile(
      path, [bytes](const TakeBytes& take) { take(bytes); }, sync);
}

void WriteFile(const std::string& path, const std::function<void(const TakeBytes& take)>& write, FileSync sync) {
  const std::string folder = FolderOf(path);
  MakeFolders(folder);
  // Always the same name beside the file: what an interrupted write leaves is overwritten by the next.
  const std::string fresh = path + ".new";
  try {
    const OpenFile file(fresh, O_WRONLY | O_CREAT | O_TRUNC);
    if (!file.IsOpen()) Fail("writing", fresh);
    write([&file](std::string_view bytes) { file.WriteAll(bytes); });
    if (sync == FileSync::Now) file.Sync();
    if (rename(fresh.c_str(), path.c_str()) != 0) Fail("writing", path);
  } catch (...) {
    unlink(fresh.c_str());  // on a full disk it only takes room
    throw;
  }
  if (sync == FileSync::Now) {
    const OpenFile directory(folder, O_RDONLY | O_DIRECTORY);
    if (directory.IsOpen()) directory.Sync();
  }
}

void SyncFiles(const std::string& folder) {
  const OpenFile directory(folder, O_RDONLY | O_DIRECTORY);
  if (!directory.IsOpen() || syncfs(directory.Number()) != 0) Fail("writing", folder);
}

void AppendFile(const std::string& path, std::string_view bytes) {
  MakeFolders(FolderOf(path));
  const OpenFile file(path, O_WRONLY | O_CREAT | O_APPEND);
  if (!file.IsOpen()) Fail("writing", path);
  file.WriteAll(bytes);
}

bool FileExists(const std::string& path) {
  std::error_code error;
  return fs::is_regular_file(path, error);
}

std::uint64_t FileSize(const std::string& path) {
  std::error_code error;
  const std::uintmax_t size = fs::file_size(path, error);
  return error ? 0 : size;
}

std::vector<std::string> ListFiles(const std::string& folder) {
  std::vector<std::string> files;
  std::error_code error;
  if (!fs::exists(folder, error)) return files;
  for (fs::recursive_directory_iterator file(folder, error), end; !error && file != end; file.increment(error)) {
    if (file->is_regular_file(error)) files.push_back(file->path().lexically_relative(folder));
  }
  Check(error, "listing", folder);
  std::sort(files.begin(), files.end());
  return files;
}

void MakeFolders(const std::string& folder) {
  std::error_code error;
  fs::create_directories(folder, error);
  Check(error, "making", folder);
}

void RemoveFile(const std::string& path) {
  if (unlink(path.c_str()) != 0 && errno != ENOENT) Fail("removing", path);
}

void RemoveFolder(const std::string& folder) {
  std::error_code error;
  fs::remove_all(folder, error);
  Check(error, "removing", folder);
}

FolderLock::FolderLock(const std::string& folder) {
  MakeFolders(FolderOf(folder));
  if (mkdir(folder.c_str(), S_IRWXU) != 0 && errno != EEXIST) Fail("making", folder);
  folder_ = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder_ < 0) Fail("opening", folder);
  // Some network drives know no locks; there nobody is kept out.
  if (flock(folder_, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) return;
  close(folder_);
  throw FileError("The game is running already, and keeps its files in " + folder);
}

FolderLock::~FolderLock() { close(folder_); }

std::uint64_t FreeSpace(const std::string& path) {
  fs::path existing = fs::absolute(path);
  std::error_code error;
  while (!fs::exists(existing, error) && existing.has_relative_path()) existing = existing.parent_path();
  const fs::space_info space = fs::space(existing, error);
  Check(error, "measuring", path);
  return space.available;
}

std::string SafeJoin(const std::string& folder, std::string_view name) {
  const auto refuse = [&]() { throw FileError("the name " + std::string(name) + " leads out of " + folder); };
  if (name.empty() || name[0] == '/' || name.find('\0') != name.npos) refuse();
  // Archives made elsewhere may separate folders by a backslash.
  for (std::size_t start = 0; start < name.size();) {
    const std::size_t end = std::min(name.find_first_of("/\\", start), name.size());
    if (name.substr(start, end - start) == "..") refuse();
    start = end + 1;
  }
  // A link inside the folder may lead out of it, too.
  const fs::path root = fs::weakly_canonical(folder);
  const fs::path resolved = fs::weakly_canonical(root / name);
  if (std::mismatch(root.begin(), root.end(), resolved.begin(), resolved.end()).first != root.end()) refuse();
  return fs::path(folder) / name;
}

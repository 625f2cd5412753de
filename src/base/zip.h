#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/files.h"

// Zip archives: asset packs, patches. What is damaged, cut off or missing throws a ZipError that says so.
struct ZipError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// An open archive. One thread at a time; several readers of one file can work side by side.
class ZipReader {
 public:
  explicit ZipReader(const std::string& path);
  static ZipReader FromMemory(std::string_view archive);  // which must outlive the reader
  ZipReader(ZipReader&&) noexcept;
  ZipReader& operator=(ZipReader&&) noexcept;
  ~ZipReader();

  // Entries in the order of the archive. Folders can be entries too: their names end in "/".
  int Count() const;
  std::string Name(int index) const;
  std::uint64_t Size(int index) const;  // as the archive claims

  std::string Read(int index) const;
  void Read(int index, const TakeBytes& take) const;  // piece by piece; whether all is sound shows at the end
  std::optional<std::string> Read(const std::string& name) const;  // nothing where there is no such entry

 private:
  struct Archive;
  explicit ZipReader(std::unique_ptr<Archive> archive);
  std::unique_ptr<Archive> archive_;
};

// Builds an archive in memory. The same entries give the same bytes, whenever and wherever they are packed.
class ZipWriter {
 public:
  enum class Method { Store, Compress };

  void Add(std::string name, std::string bytes, Method method = Method::Compress);
  std::string Finish() const;

 private:
  struct Entry {
    std::string name;
    std::string bytes;
    Method method;
  };
  std::vector<Entry> entries_;
};

// Writes all files of the archive below the folder. A name that leads out of the folder, a damaged entry or a full disk
// throws; each file is then the old or the new one, and whole. `progress` is told after each entry.
void Unzip(const ZipReader& archive, const std::string& folder,
           const std::function<void(int done, int count)>& progress = {});

#include "base/zip.h"

#include <zip.h>

#include <algorithm>
#include <vector>

namespace {
constexpr std::size_t kPiece = 1 << 20;
constexpr zip_uint16_t kFirstDay = 1 << 5 | 1;  // 1 January 1980: archives hold no time of packing

// A reason from the library, which goes with the error.
std::string Reason(zip_error_t& error) {
  std::string reason = zip_error_strerror(&error);
  zip_error_fini(&error);
  return reason;
}

struct CloseEntry {
  void operator()(zip_file_t* entry) const { zip_fclose(entry); }
};
struct FreeSource {
  void operator()(zip_source_t* source) const { zip_source_free(source); }
};
struct DiscardArchive {
  void operator()(zip_t* zip) const { zip_discard(zip); }
};
}  // namespace

struct ZipReader::Archive {
  std::string label;
  std::unique_ptr<zip_t, DiscardArchive> zip;

  explicit Archive(std::string name) : label(std::move(name)) {}

  // Takes over the source.
  void Open(zip_source_t* source, zip_error_t& error) {
    // The library takes a file without a byte for a new archive.
    zip_stat_t info;
    const bool empty = source && zip_source_stat(source, &info) == 0 && info.valid & ZIP_STAT_SIZE && info.size == 0;
    if (empty) zip_error_set(&error, ZIP_ER_NOZIP, 0);
    if (source && !empty) zip.reset(zip_open_from_source(source, ZIP_RDONLY, &error));
    if (zip) return;
    zip_source_free(source);
    Fail(Reason(error));
  }

  [[noreturn]] void Fail(const std::string& reason) const { throw ZipError(label + ": " + reason); }
};

ZipReader::ZipReader(std::unique_ptr<Archive> archive) : archive_(std::move(archive)) {}
ZipReader::ZipReader(ZipReader&&) noexcept = default;
ZipReader& ZipReader::operator=(ZipReader&&) noexcept = default;
ZipReader::~ZipReader() = default;

ZipReader::ZipReader(const std::string& path) : archive_(std::make_unique<Archive>(path)) {
  zip_error_t error;
  zip_error_init(&error);
  archive_->Open(zip_source_file_create(path.c_str(), 0, -1, &error), error);
}

ZipReader ZipReader::FromMemory(std::string_view bytes) {
  auto archive = std::make_unique<Archive>("archive in memory");
  zip_error_t error;
  zip_error_init(&error);
  archive->Open(zip_source_buffer_create(bytes.data(), bytes.size(), 0, &error), error);
  return ZipReader(std::move(archive));
}

int ZipReader::Count() const { return static_cast<int>(zip_get_num_entries(archive_->zip.get(), 0)); }

std::string ZipReader::Name(int index) const {
  const char* name = zip_get_name(archive_->zip.get(), static_cast<zip_uint64_t>(index), 0);
  if (!name) archive_->Fail("no entry " + std::to_string(index));
  return name;
}

std::uint64_t ZipReader::Size(int index) const {
  zip_stat_t entry;
  if (zip_stat_index(archive_->zip.get(), static_cast<zip_uint64_t>(index), 0, &entry) != 0) {
    archive_->Fail("no entry " + std::to_string(index));
  }
  return entry.size;
}

std::string ZipReader::Read(int index) const {
  std::string bytes;
  Read(index, [&bytes](std::string_view piece) { bytes += piece; });
  return bytes;
}

void ZipReader::Read(int index, const TakeBytes& take) const {
  const std::unique_ptr<zip_file_t, CloseEntry> entry(
      zip_fopen_index(archive_->zip.get(), static_cast<zip_uint64_t>(index), 0));
  if (!entry) archive_->Fail(Name(index) + ": " + zip_strerror(archive_->zip.get()));

  std::uint64_t left = Size(index);
  std::string piece(std::clamp<std::uint64_t>(left, 1, kPiece), '\0');
  while (true) {
    const zip_int64_t count = zip_fread(entry.get(), piece.data(), piece.size());
    if (count == 0 && left == 0) return;  // only this read, behind the last byte, compares the checksum
    if (count <= 0 || static_cast<std::uint64_t>(count) > left) archive_->Fail(Name(index) + " is damaged");
    left -= static_cast<std::uint64_t>(count);
    take({piece.data(), static_cast<std::size_t>(count)});
  }
}

std::optional<std::string> ZipReader::Read(const std::string& name) const {
  const zip_int64_t index = zip_name_locate(archive_->zip.get(), name.c_str(), 0);
  if (index < 0) return std::nullopt;
  return Read(static_cast<int>(index));
}

void ZipWriter::Add(std::string name, std::string bytes, Method method) {
  entries_.push_back({std::move(name), std::move(bytes), method});
}

std::string ZipWriter::Finish() const {
  const auto check = [](bool done) {
    if (!done) throw ZipError("the archive can't be written");
  };
  zip_source_t* result = zip_source_buffer_create(nullptr, 0, 0, nullptr);
  check(result);
  zip_source_keep(result);  // past the end of the archive
  const std::unique_ptr<zip_source_t, FreeSource> keeper(result);
  std::unique_ptr<zip_t, DiscardArchive> zip(zip_open_from_source(result, ZIP_TRUNCATE, nullptr));
  check(zip != nullptr);

  for (const Entry& entry : entries_) {
    zip_source_t* source = zip_source_buffer(zip.get(), entry.bytes.data(), entry.bytes.size(), 0);
    const zip_int64_t index = zip_file_add(zip.get(), entry.name.c_str(), source, ZIP_FL_ENC_UTF_8);
    if (index < 0) zip_source_free(source);
    check(index >= 0);
    const auto position = static_cast<zip_uint64_t>(index);
    const bool compress = entry.method == Method::Compress;
    check(zip_set_file_compression(zip.get(), position, compress ? ZIP_CM_DEFLATE : ZIP_CM_STORE, 0) == 0);
    check(zip_file_set_dostime(zip.get(), position, 0, kFirstDay, 0) == 0);
  }
  check(zip_close(zip.get()) == 0);
  (void)zip.release();

  zip_stat_t size;
  check(zip_source_stat(result, &size) == 0 && zip_source_open(result) == 0);
  std::string archive(size.size, '\0');
  const zip_int64_t read = zip_source_read(result, archive.data(), archive.size());
  zip_source_close(result);
  check(read == static_cast<zip_int64_t>(archive.size()));
  return archive;
}

void Unzip(const ZipReader& archive, const std::string& folder,
           const std::function<void(int done, int count)>& progress) {
  const int count = archive.Count();
  std::uint64_t size = 0;
  for (int i = 0; i < count; ++i) size += archive.Size(i);
  if (size > FreeSpace(folder)) throw FileError("no room for " + std::to_string(size) + " bytes in " + folder);

  for (int i = 0; i < count; ++i) {
    const std::string name = archive.Name(i);
    const std::string path = SafeJoin(folder, name);
    if (name.ends_with('/')) {
      MakeFolders(path);
    } else {
      WriteFile(
          path, [&](const TakeBytes& take) { archive.Read(i, take); }, FileSync::Later);
    }
    if (progress) progress(i + 1, count);
  }
  if (count > 0) SyncFiles(folder);
}

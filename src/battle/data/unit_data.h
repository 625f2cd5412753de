#pragma once
#include <array>
#include <functional>
#include <map>
#include <memory>
#include <memory_resource>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "battle/data/records.h"
#include "battle/memory.h"

// The documents that define what fights in a battle, each read once, on first use. Its record is the same object for
// everyone who asks for the path again; the readers rely on that.
class UnitDataObjMgr {
 public:
  // Gives the text of a document, or nothing where there is none.
  using Source = std::function<std::optional<std::string_view>(std::string_view path)>;
  explicit UnitDataObjMgr(Source source) : source_(std::move(source)) {}
  UnitDataObjMgr(const UnitDataObjMgr&) = delete;

  // Null for a document that is missing or can't be read; the log says why, once.
  template <class Record>
  const Record* GetUnitDataInstance(std::string_view path) {
    return static_cast<const Record*>(Load(Record::kDocument, Record::kInfo, path));
  }

  // Calls visit(record) for all that a document names. What one of them starts may edit the others' names.
  template <class Record, class Visit>
  void ForEach(const Named<Record>& named, Visit visit) {
    const List<const Record*> list(named.list.begin(), named.list.end());
    const auto visitDocuments = [&] {
      for (const void* record : FindDocuments(Record::kDocument, Record::kInfo, named.paths, named.separator)) {
        visit(*static_cast<const Record*>(record));
      }
    };
    if (named.record) visit(*named.record);
    if (named.arePathsFirst) visitDocuments();
    for (const Record* record : list) {
      if (record) visit(*record);
    }
    if (!named.arePathsFirst) visitDocuments();
  }

  // A record from JSON that stands in another document. Not kept by name; throws std::runtime_error for bad JSON.
  template <class Record>
  const Record* ParseData(std::string_view json) {
    return static_cast<const Record*>(Parse(Record::kInfo, json));
  }

  // Records from the JSON texts that stand in another record, parsed once; those that can't be read are left out.
  std::span<const void* const> GetInlineDatas(const RecordInfo& info, std::span<const std::string_view> texts);

  // Keeps a text as long as the records.
  std::string_view Keep(std::string_view text);

 private:
  const void* Load(UnitDataJsonType kind, const RecordInfo& info, std::string_view path);
  std::span<const void* const> FindDocuments(UnitDataJsonType kind, const RecordInfo& info, std::string_view paths,
                                             char separator);
  const void* Parse(const RecordInfo& info, std::string_view json);

  Source source_;
  std::pmr::monotonic_buffer_resource memory_;
  std::array<std::map<std::string, const void*, std::less<>>, 9> documents_;
  std::map<const char*, std::vector<const void*>> inline_;  // by where the first text stands

  // The documents that a text names, split and read once, by where it stands. A text that buffs edited may stand where
  // another one did.
  struct NamedDocuments {
    std::string_view paths;
    std::span<const void* const> records;
  };
  std::map<const char*, NamedDocuments> named_;
};

// Calls visit(path) for each document path in a field that joins several. The fields' separators stand in records.txt.
template <class Visit>
void ForEachPath(std::string_view field, char separator, Visit visit) {
  const List<char> kept(field.begin(), field.end());  // what a path starts may edit the field
  std::string_view paths(kept.data(), kept.size());
  while (!paths.empty()) {
    const std::size_t end = std::min(paths.find(separator), paths.size());
    if (end > 0) visit(paths.substr(0, end));
    paths.remove_prefix(std::min(end + 1, paths.size()));
  }
}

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

#include "battle/data/record_info.h"
#include "battle/memory.h"
#include "config/enums/unitdatajsontype.h"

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
    const Records<Record> documents = named.documents ? GetDocuments<Record>(*named.documents) : Records<Record>();
    const auto visitAll = [&](const auto& records) {
      for (const Record* record : records) {
        if (record) visit(*record);
      }
    };
    if (named.record) visit(*named.record);
    if (named.arePathsFirst) visitAll(documents);
    visitAll(list);
    if (!named.arePathsFirst) visitAll(documents);
  }

  // The documents that a field names, each null where it is missing or can't be read.
  template <class Record>
  Records<Record> GetDocuments(const LateRecords& named) {
    const auto found = Find(named, Record::kInfo, Record::kDocument);
    return {reinterpret_cast<const Record* const*>(found.data()), found.size()};
  }
  template <class Record>
  const Record* GetDocument(const LateRecords& named) {
    const Records<Record> found = GetDocuments<Record>(named);
    return found.empty() ? nullptr : found.front();
  }
  // The records of that kind that a field holds as JSON; those that can't be read are left out.
  std::span<const void* const> GetHeld(const LateRecords& held, const RecordInfo& info) { return Find(held, info, {}); }

  // A record from JSON that stands in another document. Not kept by name; throws std::runtime_error for bad JSON.
  template <class Record>
  const Record* ParseData(std::string_view json) {
    return static_cast<const Record*>(Parse(Record::kInfo, json));
  }

 private:
  const void* Load(UnitDataJsonType kind, const RecordInfo& info, std::string_view path);
  const void* Parse(const RecordInfo& info, std::string_view json);
  std::span<const void* const> Find(const LateRecords& late, const RecordInfo& info,
                                    std::optional<UnitDataJsonType> document);

  Source source_;
  std::pmr::monotonic_buffer_resource memory_;
  std::array<std::map<std::string, const void*, std::less<>>, 9> documents_;
};

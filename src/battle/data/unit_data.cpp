#include "battle/data/unit_data.h"

#include <simdjson.h>

#include <algorithm>
#include <cstring>
#include <stdexcept>

#include "base/log.h"
#include "base/text.h"
#include "battle/data/records.h"

namespace {
using simdjson::dom::element;

class RecordParser {
 public:
  explicit RecordParser(std::pmr::memory_resource& memory) : memory_(memory) {}

  const void* Parse(const RecordInfo& info, element json) {
    void* record = memory_.allocate(info.size, alignof(std::max_align_t));
    info.construct(record);
    for (const auto [key, value] : simdjson::dom::object(json)) {
      const int slot = info.FindKey(key);
      if (slot >= 0 && !value.is_null()) Read(info.fields[slot], value, static_cast<std::byte*>(record));
    }
    if (info.setKind) info.setKind(record, TextOf(record, info.fields[info.kindKey]));
    return record;
  }

 private:
  std::string_view Keep(std::string_view text) {
    if (text.empty()) return {};
    char* copy = static_cast<char*>(memory_.allocate(text.size(), 1));
    std::memcpy(copy, text.data(), text.size());
    return {copy, text.size()};
  }

  void Read(const FieldInfo& field, element value, std::byte* record) {
    const auto set = [&](auto&& read) { new (record + field.offset) std::decay_t<decltype(read)>(read); };
    switch (field.type) {
      case FieldType::Int: {
        const std::int64_t number = value.is_double() ? std::int64_t(double(value)) : std::int64_t(value);
        if (field.most == 0 || number <= field.most) return set(std::int32_t(number));
        return Log::Error("a document asks for {0} in {1}, where {2} is the most", number, field.key, field.most);
      }
      case FieldType::Bool:
        return set(bool(value));
      case FieldType::Double:
        return set(double(value));
      case FieldType::Float:
        return set(float(double(value)));
      case FieldType::Text:
        return set(Keep(std::string_view(value)));
      case FieldType::Keywords:
        return set(Keywords(std::string_view(value), field.separator));
      case FieldType::Column:
        return set(ColumnName{Keep(std::string_view(value))});
      case FieldType::Meaning:
        return field.readMeaning(record + field.offset, std::string_view(value));
      case FieldType::Paths:
        return set(LateRecords{KeepPaths(std::string_view(value), field.separator)});
      case FieldType::Json:
        return set(LateRecords{KeepList<std::string_view>(1, [&](auto add) { add(Keep(simdjson::minify(value))); })});
      case FieldType::JsonList:
        return set(LateRecords{
            ReadList<std::string_view>(value, [&](element entry) { return Keep(simdjson::minify(entry)); })});
      case FieldType::Record:
        return set(Parse(*field.record, value));
      case FieldType::RecordList:
        return set(ReadList<const void*>(value, [&](element entry) { return Parse(*field.record, entry); }));
    }
  }

  template <class T, class Read>
  std::span<const T> ReadList(simdjson::dom::array array, Read read) {
    return KeepList<T>(array.size(), [&](auto add) {
      for (const element entry : array) {
        if (!entry.is_null()) add(read(entry));
      }
    });
  }
  std::span<const std::string_view> KeepPaths(std::string_view paths, char separator) {
    const auto most = std::size_t(std::count(paths.begin(), paths.end(), separator)) + 1;
    return KeepList<std::string_view>(most, [&](auto add) {
      for (const std::string_view path : Split(paths, separator)) {
        if (!path.empty()) add(Keep(path));
      }
    });
  }

  template <class T, class Fill>
  std::span<const T> KeepList(std::size_t most, Fill fill) {
    T* list = static_cast<T*>(memory_.allocate(most * sizeof(T) + 1, alignof(T)));
    std::size_t size = 0;
    fill([&](const T& entry) { new (list + size++) T(entry); });
    return {list, size};
  }

  std::pmr::memory_resource& memory_;
};
}  // namespace

const void* UnitDataObjMgr::Parse(const RecordInfo& info, std::string_view json) {
  try {
    simdjson::dom::parser parser;
    const simdjson::padded_string text(json);
    return RecordParser(memory_).Parse(info, parser.parse(text));
  } catch (const simdjson::simdjson_error& error) {
    throw std::runtime_error(error.what());
  }
}

const void* UnitDataObjMgr::Load(UnitDataJsonType kind, const RecordInfo& info, std::string_view path) {
  auto& documents = documents_[Number(kind)];
  if (const auto found = documents.find(path); found != documents.end()) return found->second;
  const void* record = nullptr;
  try {
    const auto text = source_(path);
    if (!text) throw std::runtime_error("there is no such document");
    record = Parse(info, *text);
  } catch (const std::runtime_error& error) {
    Log::Error("curPath: {0} Messages: {1}", path, error.what());
  }
  documents.emplace(path, record);
  return record;
}

std::span<const void* const> UnitDataObjMgr::Find(const LateRecords& late, const RecordInfo& info,
                                                  std::optional<UnitDataJsonType> document) {
  if (late.texts.empty()) return {};
  if (late.records) return *late.records;
  auto* records = static_cast<const void**>(memory_.allocate(late.texts.size() * sizeof(void*), alignof(void*)));
  std::size_t count = 0;
  for (const std::string_view text : late.texts) {
    if (document) {
      records[count++] = Load(*document, info, text);
      continue;
    }
    try {
      records[count] = Parse(info, text);
      ++count;
    } catch (const std::runtime_error& error) {
      Log::Info("{0} in a record: {1}", info.name, error.what());
    }
  }
  late.records.emplace(records, count);
  return *late.records;
}

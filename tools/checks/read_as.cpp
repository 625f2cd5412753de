#include "checks/read_as.h"

#include <algorithm>

void CheckFields(const JsonType& type, const JsonValue& json, const GameData::File& file, Faults& faults) {
  for (const JsonValue& item : json.Items()) {
    if (type.element) CheckFields(*type.element, item, file, faults);
  }
  for (const auto& [name, value] : json.Members()) {
    if (type.kind != JsonKind::Record) {
      if (type.element) CheckFields(*type.element, value, file, faults);
      continue;
    }
    const std::span<const JsonField> fields = type.fields();
    const auto field = std::ranges::find(fields, name, &JsonField::key);
    if (field != fields.end()) {
      CheckFields(*field->type, value, file, faults);
      continue;
    }
    std::vector<std::string_view> known;
    for (const JsonField& each : fields) known.push_back(each.key);
    faults.AddAt(file, '"' + name + '"', NoSuch("field", name, known));
  }
}

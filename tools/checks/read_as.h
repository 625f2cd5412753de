#pragma once
#include "base/json.h"
#include "base/text.h"
#include "checks/faults.h"

// Reads a document as the client does, and tells values of another kind and names that it passes over because the type
// has no such field.
void CheckFields(const JsonType& type, const JsonValue& json, const GameData::File& file, Faults& faults);

template <class T>
T ReadAs(const JsonValue& json, const GameData::File& file, Faults& faults) {
  T value;
  std::string errors;
  ReadJson(json, value, &errors);
  for (const std::string_view error : Split(errors, '\n')) faults.Add(file, error);
  CheckFields(JsonTypeOf<T>(), json, file, faults);
  return value;
}

#pragma once
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

// JSON in both directions. A struct names its fields once, beside its definition, and can then be read and written:
//
//   struct Setup {
//     int level = 1;
//     std::string name;
//     std::vector<Equip> equips;
//   };
//   JSON_FIELDS(Setup, level, name, equips)
//
//   Setup setup;
//   std::string errors;
//   if (!ReadJson(text, setup, &errors)) ...
//   std::string text = WriteJson(setup);
//
// Fields can be integers, enumerations, bool, float, double, Fixed, std::string, other such structs, JsonValue, and
// std::vector, std::optional, std::unique_ptr and std::map (by number or text) of all these. Keys are the members'
// names; see JsonField for others. For documents whose shape is not known beforehand there is JsonValue.

struct Fixed;

enum class JsonKeys : std::uint8_t { Exact, AnyCase };

// Replaces the object by what the text says. Absent keys leave a field as a new object has it, and so does null;
// unknown keys are passed over. A value of the wrong kind or size also leaves its field alone and adds a line with its
// path to `errors`. False, with the object untouched, where the text is no JSON or nothing like a T.
template <class T>
bool ReadJson(std::string_view text, T& object, std::string* errors = nullptr, JsonKeys keys = JsonKeys::Exact);

// The text, without white space, fields in the order of their declaration. Empty optional fields are left out.
template <class T>
std::string WriteJson(const T& object);

// JSON is UTF-8 throughout. Damaged bytes cost only the characters they belong to: each becomes the replacement
// character.
std::string ValidUtf8(std::string text);

// Any JSON document. Reading one never fails: what is missing or of another kind reads as null, or as the fallback
// given.
//
//   for (const JsonValue& object : document["objects"].Items()) Spawn(object["name"].Text(), object["count"].Int(1));
class JsonValue {
 public:
  using List = std::vector<JsonValue>;
  using Member = std::pair<std::string, JsonValue>;
  using Object = std::vector<Member>;  // in the order of the document

  JsonValue() = default;
  JsonValue(std::nullptr_t) {}
  JsonValue(bool value) : value_(value) {}
  template <std::integral T>
  JsonValue(T value) : value_(static_cast<std::int64_t>(value)) {
    if (std::cmp_greater(value, INT64_MAX)) value_ = static_cast<std::uint64_t>(value);
  }
  JsonValue(double value) : value_(value) {}
  JsonValue(std::string value) : value_(std::move(value)) {}
  JsonValue(std::string_view value) : value_(std::string(value)) {}
  JsonValue(const char* value) : value_(std::string(value)) {}
  JsonValue(List items) : value_(std::move(items)) {}
  JsonValue(Object members) : value_(std::move(members)) {}

  bool IsNull() const { return std::holds_alternative<std::monostate>(value_); }
  bool IsBool() const { return std::holds_alternative<bool>(value_); }
  bool IsNumber() const;
  bool IsText() const { return std::holds_alternative<std::string>(value_); }
  bool IsList() const { return std::holds_alternative<List>(value_); }
  bool IsObject() const { return std::holds_alternative<Object>(value_); }

  bool Bool(bool otherwise = false) const;
  std::int64_t Int(std::int64_t otherwise = 0) const;  // of whole numbers that fit
  std::uint64_t UInt(std::uint64_t otherwise = 0) const;
  double Number(double otherwise = 0) const;
  const std::string& Text() const;  // empty where it is no text
  const List& Items() const;        // empty where it is no list
  const Object& Members() const;    // empty where it is no object

  const JsonValue& operator[](std::string_view key) const;  // null where there is none
  const JsonValue& operator[](std::size_t index) const;
  const JsonValue& operator[](int index) const { return (*this)[static_cast<std::size_t>(index)]; }

  // Turn a value of another kind into an empty object or list first.
  JsonValue& Set(std::string_view key, JsonValue value);  // replaces the member of that key
  JsonValue& Add(JsonValue value);

  bool operator==(const JsonValue&) const = default;

 private:
  std::variant<std::monostate, bool, std::int64_t, std::uint64_t, double, std::string, List, Object> value_;
  friend class JsonWriter;
};

// The same for a part of a document that was read before.
template <class T, std::same_as<JsonValue> Value>
bool ReadJson(const Value& value, T& object, std::string* errors = nullptr, JsonKeys keys = JsonKeys::Exact);

// ---------------------------------------------------------------------------------------------------------------------
// How types describe themselves. One reader and one writer, neither of them a template, work from these descriptions.

enum class JsonKind : std::uint8_t {
  Bool,
  Int8,
  Int16,
  Int32,
  Int64,
  UInt8,
  UInt16,
  UInt32,
  UInt64,
  Float,
  Double,
  Fixed,
  Text,
  Value,
  Record,
  List,
  Optional,
  Map
};

struct JsonField;

struct JsonType {
  using Visit = void (*)(void* context, std::string_view key, const void* element);

  JsonKind kind;
  std::span<const JsonField> (*fields)() = nullptr;  // of a record

  // Of a list, an optional value or a map. Keys count only in maps.
  const JsonType* element = nullptr;
  void (*clear)(void* container) = nullptr;
  void* (*add)(void* container, std::string_view key) = nullptr;  // null where the key can't be one
  void (*visit)(const void* container, void* context, Visit visit) = nullptr;
};

template <class T>
const JsonType& JsonTypeOf();

// One field of a record. Where a key is no name for a member, write the table out instead of using JSON_FIELDS:
//
//   inline std::span<const JsonField> JsonFieldsOf(const Setup*) {
//     static const JsonField fields[] = {JsonField::Of<Setup>("class", &Setup::heroClass), ...};
//     return fields;
//   }
struct JsonField {
  std::string_view key;
  std::size_t offset;
  const JsonType* type;

  template <class Record, class T, class Base>
  static JsonField Of(std::string_view key, T Base::*member) {
    alignas(Record) static std::byte place[sizeof(Record)];  // of an object that never lives
    const auto* field = &(reinterpret_cast<const Record*>(place)->*member);
    return {key, static_cast<std::size_t>(reinterpret_cast<const std::byte*>(field) - place), &JsonTypeOf<T>()};
  }
};

#define JSON_FIELDS(Type, ...)                                                     \
  [[maybe_unused]] inline std::span<const JsonField> JsonFieldsOf(const Type*) {   \
    using Record = Type;                                                           \
    static const JsonField fields[] = {JSON_EXPAND(JSON_EACH_FIELD(__VA_ARGS__))}; \
    return fields;                                                                 \
  }
#define JSON_EACH_FIELD(member, ...) \
  JsonField::Of<Record>(#member, &Record::member), __VA_OPT__(JSON_NEXT_FIELD JSON_PARENTHESES(__VA_ARGS__))
#define JSON_NEXT_FIELD() JSON_EACH_FIELD
#define JSON_PARENTHESES ()
// Each pass of the preprocessor takes up the next field: enough of them for 340.
#define JSON_EXPAND(...) JSON_EXPAND4(JSON_EXPAND4(JSON_EXPAND4(JSON_EXPAND4(__VA_ARGS__))))
#define JSON_EXPAND4(...) JSON_EXPAND3(JSON_EXPAND3(JSON_EXPAND3(JSON_EXPAND3(__VA_ARGS__))))
#define JSON_EXPAND3(...) JSON_EXPAND2(JSON_EXPAND2(JSON_EXPAND2(JSON_EXPAND2(__VA_ARGS__))))
#define JSON_EXPAND2(...) JSON_EXPAND1(JSON_EXPAND1(JSON_EXPAND1(JSON_EXPAND1(__VA_ARGS__))))
#define JSON_EXPAND1(...) __VA_ARGS__

// The names of map keys in a document.
bool ReadJsonKey(std::string_view text, std::int64_t& key);
std::string WriteJsonKey(std::int64_t key);

bool ReadJsonAs(const JsonType& type, void* object, std::string_view text, std::string* errors, JsonKeys keys);
std::string WriteJsonAs(const JsonType& type, const void* object);

template <class T>
constexpr JsonKind JsonNumberKind() {
  if constexpr (std::is_same_v<T, bool>) return JsonKind::Bool;
  if constexpr (std::is_same_v<T, float>) return JsonKind::Float;
  if constexpr (std::is_same_v<T, double>) return JsonKind::Double;
  constexpr int kSize = sizeof(T) == 1 ? 0 : sizeof(T) == 2 ? 1 : sizeof(T) == 4 ? 2 : 3;
  return static_cast<JsonKind>(static_cast<int>(std::is_signed_v<T> ? JsonKind::Int8 : JsonKind::UInt8) + kSize);
}

// Types of other kinds join in by a specialisation.
template <class T>
struct JsonDescription {
  static constexpr JsonType Make() {
    if constexpr (std::is_enum_v<T>) {
      return {.kind = JsonNumberKind<std::underlying_type_t<T>>()};
    } else if constexpr (std::is_arithmetic_v<T>) {
      return {.kind = JsonNumberKind<T>()};
    } else {
      return {.kind = JsonKind::Record, .fields = [] { return JsonFieldsOf(static_cast<const T*>(nullptr)); }};
    }
  }
};

template <>
struct JsonDescription<std::string> {
  static constexpr JsonType Make() { return {.kind = JsonKind::Text}; }
};

template <>
struct JsonDescription<Fixed> {
  static constexpr JsonType Make() { return {.kind = JsonKind::Fixed}; }
};

template <>
struct JsonDescription<JsonValue> {
  static constexpr JsonType Make() { return {.kind = JsonKind::Value}; }
};

template <class T>
struct JsonDescription<std::vector<T>> {
  static_assert(!std::is_same_v<T, bool>, "bits have no address: use std::vector<std::uint8_t>");
  using List = std::vector<T>;
  static JsonType Make() {
    return {.kind = JsonKind::List,
            .element = &JsonTypeOf<T>(),
            .clear = [](void* list) { static_cast<List*>(list)->clear(); },
            .add = [](void* list, std::string_view) -> void* { return &static_cast<List*>(list)->emplace_back(); },
            .visit =
                [](const void* list, void* context, JsonType::Visit visit) {
                  for (const T& element : *static_cast<const List*>(list)) visit(context, {}, &element);
                }};
  }
};

template <class Pointer, class T, void (*kRenew)(Pointer&)>
struct JsonOptional {
  static JsonType Make() {
    return {.kind = JsonKind::Optional,
            .element = &JsonTypeOf<T>(),
            .clear = [](void* optional) { static_cast<Pointer*>(optional)->reset(); },
            .add = [](void* optional, std::string_view) -> void* {
              kRenew(*static_cast<Pointer*>(optional));
              return &**static_cast<Pointer*>(optional);
            },
            .visit =
                [](const void* optional, void* context, JsonType::Visit visit) {
                  const auto& pointer = *static_cast<const Pointer*>(optional);
                  if (pointer) visit(context, {}, &*pointer);
                }};
  }
};

template <class T>
void RenewJson(std::optional<T>& optional) {
  optional.emplace();
}
template <class T>
void RenewJson(std::unique_ptr<T>& pointer) {
  pointer = std::make_unique<T>();
}

template <class T>
struct JsonDescription<std::optional<T>> : JsonOptional<std::optional<T>, T, &RenewJson<T>> {};
template <class T>
struct JsonDescription<std::unique_ptr<T>> : JsonOptional<std::unique_ptr<T>, T, &RenewJson<T>> {};

template <class Key, class T>
struct JsonDescription<std::map<Key, T>> {
  using Map = std::map<Key, T>;
  static constexpr bool kByText = std::is_same_v<Key, std::string>;

  static JsonType Make() {
    return {.kind = JsonKind::Map,
            .element = &JsonTypeOf<T>(),
            .clear = [](void* map) { static_cast<Map*>(map)->clear(); },
            .add = [](void* map, std::string_view key) -> void* {
              if constexpr (kByText) {
                return &(*static_cast<Map*>(map))[std::string(key)];
              } else {
                std::int64_t number = 0;
                if (!ReadJsonKey(key, number) || static_cast<std::int64_t>(static_cast<Key>(number)) != number)
                  return nullptr;
                return &(*static_cast<Map*>(map))[static_cast<Key>(number)];
              }
            },
            .visit =
                [](const void* map, void* context, JsonType::Visit visit) {
                  for (const auto& [key, element] : *static_cast<const Map*>(map)) {
                    if constexpr (kByText) {
                      visit(context, key, &element);
                    } else {
                      visit(context, WriteJsonKey(static_cast<std::int64_t>(key)), &element);
                    }
                  }
                }};
  }
};

template <class T>
const JsonType& JsonTypeOf() {
  static const JsonType type = JsonDescription<T>::Make();
  return type;
}

template <class T>
bool ReadJson(std::string_view text, T& object, std::string* errors, JsonKeys keys) {
  T read{};
  if (!ReadJsonAs(JsonTypeOf<T>(), &read, text, errors, keys)) return false;
  object = std::move(read);
  return true;
}

template <class T, std::same_as<JsonValue> Value>
bool ReadJson(const Value& value, T& object, std::string* errors, JsonKeys keys) {
  return ReadJson(std::string_view(WriteJson(value)), object, errors, keys);
}

template <class T>
std::string WriteJson(const T& object) {
  return WriteJsonAs(JsonTypeOf<T>(), &object);
}

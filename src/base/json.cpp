/*
 * Turns JSON text into C++ objects and back, led by JsonType descriptions, and keeps free-form
 * data in JsonValue. ReadJsonAs parses with simdjson, then Reader walks the parsed tree and the
 * type side by side and writes through untyped pointers. A part that doesn't fit is told with its
 * path, and reading goes on behind it. WriteJsonAs has JsonWriter walk type and object in the same
 * way into one growing buffer. The kind in a JsonType must match the memory behind the pointer,
 * since the casts here check nothing.
 */
#include "base/json.h"

#include <simdjson.h>

#include <array>
#include <charconv>
#include <cmath>
#include <limits>
#include <new>

#include "base/fixed.h"
#include "base/text.h"

namespace {
namespace dom = simdjson::dom;

constexpr std::size_t kMaxDepth = 200;          // of nested values: no document can use up the stack
constexpr std::size_t kKeptCapacity = 4 << 20;  // a parser that read a longer document gives its memory back

// JsonValue's accessors return references, and these are what they refer to where a value is
// missing or of another kind. So lookups can be chained: value["a"]["b"] on a number gives a null
// value.
const std::string kNoText;
const JsonValue::List kNoItems;
const JsonValue::Object kNoMembers;
const JsonValue kNoValue;

// Some writers give whole numbers as 5.0. Above 2^53 a double no longer tells them apart.
bool IsWhole(double number) { return number == std::floor(number) && std::abs(number) <= 0x1p53; }

const char* Describe(dom::element_type type) {
  switch (type) {
    case dom::element_type::ARRAY:
      return "a list";
    case dom::element_type::OBJECT:
      return "an object";
    case dom::element_type::STRING:
      return "a text";
    case dom::element_type::BOOL:
      return "true or false";
    case dom::element_type::NULL_VALUE:
      return "null";
    default:
      return "a number";
  }
}

const char* Describe(JsonKind kind) {
  switch (kind) {
    case JsonKind::Bool:
      return "true or false";
    case JsonKind::Float:
    case JsonKind::Double:
    case JsonKind::Fixed:
      return "a number";
    case JsonKind::Text:
      return "a text";
    case JsonKind::List:
      return "a list";
    case JsonKind::Record:
    case JsonKind::Map:
      return "an object";
    // Stands for the integer kinds. Value and Optional don't get here, as Read tells no misfit for
    // them.
    default:
      return "a whole number in its range";
  }
}

// Where in the document the reader is: a chain up the stack that costs nothing until an error is told.
struct Place {
  const Place* outer = nullptr;
  std::string_view key;
  std::size_t index = 0;

  std::string Path() const {
    // The document itself has no path, so an error there is told without one.
    if (!outer) return {};
    std::string path = outer->Path();
    // A key with null data marks an item of a list; an empty key in a document still points
    // somewhere. Item 2 of "units" and its member "hp" give "units[2].hp".
    if (!key.data()) return path + '[' + std::to_string(index) + ']';
    if (!path.empty()) path += '.';
    return path.append(key);
  }
};

class Reader {
 public:
  Reader(std::string* errors, JsonKeys keys) : errors_(errors), keys_(keys) {}

  // False, and told, where the value as a whole doesn't fit.
  bool Read(const JsonType& type, void* target, dom::element value, const Place& place) {
    // Comes before the null checks because a JsonValue can hold null itself.
    if (type.kind == JsonKind::Value) {
      *static_cast<JsonValue*>(target) = ReadValue(value);
      return true;
    }
    if (value.is_null() && type.kind == JsonKind::Optional) {
      type.clear(target);
      return true;
    }
    // Null leaves a field as it was and counts as fitting. At the top of the document it goes on
    // and is told as an error, unless the type takes null.
    if (value.is_null() && place.outer) return true;
    const bool fits = ReadPresent(type, target, value, place);
    // The element of an optional has told the error in its own Read; telling it here would give it
    // twice.
    if (!fits && type.kind != JsonKind::Optional) {
      Tell(place, std::string("expected ") + Describe(type.kind) + ", found " + Describe(value.type()));
    }
    return fits;
  }

 private:
  bool ReadPresent(const JsonType& type, void* target, dom::element value, const Place& place) {
    switch (type.kind) {
      case JsonKind::Bool:
        // get returns an error code that is 0 on success, hence the negation.
        return !value.get(*static_cast<bool*>(target));
      case JsonKind::Int8:
        return ReadInteger<std::int8_t>(target, value);
      case JsonKind::Int16:
        return ReadInteger<std::int16_t>(target, value);
      case JsonKind::Int32:
        return ReadInteger<std::int32_t>(target, value);
      case JsonKind::Int64:
        return ReadInteger<std::int64_t>(target, value);
      case JsonKind::UInt8:
        return ReadInteger<std::uint8_t>(target, value);
      case JsonKind::UInt16:
        return ReadInteger<std::uint16_t>(target, value);
      case JsonKind::UInt32:
        return ReadInteger<std::uint32_t>(target, value);
      case JsonKind::UInt64:
        return ReadInteger<std::uint64_t>(target, value);
      case JsonKind::Float:
        return ReadNumber(value, [&](double number) { *static_cast<float*>(target) = static_cast<float>(number); });
      case JsonKind::Double:
        return ReadNumber(value, [&](double number) { *static_cast<double*>(target) = number; });
      case JsonKind::Fixed:
        return ReadNumber(value, [&](double number) { *static_cast<Fixed*>(target) = Fixed(number); });
      case JsonKind::Text: {
        std::string_view text;
        if (value.get(text)) return false;
        static_cast<std::string*>(target)->assign(text);
        return true;
      }
      case JsonKind::Record:
        return ReadRecord(type, target, value, place);
      case JsonKind::List:
        return ReadList(type, target, value, place);
      case JsonKind::Map:
        return ReadMap(type, target, value, place);
      case JsonKind::Optional: {
        // The element is made first so that there is a place to read into. If the value doesn't
        // fit it is cleared again, and the optional ends up empty instead of holding a default.
        const bool fits = Read(*type.element, type.add(target, {}), value, place);
        if (!fits) type.clear(target);
        return fits;
      }
      case JsonKind::Value:
        break;
    }
    return false;
  }

  template <class T>
  static bool ReadInteger(void* target, dom::element value) {
    using Wide = std::conditional_t<std::is_signed_v<T>, std::int64_t, std::uint64_t>;
    Wide number;
    // Fails for a number written with a point or outside the wide type. The second try, as a
    // double, lets 5.0 through and turns 5.5 away.
    if (value.get(number)) {
      double written;
      // The limit in IsWhole also keeps the cast below defined; a negative double has no unsigned
      // counterpart and is refused first.
      if (value.get(written) || !IsWhole(written) || (std::is_unsigned_v<T> && written < 0)) return false;
      number = static_cast<Wide>(written);
    }
    // Refused, not wrapped: 300 for a uint8 is an error and doesn't become 44.
    if (number < std::numeric_limits<T>::min() || number > std::numeric_limits<T>::max()) return false;
    *static_cast<T*>(target) = static_cast<T>(number);
    return true;
  }

  template <class Store>
  static bool ReadNumber(dom::element value, Store store) {
    double number;
    // Whole numbers are accepted too and converted to double.
    if (value.get(number)) return false;
    store(number);
    return true;
  }

  // True for any object. Unknown keys are skipped, fields that the document lacks keep their
  // values, and a key that comes twice is read twice, so the last one stays.
  bool ReadRecord(const JsonType& type, void* target, dom::element value, const Place& place) {
    dom::object object;
    if (value.get(object)) return false;
    const std::span<const JsonField> fields = type.fields();
    std::size_t next = 0;
    for (const dom::key_value_pair member : object) {
      const JsonField* field = FindField(fields, member.key, next);
      if (!field) continue;
      // The result is not needed: Read has told the misfit already, and one bad field doesn't
      // spoil the record.
      Read(*field->type, static_cast<std::byte*>(target) + field->offset, member.value, {&place, field->key});
    }
    return true;
  }

  // Documents mostly keep to the order of the fields, so the search goes on behind the last one found.
  const JsonField* FindField(std::span<const JsonField> fields, std::string_view key, std::size_t& next) const {
    // Fields a, b and c arriving in that order cost one comparison each. next wraps behind the
    // last field, and a full round without a match brings it back to where it was, so an unknown
    // key doesn't upset the order. Without fields the loop doesn't run, and fields[0] isn't
    // touched.
    for (std::size_t i = 0; i < fields.size(); ++i) {
      const JsonField& field = fields[next];
      next = next + 1 < fields.size() ? next + 1 : 0;
      if (field.key == key || (keys_ == JsonKeys::AnyCase && SameInAnyCase(field.key, key))) return &field;
    }
    return nullptr;
  }

  bool ReadList(const JsonType& type, void* target, dom::element value, const Place& place) {
    dom::array list;
    if (value.get(list)) return false;
    // The document's list replaces the old items. It is cleared only once the value is known to be
    // a list, so a misfit leaves them alone.
    type.clear(target);
    std::size_t index = 0;
    for (const dom::element element : list) {
      // An item that doesn't fit stays in the list as add made it, so the items behind it keep
      // their places.
      Read(*type.element, type.add(target, {}), element, {&place, {}, index++});
    }
    return true;
  }

  bool ReadMap(const JsonType& type, void* target, dom::element value, const Place& place) {
    dom::object object;
    if (value.get(object)) return false;
    type.clear(target);
    for (const dom::key_value_pair member : object) {
      const Place inner{&place, member.key};
      void* element = type.add(target, member.key);
      // add gives null for a key that the map's key type can't take. Such an entry is told and
      // left out.
      if (element) {
        Read(*type.element, element, member.value, inner);
      } else {
        Tell(inner, "the key is no whole number in its range");
      }
    }
    return true;
  }

  // Makes a copy that owns its texts and lists, because the parsed tree lasts only until the
  // parser's next document. The recursion goes no deeper than the parser allows.
  static JsonValue ReadValue(dom::element value) {
    switch (value.type()) {
      case dom::element_type::ARRAY: {
        JsonValue::List items;
        for (const dom::element item : dom::array(value)) {
          items.push_back(ReadValue(item));
        }
        return items;
      }
      case dom::element_type::OBJECT: {
        JsonValue::Object members;
        for (const dom::key_value_pair member : dom::object(value)) {
          members.emplace_back(member.key, ReadValue(member.value));
        }
        return members;
      }
      case dom::element_type::INT64:
        return std::int64_t(value);
      case dom::element_type::UINT64:
        return std::uint64_t(value);
      case dom::element_type::DOUBLE:
        return double(value);
      case dom::element_type::STRING:
        return std::string_view(value);
      case dom::element_type::BOOL:
        return bool(value);
      case dom::element_type::NULL_VALUE:
        break;
    }
    return {};
  }

  bool Tell(const Place& place, std::string_view what) {
    // One line for each error, such as "units[2].hp: expected a number, found a text". Without a
    // place for errors the path isn't even built.
    if (errors_) {
      if (!errors_->empty()) *errors_ += '\n';
      const std::string path = place.Path();
      if (!path.empty()) *errors_ += path + ": ";
      *errors_ += what;
    }
    return false;
  }

  std::string* errors_;
  JsonKeys keys_;
};

// The letter behind the backslash, 'u' for those written as numbers, 0 for what stands as it is.
constexpr std::array<char, 256> kEscapes = [] {
  std::array<char, 256> escapes{};
  // JSON allows no bare control characters. The short forms below overwrite some of these entries,
  // so they must come after the loop.
  for (int c = 0; c < 0x20; ++c) escapes[c] = 'u';
  escapes['\n'] = 'n';
  escapes['\r'] = 'r';
  escapes['\t'] = 't';
  escapes['"'] = '"';
  escapes['\\'] = '\\';
  return escapes;
}();
}  // namespace

// Writes a value of any described type into text_, whose used part ends at size_. Each member or
// item is followed by a comma, and Close puts the bracket in place of the last one, so no step has
// to know whether it is the last.
class JsonWriter {
 public:
  std::string Finish() {
    // Cuts off the spare room behind the written part.
    text_.resize(size_);
    return ValidUtf8(std::move(text_));  // with a single other byte the document could never be read again
  }

  void Write(const JsonType& type, const void* source) {
    switch (type.kind) {
      case JsonKind::Bool:
        return Put(*static_cast<const bool*>(source) ? "true" : "false");
      case JsonKind::Int8:
        return PutNumber<int>(*static_cast<const std::int8_t*>(source));
      case JsonKind::Int16:
        return PutNumber(*static_cast<const std::int16_t*>(source));
      case JsonKind::Int32:
        return PutNumber(*static_cast<const std::int32_t*>(source));
      case JsonKind::Int64:
        return PutNumber(*static_cast<const std::int64_t*>(source));
      case JsonKind::UInt8:
        return PutNumber<int>(*static_cast<const std::uint8_t*>(source));
      case JsonKind::UInt16:
        return PutNumber(*static_cast<const std::uint16_t*>(source));
      case JsonKind::UInt32:
        return PutNumber(*static_cast<const std::uint32_t*>(source));
      case JsonKind::UInt64:
        return PutNumber(*static_cast<const std::uint64_t*>(source));
      case JsonKind::Float:
        // Written as a float, not widened first: to_chars then gives the shortest digits that lead
        // back to the same float, 0.1 instead of 0.10000000149011612.
        return PutFraction(*static_cast<const float*>(source));
      case JsonKind::Double:
        return PutFraction(*static_cast<const double*>(source));
      case JsonKind::Fixed:
        return PutFraction(static_cast<const Fixed*>(source)->ToDouble());
      case JsonKind::Text:
        return PutText(*static_cast<const std::string*>(source));
      case JsonKind::Value:
        return WriteValue(*static_cast<const JsonValue*>(source));
      case JsonKind::Record:
        return WriteRecord(type, source);
      case JsonKind::List:
      case JsonKind::Map:
        Put(type.kind == JsonKind::Map ? '{' : '[');
        WriteElements(type, source);
        return Close(type.kind == JsonKind::Map ? '}' : ']');
      case JsonKind::Optional:
        // An optional has no brackets of its own: its element stands bare, or null in its place.
        return IsEmpty(type, source) ? Put("null") : WriteElements(type, source);
    }
  }

 private:
  void WriteRecord(const JsonType& type, const void* source) {
    Put('{');
    for (const JsonField& field : type.fields()) {
      const void* value = static_cast<const std::byte*>(source) + field.offset;
      // In a record an empty optional is left out with its key. In a list it is written as null,
      // which keeps the places of the others.
      if (field.type->kind == JsonKind::Optional && IsEmpty(*field.type, value)) continue;
      PutText(field.key);
      Put(':');
      Write(*field.type, value);
      Put(',');
    }
    Close('}');
  }

  void WriteElements(const JsonType& type, const void* source) {
    // The callback captures nothing, so what it needs travels through visit as a plain pointer to
    // this struct.
    struct Context {
      JsonWriter& writer;
      const JsonType& type;
    } context{*this, type};
    type.visit(source, &context, [](void* place, std::string_view key, const void* element) {
      auto& [writer, container] = *static_cast<Context*>(place);
      if (container.kind == JsonKind::Map) {
        writer.PutText(key);
        writer.Put(':');
      }
      writer.Write(*container.element, element);
      // The element of an optional gets its comma from whatever holds the optional; a second one
      // here would break the text.
      if (container.kind != JsonKind::Optional) writer.Put(',');
    });
  }

  static bool IsEmpty(const JsonType& optional, const void* source) {
    bool empty = true;
    // visit calls back only for an element that is there, so one call is enough to know.
    optional.visit(source, &empty,
                   [](void* place, std::string_view, const void*) { *static_cast<bool*>(place) = false; });
    return empty;
  }

  void WriteValue(const JsonValue& value) {
    if (const auto* items = std::get_if<JsonValue::List>(&value.value_)) {
      Put('[');
      for (const JsonValue& item : *items) {
        WriteValue(item);
        Put(',');
      }
      Close(']');
    } else if (const auto* members = std::get_if<JsonValue::Object>(&value.value_)) {
      Put('{');
      for (const auto& [key, member] : *members) {
        PutText(key);
        Put(':');
        WriteValue(member);
        Put(',');
      }
      Close('}');
    } else if (const auto* text = std::get_if<std::string>(&value.value_)) {
      PutText(*text);
    } else if (const auto* number = std::get_if<std::int64_t>(&value.value_)) {
      PutNumber(*number);
    } else if (const auto* large = std::get_if<std::uint64_t>(&value.value_)) {
      PutNumber(*large);
    } else if (const auto* fraction = std::get_if<double>(&value.value_)) {
      PutFraction(*fraction);
    } else {
      Put(value.IsNull() ? "null" : value.Bool() ? "true" : "false");
    }
  }

  char* Room(std::size_t size) {
    // At least doubling keeps many short pieces from moving the text each time: with 90 of 100
    // bytes used, asking for 20 gives 200. The pointer returned holds only until the next call,
    // which may move the text.
    if (size_ + size > text_.size()) text_.resize(std::max(2 * text_.size(), size_ + size));
    return text_.data() + size_;
  }

  void Put(char c) {
    *Room(1) = c;
    ++size_;
  }

  void Put(std::string_view text) { size_ = text.copy(Room(text.size()), text.size()) + size_; }

  // In place of the comma behind the last element.
  void Close(char bracket) {
    // "[1,2," becomes "[1,2]", while "[" has no comma to drop and becomes "[]". A comma inside a
    // text can't be taken for the separator, as a text ends with its quote.
    if (text_[size_ - 1] == ',') --size_;
    Put(bracket);
  }

  void PutText(std::string_view text) {
    char* to = Room(6 * text.size() + 2);
    *to++ = '"';
    for (const char c : text) {
      const char escape = kEscapes[static_cast<unsigned char>(c)];
      if (!escape) {
        *to++ = c;
        continue;
      }
      *to++ = '\\';
      *to++ = escape;
      // The short forms are complete with their letter. A 'u' needs four digits, and as these
      // bytes are below 0x20 the first two are zeros and the third is 0 or 1: 0x1f gives 001f.
      if (escape != 'u') continue;
      *to++ = '0';
      *to++ = '0';
      *to++ = static_cast<char>('0' + (c >> 4));
      *to++ = "0123456789abcdef"[c & 15];
    }
    *to++ = '"';
    // The loop wrote behind size_ without moving it, so the end is taken from the pointer.
    size_ = static_cast<std::size_t>(to - text_.data());
  }

  // JSON has no word for what is infinite or no number.
  template <class T>
  void PutFraction(T value) {
    if (std::isfinite(value)) {
      PutNumber(value);
    } else {
      Put("null");
    }
  }

  template <class T>
  void PutNumber(T value) {
    // Enough for every type used here: the shortest form of a double takes at most 24 characters
    // and a 64-bit integer 20, so the error code needs no look.
    constexpr std::size_t kLongest = 32;
    char* to = Room(kLongest);
    size_ = static_cast<std::size_t>(std::to_chars(to, to + kLongest, value).ptr - text_.data());
  }

  std::string text_;
  std::size_t size_ = 0;  // of what is written; the text is longer
};

static dom::parser MakeParser() {
  dom::parser parser;
  // The parser grows with its documents and keeps the depth.
  if (parser.allocate(dom::MINIMAL_DOCUMENT_CAPACITY, kMaxDepth)) throw std::bad_alloc();
  return parser;
}

// False where the text is no JSON, which leaves the object untouched, or where the value as a
// whole doesn't fit. Misfits further in still give true, so whoever wants every field right has to
// look at errors too.
bool ReadJsonAs(const JsonType& type, void* object, std::string_view text, std::string* errors, JsonKeys keys) {
  // One parser for each thread: its buffers serve one document after another, and no lock is
  // needed.
  static thread_local dom::parser parser = MakeParser();
  dom::element document;
  const simdjson::error_code error = parser.parse(text.data(), text.size()).get(document);
  bool fits = false;
  if (error) {
    if (errors) *errors += std::string(errors->empty() ? "" : "\n") + simdjson::error_message(error);
  } else {
    fits = Reader(errors, keys).Read(type, object, document, {});
  }
  // The tree lives in the parser, so the parser may be replaced only now that Read has copied
  // everything out.
  if (parser.capacity() > kKeptCapacity) parser = MakeParser();
  return fits;
}

std::string WriteJsonAs(const JsonType& type, const void* object) {
  JsonWriter writer;
  writer.Write(type, object);
  return writer.Finish();
}

std::string ValidUtf8(std::string text) {
  if (simdjson::validate_utf8(text)) return text;
  std::string valid;
  for (std::size_t i = 0; i < text.size();) {
    // Tries one to four bytes, the longest a character can be, and takes the first length that is
    // valid. If none is, one replacement character stands for this byte alone and the search goes
    // on at the next: 'a', 0xFF, 'b' keeps both letters.
    std::size_t length = 1;
    while (length <= 4 && !(i + length <= text.size() && simdjson::validate_utf8(text.data() + i, length))) ++length;
    const bool isCharacter = length <= 4;
    valid += isCharacter ? text.substr(i, length) : "\uFFFD";
    i += isCharacter ? length : 1;
  }
  return valid;
}

bool ReadJsonKey(std::string_view text, std::int64_t& key) {
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), key);
  // The number must take up the whole text: "12" is a key, while "12a", " 12" and an empty text
  // are not. key may have been changed even where this is false, as "12a" sets it to 12.
  return error == std::errc() && end == text.data() + text.size();
}

std::string WriteJsonKey(std::int64_t key) { return std::to_string(key); }

// Relies on the number types being alternatives 2 to 4 of the variant; a change of their order has
// to be followed here.
bool JsonValue::IsNumber() const { return value_.index() >= 2 && value_.index() <= 4; }

bool JsonValue::Bool(bool otherwise) const {
  const bool* value = std::get_if<bool>(&value_);
  return value ? *value : otherwise;
}

std::int64_t JsonValue::Int(std::int64_t otherwise) const {
  if (const auto* value = std::get_if<std::int64_t>(&value_)) return *value;
  const auto* value = std::get_if<double>(&value_);
  // A double counts if it is whole: 5.0 gives 5, 5.5 gives otherwise. So does a value held as
  // uint64, which the parser uses only for numbers above the int64 range.
  return value && IsWhole(*value) ? static_cast<std::int64_t>(*value) : otherwise;
}

std::uint64_t JsonValue::UInt(std::uint64_t otherwise) const {
  if (const auto* value = std::get_if<std::uint64_t>(&value_)) return *value;
  // Covers signed integers and whole doubles in one go. The -1 stands for "no integer", and real
  // negative numbers lead to otherwise as well.
  const std::int64_t value = Int(-1);
  return value >= 0 ? static_cast<std::uint64_t>(value) : otherwise;
}

double JsonValue::Number(double otherwise) const {
  if (const auto* value = std::get_if<double>(&value_)) return *value;
  if (const auto* value = std::get_if<std::int64_t>(&value_)) return static_cast<double>(*value);
  const auto* value = std::get_if<std::uint64_t>(&value_);
  // Above 2^53 the result is rounded to the nearest number a double can hold.
  return value ? static_cast<double>(*value) : otherwise;
}

const std::string& JsonValue::Text() const { return IsText() ? std::get<std::string>(value_) : kNoText; }
const JsonValue::List& JsonValue::Items() const { return IsList() ? std::get<List>(value_) : kNoItems; }
const JsonValue::Object& JsonValue::Members() const { return IsObject() ? std::get<Object>(value_) : kNoMembers; }

const JsonValue& JsonValue::operator[](std::string_view key) const {
  // Searches from the front, so of a key that comes twice the first one counts. A value that is no
  // object has no members and gives null.
  for (const auto& [name, value] : Members()) {
    if (name == key) return value;
  }
  return kNoValue;
}

const JsonValue& JsonValue::operator[](std::size_t index) const {
  return index < Items().size() ? Items()[index] : kNoValue;
}

JsonValue& JsonValue::Set(std::string_view key, JsonValue value) {
  // Anything else that was held, such as a number or a list, is dropped for an empty object.
  if (!IsObject()) value_ = Object();
  auto& members = std::get<Object>(value_);
  for (auto& [name, old] : members) {
    // A known key keeps its place among the members and only its value changes.
    if (name == key) return old = std::move(value);
  }
  return members.emplace_back(std::string(key), std::move(value)).second;
}

JsonValue& JsonValue::Add(JsonValue value) {
  // As in Set, a value of another kind is dropped and an empty list begun.
  if (!IsList()) value_ = List();
  return std::get<List>(value_).emplace_back(std::move(value));
}

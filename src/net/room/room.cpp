#include "net/room/room.h"

#include "base/text.h"
#include "net/messages/room_line.pb.h"

namespace RoomNet {
namespace {
// Players describe themselves and their rooms. Whoever keeps to the rules writes much less.
constexpr int kWidestName = 30, kWidestDescription = 240;

// Little-endian numbers, and texts behind their length in groups of 7 bits.
class ByteWriter {
 public:
  template <class T>
  ByteWriter& Number(T number) {
    auto rest = static_cast<std::uint64_t>(number);
    for (std::size_t i = 0; i < sizeof(T); ++i, rest >>= 8) bytes += static_cast<char>(rest);
    return *this;
  }
  ByteWriter& Text(const std::string& text) {
    std::size_t length = text.size();
    for (; length >= 128; length >>= 7) bytes += static_cast<char>(length | 128);
    bytes += static_cast<char>(length);
    bytes += text;
    return *this;
  }
  std::string bytes;
};

class ByteReader {
 public:
  explicit ByteReader(std::string_view bytes) : rest_(bytes) {}

  template <class T>
  ByteReader& Number(T& number) {
    const std::string_view bytes = Take(sizeof(T));
    std::uint64_t value = 0;
    for (std::size_t i = bytes.size(); i > 0; --i) value = value << 8 | static_cast<std::uint8_t>(bytes[i - 1]);
    number = static_cast<T>(value);
    return *this;
  }
  ByteReader& Text(std::string& text) {
    std::uint64_t length = 0;
    std::uint8_t byte = 128;
    for (int shift = 0; byte >= 128 && shift < 35; shift += 7) {
      Number(byte);
      length |= std::uint64_t(byte & 127) << shift;
    }
    text = Take(length);
    return *this;
  }
  bool IsSound() const { return isSound_; }

 private:
  std::string_view Take(std::uint64_t count) {
    if (count > rest_.size()) isSound_ = false;
    if (!isSound_) return {};
    const std::string_view taken = rest_.substr(0, count);
    rest_.remove_prefix(count);
    return taken;
  }

  std::string_view rest_;
  bool isSound_ = true;
};
}  // namespace

void Properties::Merge(const Properties& changes) {
  for (const auto& [key, value] : changes) {
    if (std::holds_alternative<std::monostate>(value)) {
      erase(key);
    } else {
      insert_or_assign(key, value);
    }
  }
}

void Write(const Properties& properties, WireProperties& wire) {
  for (const auto& [key, property] : properties) {
    Value& value = wire[key];
    if (const auto* flag = std::get_if<bool>(&property)) value.set_flag(*flag);
    if (const auto* number = std::get_if<std::int32_t>(&property)) value.set_number(*number);
    if (const auto* large = std::get_if<std::int64_t>(&property)) value.set_large(*large);
    if (const auto* text = std::get_if<std::string>(&property)) value.set_text(*text);
  }
}

Properties Read(const WireProperties& wire) {
  Properties properties;
  for (const auto& [key, value] : wire) {
    Property& property = properties[key];
    if (value.has_flag()) property = value.flag();
    if (value.has_number()) property = value.number();
    if (value.has_large()) property = std::int64_t(value.large());
    if (value.has_text()) property = value.text();
  }
  return properties;
}

std::string Write(const PlayerBaseProps& props) {
  ByteWriter writer;
  writer.Number(props.userId).Number(props.pic).Number(props.framePic).Number(props.guardianLevel);
  return writer.Text(props.nickName).Number(props.ping).bytes;
}

std::string Write(const RoomBaseProps& props) {
  ByteWriter writer;
  writer.Text(props.name).Number(props.maxPlayerNum).Text(props.content);
  return writer.Number(std::int32_t(props.roomGoal)).Number(std::int32_t(props.visible)).bytes;
}

bool Read(std::string_view bytes, PlayerBaseProps& props) {
  PlayerBaseProps read;
  ByteReader reader(bytes);
  reader.Number(read.userId).Number(read.pic).Number(read.framePic).Number(read.guardianLevel);
  if (!reader.Text(read.nickName).Number(read.ping).IsSound()) return false;
  read.nickName = OneLine(read.nickName, kWidestName);
  props = read;
  return true;
}

bool Read(std::string_view bytes, RoomBaseProps& props) {
  RoomBaseProps read;
  std::int32_t goal = 0, visible = 0;
  ByteReader reader(bytes);
  reader.Text(read.name).Number(read.maxPlayerNum).Text(read.content).Number(goal).Number(visible);
  if (!reader.IsSound()) return false;
  read.name = OneLine(read.name, kWidestName);
  read.content = OneLine(read.content, kWidestDescription);
  read.roomGoal = RoomGoalType(goal);
  read.visible = RoomVisibleType(visible);
  props = read;
  return true;
}

}  // namespace RoomNet

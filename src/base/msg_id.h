#pragma once
#include <cstdint>
#include <string_view>

// The id of a message on the bus. Ids are texts, because data names them too; each text has one number, by which
// messages are compared and delivered: its hash, so that a new message changes none of the others. Those that the
// client itself sends have structs in base/messages/.
class MsgId {
 public:
  constexpr MsgId() = default;  // the empty text
  // Keeps the text: for when data is loaded, not for when messages are sent.
  explicit MsgId(std::string_view text);
  // Of a text that stands in base/bus_messages.txt.
  static constexpr MsgId Listed(std::string_view text) {
    MsgId id;
    id.number_ = NumberOf(text);
    return id;
  }

  std::string_view Text() const;
  constexpr std::uint64_t Number() const { return number_; }
  constexpr explicit operator bool() const { return number_ != 0; }
  constexpr bool operator==(const MsgId&) const = default;

 private:
  static constexpr std::uint64_t NumberOf(std::string_view text) {  // FNV-1a
    if (text.empty()) return 0;
    std::uint64_t hash = 0xcbf29ce484222325;
    for (const char c : text) hash = (hash ^ std::uint8_t(c)) * 0x100000001b3;
    return hash;
  }

  std::uint64_t number_ = 0;
};

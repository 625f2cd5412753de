#pragma once
#include <cstdint>
#include <string_view>

// The id of a message on the bus. Ids are texts, because data names them too; each text has one number, by which
// messages are compared and delivered. Those that the client itself sends stand in base/msg_type.h as constants.
class MsgId {
 public:
  constexpr MsgId() = default;  // the empty text
  constexpr explicit MsgId(std::uint16_t number) : number_(number) {}
  // Looks the text up: for when data is loaded, not for when messages are sent.
  explicit MsgId(std::string_view text);

  std::string_view Text() const;
  constexpr std::uint16_t Number() const { return number_; }
  constexpr explicit operator bool() const { return number_ != 0; }
  constexpr bool operator==(const MsgId&) const = default;

 private:
  std::uint16_t number_ = 0;
};

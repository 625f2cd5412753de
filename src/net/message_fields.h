#pragma once
#include <google/protobuf/message.h>

#include <cstdint>

// The two fields that almost every reply of the game server has.

namespace Messages {
class PlayerAttrUpdate;
}

// The result code; success for the few replies that have none.
std::uint32_t GetResult(const google::protobuf::Message& reply);
void SetResult(google::protobuf::Message& reply, std::uint32_t result);

// The changes of the player's state, or null where the reply brings none. An update without any field would not be the
// same: it sets the guardian's level to 0.
const Messages::PlayerAttrUpdate* FindAttrUpdate(const google::protobuf::Message& reply);
Messages::PlayerAttrUpdate* MutableAttrUpdate(google::protobuf::Message& reply);  // null where it can't bring any

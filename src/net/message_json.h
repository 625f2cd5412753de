#pragma once
#include <google/protobuf/message.h>

#include <string>
#include <string_view>

// Some texts hold a message as JSON: the teams' invitations, the trials and beacons of a battle, the players of the
// local game server.

// Reads what WriteMessageJson wrote, and also texts that spell the fields in another letter case. Unknown keys are
// passed over. False, with the message untouched, where the text is no such message.
bool ReadMessageJson(std::string_view text, google::protobuf::Message& message);

// The fields are named as in the message's declaration, and laid out for a person to read.
std::string WriteMessageJson(const google::protobuf::Message& message);

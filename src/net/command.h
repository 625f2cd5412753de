#pragma once
#include <span>
#include <string_view>

// A command of the game server, from the list in src/net/commands.txt. Each has a struct of its name, with its
// messages, in net/commands/, in the header of the .proto file that defines them.
struct CommandInfo {
  std::string_view name;
  bool isMutex;  // the screen takes no input until the reply
};

namespace google::protobuf {
class Message;
}

// All of them by name, in alphabetical order, with an empty request and an empty reply.
struct CommandEntry {
  const CommandInfo* info;
  const google::protobuf::Message* request;
  const google::protobuf::Message* response;
};
std::span<const CommandEntry> Commands();
const CommandEntry* FindCommand(std::string_view name);

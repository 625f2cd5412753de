#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "config/enums/chatchannel.h"
#include "config/enums/chatprefabtype.h"
#include "config/enums/chattype.h"
#include "net/protocol/requester.h"
#include "player/player_info.h"

namespace Messages {
class Chat;
class SendChatRequest;
class SendChatResponse;
class UpdateChatResponse;
}  // namespace Messages

class SaveFiles;

struct ChatItemData {
  ChatPrefabType prefabType = ChatPrefabType::MineChat;  // how the line is drawn
  ChatType chatType{};
  ChatChannel channel{};
  UserInfo userInfo{};    // the sender
  std::string content{};  // the text, or an invitation as JSON
  std::optional<UserInfo> toUserInfo{};
  std::uint64_t time = 0;  // server seconds
  float cellSize = 0;      // the row's height as the lists measured it
  float lobbyCellSize = 0;
  bool isNew = false;        // a private line that wasn't read
  std::uint64_t roomId = 0;  // of the team; in the kept record also that of the guild
};
JSON_FIELDS(ChatItemData, prefabType, chatType, channel, userInfo, content, toUserInfo, time, cellSize, lobbyCellSize,
            isNew, roomId)

// Whether the line is an invitation to a team that can still be accepted.
bool IsValidInvite(const ChatItemData& line);

// New lines, as the argument of ChatMsg::AddChat.
struct ChatLines {
  std::vector<ChatItemData> lines;
};

// Every chat line that the client holds, of all channels, in the order in which they came. World, guild and recent
// private lines are kept on the device, for each player of it; older ones are dropped.
class ChatManager : public Requester {
 public:
  explicit ChatManager(const PlayerInfo& player) : player_(player) {}

  const std::vector<ChatItemData>& chatItemDatas() const { return lines_; }
  std::vector<ChatItemData> GetChatDatasByChannel(ChatChannel channel) const;
  std::vector<ChatItemData> GetTeamChatDataByRoomId(std::uint64_t roomId) const;

  void RequestChatContent();  // new lines, of all channels
  // `onAnswered` hears whether the server took the line.
  void RequestSendChat(ChatChannel channel, ChatType type, std::string content, std::string param,
                       const Callback<bool>& onAnswered = {});
  void Add(std::vector<ChatItemData> lines);  // tells the screens
  void RemoveTeamChatData();
  void RemoveGuildChatData();  // the player has left it

  // Private lines, by whom the player writes with.
  const UserInfo& PartnerOf(const ChatItemData& line) const {
    return line.userInfo.id == player_.id && line.toUserInfo ? *line.toUserInfo : line.userInfo;
  }
  bool HasUnread(std::uint64_t partner = 0) const;  // 0: whoever it is
  void MarkRead(std::uint64_t partner);             // tells the screens

  void LoadLocalChatRecord(const SaveFiles& files, std::string_view key);
  void SaveChatRecordToLocal(const SaveFiles& files, std::string_view key);

 private:
  void DropOld();  // what the record has no room for
  void OnChatContent(const Messages::UpdateChatResponse& reply);
  void OnChatSent(const Messages::SendChatResponse& reply, const Messages::SendChatRequest& request);

  const PlayerInfo& player_;
  std::vector<ChatItemData> lines_;
  Callback<bool> onAnswered_;
};

ChatManager& OwnChats();

#include "player/chat_manager.h"

#include <algorithm>

#include "base/log.h"
#include "base/message_bus.h"
#include "base/messages/chatmsg.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "core/common/time_manager.h"
#include "net/commands/social.h"
#include "net/messages/social.pb.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "net/room/team_invite.h"
#include "player/changes.h"
#include "player/models/guild_model.h"
#include "player/save_files.h"
#include "player/user_info_manager.h"

namespace {
constexpr std::string_view kChatFileName = "ChatRecord";

ChatItemData ReadLine(const Messages::Chat& record, std::uint64_t ownId) {
  ChatItemData line;
  line.chatType = static_cast<ChatType>(record.subtype());
  line.channel = static_cast<ChatChannel>(record.channel());
  line.userInfo = ToUserInfo(record.userinfo());
  line.content = record.content();
  line.time = record.time();
  if (record.has_touserinfo()) line.toUserInfo = ToUserInfo(record.touserinfo());
  if (line.userInfo.id == ownId) return line;
  line.isNew = line.channel == ChatChannel::Private;
  const bool isInvitation = line.chatType == ChatType::TeamInvite;
  line.prefabType = isInvitation ? ChatPrefabType::TeamInviteChat : ChatPrefabType::OtherChat;
  return line;
}

template <class Records>
std::vector<ChatItemData> ReadLines(const Records& records, std::uint64_t ownId) {
  std::vector<ChatItemData> lines;
  for (const Messages::Chat& record : records) {
    const bool isKnown = record.channel() <= int(ChatChannel::Guild);  // the server's channels can be newer
    if (isKnown) lines.push_back(ReadLine(record, ownId));
  }
  return lines;
}

template <class Condition>
std::vector<ChatItemData> Where(const std::vector<ChatItemData>& lines, Condition condition) {
  std::vector<ChatItemData> result;
  std::ranges::copy_if(lines, std::back_inserter(result), condition);
  return result;
}

std::vector<ChatItemData> NewestFirst(std::vector<ChatItemData> lines) {
  std::ranges::stable_sort(lines, std::ranges::greater(), &ChatItemData::time);
  return lines;
}
}  // namespace

bool IsValidInvite(const ChatItemData& line) {
  TeamInviteData invite;
  if (!ReadJson(line.content, invite) || invite.port != std::uint16_t(invite.port)) return false;
  // The clocks of two players may differ a little, and the time is whatever the sender wrote.
  const auto now = std::uint64_t(TimeManager::Instance().GetCurrentTime());
  const auto lasts = std::uint64_t(Int(Arg(TeamArg::kInvitationTime)));
  return now < invite.time + lasts && invite.time < now + lasts;
}

std::vector<ChatItemData> ChatManager::GetChatDatasByChannel(ChatChannel channel) const {
  return Where(lines_, [=](const ChatItemData& line) { return line.channel == channel; });
}

std::vector<ChatItemData> ChatManager::GetTeamChatDataByRoomId(std::uint64_t roomId) const {
  return Where(lines_,
               [=](const ChatItemData& line) { return line.channel == ChatChannel::Team && line.roomId == roomId; });
}

void ChatManager::RemoveTeamChatData() {
  std::erase_if(lines_, [](const ChatItemData& line) { return line.channel == ChatChannel::Team; });
}

void ChatManager::RemoveGuildChatData() {
  std::erase_if(lines_, [](const ChatItemData& line) { return line.channel == ChatChannel::Guild; });
}

void ChatManager::RequestChatContent() { Send<UpdateChat>({}, &ChatManager::OnChatContent, false); }

void ChatManager::OnChatContent(const Messages::UpdateChatResponse& reply) {
  std::vector<ChatItemData> lines = ReadLines(reply.chat(), player_.id);
  // What was sent while the player was away may be over.
  const auto invitation = std::find_if(lines.rbegin(), lines.rend(), [](const ChatItemData& line) {
    return line.prefabType == ChatPrefabType::TeamInviteChat && IsValidInvite(line);
  });
  if (invitation != lines.rend()) Tell(ChatMsg::TeamInvited{.invitation = &*invitation});
  Add(std::move(lines));
}

bool ChatManager::HasUnread(std::uint64_t partner) const {
  return std::ranges::any_of(lines_, [&](const ChatItemData& line) {
    return line.channel == ChatChannel::Private && line.isNew && (partner == 0 || PartnerOf(line).id == partner);
  });
}

void ChatManager::MarkRead(std::uint64_t partner) {
  if (!HasUnread(partner)) return;
  for (ChatItemData& line : lines_) {
    if (line.channel == ChatChannel::Private && PartnerOf(line).id == partner) line.isNew = false;
  }
  PlayerState::Changed();
  Tell(ChatMsg::UpdateChatRedSign());
}

void ChatManager::RequestSendChat(ChatChannel channel, ChatType type, std::string content, std::string param,
                                  const Callback<bool>& onAnswered) {
  if (type == ChatType::Chat) onAnswered_ = onAnswered;
  Messages::SendChatRequest request;
  request.set_channel(static_cast<int>(channel));
  request.set_subtype(static_cast<std::uint32_t>(type));
  request.set_content(std::move(content));
  request.set_param(std::move(param));
  SendHearingRefusals<SendChat>(std::move(request), &ChatManager::OnChatSent);
}

void ChatManager::OnChatSent(const Messages::SendChatResponse& reply, const Messages::SendChatRequest& request) {
  const bool isAccepted = ProtocolManager::Instance().ProcessResultCode(reply.result());
  const auto code = static_cast<ErrorCodeEnum>(reply.result());
  if (code == ErrorCodeEnum::ERR_GUILD_NOT_EXIST || code == ErrorCodeEnum::ERR_GUILD_NOT_IN) {
    Tell(ChatMsg::GuildRefused());
  }
  // An invitation can go out while a line is under way.
  if (request.subtype() == static_cast<std::uint32_t>(ChatType::Chat)) std::exchange(onAnswered_, {})(isAccepted);
  if (!isAccepted) return;
  Add(ReadLines(reply.chat(), player_.id));
}

void ChatManager::Add(std::vector<ChatItemData> lines) {
  if (lines.empty()) return;
  lines_.insert(lines_.end(), lines.begin(), lines.end());
  PlayerState::Changed();
  const ChatLines added{std::move(lines)};
  Tell(ChatMsg::AddChat{.added = &added});
  Tell(ChatMsg::UpdateChatRedSign());
}

// Team lines stay until their team ends.
void ChatManager::DropOld() {
  const auto keep = [this](ChatChannel channel, std::string_view most) {
    auto surplus = std::ranges::count(lines_, channel, &ChatItemData::channel) - Int(most);
    std::erase_if(lines_, [&](const ChatItemData& line) { return line.channel == channel && surplus-- > 0; });
  };
  keep(ChatChannel::World, Arg(ChatArg::kMaxWorldMessages));
  keep(ChatChannel::Guild, Arg(ChatArg::kMaxGuildMessages));

  const TimeManager& clock = TimeManager::Instance();
  const DateTime now = clock.GetDateTime();
  const int days = Int(Arg(ChatArg::kPrivateMessageDays));
  std::erase_if(lines_, [&](const ChatItemData& line) {
    return line.channel == ChatChannel::Private &&
           (now - clock.GetTime(static_cast<std::int64_t>(line.time))).Days() >= days;
  });
}

void ChatManager::LoadLocalChatRecord(const SaveFiles& files, std::string_view key) {
  lines_.clear();
  const JsonValue record = files.Load(kChatFileName, key);
  std::string errors;
  if (!record.IsNull()) ReadJson(record, lines_, &errors);
  if (!errors.empty()) Log::Warning("the chat record: {0}", errors);
  // What belongs to a guild that the player has left since. Older records don't say to which one.
  std::erase_if(lines_, [guild = OwnGuild().guildInfo.id](const ChatItemData& line) {
    const bool isOfAnother = line.roomId != 0 && line.roomId != guild;
    return line.channel == ChatChannel::Guild && (guild == 0 || isOfAnother);
  });
  std::ranges::stable_sort(lines_, {}, &ChatItemData::time);  // the record has the newest first
}

void ChatManager::SaveChatRecordToLocal(const SaveFiles& files, std::string_view key) {
  DropOld();
  std::vector<ChatItemData> saved = NewestFirst(GetChatDatasByChannel(ChatChannel::World));
  std::ranges::copy(GetChatDatasByChannel(ChatChannel::Private), std::back_inserter(saved));
  for (ChatItemData& line : NewestFirst(GetChatDatasByChannel(ChatChannel::Guild))) {
    line.roomId = OwnGuild().guildInfo.id;
    saved.push_back(std::move(line));
  }
  JsonValue value;
  ReadJson(WriteJson(saved), value);
  files.Save(kChatFileName, key, std::move(value));
}

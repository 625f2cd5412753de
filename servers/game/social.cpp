#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/chatchannel.h"
#include "config/enums/chattype.h"
#include "config/marks/friend.h"
#include "config/texts/chat.h"
#include "net/commands/social.h"
#include "net/messages/social.pb.h"
#include "net/room/room.h"
#include "net/room/team_invite.h"
#include "servers/game/behaviours.h"
#include "servers/room/room_server.h"

// Friends and what players write to each other. All of it is shared: whoever is asked finds the application when they
// come. Residents are good company for somebody who plays alone: they accept at once and answer what is written to
// them.

namespace {
struct Pair {
  std::uint64_t from = 0, to = 0;
  bool operator==(const Pair&) const = default;
};
JSON_FIELDS(Pair, from, to)

struct Friendships {
  std::vector<Pair> friends;  // in no certain direction
  std::vector<Pair> applications;
};
JSON_FIELDS(Friendships, friends, applications)

struct ChatLine {
  std::uint64_t number = 0;  // counted up, so that everybody can ask for what is new
  ChatChannel channel{};
  std::uint32_t subType = 0;
  std::uint64_t from = 0, to = 0;
  std::uint32_t guild = 0;
  std::uint64_t time = 0;
  std::string content;
};
JSON_FIELDS(ChatLine, number, channel, subType, from, to, guild, time, content)

struct ChatLog {
  std::vector<ChatLine> lines;
  std::uint64_t last = 0;
};
JSON_FIELDS(ChatLog, lines, last)

struct ChatReader {
  std::uint64_t read = 0;       // number of the last line that the player was given
  std::uint64_t lastWorld = 0;  // when they wrote to all
  bool wasGreeted = false;
};
JSON_FIELDS(ChatReader, read, lastWorld, wasGreeted)

// ----- Friends -----

bool AreFriends(const Friendships& all, std::uint64_t a, std::uint64_t b) {
  return std::ranges::any_of(all.friends, [&](const Pair& pair) { return pair == Pair{a, b} || pair == Pair{b, a}; });
}

std::vector<std::uint64_t> FriendsOf(const Friendships& all, std::uint64_t id) {
  std::vector<std::uint64_t> friends;
  for (const Pair& pair : all.friends) {
    if (pair.from == id || pair.to == id) friends.push_back(pair.from == id ? pair.to : pair.from);
  }
  return friends;
}

bool HasApplied(const Friendships& all, std::uint64_t from, std::uint64_t to) {
  return std::ranges::find(all.applications, Pair{from, to}) != all.applications.end();
}

void DropApplication(Friendships& all, std::uint64_t from, std::uint64_t to) {
  std::erase(all.applications, Pair{from, to});
}

ErrorCodeEnum Befriend(const Caller& caller, Friendships& all, std::uint64_t other) {
  const auto isFull = [&](std::uint64_t id) {
    return FriendsOf(all, id).size() >= static_cast<std::size_t>(Int(Arg(GameArg::kMaxFriends)));
  };
  if (isFull(caller.id)) return ERR_SELF_FRIEND_IS_FULL;
  if (isFull(other) && !caller.players.IsResident(other)) return ERR_PLAYER_FRIEND_IS_FULL;
  all.friends.push_back({caller.id, other});
  DropApplication(all, caller.id, other);
  DropApplication(all, other, caller.id);
  return SUCCESSED;
}

template <class List>
void AddInfo(const Caller& caller, std::uint64_t id, List& list) {
  *list.Add() = caller.players.InfoOf(id, caller.now);
}

ErrorCodeEnum Ask(Caller& caller, std::uint64_t other) {
  Friendships& all = caller.world.Of<Friendships>();
  if (other == caller.id || !caller.players.Find(other)) return ERR_PLAYER_ID;
  if (AreFriends(all, caller.id, other)) return ERR_IS_FRIEND;
  if (HasApplied(all, caller.id, other)) return ERR_HAS_APPLY_TO_PLAYER;
  if (caller.players.IsResident(other) || HasApplied(all, other, caller.id)) return Befriend(caller, all, other);
  all.applications.push_back({caller.id, other});
  return SUCCESSED;
}

// Three or four who may fit, those first who are there.
void Recommend(const Caller& caller, const Friendships& all, GetFriendRecommendedResponse& reply) {
  constexpr int kMost = 8;
  std::vector<Messages::UserInfo> found;
  for (const std::uint64_t id : caller.players.Ids()) {
    if (id == caller.id || AreFriends(all, id, caller.id) || HasApplied(all, caller.id, id)) continue;
    found.push_back(caller.players.InfoOf(id, caller.now));
  }
  std::ranges::stable_sort(found, {}, [](const Messages::UserInfo& user) { return user.offlinetime() != 0; });
  for (const Messages::UserInfo& user : found) {
    if (reply.userlist_size() < kMost) *reply.add_userlist() = user;
  }
}

// ----- Chat -----

ChatLine& AddLine(ChatLog& log, ChatLine line) {
  line.number = ++log.last;
  return log.lines.emplace_back(std::move(line));
}

// What clients wouldn't keep, either. A private line waits until its reader comes.
void ForgetOld(ChatLog& log, std::uint64_t now) {
  constexpr std::uint64_t kDay = 86400;
  const std::uint64_t days = static_cast<std::uint64_t>(Int(Arg(ChatArg::kPrivateMessageDays)));
  int world = Int(Arg(ChatArg::kMaxWorldMessages)), guild = Int(Arg(ChatArg::kMaxGuildMessages));
  std::vector<ChatLine> kept;
  for (auto line = log.lines.rbegin(); line != log.lines.rend(); ++line) {
    const bool isKept = line->channel == ChatChannel::Private ? line->time + days * kDay > now
                        : line->channel == ChatChannel::World ? world-- > 0
                                                              : guild-- > 0;
    if (isKept) kept.push_back(std::move(*line));
  }
  std::ranges::reverse(kept);
  log.lines = std::move(kept);
}

bool IsFor(const Caller& caller, const ChatLine& line) {
  if (line.from == caller.id) return false;  // the sender got it with the reply
  if (line.channel == ChatChannel::Private) return line.to == caller.id;
  return line.channel == ChatChannel::World || (line.guild != 0 && line.guild == caller.player.guildid());
}

Messages::Chat ChatOf(const Caller& caller, const ChatLine& line) {
  Messages::Chat chat;
  chat.set_channel(static_cast<int>(line.channel));
  chat.set_subtype(line.subType);
  chat.set_content(line.content);
  chat.set_time(line.time);
  *chat.mutable_userinfo() = caller.players.InfoOf(line.from, caller.now);
  if (line.to) *chat.mutable_touserinfo() = caller.players.InfoOf(line.to, caller.now);
  return chat;
}

// A resident thinks of something to say.
std::string_view AnswerTo(const ChatLine& line) {
  constexpr int kAnswers = 4;
  if (line.subType == static_cast<std::uint32_t>(ChatType::TeamInvite)) return Lang::Chat::ResidentStays.Get();
  return Lang::Chat::ResidentAnswer[static_cast<int>(line.number % kAnswers)].Get();
}

// Who comes for the first time finds company: lines to all, one to themselves, and somebody who wants to be a friend.
void Greet(Caller& caller) {
  const auto& residents = caller.players.Residents();
  ChatLog& log = caller.world.Of<ChatLog>();
  const std::uint64_t first = residents.begin()->first, last = residents.rbegin()->first;
  if (log.last == 0) {
    AddLine(log, {.channel = ChatChannel::World,
                  .subType = 1,
                  .from = last,
                  .time = caller.now,
                  .content = std::string(Lang::Chat::ResidentHat.Get())});
    AddLine(log, {.channel = ChatChannel::World,
                  .subType = 1,
                  .from = first,
                  .time = caller.now,
                  .content = std::string(Lang::Chat::ResidentPortal.Get())});
  }
  AddLine(log, {.channel = ChatChannel::Private,
                .subType = 1,
                .from = first,
                .to = caller.id,
                .time = caller.now,
                .content = std::string(Lang::Chat::ResidentWelcome.Get())});
  caller.world.Of<Friendships>().applications.push_back({first, caller.id});
}

// Who accepts an invitation connects to the address that stands in it. So nobody is sent anywhere but to this game's
// room server, into a room in which the sender is.
bool IsInvitation(const Caller& caller, std::string_view text) {
  TeamInviteData invite;
  if (!caller.rooms || !ReadJson(text, invite)) return false;
  if (invite.ip != RoomServer::kAddress || invite.port != caller.rooms->Port()) return false;
  const auto isSender = [&](const std::string& bytes) {
    RoomNet::PlayerBaseProps player;
    return RoomNet::Read(bytes, player) && player.userId == caller.id;
  };
  return std::ranges::any_of(caller.rooms->Rooms(), [&](const RoomNet::RoomEntry& room) {
    return room.room() == std::to_string(invite.roomId) && std::ranges::any_of(room.players(), isSender);
  });
}

ErrorCodeEnum Check(const Caller& caller, const SendChatRequest& request, ChatLine& line) {
  const bool isText = line.subType == static_cast<std::uint32_t>(ChatType::Chat);
  const bool isInvitation = line.subType == static_cast<std::uint32_t>(ChatType::TeamInvite);
  constexpr std::size_t kLongest = 2000;  // of an invitation, in bytes
  if (caller.player.chatbanendtime() != 0 && caller.player.chatbanendtime() >= caller.now) return ERR_CHAT_BAN;
  if (Trim(line.content).empty() || line.content.size() > kLongest) return ERR_CHAT_CONTENT_TOO_LONG;
  if (isInvitation ? !IsInvitation(caller, line.content) : !isText) return ERR_PARAMS;
  if (isText) {
    const int widest = Int(Arg(ChatArg::kMaxMessageWidth));
    if (TextWidth(line.content) > widest) return ERR_CHAT_CONTENT_TOO_LONG;
    line.content = OneLine(line.content, widest);  // a second one could look like somebody else's
  }
  switch (line.channel) {
    case ChatChannel::World: {
      const auto wait = static_cast<std::uint64_t>(Int(Arg(ChatArg::kWorldInterval)));
      return caller.own.Of<ChatReader>().lastWorld + wait > caller.now ? ERR_CHAT_CD : SUCCESSED;
    }
    case ChatChannel::Private:
      line.to = ReadNumber<std::uint64_t>(request.param()).value_or(0);
      return line.to != caller.id && caller.players.Find(line.to) ? SUCCESSED : ERR_PLAYER_ID;
    case ChatChannel::Guild:
      line.guild = static_cast<std::uint32_t>(caller.player.guildid());
      return line.guild ? SUCCESSED : ERR_GUILD_NOT_IN;
    default:  // teams talk by the room server
      return ERR_CHAT_CHANNEL;
  }
}
}  // namespace

static const Feature friends([](Behaviours& on) {
  on.Deleted([](Caller& caller) {
    const auto isOf = [&](const Pair& pair) { return pair.from == caller.id || pair.to == caller.id; };
    std::erase_if(caller.world.Of<Friendships>().friends, isOf);
    std::erase_if(caller.world.Of<Friendships>().applications, isOf);
    std::erase_if(caller.world.Of<ChatLog>().lines, [&](const ChatLine& line) { return line.to == caller.id; });
  });
  on.Always([](Caller& caller) {
    ChatReader& reader = caller.own.Of<ChatReader>();
    if (!std::exchange(reader.wasGreeted, true)) Greet(caller);
    const auto& applications = caller.world.Of<Friendships>().applications;
    SetTip(caller.player, Marks::Friend, std::ranges::find(applications, caller.id, &Pair::to) != applications.end());
  });

  on.Command<GetAllFriend>([](Caller& caller, const GetAllFriendRequest&, GetAllFriendResponse& reply) {
    for (const std::uint64_t id : FriendsOf(caller.world.Of<Friendships>(), caller.id)) {
      AddInfo(caller, id, *reply.mutable_userlist());
    }
    return SUCCESSED;
  });
  on.Command<GetFriendRecommended>(
      [](Caller& caller, const GetFriendRecommendedRequest&, GetFriendRecommendedResponse& reply) {
        Recommend(caller, caller.world.Of<Friendships>(), reply);
        return SUCCESSED;
      });
  on.Command<SearchPlayer>([](Caller& caller, const SearchPlayerRequest& request, SearchPlayerResponse& reply) {
    if (caller.players.Find(request.userid())) AddInfo(caller, request.userid(), *reply.mutable_userlist());
    return SUCCESSED;
  });
  on.Command<GetPlayerInfo>([](Caller& caller, const GetPlayerInfoRequest& request, GetPlayerInfoResponse& reply) {
    if (!caller.players.Find(request.userid())) return ERR_PLAYER_ID;
    const Messages::UserInfo info = caller.players.InfoOf(request.userid(), caller.now);
    reply.set_id(info.id());
    reply.set_name(info.name());
    reply.set_pic(info.pic());
    reply.set_headframe(info.headframe());
    reply.set_offlinetime(info.offlinetime());
    reply.set_guardianlevel(info.guardianlevel());
    reply.set_isfriend(AreFriends(caller.world.Of<Friendships>(), caller.id, info.id()));
    return SUCCESSED;
  });

  on.Command<AskFriendApply>([](Caller& caller, const AskFriendApplyRequest& request, AskFriendApplyResponse&) {
    return Ask(caller, request.userid());
  });
  on.Command<GetAllFriendApply>([](Caller& caller, const GetAllFriendApplyRequest&, GetAllFriendApplyResponse& reply) {
    for (const Pair& pair : caller.world.Of<Friendships>().applications) {
      if (pair.to == caller.id) AddInfo(caller, pair.from, *reply.mutable_applyuserlist());
    }
    return SUCCESSED;
  });
  on.Command<AgreeFriendApply>([](Caller& caller, const AgreeFriendApplyRequest& request, AgreeFriendApplyResponse&) {
    Friendships& all = caller.world.Of<Friendships>();
    return HasApplied(all, request.userid(), caller.id) ? Befriend(caller, all, request.userid()) : ERR_NO_FRIEND_APPLY;
  });
  on.Command<RefusedFriendApply>(
      [](Caller& caller, const RefusedFriendApplyRequest& request, RefusedFriendApplyResponse&) {
        DropApplication(caller.world.Of<Friendships>(), request.userid(), caller.id);
        return SUCCESSED;
      });
  on.Command<CleanFriendApply>([](Caller& caller, const CleanFriendApplyRequest&, CleanFriendApplyResponse&) {
    std::erase_if(caller.world.Of<Friendships>().applications, [&](const Pair& pair) { return pair.to == caller.id; });
    return SUCCESSED;
  });
  on.Command<DeleteFriend>([](Caller& caller, const DeleteFriendRequest& request, DeleteFriendResponse&) {
    Friendships& all = caller.world.Of<Friendships>();
    const Pair there{caller.id, request.userid()}, back{request.userid(), caller.id};
    const auto count = std::erase_if(all.friends, [&](const Pair& pair) { return pair == there || pair == back; });
    return count ? SUCCESSED : ERR_IS_NOT_FRIEND;
  });
});

static const Feature chat([](Behaviours& on) {
  on.Command<SendChat>([](Caller& caller, const SendChatRequest& request, SendChatResponse& reply) {
    ChatLine line{.channel = static_cast<ChatChannel>(request.channel()),
                  .subType = request.subtype(),
                  .from = caller.id,
                  .time = caller.now,
                  .content = request.content()};
    if (const ErrorCodeEnum refusal = Check(caller, request, line); refusal != SUCCESSED) return refusal;
    ChatLog& log = caller.world.Of<ChatLog>();
    if (line.channel == ChatChannel::World) caller.own.Of<ChatReader>().lastWorld = caller.now;
    const ChatLine sent = AddLine(log, std::move(line));
    *reply.add_chat() = ChatOf(caller, sent);
    if (caller.players.IsResident(sent.to)) {
      AddLine(log, {.channel = ChatChannel::Private,
                    .subType = 1,
                    .from = sent.to,
                    .to = caller.id,
                    .time = caller.now + 1,
                    .content = std::string(AnswerTo(sent))});
    }
    ForgetOld(log, caller.now);
    return SUCCESSED;
  });

  on.Command<UpdateChat>([](Caller& caller, const UpdateChatRequest&, UpdateChatResponse& reply) {
    const ChatLog& log = caller.world.Of<ChatLog>();
    std::uint64_t& read = caller.own.Of<ChatReader>().read;
    for (const ChatLine& line : log.lines) {
      if (line.number > read && IsFor(caller, line)) *reply.add_chat() = ChatOf(caller, line);
    }
    read = log.last;
    return SUCCESSED;
  });
});

#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "config/enums/approvetype.h"
#include "config/enums/guildpost.h"
#include "net/protocol/requester.h"
#include "player/player_info.h"

namespace Messages {
class Guild;
class GuildActionGetInfoResponse;
class GuildGetInfoResponse;
class GuildGetPlayersResponse;
class GuildPlayer;
}  // namespace Messages

class SaveFiles;

struct GuildInfo {
  GuildInfo() = default;
  explicit GuildInfo(const Messages::Guild& record);

  std::uint64_t id = 0;  // 0: none
  std::uint32_t level = 0;
  std::string name;
  std::uint32_t conditionLv = 0;  // the guardian level that it asks for
  std::int32_t iconTplId = 0;
  std::string chairmanName, serverName;
  std::uint32_t members = 0;
  std::uint32_t funds = 0;
  std::string notice;
  ApproveType approveType = ApproveType::Manual;
};

struct GuildMemberInfo {
  explicit GuildMemberInfo(const Messages::GuildPlayer& record);

  UserInfo user;
  GuildPost post{};
  std::uint32_t contrib = 0;
  std::uint32_t actionPoint = 0;
};

// A stage of the guild's action. Screens hold it by round and number, since each refresh makes new ones.
struct GuildActionStageInfo {
  std::uint32_t round = 0, sort = 0;
  std::uint32_t progress = 0;  // what is left; 0: cleared
  std::int32_t groupTplId = 0;
  bool isRewardTaken = false;
  std::uint32_t leftActions = 0;
  std::uint32_t maxProgress = 0;  // the best of the player
};

// What is known of the player's guild. Times are server seconds.
struct GuildData {
  GuildInfo guildInfo;
  std::vector<std::uint64_t> requestGuildIds;  // which the player asked to join
  std::uint32_t guildExp = 0;
  std::uint32_t guildContributions = 0;  // the player's
  GuildPost guildPost = GuildPost::Member;
  std::uint64_t mailCd = 0;                  // no guild mail before
  std::uint64_t manTranCdTime = 0;           // no change of the leader before
  std::uint64_t dissTimeStamp = 0;           // when it is disbanded; 0: it isn't
  std::uint64_t addGuildAgainTimeStamp = 0;  // no other guild before
  std::vector<GuildMemberInfo> guildMemberInfos;

  // The guild's action
  std::uint32_t personActions = 0, guildActions = 0;                          // points
  std::vector<std::int32_t> personActionRewardSigns, guildActionRewardSigns;  // rewards that were taken
  std::uint32_t getActionTickets = 0;
  std::uint64_t getActionTicketTimeStamp = 0;  // of the next ticket; 0: there is none
  std::vector<GuildActionStageInfo> guildActionStageInfos;
  std::vector<std::int32_t> guildActionBuffIds;
  std::uint64_t guildActionResetTimeStamp = 0;
};

class GuildModel : public GuildData, public Requester {
 public:
  GuildModel();
  ~GuildModel();
  void Login(std::uint64_t guildId);  // what was known is forgotten

  void SetGuild(std::uint64_t id);  // the player has joined or left it

  // Which guilds the player asked to join is known here alone. One that has refused since says so when it is asked
  // again.
  void ReadRequests(const SaveFiles& files, std::string_view key);
  void SaveRequests(const SaveFiles& files, std::string_view key) const;

  // Asks the server for the guild, and calls one of the two when the answer is there. They end with their screen. Where
  // the guild is seen already, nobody has to wait.
  void RequestGuildInfo(Callback<> hasGuild = {}, Callback<> noGuild = {}, bool locksScreen = true);
  void SetMembers(const Messages::GuildGetPlayersResponse& reply);
  void SetAction(const Messages::GuildActionGetInfoResponse& reply);

  // --- Rounds of the action
  GuildActionStageInfo* FindStage(std::uint32_t round, std::uint32_t sort);  // null where there is none
  std::vector<GuildActionStageInfo> GetStageInfosByRound(int round) const;
  bool GetRoundRedSign(int round) const;  // a reward waits
  bool IsRoundOpen(int round) const;

  static bool MeansNoGuild(std::uint32_t result);  // of any request that only members may send

 private:
  struct Question;
  void Answer(Question& question, const Messages::GuildGetInfoResponse& reply);

  std::vector<std::unique_ptr<Question>> questions_;  // that wait for their answer
};

GuildModel& OwnGuild();

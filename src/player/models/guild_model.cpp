/*
 * Turns server replies into the guild data that screens read, and tracks the questions that still
 * wait for an answer. RequestGuildInfo creates a Question, which sends its command from its own
 * constructor and hands the reply to Answer. Answer takes the question off the list, then
 * refreshes the guild fields and runs one of the two callbacks. Members and action data come in
 * through setters of their own, which replace what was there. Saved join requests are read only
 * while the guild id is 0, so Login has to run before ReadRequests.
 */
#include "player/models/guild_model.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "player/chat_manager.h"
#include "player/save_files.h"
#include "player/user_info_manager.h"

GuildInfo::GuildInfo(const Messages::Guild& record)
    : id(record.id()),
      level(record.level()),
      name(record.name()),
      conditionLv(record.needlevel()),
      iconTplId(static_cast<int>(record.pic())),
      chairmanName(record.leadername()),
      serverName(record.servername()),
      members(record.count()),
      funds(record.fund()) {}

GuildMemberInfo::GuildMemberInfo(const Messages::GuildPlayer& record)
    : user(ToUserInfo(record.user())),
      post(static_cast<GuildPost>(record.attr().title())),
      contrib(record.attr().contrib()),
      actionPoint(record.attr().action()) {}

namespace {
constexpr std::string_view kRequests = "GuildRequests";  // the file on the device

// Hides the base's kInfo, so that the same command can go out under the same name without locking
// the screen.
struct QuietGuildGetInfo : GuildGetInfo {
  static constexpr CommandInfo kInfo{GuildGetInfo::kInfo.name, false};
};
}  // namespace

// One question to the server, and who waits for the answer.
struct GuildModel::Question : Requester {
  Question(GuildModel& model, Callback<> hasGuild, Callback<> noGuild, bool locksScreen)
      : model(model), hasGuild(std::move(hasGuild)), noGuild(std::move(noGuild)) {
    // Refusals have to reach OnAnswer as well, since Answer tells "no guild" from other failures
    // by the result code.
    locksScreen ? SendHearingRefusals<GuildGetInfo>({}, &Question::OnAnswer)
                : SendHearingRefusals<QuietGuildGetInfo>({}, &Question::OnAnswer);
  }
  // Answer destroys this question before it returns, so nothing here may touch a member after the
  // call.
  void OnAnswer(const Messages::GuildGetInfoResponse& reply) { model.Answer(*this, reply); }

  GuildModel& model;
  Callback<> hasGuild, noGuild;
};

// Constructor and destructor stand here because the unique_ptrs in questions_ need the complete
// Question to delete it.
GuildModel::GuildModel() = default;
GuildModel::~GuildModel() = default;

void GuildModel::Login(std::uint64_t guildId) {
  // Assigns the GuildData base alone; the questions aren't part of it and are dropped separately
  // below.
  static_cast<GuildData&>(*this) = {};
  guildInfo.id = guildId;
  questions_.clear();
}

void GuildModel::SetGuild(std::uint64_t id) {
  // The chats go only when a real guild is left or swapped: 7 to 0 and 7 to 9 remove them, 0 to 7
  // and 7 to 7 keep them.
  const std::uint64_t before = std::exchange(guildInfo.id, id);
  if (before != 0 && before != id) OwnChats().RemoveGuildChatData();
}

void GuildModel::ReadRequests(const SaveFiles& files, std::string_view key) {
  if (guildInfo.id != 0) return;
  const JsonValue record = files.Load(kRequests, key);
  // The ids are appended, so a second read without a Login in between would list them twice.
  for (const JsonValue& id : record.Items()) requestGuildIds.push_back(id.UInt());
}

void GuildModel::SaveRequests(const SaveFiles& files, std::string_view key) const {
  JsonValue ids = JsonValue::List();
  for (const std::uint64_t id : requestGuildIds) ids.Add(id);
  files.Save(kRequests, key, std::move(ids));
}

void GuildModel::RequestGuildInfo(Callback<> hasGuild, Callback<> noGuild, bool locksScreen) {
  // The question enters the list after its constructor has sent the request. Answer looks it up
  // there, so the reply must not arrive before this line is done.
  questions_.push_back(std::make_unique<Question>(*this, std::move(hasGuild), std::move(noGuild), locksScreen));
}

void GuildModel::Answer(Question& question, const Messages::GuildGetInfoResponse& reply) {
  const auto asked = std::ranges::find(questions_, &question, &std::unique_ptr<Question>::get);
  // Ownership moves out before the erase, which keeps the question and its callbacks alive to the
  // end of this method. With the list already settled, a callback may call RequestGuildInfo again.
  const std::unique_ptr<Question> answered = std::move(*asked);
  questions_.erase(asked);

  // Tested before the general check, because having no guild is an ordinary answer here with a
  // callback of its own.
  if (MeansNoGuild(reply.result())) {
    SetGuild(0);
    return answered->noGuild();
  }
  // On any other failure neither callback runs, and the known data stays as it was.
  if (!ProtocolManager::Instance().ProcessResultCode(reply.result())) return;

  // Must come before guildInfo is replaced: SetGuild compares with the old id, and would otherwise
  // see no change and keep the old guild's chats.
  SetGuild(reply.guild().id());
  guildInfo = GuildInfo(reply.guild());
  // The GuildInfo constructor doesn't set the notice and the approval type, which stand in the
  // reply outside the guild record.
  guildInfo.notice = reply.notice();
  guildInfo.approveType = reply.autoagree() ? ApproveType::Auto : ApproveType::Manual;
  requestGuildIds.clear();
  guildExp = reply.guild().exp();
  guildPost = static_cast<GuildPost>(reply.myattr().title());
  guildContributions = reply.myattr().contrib();
  mailCd = reply.mailcdtime();
  dissTimeStamp = reply.disbandcdtime();
  manTranCdTime = reply.mantrancdtime();
  answered->hasGuild();
}

bool GuildModel::MeansNoGuild(std::uint32_t result) {
  return result == ErrorCodeEnum::ERR_GUILD_NOT_IN || result == ErrorCodeEnum::ERR_GUILD_NOT_EXIST;
}

void GuildModel::SetMembers(const Messages::GuildGetPlayersResponse& reply) {
  guildMemberInfos = std::vector<GuildMemberInfo>(reply.playerlist().begin(), reply.playerlist().end());
}

void GuildModel::SetAction(const Messages::GuildActionGetInfoResponse& reply) {
  personActions = reply.mypoint();
  guildActions = reply.guildpoint();
  personActionRewardSigns.assign(reply.persongainlist().begin(), reply.persongainlist().end());
  guildActionRewardSigns.assign(reply.guildgainlist().begin(), reply.guildgainlist().end());
  getActionTickets = reply.ticketcount();
  getActionTicketTimeStamp = reply.nexttickettime();
  guildActionBuffIds.assign(reply.bufflist().begin(), reply.bufflist().end());
  guildActionResetTimeStamp = reply.resettime();
  // The rounds are flattened into one list, each stage carrying its round number: two rounds of
  // three stages give six entries. Pointers from FindStage are invalid from here on.
  guildActionStageInfos.clear();
  for (const auto& round : reply.roundlist()) {
    for (const auto& stage : round.pvelist()) {
      guildActionStageInfos.push_back({.round = round.round(),
                                       .sort = stage.sort(),
                                       .progress = stage.progress(),
                                       .groupTplId = stage.tplid(),
                                       .isRewardTaken = stage.isgain(),
                                       .leftActions = stage.point(),
                                       .maxProgress = stage.usermaxprogress()});
    }
  }
}

GuildActionStageInfo* GuildModel::FindStage(std::uint32_t round, std::uint32_t sort) {
  const auto stage = std::ranges::find_if(
      guildActionStageInfos, [&](const GuildActionStageInfo& one) { return one.round == round && one.sort == sort; });
  return stage == guildActionStageInfos.end() ? nullptr : &*stage;
}

// Returns copies, so changes to them don't reach the model; FindStage gives access to the stored
// stage.
std::vector<GuildActionStageInfo> GuildModel::GetStageInfosByRound(int round) const {
  std::vector<GuildActionStageInfo> stages;
  std::ranges::copy_if(guildActionStageInfos, std::back_inserter(stages),
                       [&](const GuildActionStageInfo& stage) { return int(stage.round) == round; });
  return stages;
}

bool GuildModel::GetRoundRedSign(int round) const {
  return std::ranges::any_of(GetStageInfosByRound(round),
                             [](const auto& stage) { return stage.progress == 0 && !stage.isRewardTaken; });
}

bool GuildModel::IsRoundOpen(int round) const {
  // Round 3 opens once each stage of round 2 has progress 0. all_of is true for an empty list, so
  // a round also counts as open when no stages of the one before it are known.
  return round == 1 ||
         std::ranges::all_of(GetStageInfosByRound(round - 1), [](const auto& stage) { return stage.progress == 0; });
}

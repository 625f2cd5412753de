#include "session/battle_report.h"

#include <algorithm>
#include <limits>

#include "battle/flow/battle_logic.h"
#include "battle/mode/run/rogue_pve_battle_logic.h"
#include "config/tables/dailytrial.h"
#include "net/commands/guild.h"
#include "net/commands/race.h"
#include "net/commands/rogue.h"
#include "net/commands/session.h"
#include "net/commands/trial.h"
#include "net/messages/guild.pb.h"
#include "net/messages/race.pb.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/session.pb.h"
#include "net/messages/trial.pb.h"
#include "net/protocol/protocol_manager.h"
#include "player/models/guide_data.h"
#include "player/models/race_season.h"
#include "player/models/survive_info.h"
#include "player/models/trial_info.h"
#include "player/models/wild_boss.h"
#include "player/rules/rewards.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/battle_tracks.h"
#include "session/start_run.h"

namespace {
constexpr int kFirstBattleWasFought = 1;  // progress of the tutorial
constexpr int kFirstGrade = 1;            // of the runs

// ----- What the server is told, by its command -----

void Fill(const Battle& battle, MainTrialFightCompleteRequest& request) {
  const BattleWinResultData& result = battle.result;
  if (result.hasWin) {
    request.set_energy(std::uint32_t(result.hitScore));
    request.set_score(std::uint32_t(result.curScore));
    if (battle.data.battleType == BattleType::BT_DAILY_PVE) {
      for (const int star : result.completeSortValues) request.add_starlist(std::uint32_t(star));
    }
  }
  request.set_iswin(result.hasWin);
  request.set_type(std::uint32_t(battle.data.trialType));
  request.set_subtype(std::uint32_t(battle.data.trialTplId));
}

void Fill(const Battle&, WarriorRecordCompleteRequest&) {}
void Fill(const Battle&, NoviceSetRequest& request) { request.set_progress(kFirstBattleWasFought); }

void Fill(const Battle& battle, MainTrialEventCompleteRequest& request) {
  request.set_iswin(battle.result.hasWin);
  request.set_eventid(battle.data.eventTplId);
  request.set_type(std::uint32_t(battle.data.trialType));
  request.set_subtype(std::uint32_t(battle.data.trialTplId));
}

template <class Request>
void FillStars(const BattleWinResultData& result, Request& request) {
  request.set_iswin(result.hasWin);
  if (!result.hasWin) return;
  for (const int star : result.completeSortValues) request.add_starlist(std::uint32_t(star));
}
void Fill(const Battle& battle, FightSpaceTowerCompleteRequest& request) { FillStars(battle.result, request); }
void Fill(const Battle& battle, ActivityWorldHuntStageFightCompleteRequest& request) {
  FillStars(battle.result, request);
  request.set_tplid(battle.data.worldBoss.activityTplId);
}

void Fill(const Battle& battle, ActivityWorldHuntBossFightCompleteRequest& request) {
  request.set_iswin(battle.result.hasWin);
  request.set_lefthp(std::uint32_t(battle.result.bossHp));
  request.set_tplid(battle.data.worldBoss.activityTplId);
}

void Fill(const Battle& battle, FightWildBossCompleteRequest& request) { request.set_iswin(battle.result.hasWin); }
void Fill(const Battle& battle, BeaconFightCompleteRequest& request) { request.set_iswin(battle.result.hasWin); }
void Fill(const Battle& battle, BeaconTeamFightCompleteRequest& request) { request.set_iswin(battle.result.hasWin); }

void Fill(const Battle& battle, RogueCleanRequest& request) {
  const auto& run = static_cast<const RoguePveBattleLogic&>(*battle.battleLogic);
  constexpr std::int64_t kMost = std::numeric_limits<std::int32_t>::max();
  request.set_maxdps(std::int32_t(std::min(run.GetPlayerMaxDps(), kMost)));
  request.set_iswin(battle.result.hasWin);
}

void Fill(const Battle& battle, SurviveRogueFightCompleteRequest& request) {
  request.set_keeptime(std::uint32_t(battle.battleLogic->GetBattleLiveTime()));
}

void Fill(const Battle& battle, ThemeRaceStageCompleteRequest& request) {
  request.set_iswin(battle.result.hasWin);
  request.set_lefttime(std::uint32_t(std::max(battle.result.leftSeconds, 0)));
  request.set_fightparam(battle.result.heroRemains);
}

void Fill(const Battle& battle, BattleArenaFightRequest& request) {
  request.set_score(std::uint32_t(battle.result.arenaScore));
}

void Fill(const Battle& battle, GuildActionFightRequest& request) {
  request.set_round(std::uint32_t(battle.data.guild.round));
  request.set_sort(std::uint32_t(battle.data.guild.sort));
  request.set_progress(std::uint32_t(battle.result.guildProgress));
}

// ----- What it answers -----

template <class Reply>
void TakeReward(const Reply& reply, BattleResult& result) {
  if constexpr (requires { reply.reward(); }) {
    for (Item& item : GetAllTypeItems(reply.reward()).items) result.winItems.push_back(std::move(item));
  }
}

template <class Reply>
void Take(const Reply& reply, BattleResult& result) {
  TakeReward(reply, result);
}

template <>
void Take(const Messages::MainTrialFightCompleteResponse& reply, BattleResult& result) {
  TakeReward(reply, result);
  result.winBuffIds.assign(reply.winbufflist().begin(), reply.winbufflist().end());
}

// What the run brought lies in the bag already.
template <>
void Take(const Messages::RogueCleanResponse& reply, BattleResult& result) {
  ItemManager& bag = User().items;
  for (const std::uint64_t id : reply.equipidlist()) {
    if (const Item* piece = bag.GetItemByDataId(id)) result.winItems.push_back(*piece);
  }
  AddKnown(result.winItems, reply.itemlist());
  for (const std::uint64_t id : reply.skillidlist()) {
    if (const Item* book = bag.GetItemByDataId(id)) result.winItems.emplace_back(book->tplId(), book->num());
  }
  TakeReward(reply, result);
}

template <>
void Take(const Messages::SurviveRogueFightCompleteResponse& reply, BattleResult& result) {
  AddKnown(result.winItems, reply.itemlist());
  // What the update's items don't name comes into the bag by this list alone. Energy has its own place in the update.
  const auto& told = reply.attrupdate().itemlist();
  for (const Messages::Item& won : reply.itemlist()) {
    const bool isTold = std::ranges::find(told, won.id(), &Messages::Item::id) != told.end();
    if (won.id() != 0 && won.tplid() != kPowerId && !isTold) User().items.AddItem(won);
  }
  SurviveInfo& info = OwnSurvive();
  info.normal = {int(reply.gachalimitnomalcur()), int(reply.gachalimitnomalmax())};
  info.timed = {int(reply.gachalimittimelcur()), int(reply.gachalimittimelmax())};
}

template <>
void Take(const Messages::ThemeRaceStageCompleteResponse& reply, BattleResult& result) {
  result.themeRaceScore = int(reply.score());
  result.themeRaceRank = int(reply.rank());
  result.isNewRecord = reply.isnewrecord();
  result.themeRaceLevelInfos = ThemeRaceInfo::LevelInfos(reply.scorerecordlist());
}

template <>
void Take(const Messages::BattleArenaFightResponse& reply, BattleResult& result) {
  result.arenaRecord.emplace(reply.record());
  AddKnown(result.winItems, reply.max_rank_reward());
}

template <>
void Take(const Messages::GuildActionFightResponse& reply, BattleResult& result) {
  TakeReward(reply, result);
  result.guild->gainPoint = int(reply.gainpoint());
}

// What the player's own records have to know; the server's update says nothing about it.
void Settle(const Battle& battle) {
  TrialInfo& trials = OwnTrials();
  const bool hasWon = battle.result.hasWin;
  switch (battle.data.battleType) {
    case BattleType::BT_DAILY_PVE: {
      trials.rogueEnterData.reset();
      if (!hasWon) return;
      constexpr int kNoLimit = -1;
      for (const DailytrialData& row : GetConfigDic<DailytrialData>()) {
        if (row.gradeGroup != battle.data.trialTplId) continue;
        if (row.defaultTimes != kNoLimit) trials.SetDailyTrialTime(row.id, trials.GetDailyTrialTime(row.id) - 1);
        return;
      }
      return;
    }
    case BattleType::BT_GUIDE_PVE:
      OwnGuides().guideProgress = kFirstBattleWasFought;
      return;
    case BattleType::BT_PROP_PVE:
      if (hasWon) trials.PropFreeTimesConsume(1);
      return;
    case BattleType::BT_WILD_BOSS:
      if (hasWon) std::erase(OwnWildBoss().bossIdList, battle.data.trialTplId);  // others stay until they are beaten
      return;
    case BattleType::BT_ROGUE_PVE:
    case BattleType::BT_SPACE_TOWER:
      trials.rogueEnterData.reset();
      return;
    default:
      return;
  }
}
}  // namespace

// ----- The reports -----

struct BattleReport::Line {
  BattleType type;
  void (BattleReport::*send)() = nullptr;  // none: nobody wants to hear of it
  bool tellsDefeat = true;
};

const BattleReport::Line* BattleReport::LineOf(const Battle& battle) {
  using R = BattleReport;
  using enum BattleType;
  static constexpr Line kLines[] = {
      {BT_PVE, &R::Report<MainTrialFightComplete>},
      {BT_WARRIOR_PVE, &R::Report<WarriorRecordComplete>, false},
      {BT_EVENT_PVE, &R::Report<MainTrialEventComplete>},
      {BT_GUIDE_PVE, &R::Report<NoviceSet>},
      {BT_DAILY_PVE, &R::Report<MainTrialFightComplete>},
      {BT_ROGUE_PVE, &R::Report<RogueClean>},
      {BT_PROP_PVE, &R::Report<MainTrialFightComplete>},
      {BT_SURVIVE_ROGUE, &R::Report<SurviveRogueFightComplete>},
      {BT_SPACE_TOWER, &R::Report<FightSpaceTowerComplete>},
      {BT_WILD_BOSS, &R::Report<FightWildBossComplete>},
      {BT_RAND_BEACON, &R::Report<BeaconFightComplete>},
      {BT_THEME_RACE, &R::Report<ThemeRaceStageComplete>},
      {BT_ARENA, &R::Report<BattleArenaFight>, false},
      {BT_WORLD_BOSS, &R::Report<ActivityWorldHuntBossFightComplete>},
      {BT_WORLD_BOSS_NORMAL, &R::Report<ActivityWorldHuntStageFightComplete>},
      {BT_GUILD_PVE, &R::Report<GuildActionFight>},
  };
  static constexpr Line kTeamBeacon{BT_RAND_BEACON, &R::Report<BeaconTeamFightComplete>};

  const BattleType type = battle.data.battleType;
  if (type == BT_RAND_BEACON && battle.setup.isTeam) return &kTeamBeacon;
  if (type == BT_ARENA && battle.data.arena.isSetDefence) return nullptr;  // its screen tells of it
  const auto found = std::ranges::find(kLines, type, &Line::type);
  return found == std::end(kLines) ? nullptr : found;
}

bool BattleReport::IsWanted() const {
  const Battle& battle = *battles_.battle();
  const Line* line = LineOf(battle);
  return line && battles_.HasServer() && (battle.result.hasWin || line->tellsDefeat);
}

void BattleReport::Send() { (this->*LineOf(*battles_.battle())->send)(); }

template <class Command>
void BattleReport::Report() {
  typename Command::Request request;
  Fill(*battles_.battle(), request);
  SendHearingRefusals<Command>(std::move(request), &BattleReport::OnReported<typename Command::Response>);
}

template <class Reply>
void BattleReport::OnReported(const Reply& reply) {
  if (!ProtocolManager::Instance().ProcessResultCode(reply.result())) return onAnswered(false);
  const Battle& battle = *battles_.battle();
  Take(reply, battles_.result);
  Settle(battle);
  if (battle.IsOver()) BattleTracks::End(battles_);  // not where it was given up
  if constexpr (std::is_same_v<Reply, Messages::NoviceSetResponse>) {
    RogueStartRequest request;
    request.set_grade(kFirstGrade);
    SendHearingRefusals<RogueStart>(std::move(request), &BattleReport::OnFirstRun);
  } else {
    onAnswered(true);
  }
}

// Out of the tutorial's battle a new player goes straight into the first run. Either way this object ends here.
void BattleReport::OnFirstRun(const Messages::RogueStartResponse& reply) {
  if (!ProtocolManager::Instance().ProcessResultCode(reply.result())) return battles_.Leave();
  StartFirstRun(kFirstGrade, reply);
}

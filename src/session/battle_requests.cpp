#include "session/battle_requests.h"

#include <algorithm>
#include <array>
#include <limits>

#include "base/log.h"
#include "base/messages/battlemsg.h"
#include "base/messages/battleviewmsg.h"
#include "battle/flow/battle_logic.h"
#include "battle/flow/score.h"
#include "battle/mode/run/rogue_pve_battle_logic.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/dailytrial.h"
#include "config/tables/guildstagegroup.h"
#include "config/tables/themeracetimeline.h"
#include "core/common/open_screen.h"
#include "core/common/screens/battlepveendview.h"
#include "core/common/screens/battleroguepveendview.h"
#include "core/common/screens/fightraceendsetview.h"
#include "core/common/screens/fightraceendview.h"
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
#include "net/result_codes.h"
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
constexpr int kByItem = 1, kByAdvert = 2;
constexpr int kFirstBattleWasFought = 1;  // progress of the tutorial
constexpr int kFirstGrade = 1;            // of the runs

// The first price that the player can pay; the last one where there is none.
ItemCount RevivalCost(std::string_view prices) {
  ItemCount cost;
  for (const ItemCount& price : ItemList(prices)) {
    const bool canPay = User().items.Has(price);
    if (price.item > 0 || !canPay) cost = price;
    if (canPay) break;
  }
  return cost;
}

// A race allows so many of each kind in a grade, by item and by advert, whatever battle they are used in.
std::array<int, 2> RaceRevivalsLeft(int grade) {
  const ThemeRaceInfo& race = OwnThemeRace();
  const auto week = GetConfigDic<ThemeracetimelineData>().Find(race.timeLineTplId);
  std::array<int, 2> left = week ? PairList(week->stageReTimes)[grade] : std::array<int, 2>{};
  for (const ThemeRaceInfo::Revives& used : race.reviveTimes) {
    if (used.type == kByItem || used.type == kByAdvert) left[used.type - 1] -= used.count;
  }
  return {std::max(left[0], 0), std::max(left[1], 0)};
}
}  // namespace

// A stage without a trial is nobody's.
bool BattleRequests::HasServer() const {
  const BattleData& battle = battles_.battle()->data;
  return !battles_.IsReplay() && !battle.inSimulator &&
         (battle.trialType > 0 || battle.battleType != BattleType::BT_PVE);
}

// ----- Revival -----

void BattleRequests::OfferRevival(int byItem, int byAdvert) {
  if (battles_.IsReplay()) return;  // the answer is on record
  const BattleType type = battles_.battleType();
  if (type == BattleType::BT_THEME_RACE) {
    const auto left = RaceRevivalsLeft(battles_.battle()->data.trialGradeId);
    byItem = left[0];
    byAdvert = left[1];
    way_ = kByItem;
    if (byItem + byAdvert == 0) return AnswerRevival(false);
  }
  isOffered_ = true;
  const bool isLong = type == BattleType::BT_ROGUE_PVE || type == BattleType::BT_THEME_RACE;
  const ItemCount cost = RevivalCost(isLong ? Arg(MainRogueArg::kRebirthCost) : Arg(GameArg::kRebirthCost));
  Tell(
      BattleViewMsg::RogueRebirth{.item = cost.item, .count = int(cost.count), .byItem = byItem, .byAdvert = byAdvert});
}

void BattleRequests::OnRogueRebirthMsg(const BattleMsg::RogueRebirthCall& answer) {
  if (!isOffered_ || !battles_.battle() || battles_.battle()->IsOver()) return;
  isOffered_ = false;
  way_ = answer.way;
  if (!answer.isAccepted) return AnswerRevival(false);
  if (!HasServer()) return AnswerRevival(true);
  const BattleData& battle = battles_.battle()->data;
  switch (battle.battleType) {
    case BattleType::BT_ROGUE_PVE:
      return AskRevival<RogueRevive>({});
    case BattleType::BT_SURVIVE_ROGUE:
      return AskRevival<SurviveRogueRevive>({});
    case BattleType::BT_THEME_RACE:
      return AskRevival<ThemeRaceRevive>({});
    default:
      MainTrialReviveRequest request;
      request.set_type(std::uint32_t(battle.trialType));
      return AskRevival<MainTrialRevive>(std::move(request));
  }
}

template <class Command>
void BattleRequests::AskRevival(typename Command::Request request) {
  if constexpr (requires { request.set_isbyad(true); }) {
    request.set_isbyad(way_ == kByAdvert);
  } else {
    request.set_type(std::uint32_t(way_));
  }
  SendHearingRefusals<Command>(std::move(request), &BattleRequests::OnRevived<typename Command::Response>);
}

template <class Reply>
void BattleRequests::OnRevived(const Reply& reply) {
  const bool isGranted = ProtocolManager::Instance().ProcessResultCode(reply.result());
  if (!isGranted) {
    // The battle asks again, as after an advert that the player didn't watch; but not where none is left.
    way_ = reply.result() == ERR_THEME_RACE_RE_COUNT ? kByItem : kByAdvert;
  } else if constexpr (std::is_same_v<Reply, Messages::ThemeRaceReviveResponse>) {
    auto& revives = OwnThemeRace().reviveTimes;
    const auto used = std::ranges::find(revives, way_, &ThemeRaceInfo::Revives::type);
    if (used != revives.end()) ++used->count;
  }
  AnswerRevival(isGranted);
}

void BattleRequests::AnswerRevival(bool isGranted) {
  battles_.Input({.kind = InputKind::kRevive, .id = way_, .flag = isGranted});
}

// ----- What the server is told, by its command -----

namespace {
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
  const auto take = [&](const auto& ids) {
    for (const std::uint64_t id : ids) {
      if (const Item* item = bag.GetItemByDataId(id)) result.winItems.emplace_back(item->tplId(), item->num());
    }
  };
  take(reply.equipidlist());
  AddKnown(result.winItems, reply.itemlist());
  take(reply.skillidlist());
  TakeReward(reply, result);
}

template <>
void Take(const Messages::SurviveRogueFightCompleteResponse& reply, BattleResult& result) {
  AddKnown(result.winItems, reply.itemlist());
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

// ----- Result -----

struct BattleRequests::Ending {
  BattleType type;
  void (BattleRequests::*report)();
  ViewType victory = kNoScreen;  // opens by itself after a battle that was won
  bool tellsDefeat = true;
};

const BattleRequests::Ending* BattleRequests::EndingOf(const Battle& battle) {
  using R = BattleRequests;
  using enum BattleType;
  constexpr ViewType kPve = Screens::BattlePveEndView::kType, kRun = Screens::BattleRoguePveEndView::kType;
  static constexpr Ending kEndings[] = {
      {BT_PVE, &R::Report<MainTrialFightComplete>},
      {BT_WARRIOR_PVE, &R::Report<WarriorRecordComplete>, kNoScreen, false},
      {BT_EVENT_PVE, &R::Report<MainTrialEventComplete>},
      {BT_GUIDE_PVE, &R::Report<NoviceSet>},
      {BT_DAILY_PVE, &R::Report<MainTrialFightComplete>, kPve},
      {BT_ROGUE_PVE, &R::Report<RogueClean>, kRun},
      {BT_PROP_PVE, &R::Report<MainTrialFightComplete>},
      {BT_SURVIVE_ROGUE, &R::Report<SurviveRogueFightComplete>, kRun},
      {BT_SPACE_TOWER, &R::Report<FightSpaceTowerComplete>, kPve},
      {BT_WILD_BOSS, &R::Report<FightWildBossComplete>, kPve},
      {BT_RAND_BEACON, &R::Report<BeaconFightComplete>, kPve},
      {BT_THEME_RACE, &R::Report<ThemeRaceStageComplete>},
      {BT_ARENA, &R::Report<BattleArenaFight>, Screens::FightRaceEndView::kType, false},
      {BT_WORLD_BOSS, &R::Report<ActivityWorldHuntBossFightComplete>, kPve},
      {BT_WORLD_BOSS_NORMAL, &R::Report<ActivityWorldHuntStageFightComplete>, kPve},
      {BT_GUILD_PVE, &R::Report<GuildActionFight>, kPve},
  };
  static constexpr Ending kTeamBeacon{BT_RAND_BEACON, &R::Report<BeaconTeamFightComplete>, kPve};
  static constexpr Ending kDefence{BT_ARENA, nullptr, Screens::FightRaceEndSetView::kType, false};

  const BattleType type = battle.data.battleType;
  if (type == BT_RAND_BEACON && battle.setup.isTeam) return &kTeamBeacon;
  if (type == BT_ARENA && battle.data.arena.isSetDefence) return &kDefence;
  const auto found = std::ranges::find(kEndings, type, &Ending::type);
  return found == std::end(kEndings) ? nullptr : found;
}

void BattleRequests::ReportResult() {
  if (report_ == ReportState::kRefused) return Send();
  if (report_ != ReportState::kNone) return;
  NoteResult();
  report_ = ReportState::kWaiting;
  const Battle& battle = *battles_.battle();
  if (!IsRun(battle.data.battleType) || !battle.result.hasWin) return Send();
  ShowEnd(false);
  if (!IsRoomInUse()) Send();
}

void BattleRequests::OnFarewell() {
  isFarewellOver_ = true;
  report_ == ReportState::kDone ? ShowEnd(true) : Send();
}

bool BattleRequests::IsRoomInUse() const {
  const Battle& battle = *battles_.battle();
  return battle.result.hasWin && std::ranges::any_of(battle.battleLogic->actionPoints().All(), [](const auto& point) {
           return point.state == ActionPoint::State::kOpen;
         });
}

void BattleRequests::NoteResult() {
  const Battle& battle = *battles_.battle();
  BattleResult result{battle.result};
  result.fightSeconds = SecondsFought(battle);
  result.hitCount = battle.counters.battleHitCount;
  if (battle.data.battleType == BattleType::BT_GUILD_PVE) {
    const auto stage = GetConfigDic<GuildstagegroupData>().Find(battle.data.trialTplId);
    const int before = battle.data.guild.progress, after = battle.result.guildProgress;
    result.guild = {.before = before, .after = after, .total = stage ? stage->typeArg : 0};
    result.hasWin |= after < before;  // however it ended, it brought the guild on
  }
  battles_.result = std::move(result);
}

void BattleRequests::Send() {
  if (report_ != ReportState::kWaiting && report_ != ReportState::kRefused) return;
  const Battle& battle = *battles_.battle();
  const Ending* ending = EndingOf(battle);
  if (ending && ending->report && HasServer() && (battle.result.hasWin || ending->tellsDefeat)) {
    report_ = ReportState::kSent;
    return (this->*ending->report)();
  }
  report_ = ReportState::kDone;
  ShowEnd(HasServer() || IsRun(battle.data.battleType));
}

template <class Command>
void BattleRequests::Report() {
  typename Command::Request request;
  Fill(*battles_.battle(), request);
  SendHearingRefusals<Command>(std::move(request), &BattleRequests::OnReported<typename Command::Response>);
}

template <class Reply>
void BattleRequests::OnReported(const Reply& reply) {
  const bool isTaken = ProtocolManager::Instance().ProcessResultCode(reply.result());
  report_ = isTaken ? ReportState::kDone : ReportState::kRefused;
  if (isTaken) {
    Take(reply, battles_.result);
    Settle(*battles_.battle());
    if (!hasGivenUp_) BattleTracks::End(battles_);
  }
  if constexpr (std::is_same_v<Reply, Messages::NoviceSetResponse>) {
    if (isTaken) {
      RogueStartRequest request;
      request.set_grade(kFirstGrade);
      return SendHearingRefusals<RogueStart>(std::move(request), &BattleRequests::OnFirstRun);
    }
  }
  ShowEnd(isTaken);
}

// Out of the tutorial's battle a new player goes straight into the first run. Either way this object ends here.
void BattleRequests::OnFirstRun(const Messages::RogueStartResponse& reply) {
  if (!ProtocolManager::Instance().ProcessResultCode(reply.result())) return battles_.Leave();
  StartFirstRun(kFirstGrade, reply);
}

void BattleRequests::ShowEnd(bool isTaken) const {
  const Battle& battle = *battles_.battle();
  const bool hasWon = battles_.result.hasWin;
  Tell(BattleViewMsg::ShowEndBtn{.hasWon = hasWon, .why = battle.result.endText});
  const Ending* ending = EndingOf(battle);
  if (!isTaken || !ending || ending->victory == kNoScreen) return;
  const bool isSeen = !IsRun(battle.data.battleType) || isFarewellOver_;
  if (hasGivenUp_ || (hasWon && isSeen)) OpenScreen(ending->victory, hasWon);
}

// ----- Leaving -----

bool BattleRequests::GiveUp() {
  battles_.Settle();
  if (!IsRun(battles_.battleType()) || !HasServer() || report_ != ReportState::kNone) return false;
  hasGivenUp_ = true;
  battles_.Input({.kind = InputKind::kPause, .flag = true});  // or it would go on behind the result
  ReportResult();
  return true;
}

void BattleRequests::ReportBeforeLeaving() {
  if (report_ == ReportState::kWaiting && HasServer()) OnFarewell();
}

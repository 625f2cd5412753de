#include "session/battle_end.h"

#include <algorithm>

#include "base/messages/networkmsg.h"
#include "battle/entity/entity_manager.h"
#include "battle/flow/battle_logic.h"
#include "battle/flow/score.h"
#include "battle/map/map.h"
#include "config/tables/guildstagegroup.h"
#include "core/common/open_screen.h"
#include "core/common/screens/battlebuffselectpopview.h"
#include "core/common/screens/battlepveendview.h"
#include "core/common/screens/battleroguepveendview.h"
#include "core/common/screens/battlewarriorendview.h"
#include "core/common/screens/fightraceendsetview.h"
#include "core/common/screens/fightraceendview.h"
#include "core/common/screens/themeraceendview.h"
#include "net/room/room_client.h"
#include "player/changes.h"
#include "session/battle_manager.h"
#include "session/room_steps.h"
#include "session/start_run.h"
#include "session/step_source.h"

namespace {
constexpr float kFarewell = 0.9f;  // light takes the hero out of a run that was won
constexpr float kReadable = 1.8f;  // "Victory", where no button follows

// When the result opens, once the server has answered.
enum class Opens : std::uint8_t {
  kByButton,
  kSoon,    // it has little to say. A team isn't hurried: there by the button
  kAtOnce,  // without a server, as in practice: by the button
};
struct Page {
  ViewType screen;
  Opens opens;
};
struct Pages {
  BattleType type;
  Page won, lost;
};

Page PageOf(const BattleData& battle, bool hasWon) {
  using enum BattleType;
  using enum Opens;
  constexpr ViewType kLong = Screens::BattlePveEndView::kType, kShort = Screens::BattleWarriorEndView::kType,
                     kRun = Screens::BattleRoguePveEndView::kType, kRace = Screens::ThemeRaceEndView::kType;
  static constexpr Pages kPages[] = {
      {BT_WARRIOR_PVE, {kShort, kSoon}, {kShort, kSoon}},
      {BT_EVENT_PVE, {kShort, kSoon}, {kShort, kSoon}},
      {BT_GUIDE_PVE, {kShort, kSoon}, {kShort, kSoon}},
      {BT_PROP_PVE, {kShort, kSoon}, {kShort, kSoon}},
      {BT_DAILY_PVE, {kLong, kAtOnce}, {kShort, kSoon}},
      {BT_ROGUE_PVE, {kRun, kByButton}, {kRun, kByButton}},
      {BT_SURVIVE_ROGUE, {kRun, kByButton}, {kRun, kByButton}},
      {BT_THEME_RACE, {kRace, kByButton}, {kRace, kByButton}},
      {BT_ARENA, {Screens::FightRaceEndView::kType, kAtOnce}, {kLong, kByButton}},
      {BT_SPACE_TOWER, {kLong, kAtOnce}, {kLong, kByButton}},
      {BT_WILD_BOSS, {kLong, kAtOnce}, {kLong, kByButton}},
      {BT_RAND_BEACON, {kLong, kAtOnce}, {kLong, kByButton}},
      {BT_WORLD_BOSS, {kLong, kAtOnce}, {kLong, kByButton}},
      {BT_WORLD_BOSS_NORMAL, {kLong, kAtOnce}, {kLong, kByButton}},
      {BT_GUILD_PVE, {kLong, kAtOnce}, {kLong, kByButton}},
  };
  if (battle.arena.isSetDefence && hasWon) return {Screens::FightRaceEndSetView::kType, kAtOnce};
  const auto pages = std::ranges::find(kPages, battle.battleType, &Pages::type);
  if (pages == std::end(kPages)) return {kLong, kByButton};
  return hasWon ? pages->won : pages->lost;
}
}  // namespace

BattleEnd::BattleEnd(BattleManager& battles, StepSource& steps, Preferences& device)
    : battles_(battles), steps_(steps), device_(device), report_(battles) {
  report_.onAnswered = [this](bool isTaken) { OnTold(isTaken); };
  MessageManager& bus = MessageManager::Instance();
  subscriptions_.emplace_back(bus, NetworkMsg::NetBattleShowResult::kId, Bind<&BattleEnd::OnTeamGoesOn>(this));
  subscriptions_.emplace_back(bus, NetworkMsg::NetBattleBackHome::kId, Bind<&BattleEnd::OnTeamLeaves>(this));
}

const Battle& BattleEnd::Fought() const { return *battles_.battle(); }

void BattleEnd::Become(Stage stage) {
  stage_ = stage;
  PlayerState::Changed();
}

// ----- What screens show -----

bool BattleEnd::IsGivenUp() const { return stage_ != Stage::kFighting && !Fought().IsOver(); }

bool BattleEnd::IsWonRun() const { return IsRun(Fought().data.battleType) && battles_.result.hasWin; }

bool BattleEnd::IsAnnounced() const {
  if (stage_ == Stage::kFighting || stage_ == Stage::kShown) return false;
  if (IsWonRun()) return !opensIn_;
  return stage_ != Stage::kTelling;  // the answer mostly brings the result, which says it, too
}

bool BattleEnd::CanGoOn() const { return IsAnnounced() && !opensIn_; }

// ----- From the last blow to the server's answer -----

void BattleEnd::Update(float seconds) {
  if (stage_ == Stage::kFighting && steps_.IsSettled(IsDone())) Conclude();
  if (opensIn_) *opensIn_ -= seconds;
  OpenIfDue();
}

// Whether nothing can change the outcome, though the battle goes on for a moment: a boss dies for some seconds, and a
// room takes some frames to notice that its last foe has fallen. Another wave may follow, which then changes the
// answer.
bool BattleEnd::IsDecided() const {
  const Battle& battle = Fought();
  const BaseBattleLogic* logic = battle.battleLogic.get();
  if (!logic) return false;
  if (logic->IsDecided()) return true;
  const Room* room = battle.map->GetCurRoom();
  List<IEntity*> foes;
  battle.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, foes);
  return room && room->bossRoom && battle.counters.killCount > 0 && foes.empty();
}

bool BattleEnd::IsFought() const { return stage_ == Stage::kFighting && !Fought().IsOver(); }
bool BattleEnd::IsDone() const { return Fought().IsOver() && Fought().battleLogic->IsRewarded(); }

// The last room of a run may have a shop, a wheel or supplies. They can be used until the player leaves, and are over
// when the server hears of the victory.
void BattleEnd::Conclude() {
  NoteResult();
  const auto isOpen = [](const ActionPoint& point) { return point.state == ActionPoint::State::kOpen; };
  const bool isInUse = IsWonRun() && std::ranges::any_of(Fought().battleLogic->actionPoints().All(), isOpen);
  if (!isInUse || opensIn_) return Tell();
  if (battles_.HasServer()) NoteVictory(Fought().data, device_);
  Become(Stage::kInUse);
}

void BattleEnd::NoteResult() {
  const Battle& battle = Fought();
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

void BattleEnd::Tell() {
  if (!report_.IsWanted()) return OnTold(true);
  Become(Stage::kTelling);
  report_.Send();
}

void BattleEnd::OnTold(bool isTaken) {
  if (!isTaken) {
    opensIn_.reset();
    return Become(Stage::kRefused);
  }
  Become(Stage::kTold);
  if (!opensIn_ && !battles_.IsReplay()) {
    const Opens opens = PageOf(Fought().data, battles_.result.hasWin).opens;
    if (opens == Opens::kAtOnce && battles_.HasServer()) opensIn_ = 0;
    if (opens == Opens::kSoon && !Fought().setup.isTeam) opensIn_ = kReadable;
  }
  OpenIfDue();
}

// ----- The result -----

bool BattleEnd::GoOn() {
  if (!CanGoOn()) return false;
  const bool isFarewell = IsWonRun() && stage_ != Stage::kRefused && !battles_.IsReplay();
  if (battles_.IsReplay()) {
    battles_.Leave();
  } else if (stage_ == Stage::kRefused) {
    battles_.OfferToAskAgain(Bind<&BattleEnd::Tell>(this));
  } else if (IsInRoom() && !OffersBlessing()) {
    RoomClient::Instance().ToggleRoomProperty(RoomNet::RoomPropConfig::kShowBattleResultMsg);
  } else {
    OpenIn(isFarewell ? kFarewell : 0);
  }
  return isFarewell;
}

// The server hears of it meanwhile.
void BattleEnd::OpenIn(float seconds) {
  opensIn_ = seconds;
  PlayerState::Changed();
  stage_ == Stage::kInUse || stage_ == Stage::kRefused ? Tell() : OpenIfDue();
}

void BattleEnd::OpenIfDue() {
  if (stage_ != Stage::kTold || !opensIn_ || *opensIn_ > 0) return;
  Become(Stage::kShown);
  if (OffersBlessing()) return OpenScreen(Screens::BattleBuffSelectPopView());  // it leads on to the result
  const bool hasWon = battles_.result.hasWin;
  OpenScreen(PageOf(Fought().data, hasWon).screen, hasWon);
}

// Only maps have fights that it would help.
bool BattleEnd::OffersBlessing() const {
  const BattleResult& result = battles_.result;
  return Fought().data.battleType == BattleType::BT_PVE && result.hasWin && !result.winBuffIds.empty();
}

bool BattleEnd::IsInRoom() const { return Fought().setup.isTeam && RoomClient::Instance().InRoom(); }

// Whose server hasn't answered yet sees it then. Some of a team may fight alone meanwhile: their end is their own.
void BattleEnd::OnTeamGoesOn() {
  if (Fought().setup.isTeam && stage_ != Stage::kRefused && stage_ != Stage::kShown) OpenIn(0);
}

// ----- The ways out -----

void BattleEnd::Settle() {
  if (battles_.IsReplay()) return;
  constexpr int kLongest = 10 * kFramesPerSecond;
  const Weak self = this;  // a listener may end the battle
  for (int i = 0; i < kLongest && self && stage_ == Stage::kFighting && IsDecided(); ++i) {
    IsDone() ? Conclude() : battles_.Step({{.kind = InputKind::kPause, .flag = false}});
  }
}

void BattleEnd::Close() {
  const Weak self = this;
  Settle();
  if (!self || stage_ == Stage::kTelling || stage_ >= Stage::kTold || IsFought()) return;
  opensIn_ = 0;
  Conclude();
}

void BattleEnd::Leave(ViewType next) {
  if (next != kNoScreen) battles_.returnView = next;
  if (stage_ == Stage::kShown) {
    if (IsInRoom() && next == kNoScreen) {
      RoomClient::Instance().ToggleRoomProperty(RoomNet::RoomPropConfig::kBackToHomeMsg);
      return;
    }
    // Who only looks elsewhere stays with the others, who may look on.
    const bool staysInTeam = next != kNoScreen && Fought().setup.isTeam && HasOthers(RoomClient::Instance());
    if (!staysInTeam) battles_.LeaveTeam();
    return battles_.Leave();
  }
  battles_.LeaveTeam();
  const Weak self = this;
  Settle();
  if (!self) return;
  if (!IsFought()) return OpenIn(0);
  if (!IsRun(Fought().data.battleType) || !battles_.HasServer()) return battles_.Leave();
  opensIn_ = 0;
  Conclude();
}

// Who hasn't seen the result yet stays for it, alone.
void BattleEnd::OnTeamLeaves() {
  if (!IsInRoom()) return;
  RoomClient::Instance().LeaveRoom();
  stage_ == Stage::kShown ? battles_.Leave() : OnTeamGoesOn();
}

#include "ui/battle/goals_panel.h"

#include <algorithm>

#include "base/log.h"
#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/flow/score.h"
#include "battle/map/map.h"
#include "config/cells.h"
#include "config/enums/battleendtype.h"
#include "config/enums/battlefailendtype.h"
#include "config/tables/battlecondition.h"
#include "config/tables/monster.h"
#include "config/tables/monsterspawn.h"
#include "config/tables/room.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "config/texts/picture.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "engine/ui/layout.h"
#include "session/battle_manager.h"
#include "ui/rewards/reward_light.h"

REGISTER_COMPONENT(RoomEndNode);
REGISTER_COMPONENT(GoalsPanel);

namespace {
struct Progress {
  int now = 0, total = 0;
  bool isShare = false;  // of a way, per cent
};

// Kills count from the start of the room.
int Kills(const Battle& battle, int monster) {
  return int(std::ranges::count(battle.counters.killCountMonsterIds, monster));
}

Progress OfNumber(const RoomGoal& goal, int now) { return {now, Int(goal.params)}; }
Progress OfTime(const Battle& battle, const RoomGoal& goal) {
  return {(battle.frameCount() - goal.startFrame) / kFramesPerSecond, Int(goal.params) / kThirtieths};
}
Progress OfListed(const Battle& battle, const RoomGoal& goal) {
  Progress progress;
  for (const int id : IntList(goal.params)) {
    ++progress.total;
    progress.now += Kills(battle, id) > 0;
  }
  return progress;
}
Progress OfAnyListed(const Battle& battle, const RoomGoal& goal) { return {OfListed(battle, goal).now > 0, 1}; }
Progress OfCounted(const Battle& battle, const RoomGoal& goal) {
  Progress progress;
  for (const std::string_view entry : Split(goal.params, ',')) {
    const auto [id, count] = CellFields<int, 2, ':'>(entry);
    progress.total += count;
    progress.now += std::min(Kills(battle, id), count);
  }
  return progress;
}
Progress OfWay(const Avatar* walker) {
  if (!walker || walker->startPosVec == walker->pathEndVec) return {0, 100, true};
  return {PathProgress(*walker).Floor() / 10, 100, true};
}
const Avatar* FirstHero(const Battle& battle) {
  const auto& heroes = battle.entities->HeroEntityIds();
  const IEntity* hero = heroes.empty() ? nullptr : battle.entities->GetEntityByID(heroes[0]);
  return hero ? static_cast<const Avatar*>(hero) : nullptr;
}

Progress OfVictory(const Battle& battle, const RoomGoal& goal) {
  const Battle::Counters& counters = battle.counters;
  switch (BattleEndType(goal.type)) {
    case BattleEndType::BET_WAVECOUNT:
      return OfNumber(goal, counters.battleWaveCount);
    case BattleEndType::BET_KILLCOUNT:
      return OfNumber(goal, counters.killCount);
    case BattleEndType::BET_BATTLETIME:
      return OfTime(battle, goal);
    case BattleEndType::BET_KILLSPECIAL:
      return OfListed(battle, goal);
    case BattleEndType::BET_KILL_SPE_COUNT:
      return OfCounted(battle, goal);
    case BattleEndType::BET_GUARDGOAL:
      return OfWay(FirstHero(battle));
    case BattleEndType::BET_OTHER:
      return OfWay(battle.entities->GetAvatarByMonsterId(Int(CellFields<std::string_view, 2>(goal.params)[1])));
    case BattleEndType::BET_SPECIAL_SCORE:
    case BattleEndType::BET_MONSTER_SCORE:
    case BattleEndType::BET_HEART_SCORE:
      return OfNumber(goal, counters.specialScore);
    default:
      return {};
  }
}

// Whoever has to live: their health.
Progress OfGuarded(const Battle& battle, const RoomGoal& goal) {
  const int id = IntList(goal.params)[0];
  const Avatar* guarded = battle.entities->GetAvatarByMonsterId(id);
  if (!guarded) return {Kills(battle, id) == 0, 1};  // still to come, or dead
  return {int(guarded->healthMgr->curAvatarHp()), int(guarded->healthMgr->curMaxHp())};
}

Progress OfDefeat(const Battle& battle, const RoomGoal& goal) {
  switch (BattleFailEndType(goal.type)) {
    case BattleFailEndType::BFET_BATTLE_TIME:
      return OfTime(battle, goal);
    case BattleFailEndType::BFET_SPECIFY_DEAD:
      return OfGuarded(battle, goal);
    case BattleFailEndType::BFET_SPECIFY_MONSTER_DEAD:
      return OfAnyListed(battle, goal);
    case BattleFailEndType::BFET_HIT_COUNT:
      return OfNumber(goal, battle.counters.curHitCount);
    case BattleFailEndType::BFET_ENTER_ERR_LINE:
      return OfNumber(goal, battle.counters.singleLineErrorCount);
    case BattleFailEndType::BFET_SPECIFY_MONSTER_COUNT:
      return OfCounted(battle, goal);
    default:
      return {};
  }
}

std::string_view MonsterName(int id) {
  const auto row = GetConfigDic<MonsterData>().Find(id);
  return row ? Utility::GetLangValueByLine(row->nameTextPath) : std::string_view();
}

// "Slime, Bat X3": whom the condition names.
std::string Names(std::string_view params) {
  std::string names;
  for (const std::string_view entry : Split(params, ',')) {
    const auto [id, count] = CellFields<int, 2, ':'>(entry);
    if (id <= 0) continue;
    names += (names.empty() ? "" : ", ") + std::string(MonsterName(id));
    if (count > 0) names += " X" + std::to_string(count);
  }
  return names;
}

// Whom the condition is about, the first of several; 0: nobody in particular.
int MonsterOf(const RoomGoal& goal) {
  const auto win = goal.isFail ? BattleEndType() : BattleEndType(goal.type);
  const auto fail = goal.isFail ? BattleFailEndType(goal.type) : BattleFailEndType();
  const auto [first, second] = CellFields<std::string_view, 2>(goal.params);
  if (win == BattleEndType::BET_OTHER) return Int(second);
  const bool hasNames = win == BattleEndType::BET_KILLSPECIAL || win == BattleEndType::BET_KILL_SPE_COUNT ||
                        fail == BattleFailEndType::BFET_SPECIFY_DEAD ||
                        fail == BattleFailEndType::BFET_SPECIFY_MONSTER_DEAD ||
                        fail == BattleFailEndType::BFET_SPECIFY_MONSTER_COUNT;
  return hasNames ? CellFields<int, 2, ':'>(first)[0] : 0;
}

std::string_view IconOf(const RoomGoal& goal, const BattleconditionData& row) {
  const auto monster = GetConfigDic<MonsterData>().Find(MonsterOf(goal));
  if (monster && !monster->headIconPath.empty()) return monster->headIconPath;
  return row.slider_Up.empty() ? "Ui|flag" : row.slider_Up;
}

std::string Words(const RoomGoal& goal, const BattleconditionData& row) {
  const std::string_view info = Utility::GetLangValueByLine(row.info);
  const auto win = goal.isFail ? BattleEndType() : BattleEndType(goal.type);
  const auto fail = goal.isFail ? BattleFailEndType(goal.type) : BattleFailEndType();
  if (win == BattleEndType::BET_KILLSPECIAL || win == BattleEndType::BET_KILL_SPE_COUNT ||
      fail == BattleFailEndType::BFET_SPECIFY_MONSTER_COUNT) {
    return Format(Lang::BattlePve::DefeatTarget.Get(), Names(goal.params));
  }
  if (fail == BattleFailEndType::BFET_SPECIFY_DEAD) return Format(info, Names(goal.params));
  if (win == BattleEndType::BET_BATTLETIME || fail == BattleFailEndType::BFET_BATTLE_TIME) {
    return Format(info, Int(goal.params) / kThirtieths);
  }
  return row.isParameter ? Format(info, goal.params) : std::string(info);
}
}  // namespace

// ----- A condition -----

void RoomEndNode::Init(const RoomGoal& goal, const BattleconditionData& row) {
  constexpr Color kDanger = Color::Hex(0xff6b73);
  constexpr float kLeast = 68, kAround = 28;
  goal_ = goal;
  row_ = &row;
  shown_ = -1;
  Assets& assets = GetApp().assets;
  if (!row.load_Bg.empty()) back.Set(assets.LoadSprite(row.load_Bg));
  icon.Set(assets.LoadSprite(IconOf(goal, row)));
  name.Set(Words(goal, row));
  const float width = GetObject().Parent()->Size().x + name.GetObject().area.size.x;  // it isn't arranged yet
  GetObject().GetOrAdd<LayoutSize>().height = std::max(kLeast, name->PreferredSize(width).y + kAround);
  bar->SetColor(goal.isFail ? kDanger : Kit::kAccent);
  count.Show(!row.text_pic.empty());
}

void RoomEndNode::Follow(const Battle& battle) {
  const Progress progress = goal_.isFail ? OfDefeat(battle, goal_) : OfVictory(battle, goal_);
  const int done = std::clamp(progress.now, 0, std::max(progress.total, 0));
  const int value = row_->slider_direction == 0 ? progress.total - done : done;
  bar->SetShare(progress.total > 0 ? float(value) / float(progress.total) : 0);
  if (std::exchange(shown_, value) == value) return;
  count.Set(progress.isShare ? Format("{0}%", value) : Format("{0}/{1}", value, progress.total));
  count.GetObject().scale = {1.3f, 1.3f, 1};
  GetApp().tweens.Play(ScaleTo(count.GetObject(), {1, 1, 1}, 0.25f));
}

// ----- The room -----

void GoalsPanel::OnCreate() {
  UiPart::OnCreate();
  for (Widget* part : {&tip, static_cast<Widget*>(&done), static_cast<Widget*>(&nextWave)}) part->Hide();
  goalsPlace_ = goals.GetObject().area.position.y;
  ClearGoals();
}

void GoalsPanel::OnRoomStartSpawnMsg(const BattleMsg::RoomStartSpawnLogic& message) {
  ClearGoals();
  const auto row = GetConfigDic<MonsterspawnData>().Find(message.spawn);
  spawn_ = row.get();
  wave_ = 0;
  if (!row) return;
  AddGoals(row->endRoomType, false);
  AddGoals(row->failTarget, true);
}

void GoalsPanel::AddGoals(std::string_view cell, bool isFail) {
  const int frame = BattleManager::Instance().battle()->frameCount();
  for (std::string_view rule : Split(cell, '&')) {
    const RoomGoal goal{isFail, Int(NextPart(rule, '|')), rule, frame};
    const bool isSecret = isFail ? goal.type == int(BattleFailEndType::BFET_PLAYER_DEAD)
                                 : goal.type == int(BattleEndType::BET_WAIT_OTHER);
    if (isSecret || shownGoals_ == int(std::size(nodes))) continue;
    const auto& rows = GetConfigDic<BattleconditionData>();
    const auto row = std::ranges::find_if(
        rows, [&goal](const auto& other) { return (goal.isFail ? other.failType : other.winType) == goal.type; });
    if (row == rows.end()) {
      Log::Error("Not found battle condition data!!{0}", goal.type);
      continue;
    }
    PanelOf<RoomEndNode>& node = nodes[shownGoals_++];
    node.Show();
    node->Init(goal, *row);
    PopIn(node.GetObject(), 0.1f * float(shownGoals_));
  }
}

void GoalsPanel::ClearGoals() {
  shownGoals_ = 0;
  spawn_ = nullptr;
  for (auto& node : nodes) node.Hide();
}

// A room may be lost, and the way lead on.
void GoalsPanel::OnRoomEndMsg(const BattleViewMsg::RoomEnd& message) {
  ClearGoals();
  tips_.clear();
  tipLeft_ = 0;
  done.Set(GetApp().assets.LoadSprite(
      (message.isPassed ? Lang::Picture::RoomEndComplete : Lang::Picture::RoomEndLose).Get()));
  done.Show();
  CanvasGroup& group = done.GetObject().GetOrAdd<CanvasGroup>();
  group.alpha = 1;
  PopIn(done.GetObject());
  GetApp().tweens.Play(Tween().Wait(1.3f).Append(FadeTo(group, 0, 0.4f)).Call([this] { done.Hide(); }));
}

void GoalsPanel::OnFrame() {
  const Battle* battle = BattleManager::Instance().battle();
  if (!battle) return;
  goals.GetObject().area.position.y = goalsPlace_ - lowered;
  for (int i = 0; i < shownGoals_; ++i) nodes[i]->Follow(*battle);
  ShowTips(*battle);
  ShowNextWave(*battle);
}

// "45,title,text&30,title,text": each for so many logic frames.
void GoalsPanel::ShowTips(const Battle& battle) {
  const Room* room = battle.map->GetCurRoom();
  if (const int id = room ? room->roomId : -1; std::exchange(roomId_, id) != id) {
    const auto row = room ? room->roomTplData() : nullptr;
    tips_.clear();
    for (const std::string_view entry : Split(row ? row->roomTipsText : std::string_view(), '&'))
      tips_.push_back(entry);
    tipLeft_ = 0;
  }
  if (!battle.entities->inPauseState) tipLeft_ -= GetApp().clock.delta;
  if (tipLeft_ > 0) return;
  tip.Show(!tips_.empty());
  if (tips_.empty()) return;
  const auto [frames, title, text] = CellFields<std::string_view, 3>(tips_.front());
  tips_.erase(tips_.begin());
  tipLeft_ = float(Int(frames)) / kFramesPerSecond;
  tipTitle.Set(Utility::GetLangValueByLine(title));
  tipText.Set(Utility::GetLangValueByLine(text));
  PopIn(tip.GetObject());
}

// "1,10|1,8": how long after each wave but the last the next one comes. The last seconds are heard.
void GoalsPanel::ShowNextWave(const Battle& battle) {
  constexpr int kByTime = 1, kLastSeconds = 5;
  const int wave = battle.counters.battleWaveCount;
  if (std::exchange(wave_, wave) != wave) waveFrame_ = battle.frameCount();
  const PairList waits(spawn_ ? spawn_->currentWaveEndType : std::string_view());
  const auto [kind, seconds] = wave > 0 && wave < waits.size() ? waits[wave - 1] : std::array<int, 2>{};
  const int left = seconds - (battle.frameCount() - waveFrame_) / kFramesPerSecond;
  nextWave.Show(kind == kByTime && left > 0);
  if (!nextWave.Shown()) return;
  nextWave.Set(Format("{0}  {1}", Lang::BattlePve::NextWaveIn.Get(), left));
  if (left > kLastSeconds || seconds <= kLastSeconds || std::exchange(warned_, left) == left) return;
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Click");
  PopIn(nextWave.GetObject());
}

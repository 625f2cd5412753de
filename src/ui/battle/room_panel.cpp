#include "ui/battle/room_panel.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "battle/battle.h"
#include "battle/entity/entity.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/rules/battle_room_end_logic.h"
#include "battle/flow/score.h"
#include "battle/map/map.h"
#include "battle/mode/survive/survive_rogue_battle_logic.h"
#include "battle/view/camera_follow.h"
#include "battle/view/scene_point.h"
#include "config/tables/monsterspawn.h"
#include "config/tables/room.h"
#include "config/tables/surviveroguesub.h"
#include "config/texts/battlepve.h"
#include "core/audio_mgr.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/ui/kit.h"
#include "net/room/room_client.h"
#include "session/battle_manager.h"
#include "session/room_steps.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/clock_text.h"

REGISTER_COMPONENT(RoomPanel);

namespace {
using enum BattleType;

void Jump(Object& object) {
  object.scale = {1.35f, 1.35f, 1};
  object.GetApp().tweens.Play(ScaleTo(object, {1, 1, 1}, 0.25f));
}

bool IsRace(const Battle& battle) {  // which has its own clock or score
  return battle.data.battleType == BT_THEME_RACE || battle.data.battleType == BT_ARENA;
}
// Others of the team who live and aren't there yet: fights and doors wait for each.
template <class IsThere>
bool IsSomebodyMissing(const Battle& battle, const IsThere& isThere) {
  return battle.setup.isTeam && std::ranges::any_of(battle.entities->HeroEntityIds(), [&](int id) {
           const IEntity* hero = battle.entities->GetEntityByID(id);
           return hero && hero != BattleManager::Instance().GetPlayer() && !hero->IsDead() &&
                  !isThere(hero->GetPosition());
         });
}

// Monsters come once all heroes are in. The first room of a land has none.
bool IsFightToCome(const Battle& battle) {
  const auto room = battle.map->GetCurRoom()->roomTplData();
  return battle.counters.roomStartFrame && !IsFought(battle) && room && room->monsterSpawn > 0;
}
bool IsFightWaiting(const Battle& battle) {
  return IsFightToCome(battle) &&
         IsSomebodyMissing(battle, [&battle](Vec2 place) { return battle.map->GetCurRoom()->IsWellInside(place); });
}

// The player stands at a door that opens for the whole team.
bool IsDoorWaiting(const Battle& battle) {
  const Hero* own = BattleManager::Instance().GetPlayer();
  const Room& room = *battle.map->GetCurRoom();
  return own && battle.setup.isTeam && std::ranges::any_of(room.allOutCrossDic(), [&](const RoomCross& door) {
           const auto isThere = [&](Vec2 place) {
             return std::ranges::any_of(door.asset->area,
                                        [&](const Box& box) { return room.Placed(box).Contains(place); });
           };
           const Room* next = battle.map->GetRoom(door.otherRoomId);
           return door.enable && door.isUnlocked && next && !next->hasEnter && isThere(own->GetPosition()) &&
                  IsSomebodyMissing(battle, isThere);
         });
}

// The fight is over, but its result counts only once all have ended. Whose client is gone is waited for a while.
bool IsResultWaiting(const Battle& battle) {
  return battle.setup.isTeam && battle.IsOver() && HasOthers(RoomClient::Instance()) &&
         BattleManager::Instance().end()->stage() == BattleEnd::Stage::kFighting;
}

// The way on; of several ways, the one on which the player is already.
const RoomCross* NextDoor(const Battle& battle, const Room& room, Vec2 own) {
  const RoomCross* chosen = nullptr;
  const auto far = [&](const RoomCross& door) { return Distance(own, room.Placed(door.asset->point)); };
  for (const RoomCross& door : room.allOutCrossDic()) {
    const Room* next = battle.map->GetRoom(door.otherRoomId);
    if (!door.enable || !door.isUnlocked || !next || next->hasEnter) continue;
    if (!chosen || (!room.RenderBounds().Contains(own) && far(door) < far(*chosen))) chosen = &door;
  }
  return chosen;
}

// Into the room whose fight waits for the player, or to the open door and through it.
std::optional<Vec2> NextPlace(const Battle& battle, Vec2 own) {
  constexpr int kThere = 3;
  const Room& room = *battle.map->GetCurRoom();
  if (IsFightToCome(battle) && !room.IsWellInside(own)) return room.RenderBounds().Center().Flat();
  const RoomCross* door = NextDoor(battle, room, own);
  if (!door) return {};
  const Vec2 place = room.Placed(door->asset->point);
  if (!room.RenderBounds().Contains(own)) return battle.map->GetRoom(door->otherRoomId)->RenderBounds().Center().Flat();
  return Distance(own, place) > kThere ? std::optional(place) : std::nullopt;
}

// Shops and places to rest, whose music is as clear as in a fight.
bool IsLively(const Battle& battle) {
  const Room* here = battle.map->GetCurRoom();
  const auto* room = here ? GetRoomDataById(battle.data, here->roomId, battle.data.run.stageIndex) : nullptr;
  return room &&
         (room->rogueEventType == RogueEventType::RET_Shop || room->rogueEventType == RogueEventType::RET_RestRoom);
}
}  // namespace

void RoomPanel::OnFrame() {
  const Battle* battle = BattleManager::Instance().battle();
  if (!battle) return;
  simulation.Show(battle->data.inSimulator);
  timeLimit.Show(battle->data.battleType == BT_SURVIVE_ROGUE);
  ShowHits(*battle);
  ShowScore(*battle);
  const int left = CountMonsters(*battle);
  if (const bool isFight = left > 0 || IsLively(*battle); std::exchange(isFight_, isFight) != isFight) {
    AudioMgr::Instance().ChangeAudioMixerState(isFight ? AudioMixerState::AMS_IN_BATTLE
                                                       : AudioMixerState::AMS_NO_BATTLE);
  }
  if (const auto* run = SurviveRunOf(*battle)) return ShowRun(*run, left);
  if (!battle->map->GetCurRoom()) return;
  ShowRoom(*battle, left);
  ShowWayOn(*battle, left == 0);
}

void RoomPanel::ShowRoom(const Battle& battle, int left) {
  const auto room = battle.map->GetCurRoom()->roomTplData();
  const auto waves = GetConfigDic<MonsterspawnData>().Find(room ? room->monsterSpawn : 0);
  const int now = std::max(battle.counters.battleWaveCount, 1);
  const bool isGame = GameOf(battle);  // which tells of its own waves
  constexpr float kTogether = 0.5f;    // so long it takes clients to agree that all have ended
  waited_ = IsResultWaiting(battle) ? waited_ + GetApp().clock.realDelta : 0;
  if (waited_ > kTogether || IsFightWaiting(battle) || (left == 0 && IsDoorWaiting(battle))) {
    wave.Set(Lang::BattlePve::WaitForTeam.Get());
  } else {
    wave.Set(waves && waves->waveNum > 0 && !isGame && IsFought(battle)
                 ? Format(Lang::BattlePve::WaveNumber.Get(),
                          Format("{0}/{1}", std::min(now, waves->waveNum), waves->waveNum))
                 : "");
  }
  wave.Show(!wave->text.empty());
  enemies.Set(std::to_string(left));
  if (std::exchange(shownEnemies_, left) > left) Jump(enemyIcon.GetObject());
  const bool isFought = battle.counters.roomStartFrame.has_value();
  ShowTime(isFought ? SecondsInRoom(battle) : SecondsFought(battle));
  for (Text* figure : {&time, &hits}) (*figure)->color = isFought ? Kit::kBright : Kit::kAccent;
  for (Widget* part : {static_cast<Widget*>(&timeIcon), static_cast<Widget*>(&time)}) part->Show(!IsRace(battle));
}

// Only where the result asks for them.
void RoomPanel::ShowHits(const Battle& battle) {
  const BattleType type = battle.data.battleType;
  const bool areCounted = type != BT_ROGUE_PVE && type != BT_SURVIVE_ROGUE && !IsRace(battle);
  for (Widget* part : {static_cast<Widget*>(&hitIcon), static_cast<Widget*>(&hits)}) part->Show(areCounted);
  const int now = battle.counters.roomStartFrame ? battle.counters.curHitCount : HitsTaken(battle);
  hits.Set(std::to_string(now));
  if (std::exchange(shownHits_, now) < now) Jump(hitIcon.GetObject());
}

void RoomPanel::ShowScore(const Battle& battle) {
  const int now = battle.data.battleType == BT_ROGUE_PVE ? 0 : battle.counters.specialScore;
  for (Widget* part : {static_cast<Widget*>(&scoreIcon), static_cast<Widget*>(&score)}) part->Show(now > 0);
  const std::string text = std::to_string(now);
  if (now <= 0 || score->text == text) return;
  score.Set(text);
  Jump(scoreIcon.GetObject());
}

// A survive run has no rooms: how many monsters are too many, and how much of its time has passed.
void RoomPanel::ShowRun(const SurviveRogueBattleLogic& run, int left) {
  constexpr float kMany = 0.7f;
  const int most = run.stage().failMonster;
  wave.Hide();
  enemies.Set(Format("{0}/{1}", left, most));
  enemies->color = float(left) > kMany * float(most) ? UiConfig::kLoss : Kit::kBright;
  ShowTime(run.stage().winTime - run.LeftTime());
  timeLimit.Set("/" + ClockText(run.stage().winTime));
  wayOn.Hide();
}

void RoomPanel::ShowTime(int seconds) { time.Set(ClockText(seconds)); }

// Above where the player should go, or where the display leaves the way to it free.
void RoomPanel::ShowWayOn(const Battle& battle, bool isClear) {
  constexpr float kSwing = 14, kAbove = 90;
  const Weak<SceneCamera> camera = GetApp().scenes.FindComponent<SceneCamera>();
  const Hero* own = BattleManager::Instance().GetPlayer();
  const std::optional<Vec2> next = isClear && camera && own ? NextPlace(battle, own->GetPosition()) : std::nullopt;
  wayOn.Show(next.has_value());
  if (!next) return;

  const Rect screen = GetObject().Rectangle();
  const Vec2f end = camera->WorldToScreen(ToScene(*next));
  const Vec2f goal = Interface::ScreenToLocal(GetObject(), end) - screen.Center();
  const Vec2f place = InFreeMiddle(goal, screen.Size() / 2);
  const bool isSeen = place == goal;
  const Vec2f way = isSeen ? Vec2f{0, -1} : goal.Normalized();
  const float swing = kSwing * float(std::sin(GetApp().clock.time * 6));
  Object& arrow = wayOn.GetObject();
  arrow.area.position = place + way * (isSeen ? swing - kAbove : swing);
  arrow.SetAngle(way.Angle());
}

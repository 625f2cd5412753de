#include "ui/battle/way_signs.h"

#include "battle/battle.h"
#include "battle/flow/battle_logic.h"
#include "battle/view/battle_stage.h"
#include "battle/view/event_icon.h"
#include "battle/view/scene_point.h"
#include "config/arguments.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "ui/rewards/reward_light.h"

REGISTER_COMPONENT(WaySign);
REGISTER_COMPONENT(WaySigns);

void WaySigns::OnCreate() {
  UiPart::OnCreate();
  for (auto& sign : signs) sign.Hide();
}

void WaySigns::OnFrame() {
  const Battle* battle = BattleManager::Instance().battle();
  const auto stage = GetApp().scenes.FindComponent<BattleStage>();
  const auto hero = stage ? stage->HeroPlace() : std::nullopt;
  const bool isNew = User().guardianData.guardianLevel <= Int(Arg(BattleArg::kDoorSignMaxLevel));
  std::size_t count = 0;
  if (battle && battle->battleLogic && hero && isNew) {
    for (const ActionPoint& point : battle->battleLogic->actionPoints().All()) {
      const bool isWay =
          point.type == RogueActionType::RAT_ENTERROOM_ACTION && point.state == ActionPoint::State::kOpen;
      if (isWay && count < std::size(signs) && Point(*signs[count], point, *hero)) ++count;
    }
  }
  for (std::size_t i = 0; i < std::size(signs); ++i) ShowSign(i, i < count);
}

void WaySigns::ShowSign(std::size_t index, bool isWanted) {
  constexpr float kSeconds = 0.2f;
  if (std::exchange(areWanted_[index], isWanted) == isWanted) return;
  Object& sign = signs[index].GetObject();
  if (isWanted) {
    signs[index].Show();
    return PopIn(sign);
  }
  GetApp().tweens.Play(ScaleTo(sign, {0, 0, 1}, kSeconds).OnDone([this, index] {
    if (!areWanted_[index]) signs[index].Hide();
  }));
}

bool WaySigns::Point(WaySign& sign, const ActionPoint& portal, Vec2f hero) const {
  constexpr std::string_view kUnknown = "BattleBuffIcon|battleBuffIcon06";
  const float radius = float(Number(Arg(BattleArg::kDoorSignRadius)));
  const Vec2f way = ToScene(portal.position) - hero;
  const auto camera = GetApp().scenes.FindComponent<SceneCamera>();
  if (!camera || way.Length() < 2 * radius) return false;
  const Vec2f place = camera->WorldToScreen(hero + way.Normalized() * radius);
  sign.GetObject().area.position = Interface::ScreenToLocal(GetObject(), place) - GetObject().Rectangle().Center();
  sign.turn.GetObject().SetAngle(way.Angle());
  const BattleData& battle = BattleManager::Instance().battle()->data;
  const auto* room = GetRoomDataById(battle, portal.roomId, battle.run.stageIndex + 1);
  sign.icon.Set(GetApp().assets.LoadSprite(room ? EventIcon(room->rogueEventType, room->eventParams) : kUnknown));
  return true;
}

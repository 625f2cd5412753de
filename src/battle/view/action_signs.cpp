#include "battle/view/action_signs.h"

#include <algorithm>
#include <cmath>

#include "battle/battle.h"
#include "battle/entity/entity.h"
#include "battle/flow/battle_logic.h"
#include "battle/map/map.h"
#include "battle/view/event_icon.h"
#include "battle/view/scene_point.h"
#include "config/tables/rogueevent.h"
#include "core/resource_manager.h"
#include "engine/app.h"
#include "engine/visual.h"

namespace {
constexpr float kIconHeight = 2.55f;  // above the ground
constexpr std::string_view kPortals[] = {"Common/Effect/ScenceDoorEffects/Portal/Portal_FrameDif01",
                                         "Common/Effect/ScenceDoorEffects/Portal/Portal_FrameDif02",
                                         "Common/Effect/ScenceDoorEffects/Portal/Portal_FrameDif03"};

std::string_view PathOf(const ActionPoint& point, const BattleRogueRoomData* next) {
  switch (point.type) {
    case RogueActionType::RAT_ENTERROOM_ACTION: {
      const auto row = next ? GetConfigDic<RogueeventData>().Find(next->rogueEventId) : nullptr;
      const int frame = row ? row->doorFrame : 0;
      return kPortals[frame == 1 || frame == 2 ? frame : 0];
    }
    case RogueActionType::RAT_ENTER_SUBROOM_ACTION:
      return "Common/Effect/ScenceDoorEffects/Portal/EndRoom_SecEvent";
    case RogueActionType::RAT_SMALL_SHOP:
      return "Common/Effect/ScenceDoorEffects/Portal/Rogue_BuildSmallShop";
    case RogueActionType::RAT_ORDEAL_BUFF:
      return "Common/Run/Altar";
    case RogueActionType::RAT_SELL_SHOP:
      return "Common/Run/Scales";
    case RogueActionType::RAT_SHOP_EVENT:
      break;
    default:
      return "Common/Effect/ScenceDoorEffects/Portal/EndRoom_Buff";
  }
  switch (point.event) {
    case RogueEventType::RET_RestRoom:
      return "Common/Run/Campfire";
    case RogueEventType::RET_ResNpc:
      return "Common/Run/Supplies";
    case RogueEventType::RET_EffectChange:
      return "Common/Run/Wheel";
    default:
      return "Common/Run/Shop";
  }
}

const BattleRogueRoomData* RoomBehind(const BattleData& data, int roomId) {
  const auto* room = GetRoomDataById(data, roomId, data.run.stageIndex + 1);
  return room ? room : GetRoomDataById(data, roomId, data.run.stageIndex);
}

// Lights keep their own.
void Colour(Object& object, const Color& color) {
  for (SpriteRenderer* part : object.GetInChildren<SpriteRenderer>(true)) {
    if (!part->add) part->color = color;
  }
}
}  // namespace

void ActionSigns::Show() {
  if (!scene_.battle->battleLogic) return;
  const List<ActionPoint>& points = scene_.battle->battleLogic->actionPoints().All();
  std::erase_if(signs_, [&](Sign& sign) {
    if (std::ranges::count(points, sign.id, &ActionPoint::id)) return false;
    if (sign.object) ResourceManager::Instance().DisposeObj(*sign.object);
    return true;
  });
  for (const ActionPoint& point : points) {
    auto sign = std::ranges::find(signs_, point.id, &Sign::id);
    if (sign == signs_.end()) sign = signs_.insert(sign, Make(point));
    if (sign->state != point.state) ShowState(*sign, point.state);
  }
}

ActionSigns::Sign ActionSigns::Make(const ActionPoint& point) const {
  const BattleRogueRoomData* next = point.roomId ? RoomBehind(scene_.battle->data, point.roomId) : nullptr;
  Object& object = scene_.New(PathOf(point, next), ToScene(point.position));
  Sign sign{.id = point.id, .state = point.state, .object = &object, .icon = object.Find("Icon")};
  if (sign.icon && next) {
    sign.icon->GetOrAdd<SpriteRenderer>().sprite =
        scene_.GetApp().assets.LoadSprite(EventIcon(next->rogueEventType, next->eventParams));
  }
  ShowState(sign, point.state);
  // It grows out of the ground.
  object.scale = {0.2f, 0, 1};
  scene_.GetApp().tweens.Play(ScaleTo(object, {1, 1, 1}, 0.35f).SetEase(Ease::OutQuint));
  return sign;
}

// Grey while it is of no use; light comes with the moment in which it is.
void ActionSigns::ShowState(Sign& sign, ActionPoint::State state) const {
  sign.state = state;
  if (!sign.object) return;
  const bool isOpen = state == ActionPoint::State::kOpen;
  Colour(*sign.object, isOpen ? Color() : Color::Hex(0x8a8fa8));
  for (const char* light : {"Light", "Icon"}) {
    if (const auto part = sign.object->Find(light)) part->SetActive(isOpen);
  }
  if (!isOpen) return;
  sign.object->scale = {1.15f, 1.15f, 1};
  scene_.GetApp().tweens.Play(ScaleTo(*sign.object, {1, 1, 1}, 0.3f));
}

void ActionSigns::Place() {
  constexpr float kSwing = 0.06f, kGrowth = 0.35f, kSeconds = 0.12f;
  if (signs_.empty()) return;
  const IEntity* hero = scene_.FindEntity(scene_.heroId);
  const ActionPoint* here = hero ? scene_.battle->battleLogic->actionPoints().At(hero->GetPosition()) : nullptr;
  const float time = float(scene_.GetApp().clock.time), step = scene_.GetApp().clock.delta / kSeconds;
  for (Sign& sign : signs_) {
    const bool isHere = here && here->id == sign.id;
    sign.nearness = std::clamp(sign.nearness + (isHere ? step : -step), 0.0f, 1.0f);
    if (!sign.icon) continue;
    const float size = 1 + kGrowth * sign.nearness;
    sign.icon->scale = {size, size, 1};
    const Vec3f place = sign.icon->LocalPosition();
    sign.icon->SetLocalPosition({place.x, kIconHeight + kSwing * std::sin(time * 3 + float(sign.id)), place.z});
  }
}

#include "ui/battle/mini_map.h"

#include <algorithm>
#include <optional>

#include "battle/battle.h"
#include "battle/map/map.h"
#include "battle/view/scene_point.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "session/battle_end.h"
#include "session/battle_manager.h"

REGISTER_COMPONENT(MiniMap);

namespace {
constexpr float kMargin = 14, kMostScale = 3.6f;
constexpr Vec2f kMost{300, 180};

// From the edge of the room to that of the next.
Rect WayThrough(const Room& room, const RoomCross& door) {
  const Rect floor = ToScene(room.RenderBounds());
  const Vec2f middle = ToScene(room.Placed(door.asset->point));
  const Vec2f near{std::clamp(middle.x, floor.x, floor.Max().x), std::clamp(middle.y, floor.y, floor.Max().y)};
  const Vec2f far = middle * 2 - near;
  return Rect::Between({std::min(near.x, far.x), std::min(near.y, far.y)},
                       {std::max(near.x, far.x), std::max(near.y, far.y)});
}

Rect KnownPart(const Map& map) {
  std::optional<Rect> known;
  for (const auto& room : map.roomList()) {
    if (map.SightOf(*room) == RoomSight::kUnseen) continue;
    const Rect floor = ToScene(room->RenderBounds());
    if (!known) known = floor;
    known = Rect::Between({std::min(known->x, floor.x), std::min(known->y, floor.y)},
                          {std::max(known->Max().x, floor.Max().x), std::max(known->Max().y, floor.Max().y)});
  }
  return known.value_or(Rect{0, 0, 1, 1});
}
}  // namespace

bool MiniMap::IsWanted(const Battle& battle) {
  return battle.map->roomList().size() > 1 && !IsRun(battle.data.battleType);
}

void MiniMap::OnCreate() {
  const auto load = [this](std::string_view name) { return GetApp().assets.LoadSprite(name); };
  back_ = load("Ui|glass");
  room_ = load("MiniMap|room");
  here_ = load("MiniMap|here");
  next_ = load("MiniMap|next");
  unknown_ = load("MiniMap|unknown");
}

void MiniMap::OnFrame() {
  const Battle* battle = BattleManager::Instance().battle();
  if (!battle) return;
  known_ = KnownPart(*battle->map);
  Object& object = GetObject();
  const Vec2f old = object.Size(), pivot = object.area.pivot;
  const float scale = std::min({kMost.x / known_.width, kMost.y / known_.height, kMostScale});
  const Vec2f size = known_.Size() * scale + Vec2f{2 * kMargin, 2 * kMargin};
  object.SetSize(size);
  object.area.position += (old - size) * (Vec2f{1, 1} - pivot);  // its upper right corner stays
}

void MiniMap::Draw(const Placement& place, float alpha) {
  constexpr float kWay = 5, kGap = 1.5f, kSign = 0.8f;
  const Battle* battle = BattleManager::Instance().battle();
  const Renderer::Look look = Look(alpha);
  if (!battle || look.color.a <= 0) return;
  const Map& map = *battle->map;
  const Rect own = GetObject().Rectangle(), inner = own.Grown(-kMargin);
  const float scale = inner.width / known_.width;
  const auto onMap = [&](const Rect& area) {
    const Vec2f corner = inner.Center() + (area.Min() - known_.Center()) * scale;
    return Rect{corner.x, corner.y, area.width * scale, area.height * scale};
  };
  Renderer& renderer = GetApp().renderer;
  renderer.Draw(back_, place, own, look);
  for (const auto& room : map.roomList()) {
    if (!room->hasEnter) continue;
    for (const RoomCross& exit : room->allOutCrossDic()) {
      if (!exit.enable) continue;
      renderer.DrawRect(place, onMap(WayThrough(*room, exit)).Grown(kWay / 2), Kit::kBright.WithAlpha(look.color.a));
    }
  }
  for (const auto& room : map.roomList()) {
    const RoomSight sight = map.SightOf(*room);
    if (sight == RoomSight::kUnseen) continue;
    const Rect area = onMap(ToScene(room->RenderBounds())).Grown(-kGap);
    renderer.Draw(sight == RoomSight::kHere ? here_ : sight == RoomSight::kNext ? next_ : room_, place, area, look);
    if (sight != RoomSight::kNext) continue;
    const float size = std::min(area.width, area.height) * kSign;
    renderer.Draw(unknown_, place, {area.Center().x - size / 2, area.Center().y - size / 2, size, size}, look);
  }
}

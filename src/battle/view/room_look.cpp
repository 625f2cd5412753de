#include "battle/view/room_look.h"

#include <algorithm>

#include "battle/map/room.h"
#include "battle/view/scene_point.h"
#include "config/tables/destructiblepic.h"
#include "engine/app.h"
#include "engine/visual.h"

namespace {
constexpr int kGroundOrder = -20, kWallOrder = -10, kGateOrder = -9;

// A box of the room filled with copies of one sprite.
Object& AddTiles(Object& parent, std::string_view name, const Rect& area, std::string_view sprite, int order) {
  Object& object = parent.NewChild(name);
  object.SetLocalPosition(area.Center());
  auto& tiles = object.Add<SpriteRenderer>();
  tiles.sprite = parent.GetApp().assets.LoadSprite(sprite);
  tiles.size = area.Size();
  tiles.fill = Renderer::Fill::Tile;
  tiles.order = order;
  return object;
}

Object& AddTiles(Object& parent, std::string_view name, const Box& box, std::string_view sprite, int order) {
  return AddTiles(parent, name, ToScene(box), sprite, order);
}

// From the gap in the wall to where the next room's way begins.
Rect WayThrough(const Room& room, const DoorAsset& door) {
  Vec2f min = ToScene(room.Placed(door.point)), max = min;
  for (const Box& gap : door.plug) {
    const Rect area = ToScene(room.Placed(gap));
    min = {std::min(min.x, area.Min().x), std::min(min.y, area.Min().y)};
    max = {std::max(max.x, area.Max().x), std::max(max.y, area.Max().y)};
  }
  return Rect::Between(min, max);
}

void AddProp(Object& parent, std::string_view name, const Room& room, const PropAsset& prop) {
  const auto row = GetConfigDic<DestructiblepicData>().Find(prop.row);
  const Rect area = ToScene(room.Placed(prop.box));
  Object& object = parent.NewChild(name);
  object.SetLocalPosition({area.Center().x, area.Min().y});
  auto& picture = object.Add<SpriteRenderer>();
  picture.sprite = parent.GetApp().assets.LoadSprite(row ? row->atlasName : "World|crate");
  picture.layer = SortingLayer::Actor;
}
}  // namespace

Object& BuildRoomLook(const Room& room, Object& parent) {
  Object& look = parent.NewChild("Room" + std::to_string(room.roomId));
  AddTiles(look, "ground", room.RenderBounds(), "World|grass1", kGroundOrder);
  for (const Box& wall : room.WallBounds()) AddTiles(look, "wall", wall, "World|wallTop", kWallOrder);
  for (const Box& low : room.LowBounds()) AddTiles(look, "low", low, "World|hedgeTop", kWallOrder);
  for (std::size_t i = 0; i < room.asset.props.size(); ++i) {
    AddProp(look, "prop" + std::to_string(i), room, room.asset.props[i]);
  }
  for (const auto* doors : {&room.allInCrossDic(), &room.allOutCrossDic()}) {
    for (const RoomCross& door : *doors) {
      if (!door.enable) continue;
      AddTiles(look, "way", WayThrough(room, *door.asset), "World|dirt1", kGroundOrder);
      if (door.asset->gate == Box()) continue;
      AddTiles(look, door.crossId(), room.Placed(door.asset->gate), "World|wood1", kGateOrder)
          .SetActive(!door.isGateOpen);
    }
  }
  return look;
}

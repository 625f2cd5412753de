#include "battle/view/room_look.h"

#include "battle/map/map.h"
#include "battle/map/room.h"
#include "battle_world.h"
#include "core_world.h"
#include "engine/visual.h"

namespace {
class RoomLookTest : public BattleWorld {
 protected:
  RoomLookTest() { core.resources.Init(); }

  // How wide all the fronts of a room with these walls are together.
  float WidthOfFronts(std::vector<Box> walls) {
    asset.render = Box::Around({}, {20, 20, 0});
    asset.walls = std::move(walls);
    battle.map->AppendRoom(std::make_unique<Room>(battle, 1, 1, asset, true));
    Object& root = core.app.scenes.New("Stage");
    BuildRoomLooks(*battle.map, {}, root);
    float width = 0;
    for (const SpriteField* field : root.GetInChildren<SpriteField>()) {
      for (const SpriteField::Piece& piece : field->pieces)
        width += piece.sprite.name == "World|wallFront" ? piece.area.width : 0;
    }
    return width;
  }

  CoreWorld core{GAME_DATA};
  RoomAsset asset;
};
}  // namespace

TEST_F(RoomLookTest, AWallShowsItsFrontWhereNoOtherStandsBeforeIt) {
  const Box wide = Box::Around({0, 4, 0}, {6, 2, 0}), before = Box::Around({2, 2, 0}, {2, 2, 0});
  EXPECT_FLOAT_EQ(WidthOfFronts({wide, before}), 6);
}

TEST_F(RoomLookTest, AWallAtTheRoomsLowerEdgeShowsNone) {
  EXPECT_FLOAT_EQ(WidthOfFronts({Box::Around({0, -11, 0}, {20, 2, 0})}), 0);
}

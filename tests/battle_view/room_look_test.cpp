#include "battle/view/room_look.h"

#include <set>

#include "battle/map/map.h"
#include "battle/map/room.h"
#include "battle/view/land.h"
#include "battle_world.h"
#include "config/cells.h"
#include "config/packed_config.h"
#include "config/tables/map.h"
#include "config/tables/room.h"
#include "config_tables.h"
#include "core_world.h"
#include "engine/visual.h"

namespace {
class RoomLookTest : public BattleWorld {
 protected:
  RoomLookTest() { core.resources.Init(); }

  // How wide all pieces of that picture are together in a room with these walls.
  float WidthOf(std::string_view sprite, std::vector<Box> walls) {
    asset.render = Box::Around({}, {20, 20, 0});
    asset.walls = std::move(walls);
    battle.map->AppendRoom(std::make_unique<Room>(battle, 1, 1, asset, true));
    Object& root = core.app.scenes.New("Stage");
    BuildRoomLooks(*battle.map, {}, root);
    float width = 0;
    for (const SpriteField* field : root.GetInChildren<SpriteField>()) {
      for (const SpriteField::Piece& piece : field->pieces) width += piece.sprite.name == sprite ? piece.area.width : 0;
    }
    return width;
  }

  // A wrong key or picture would only leave the land a little emptier.
  void CheckLand(const JsonValue& written, const JsonValue& read) {
    if (written.IsText() && written.Text().find('|') != std::string::npos) {
      EXPECT_TRUE(core.app.assets.LoadSprite(written.Text())) << written.Text();
    }
    for (const auto& [key, value] : written.Members()) {
      EXPECT_FALSE(read[key].IsNull()) << "no land has a " << key;
      CheckLand(value, read[key]);
    }
    for (std::size_t i = 0; i < written.Items().size(); ++i) CheckLand(written[i], read[i]);
  }

  CoreWorld core{GAME_DATA};
  RoomAsset asset;
};
}  // namespace

TEST_F(RoomLookTest, AWallShowsItsFrontWhereNoOtherStandsBeforeIt) {
  const Box wide = Box::Around({0, 4, 0}, {6, 2, 0}), before = Box::Around({2, 2, 0}, {2, 2, 0});
  EXPECT_FLOAT_EQ(WidthOf("World|wallFront", {wide, before}), 6);
}

TEST_F(RoomLookTest, AWallAtTheRoomsLowerEdgeShowsNone) {
  EXPECT_FLOAT_EQ(WidthOf("World|wallFront", {Box::Around({0, -11, 0}, {20, 2, 0})}), 0);
}

// Wherever it stands: its parts only touch each other, which rounding must not take for an overlap.
TEST_F(RoomLookTest, EachWallThrowsAWholeShadow) {
  std::vector<Box> walls;
  for (int i = 0; i < 16; ++i) {
    const Vec3 place{Fixed(i % 4 * 43 - 65) / 10, Fixed(i / 4 * 37 - 55) / 10, 0};
    walls.push_back(Box::Around(place, {Fixed(7 + i) / 10, Fixed(13) / 10, 0}));
  }
  const float corner = WidthOf("World|shadeRight", {walls.front()});
  EXPECT_GT(corner, 0);
  battle.map->CleanRoom();
  EXPECT_FLOAT_EQ(WidthOf("World|shadeRight", walls), corner * float(walls.size()));
}

TEST_F(RoomLookTest, ALandThatCantBeReadIsBare) {
  core.app.assets.load = [load = core.app.assets.load](std::string_view path) {
    return path.starts_with("Common/Lands/") ? AssetPtr() : load(path);
  };
  EXPECT_FLOAT_EQ(WidthOf("World|wallFront", {Box::Around({}, {2, 2, 0})}), 0);
}

TEST_F(RoomLookTest, LandsAreMadeOfWhatIsThere) {
  UseTables({}, PackedConfig(GAME_DATA));
  std::set<std::string> lands{std::string(kMeadow)};
  for (const RoomData& row : GetConfigDic<RoomData>()) {
    for (const std::string_view land : CellList<std::string_view>(row.perfabDecorationName)) {
      lands.insert(std::string(row.pathDecoration) + std::string(land));
    }
  }
  for (const MapData& row : GetConfigDic<MapData>()) EXPECT_TRUE(lands.contains(LandOf(row))) << "map " << row.id;
  EXPECT_EQ(LandOf(*GetConfigDic<MapData>().Find(3)), "Common/Lands/Shore");
  for (const std::string& path : lands) {
    SCOPED_TRACE(path);
    const auto document = core.app.assets.Load<TextAsset>(path);
    ASSERT_TRUE(document);
    JsonValue written, read;
    ASSERT_TRUE(ReadJson(document->content, written));
    ASSERT_TRUE(ReadJson(WriteJson(LoadLand(core.app, path)), read));
    CheckLand(written, read);
  }
}

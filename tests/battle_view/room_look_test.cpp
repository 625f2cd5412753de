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
  EXPECT_FLOAT_EQ(WidthOfFronts({wide, before}), 6);
}

TEST_F(RoomLookTest, AWallAtTheRoomsLowerEdgeShowsNone) {
  EXPECT_FLOAT_EQ(WidthOfFronts({Box::Around({0, -11, 0}, {20, 2, 0})}), 0);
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

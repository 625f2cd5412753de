#include "session/battle_preload.h"

#include <gtest/gtest.h>

#include "battle/map/map.h"
#include "config/packed_config.h"
#include "config_tables.h"

namespace {
constexpr const char* kShot = R"({"abilityBulletCall":{"bulletShape":"Bullet"},
    "abilityEffectCall_Path":"Flash|Flash","abilityBehaviourCall_Path":"Buff"})";
constexpr const char* kFlash = R"({"effectType":"effectArtEffect","effectArtEffect_Call":{
    "effectArtEffect_Prefab":"Light"}})";
// A buff whose effect gives the same buff again.
constexpr const char* kBuff = R"({"behaviourType":"behaviourBeHitListener","behaviourBeHitListener_Call":{
    "behaviourBeHitListener_Effect_Path":"Again"}})";
constexpr const char* kAgain = R"({"effectType":"effectAddBehaviour","effectAddBehaviour_Call":{
    "effectAddBehaviour_Behaviour_Path":"Buff"}})";

// Two rooms in which waves come, each with its row of the spawn table.
struct Tables {
  Tables() {
    const std::map<std::string, std::string, std::less<>> tables = {
        {"room", R"({"dataList":[{"id":1,"monsterSpawn":1},{"id":2,"monsterSpawn":2}]})"},
        {"monsterSpawn", R"({"dataList":[{"id":1,"monsterSpawnType":"1,2|3"},{"id":2,"monsterSpawnType":"4"}]})"},
        {"monsterSpawnWave", R"({"dataList":[{"id":1,"waveInfo":"1|2,3|a|1|0"},{"id":2,"waveInfo":"1|1|a|1|0"},
            {"id":3,"waveInfo":"1|4|a|1,2|0"},{"id":4,"waveInfo":"1|9|a|2|0"}]})"},
        {"monster", R"({"dataList":[{"id":1,"prefabPath":"Rat","spellGroup":"7","deadEffect":"Smoke"},
            {"id":2,"prefabPath":"Bat","spellGroup":"7","weaponJson":"Gun","bornAudioPath":"Squeak"}]})"},
        {"spell", R"({"dataList":[{"id":7,"json":"Bite","jsonArtEffect1":"Teeth|2"}]})"},
    };
    UseTables(tables, PackedConfig(GAME_DATA));
  }
};

class BattlePreloadTest : public testing::Test {
 protected:
  BattlePreloadTest() {
    assets.documents["Bite"] = R"({"name":"Bite"})";
    assets.documents["Gun"] = R"({"weaponType":"Gun","weaponAbilityCall_Path":"Shot"})";
    assets.documents["Shot"] = kShot;
    assets.documents["Flash"] = kFlash;
    assets.documents["Buff"] = kBuff;
    assets.documents["Again"] = kAgain;
    for (const int room : {1, 2}) battle.map->AppendRoom(std::make_unique<Room>(battle, room, room, room_, true));
  }

  Tables tables;  // first: the battle reads them
  BattleAssets assets;
  RoomAsset room_;
  Battle battle{{}, assets};
};
}  // namespace

TEST_F(BattlePreloadTest, ListsWhatTheBusiestRoomNeeds) {
  const BattlePreload preload(battle);
  const std::pair<const char*, int> expected[] = {
      {"Rat", 5},      // 3 of the first wave, and one for each further wave that has them
      {"Smoke", 5},    // with each
      {"Bat", 5},      // 9 in the second room, of which five are enough
      {"Teeth", 8},    // twice for each of the four who bite in the first room
      {"Bullet", 20},  // always
      {"Light", 2},    // for each time that a document names it
  };
  for (const auto& [path, made] : expected) {
    const auto found = preload.objects.find(path);
    EXPECT_EQ(found == preload.objects.end() ? 0 : found->second.made, made) << path;
  }
  EXPECT_TRUE(preload.sounds.contains("Squeak"));
}

// Each of them names the next one twice: the last would be asked for a thousand million times.
TEST_F(BattlePreloadTest, DocumentsThatShareOthersDontMultiplyThem) {
  for (int i = 0; i < 30; ++i) {
    assets.documents["Chain" + std::to_string(i)] =
        Format(R"({"effectType":"effectArtEffect","effectArtEffect_Call":{"effectArtEffect_Prefab":"Link{0}"},
            "effectDelay_Call":{"effectDelay_Effect_Path":"Chain{1}|Chain{1}"}})",
               i, i + 1);
  }
  assets.documents["Shot"] = R"({"abilityEffectCall_Path":"Chain0"})";
  const BattlePreload preload(battle);
  EXPECT_EQ(preload.objects.at("Link0").made, 1);
  EXPECT_LE(preload.objects.at("Link29").made, 100);
}

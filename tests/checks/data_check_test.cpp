#include "checks/data_check.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/log.h"

namespace {
using testing::Contains;
using testing::HasSubstr;

TEST(DataCheck, TheSampleDataIsSound) {
  GameData data;
  data.ReadFolder(TEST_DATA "/../../data");
  data.ReadFolder(GAME_DATA "/../art");
  data.ReadFolder(GAME_DATA "/../sounds");
  EXPECT_THAT(CheckData(data), testing::IsEmpty());
}

// Each of these files holds one mistake, and the report must say where it is and what should stand there. A room and
// its graph that are sound lie beside them.
struct Mistake {
  const char* file;
  const char* text;
  const char* report;
};
constexpr const char* kRoom = R"({"render": [0, 0, 10, 10], "walls": [[0, 4, 10, 1]],
 "doors": [{"id": "IOL", "point": [-5, 0], "inside": [-4, 0]}], "points": {"born": [0, 0]}})";

std::vector<std::string> Check(const Mistake& mistake) {
  GameData data;
  data.Add("Common/Rooms/Sound.json", kRoom);
  data.Add("Common/Rooms/Spawn/Sound.json", R"({"spawn": {"1": [1, 1]}})");
  data.Add("Common/UnitData/Effect/Sound.json", R"({"effectType": "effectDamage"})");
  data.Add("Common/Monster/Clip/Crawl.json", R"({"clip": {"name": "move", "length": 1, "tracks": [
    {"path": "Body", "property": "Sprite", "keys": [[0, "Monster|Wasp"]]}]}})");
  data.Add("Chinese/Config/room.json", R"({"dataList":[
    {"id":1,"pathRoom":"Common/Rooms/","prefabRoomName":"Sound","pathSpawnPoints":"Common/Rooms/Spawn/",
     "perfabSpawnPoints":"IL,Wrong|IR,Sound","monsterSpawn":1,"pathDecoration":"Common/Lands/",
     "perfabDecorationName":"Shoer"},
    {"id":2,"pathRoom":"Common/Rooms/","prefabRoomName":"Wrong"}]})");
  data.Add("Chinese/Config/monsterSpawn.json", R"({"dataList":[{"id":1,"monsterSpawnType":"1"}]})");
  data.Add("Common/WorldMap/Sound.json", R"({"stages": []})");
  data.Add(mistake.file, mistake.text);
  return CheckData(data);
}

TEST(DataCheck, NamesEachMistake) {
  const Mistake mistakes[] = {
      // What is no JSON
      {"Common/Rooms/Wrong.json", "{\"render\": [0, 0, 10, 10],\n \"walls\": [[0, 4, 10, 1],\n \"low\": []}",
       "Common/Rooms/Wrong.json:3: \",\" or \"]\" is needed, not :"},
      {"Common/Rooms/Wrong.json", "{\n \"walls\": [\n", "Wrong.json:2: the bracket [ that begins here is never closed"},
      {"Chinese/UI/Layout/ShopView.json", "{\"close\": {\"at\": [1, 2,]}}",
       "ShopView.json:1: a value is needed, not ]"},
      {"Chinese/UI/Layout/ShopView.json", "{\"close\": {},\n \"close\": {}}",
       "ShopView.json:2: \"close\" stands there twice"},
      {"Common/Monster/Fox.json", "{\"body\": {'size': 1}}", "Fox.json:1: a name in quotes is needed, not 'size'"},
      {"Common/Rooms/Wrong.json", "{\"texts\":\n \"Caf\xe9\"}", "Wrong.json:2: this isn't UTF-8"},
      {"Common/Rooms/Wrong.json", "\xef\xbb\xbf{}", "Wrong.json:1: a byte order mark stands before the text"},
      {"Common/Rooms/Wrong.json", "{\"texts\": \"The\nend\"}", "Wrong.json:1: the text \"The has to end on its line"},
      {"server/serverList.json", "{\"infos\":\n [{}}", "server/serverList.json:2: \",\" or \"]\" is needed, not }"},
      {"Common/Music/Bang.wav", "bang", "Common/Music/Bang.wav: this is no sound that can be played"},
      // Names of files
      {"Common/Rooms/Sound.txt", "", "Common/Rooms/Sound.txt: has the name of Common/Rooms/Sound.json, which is lost"},
      {"Common/rooms/Other.json", "{}", "Common/rooms/Other.json: its folder is written Common/Rooms"},
      // What is named and isn't there
      {"Common/Monster/Fox.json", "{\"template\": {\n \"components\": [{\"sprite\": \"Monster|Fox\"}]}}",
       "Fox.json:2: there is no picture \"Monster|Fox\""},
      {"Common/Monster/Fox.json", "{\"template\": {\"clips\": [\"Common/Monster/Clip/Run\"]}}",
       "there is no asset \"Common/Monster/Clip/Run\""},
      {"Common/Rooms/Wrong.json",
       "{\"render\": [0, 0, 10, 10], \"texts\": [{\"at\": [0, 0], \"picture\": \"Picturelang|Go\"}]}",
       "there is no text \"Picturelang|Go\""},
      {"Common/Monster/Fox.json",
       R"({"template": {"components": [{"class": "ClipPlayer", "clips": ["Common/Monster/Clip/Crawl"]}],
        "children": [{"name": "Body", "components": [{"class": "SpriteRenderer", "sprite": "Monster|Scorpion"}]}]}})",
       "shows \"Monster|Wasp\" in place of \"Monster|Scorpion\""},
      {"Common/Monster/Fox.json", "{\"body\": {\"box\": [1, 1],\n \"size\": -0.4}}",
       "Fox.json:2: the \"size\" -0.4 is too little"},
      // Points of bodies
      {"Common/Monster/Fox.json", "{\"body\": {\"points\": {\n \"FirePiont\": [1, 0]}}}",
       "Fox.json:2: there is no point \"FirePiont\", but \"FirePoint\""},
      {"Common/UnitData/Effect/Wrong.json",
       "{\"effectSearchPosition_Call\": {\n\"effectSearchPosition_Type\": {\"effectSearchPosition_Type_Weapon\": "
       "\"Botom\"}}}",
       "Wrong.json:2: there is no point \"Botom\""},
      {"Common/Dress/Body/Fur.json",
       "{\"template\": {\"children\": [{\"name\": \"dressCloak\"},\n {\"name\": \"dresHead\"}]}}",
       "Fur.json:2: there is no point \"dressHead\", but \"dresHead\""},
      {"Common/Monster/Fox.json",
       "{\"template\": {\n \"components\": [{\"clips\": [\"Common/Monster/Clip/Crawl\"]}], \"children\": [{\"name\": "
       "\"Bdy\"}]}}",
       "Fox.json:2: the clip \"Common/Monster/Clip/Crawl\" moves \"Body\", which isn't there"},
      {"Chinese/Config/mainRogue.json",
       R"({"dataList":[{"id":8,"uiGroup":"1","groupNodePath":"Common/WorldMap/Sound"}]})",
       "Common/WorldMap/Sound.json:1: \"stages\" has no point for the expedition 8"},
      // State graphs
      {"Common/Graphs/Wrong.json", "{\"start\": \"Idle\", \"states\": {\"Idle\": {\n \"on\": {\"found\": \"Chose\"}}}}",
       "Wrong.json:2: Idle: there is no state \"Chose\""},
      {"Common/Graphs/Wrong.json", "{\"start\": \"Idle\", \"states\": {\"Idle\": {\"do\": [[\"AIMove\", {}]]}}}",
       "Idle: there is no action \"AIMove\""},
      {"Common/Graphs/Wrong.json",
       "{\"start\": \"Idle\", \"states\": {\"Idle\": {\"do\": [[\"WaitFrameAction\", {\"times\": 5}]]}}}",
       "Idle, WaitFrameAction: there is no field \"times\""},
      {"Common/Graphs/Wrong.json", "{\"start\": \"Idle\", \"states\": {\"Idle\": {\n \"onn\": {}}}}",
       "Wrong.json:2: there is no key \"onn\", but \"on\""},
      // Documents of weapons, skills and what they are made of
      {"Common/UnitData/Weapon/Wrong.json", "{\n \"weaponShotIntervall\": 6}",
       "Wrong.json:2: there is no field \"weaponShotIntervall\", but \"weaponShotInterval\""},
      {"Common/UnitData/Weapon/Wrong.json", "{\"weaponShotInterval\": 0}", "weaponShotInterval: 0 is too little"},
      {"Common/UnitData/Weapon/Wrong.json", "{\"weaponShotInterval\": \"6\"}",
       "weaponShotInterval: a number is needed, not \"6\""},
      {"Common/UnitData/Weapon/Wrong.json",
       "{\"weaponAbilityCall\": {\"abilityBulletCall\": {\n \"bulletSpeed\": -5}}}",
       "Wrong.json:2: bulletSpeed: it can't be below 0"},
      {"Common/UnitData/Weapon/Wrong.json", "{\"weaponAbilityCall_Path\": \"Common/UnitData/Ability/Gun\"}",
       "weaponAbilityCall_Path: there is no document \"Common/UnitData/Ability/Gun\""},
      {"Common/UnitData/Weapon/Wrong.json",
       "{\"weaponArtResource\": {\"weaponArtResource_Prefab_Excel\": \"jsonPrefab\"}}",
       "neither item nor spell has a column \"jsonPrefab\""},
      {"Common/UnitData/Effect/Wrong.json", "{\"effectType\": \"effectDamge\"}",
       "there is no effectType \"effectDamge\", but \"effectDamage\""},
      {"Common/UnitData/Behaviour/Wrong.json", R"({"behaviourType": "behaviourAttributeModify",
        "behaviourAttributeModify_Call": {"behaviourAttributeModify_Type": {
        "behaviourAttributeModify_Type_AtrType": "AT_SPED"}}})",
       "Wrong.json:3: behaviourAttributeModify_Type_AtrType: there is no \"AT_SPED\""},
      {"Common/UnitData/Behaviour/Wrong.json", R"({"behaviourType": "behaviourParamModify",
        "behaviourParamModify_Call": {"behaviourParamModify_Type": "weapon", "behaviourParamModify_Param": "reload"}})",
       "Wrong.json:2: behaviourParamModify_Param: a weapon has no field \"reload\""},
      {"Common/UnitData/Behaviour/Wrong.json", R"({"behaviourType": "behaviourAttributeModify",
        "behaviourAttributeModify_Call": {"behaviourAttributeModify_Type": {
        "behaviourAttributeModify_Type_AtrType": "AT_CRIT_RATE", "behaviourAttributeModify_Type_AddRate": 100}}})",
       "Wrong.json:3: behaviourAttributeModify_Type_AddRate: AT_CRIT_RATE begins at 0"},
      // Rooms
      {"Common/Rooms/Wrong.json", "{\"render\": [0, 0, 10, 10],\n \"wall\": []}",
       "Wrong.json:2: there is no \"wall\" here"},
      {"Common/Rooms/Wrong.json", "{\"render\": [0, 0, 10, 10], \"walls\": [[0, 0, 2]]}",
       "[x, y, width, height] is needed, not [0,0,2]"},
      {"Common/Rooms/Wrong.json", R"({"render": [0, 0, 10, 10], "walls": [[-4.5, 0, 0.2, 10]],
 "doors": [{"id": "IOL", "point": [-5, 0], "inside": [-4, 0]}]})",
       "Wrong.json:2: the door \"IL\": a wall stands in the way between its inside and its point"},
      {"Common/Rooms/Wrong.json", R"({"render": [0, 0, 10, 10], "walls": [[-2, 0, 1, 10]],
 "doors": [{"id": "IOL", "point": [-5, 0], "inside": [-4, 0]}], "points": {"born": [0, 0]}})",
       "Wrong.json:2: the door \"IL\" can't be reached from where players start"},
      {"Common/Rooms/Wrong.json",
       "{\"render\": [0, 0, 10, 10], \"low\": [[0, 0, 2, 2]], \"points\": {\"born\": [0, 0]}}",
       "\"born\" lies in a wall or a low obstacle"},
      {"Common/Rooms/Spawn/Wrong.json", "{\"spawn\": {\"1\": [0, 0],\n \"2\": [0, 8]}}",
       "Spawn/Wrong.json:2: the point \"2\" lies outside of the room Common/Rooms/Sound.json"},
      {"Common/Rooms/Other.json", "{}", "room 2 prefabRoomName: there is no room \"Common/Rooms/Wrong\""},
      {"Common/Rooms/Other.json", "{}", "room 1 perfabDecorationName: there is no land \"Shoer\""},
      {"Chinese/Config/monsterSpawnWave.json", "{\"dataList\":[{\"id\":1,\"waveInfo\":\"1|3|1,7|1001|0\"}]}",
       "monsterSpawnWave 1 waveInfo: there is no point \"7\" in Common/Rooms/Spawn/Sound, which room 1 has"},
      // Rows that nobody comes across
      {"Chinese/Config/item.json", "{\"dataList\":[{\"id\":306010101,\"type\":3}]}",
       "item 306010101: nothing gives it"},
      {"Chinese/Config/item.json", "{\"dataList\":[{\"id\":306010101,\"type\":3}]}",
       "item 306010101: nothing takes it"},
      // What the page promises and what comes
      {"Chinese/Config/gacha.json", "{\"dataList\":[{\"id\":8,\"gachaDrop\":\"2,306010101,1|2,306010102,3\"}]}",
       "gacha 8 gachaDrop: there is no item 306010101"},
      {"Chinese/Config/giftBag.json", R"({"dataList":[{"id":1,"rewardShow":"200000002,50","reward":"200000002,5"}]})",
       "giftBag 1 rewardShow: the page shows \"200000002,50\", but reward gives \"200000002,5\""},
      {"Chinese/Config/item.json",
       R"({"dataList":[{"id":101010077,"iconPath":"ItemIcon|sewing","weaponJson":"Common/UnitData/Weapon/Sewing"}]})",
       "item 101010077: the hero's page needs the picture \"HeroModelWeapon|sewing\""},
  };
  for (const Mistake& mistake : mistakes) {
    EXPECT_THAT(Check(mistake), Contains(HasSubstr(mistake.report))) << mistake.text;
  }
}

// In one language, for that is all that these have.
TEST(DataCheck, OfRatesOnlyThoseThatDifferAreTold) {
  GameData data;
  data.Add("Chinese/Config/gacha.json",
           R"({"dataList":[{"id":8,"gachaDrop":"2,1,1|2,2,2|2,3,1","prText":"Itemnamelang|rates"}]})");
  data.Add("Chinese/Config/item.json", R"({"dataList":[{"id":1,"nameTextPath":"Itemnamelang|axe"},
    {"id":2,"nameTextPath":"Itemnamelang|bow"},{"id":3,"nameTextPath":"Itemnamelang|cane"}]})");
  data.Add("Chinese/Config/itemNameLang.json", R"({"dataList":[{"id":1,"key":"axe","value":"Axe"},
    {"id":2,"key":"bow","value":"Bow"},{"id":3,"key":"cane","value":"Cane"},
    {"id":4,"key":"rates","value":"Axe  25.0%\nBow  5.0%\nCane  25.0%"}]})");
  std::vector<std::string> faults = CheckData(data);
  std::erase_if(faults, [](const std::string& fault) { return !fault.starts_with("gacha 8"); });
  EXPECT_THAT(faults, testing::ElementsAre(
                          testing::EndsWith("in 1 of 4 languages: the page should show these rates:\nBow  50.0%")));
}

TEST(DataCheck, ASkillThatRaisesAValueTellsTheHeroesPage) {
  const auto check = [](const char* row) {
    GameData data;
    data.Add("Common/UnitData/Skill/Might.json", R"({"spllIsPassive": "spllIsPassive_True", "spellAbilityCall": {
      "abilityBehaviourCall": {"behaviourType": "behaviourAttributeModify"}}})");
    data.Add("Chinese/Config/spell.json",
             std::string(R"({"dataList":[{"id":5,"json":"Common/UnitData/Skill/Might")") + row + "}]}");
    return CheckData(data);
  };
  EXPECT_THAT(check(""), Contains(HasSubstr("spell 5 scoreAttr: ")));
  EXPECT_THAT(check(R"(,"scoreAttr":"1,0,50")"), testing::Not(Contains(HasSubstr("scoreAttr"))));
}
}  // namespace

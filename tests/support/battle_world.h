/*
 * Builds a whole battle on a handful of JSON tables and lets tests fill it and advance it frame by
 * frame. The constructor gives the tables to the shared ConfigManager, then makes the bodies, then
 * the battle, which finds both when it starts. Tests add heroes and monsters through the battle's
 * entity manager, call Step, and look with Last at the events that the step left behind. Since the
 * ConfigManager is one for the process, the world built last decides which tables are read.
 */
#pragma once
#include <gtest/gtest.h>

#include <map>
#include <string>
#include <variant>

#include "base/text.h"
#include "battle/battle.h"
#include "battle/data/damage.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "config_tables.h"

// A battle in an empty world without walls, flow or end: tests put into it what they need, and step it. Its tables are
// small and their numbers round, so that tests can reckon with them:
//   hero 1      1000 health, attack 100, speed 5000, 2 dodges
//   item 11     a rifle for slot 1 that reads the document "Rifle"; it adds 10 to attack and 5 of its own
//   item 12     another for slot 2, with white ammunition and "Pistol"
//   monster 1   100 health, attack 50, speed 2000, sees 10 far; it has no behaviour until a test gives it one
class BattleWorld : public testing::Test {
 protected:
  using Tables = std::map<std::string, std::string, std::less<>>;
  explicit BattleWorld(const BattleSetup& setup = {}, const Tables& moreTables = {})
      : tables_(SetTables(moreTables)), assets(Bodies()), battle(setup, assets) {}

  // Template 1 at level 1 matches the rows of "hero", "heroQualityLimit" and "heroQuality" below.
  // A test that wants another hero has to bring tables with rows for it.
  Hero& AddHero(Vec2 position = {}, std::vector<EquipInfoData> equips = {}) {
    AvatarData data;
    data.tplId = data.level = 1;
    data.equipDatas = std::move(equips);
    return *battle.entities->CreateHero(data, position);
  }
  // As a hero wears it: the server's id is 101 in slot 1, and so on.
  static EquipInfoData Gun(int item, int slot) {
    EquipInfoData weapon;
    weapon.equipServerId = 100 + slot;
    weapon.equipId = item;
    weapon.curPos = slot;
    weapon.equipLevel = 1;
    return weapon;
  }
  // The weapon goes into slot 1 whichever item it is, also item 12, whose own position is 2.
  // SetupCurWeapon comes after the hero is made, because it works on the equipment he was created
  // with. Bodies() brings no weapon documents, so a test puts those it needs into assets.documents
  // first.
  Hero& AddArmedHero(int item) {
    Hero& armed = AddHero({}, {Gun(item, 1)});
    armed.weaponMgr->SetupCurWeapon();
    return armed;
  }
  // Ids 1 to 6 are in the "monster" table. Level and quality are both 1, because "monsterQuality"
  // has a row for that pair alone. The cast relies on CreateMonster making a Monster.
  Monster& AddMonster(Vec2 position, int tplId = 1) {
    AvatarData data;
    data.tplId = tplId;
    data.level = data.quality = 1;
    return static_cast<Monster&>(*battle.entities->CreateMonster(data, position));
  }
  // Events() tells of the last step, so after Step(3) the events of the first two frames can no
  // longer be found with Last. Zero frames do nothing.
  void Step(int frames = 1) {
    for (int i = 0; i < frames; ++i) battle.Step();
  }
  // The last event of that kind in the last step, or null.
  template <class Event>
  const Event* Last() const {
    // Later matches overwrite earlier ones: of three events of the kind, the third is returned.
    // The pointer leads into the battle's own list, so read it before the next Step.
    const Event* last = nullptr;
    for (const BattleEvent& event : battle.Events()) {
      if (const Event* found = std::get_if<Event>(&event)) last = found;
    }
    return last;
  }

 private:
  // Writes a table of numbered arguments: {{8, "100,50,20"}} becomes
  // {"dataList":[{"id":8,"arg":"100,50,20"}]}. Values are put between the quotes as they are, so
  // they must not contain quotes or backslashes. The map keeps the ids unique and in rising order.
  static std::string Arguments(const std::map<int, std::string>& arguments) {
    std::string text;
    for (const auto& [id, argument] : arguments) {
      text += (text.empty() ? "" : ",") + Format(R"({"id":{0},"arg":"{1}"})", id, argument);
    }
    return R"({"dataList":[)" + text + "]}";
  }

  // Takes the tables by value, because merging changes them. The result is there so that the call
  // can initialise a member, and so run before the battle is made.
  static bool SetTables(Tables tables) {
    // merge keeps the entries that are already there, so a test's table wins over the default of
    // the same name. It replaces the whole table, not single rows: a test that passes its own
    // "item" loses 11 and 12 unless it repeats them. Lowest and highest base values are equal, as
    // 100 and 100 for the hero's attack, so a value drawn between them is still known beforehand.
    tables.merge(Tables{
        {"hero", R"({"dataList":[{"id":1,"defaultSkinId":1,"heroAttributeQuality":1,"gunRing":0.5,"speed":5000}]})"},
        {"heroSkin", R"({"dataList":[{"id":1,"skinPath":"Hero"}]})"},
        {"heroQualityLimit", R"({"dataList":[{"id":1,"level":1,"quality":1}]})"},
        {"heroQuality", R"({"dataList":[{"id":1,"attributeQuality":1,"qualityLevel":1,"atkBaseMin":100,
            "atkBaseMax":100,"hpBase":1000,"mpBase":100}]})"},
        {"monster", R"({"dataList":[
            {"id":1,"type":1,"propertyType":1,"propertyId":1,"prefabPath":"Monster","speed":2000,"warningRange":10,
             "effectBodyRate":1000,"isRepel":1},
            {"id":2,"type":2,"propertyType":1,"propertyId":1,"prefabPath":"Monster","warningRange":10},
            {"id":3,"type":3,"propertyType":1,"propertyId":1,"prefabPath":"Monster","warningRange":10},
            {"id":4,"type":4,"propertyType":1,"propertyId":1,"prefabPath":"Monster","warningRange":10},
            {"id":5,"type":1,"propertyType":1,"propertyId":1,"prefabPath":"Monster","speed":2000,"warningRange":10,
             "isRepel":1,"repelInterval":10,"notColisionDmg":"1","moveType":"2|1","element":1,
             "spellGroup":"12,13","shieldSkillJsonGroup":"2|5&9|6"},
            {"id":6,"type":1,"propertyType":1,"propertyId":1,"prefabPath":"Monster","hitEffect":"Sparks"}]})"},
        {"monsterQuality", R"({"dataList":[{"id":1,"qualityID":1,"level":1,"atkBase":50,"atkUpgrade":30000000,
            "hpBase":"100","shieldBase":"0"}]})"},
        {"item", R"({"dataList":[
            {"id":11,"type":1,"subType":1,"equipPosType":1,"weaponSubType":1,"weaponElement":1,"weaponJson":"Rifle",
             "weaponBulletDistance":9,"equipQualityFix":1000,"equipAttributeQuality":"1,1000","ATKChangeRate":"1000,2000",
             "transformEnergy":"10,2|20,2","spellEnergy":"1,1","elementEnergy":"1,1"},
            {"id":12,"type":1,"subType":1,"equipPosType":2,"weaponSubType":2,"weaponBulletColor":1,"weaponElement":3,
             "weaponJson":"Pistol","weaponBulletDistance":9,"transformEnergy":"1,1","spellEnergy":"1,1"}]})"},
        {"heroicSoul", R"({"dataList":[{"id":21,"transformHp":100,"transformHpOut":10}]})"},
        {"equipQualityLimit", R"({"dataList":[{"id":1,"level":1,"quality":1}]})"},
        {"equipQuality", R"({"dataList":[{"id":1,"attributeQuality":1,"qualityLevel":1,"atkValue":10,"atkBaseMin":5,
            "atkBaseMax":5}]})"},
        {"battleElement", R"({"dataList":[{"id":9,"attackElement":2,"hitElement":1,"upperLimit":100}]})"},
        {"battleArg",
         Arguments({{1, "0,0"},     {2, "1500"},   {3, "1200"},      {4, "250"},       {5, "500,300"}, {6, "0,1000"},
                    {7, "800"},     {8, "750"},    {9, "1000"},      {10, "0,1000"},   {11, "500"},    {12, "2"},
                    {13, "1000"},   {14, "300"},   {15, "30"},       {16, "90"},       {17, "2"},      {18, "6"},
                    {19, "1000"},   {20, "300"},   {21, "1"},        {22, "1"},        {25, "800"},    {26, "1"},
                    {27, "1"},      {28, "500"},   {29, "1"},        {30, "1"},        {31, "8"},      {32, "15"},
                    {33, "5,5|50"}, {34, "45"},    {35, "20"},       {36, "1"},        {37, "1"},      {38, "700,700"},
                    {39, "600"},    {40, "1,0,1"}, {41, "0,1,-1,1"}, {42, "0,1,-1,1"}, {43, "150"},    {44, "0"},
                    {45, "0.5"}})},
        {"gameArg", Arguments({{8, "100,50,20"}, {9, "200,100,40"}, {56, "3"}})},
        {"surviveRogueArg", Arguments({{12, "0.2,0.5"}})},
    });
    // UseTables keeps a copy, so the local map may go. No other source is given, so a table named
    // neither here nor by the test is missing.
    UseTables(tables);
    return true;
  }

  // The keys have to match "skinPath" in "heroSkin" and "prefabPath" in "monster". Hero and
  // monsters share one body, so distances and hits work out alike for both. A test whose table
  // names another path must add a body for it.
  static BattleAssets Bodies() {
    BattleAssets assets;
    BodyAsset body;
    body.halfBox = {kHalf, kHalf};
    body.size = kHalf;
    body.points["FirePoint"] = {1, kHalf};
    assets.bodies["Hero"] = assets.bodies["Monster"] = body;
    return assets;
  }

  // Its value is never read; its place is what counts. Members are initialised in the order they
  // are declared, so moving it below battle would build the battle before its tables are set.
  bool tables_;  // first: the battle reads them

 protected:
  // Declared before the battle, so it is ready when the battle is made and outlives it.
  BattleAssets assets;
  Battle battle;
};

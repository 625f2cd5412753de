/*
 * Puts a hero with a scripted weapon into the battle world and fires bullets and muzzles written
 * as JSON. Read turns the text into records through the battle's unit data, and the Make functions
 * build live objects from them. Muzzles and bullets put their questions to TestWeapon, which
 * answers from fields that a test sets and counts what it is told. Contacts with walls and props
 * need EnterField first; without it there is no room.
 */
#pragma once
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/records.h"
#include "battle/data/unit_data.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/flow/custom_broken.h"
#include "battle/map/room.h"
#include "battle_world.h"

// A weapon without a document: a test says what it answers, and sees what its muzzles ask.
class TestWeapon final : public ILogicBase {
 public:
  using ILogicBase::ILogicBase;

  // Answers for the test to set. They are read at each call, so a change between two steps takes
  // effect at the next question.
  int interval = 0, spread = 0, position = 0;
  bool isReloading = false, isReady = true;
  Vec2 forcedDirection, focus;
  // What the weapon was told, added up since it was made. Nothing sets these back, so a test
  // compares with an earlier value or resets them itself.
  int bulletsPaid = 0, shotsEnded = 0, hits = 0;
  std::string animation;

  void Update() override {}
  void Trigger(Vec2, bool, bool) override {}
  bool IsTriggerOver() const override { return true; }
  // A hundredth of the rate asked for: 1000 gives 10 damage, whoever is hit.
  DamageAnswer GetDmgRate(IEntity&, const DamageRequest& request) override { return {.damage = request.dmgRate / 100}; }
  std::int64_t GetWeaponAtkValue(std::int64_t damage) override { return damage; }
  int GetLogicElementType() const override { return 3; }
  int GetWeaponPosition() const override { return position; }
  Fixed GetBackForce() const override { return 0; }
  void OnBulletCollision(BaseBullet&, const PCollision2DData&) override { ++hits; }
  bool IsWeaponType() const override { return true; }
  int GetBaseLogicId() const override { return -1; }
  int GetLogicUid() const override { return -1; }
  ConfigRow GetConfigRow() const override { return {}; }
  bool IsServantType() const override { return false; }
  Fixed GetInterval() const override { return interval; }
  bool IsIntervalOver() const override { return isReady; }
  bool IsInReload() const override { return isReloading; }
  Vec2 GetBaseDir(Vec2) const override { return kRight2; }
  Vec2 GetFocusSetPosition() const override { return focus; }
  Vec2 GetFocusFireDirection() const override { return forcedDirection; }
  void TriggerAnimationParam(std::string_view name) override { animation = name; }
  bool SetupMuzzleEffect(std::string_view) override { return false; }
  // Returns the running total and not the count of this call: paying 2 and then 3 answers 2 and
  // then 5.
  int UseBulletCount(int count) override { return bulletsPaid += count; }
  // Not random here, so that a test knows the direction of each shot.
  int GetRandomDirValue() override { return spread; }
  void OnMuzzleEnd() override { ++shotsEnded; }
};

// A hero at the origin who fires whatever a test writes down.
class BulletWorld : public BattleWorld {
 protected:
  using BattleWorld::BattleWorld;

  Hero& hero = AddHero();
  // Stands below hero because it is made with his address.
  const Counted<TestWeapon> weapon = battle.Make<TestWeapon>(&hero);

  template <class Record>
  const Record& Read(std::string_view json) {
    return *battle.unitData->ParseData<Record>(json);
  }

  // One that waits to be triggered.
  Counted<BaseBullet> MakeBullet(std::string_view json, Vec2 direction = kRight2, Vec2 position = {}) {
    const Counted<BaseBullet> bullet =
        battle.entities->CreateBulletEntity(hero, weapon, {}, &Read<BulletUnitData>(json));
    bullet->SetupOriginDirection(direction);
    bullet->SetupPosition(position, true);
    return bullet;
  }
  Counted<BaseBullet> Fire(std::string_view json, Vec2 direction = kRight2, Vec2 position = {}) {
    const Counted<BaseBullet> bullet = MakeBullet(json, direction, position);
    bullet->Trigger();
    return bullet;
  }

  // A muzzle that fires straight ahead, with what else its document says.
  Counted<BaseMuzzle> MakeMuzzle(std::string_view rest, std::string_view direction = R"("SceneCoordinate":0)") {
    // The key of the direction gets its prefix behind the opening quote: "SceneCoordinate":0
    // becomes "abilityShotDirection_SceneCoordinate":0. Only the first key is changed, so further
    // ones must be written in full. The rest follows a comma and therefore needs at least one key.
    std::string json = R"({"abilityShotPoint":{"effectType":"effectSearchPosition"},"abilityShotDirection":{)";
    json += std::string(direction).insert(1, "abilityShotDirection_") + "}," + std::string(rest) + "}";
    // The leading :: picks the free function; without it the name would mean this method.
    return ::MakeMuzzle(battle, weapon, hero, Read<AbilityData>(json), true);
  }

  // An open field of 40 x 40 in which contacts are found, with walls and props if a test wants some.
  void EnterField(std::vector<Box> walls = {}, std::vector<PropAsset> props = {}) {
    // The asset is filled in before the room is made from it, and the props stand in the room
    // before its bounds are handed to the collision manager.
    field_.render = Box::Around({}, {40, 40, 0});
    field_.walls = std::move(walls);
    field_.props = std::move(props);
    room_ = std::make_unique<Room>(battle, 1, 1, field_, true);
    for (const PropAsset& prop : field_.props) {
      room_->brokens.push_back(std::make_unique<CustomBroken>(battle, 1, 0, prop, Vec2{}));
    }
    battle.collisions->AddRoomWallBounds(*room_);
    battle.collisions->UpdateRoomWallBounds(1);
  }

  // Counts in the order in which the props were given to EnterField, which must have been called.
  // An index beyond them throws.
  const CustomBroken& Prop(std::size_t index) const { return *room_->brokens.at(index); }

  // Picks the bullets out of all live entities. The pointers don't keep them alive, so ask again
  // after a step.
  List<BaseBullet*> Bullets() {
    List<BaseBullet*> bullets;
    for (const auto& entity : battle.entities->LiveEntities()) {
      if (auto* bullet = dynamic_cast<BaseBullet*>(entity.get())) bullets.push_back(bullet);
    }
    return bullets;
  }

 private:
  // Declared before the room that is made from it, so that it is destroyed after it.
  RoomAsset field_;
  std::unique_ptr<Room> room_;
};

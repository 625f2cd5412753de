#include "battle/view/battle_stage.h"

#include <gmock/gmock.h>

#include "base/log.h"
#include "base/messages/battlemsg.h"
#include "base/messages/battleviewmsg.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_surrounder.h"
#include "battle/data/unit_data.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/surrounder_mgr.h"
#include "battle/map/map.h"
#include "battle/map/room.h"
#include "battle_world.h"
#include "config_tables.h"
#include "core/audio_mgr.h"
#include "core/resource_manager.h"
#include "core_world.h"
#include "engine/camera.h"
#include "engine/ui/canvas.h"

namespace {
// Bodies are empty objects here: the tests look at where they are.
class BattleStageTest : public BattleWorld {
 protected:
  BattleStageTest() { core.resources.Init(); }

  void Follow(const Hero& hero) {
    stage.Follow(battle, hero.entityId);
    core.app.Steps(1);
  }
  void Step(std::function<void()> action = {}) {
    if (action) battle.routines.Start(life, Once(action));
    battle.Step();
    stage.Show(battle.Events());
    stage.Place(1);
    core.app.Steps(1);
  }
  static Routine Once(std::function<void()> action) {
    action();
    co_return;
  }
  Weak<Object> Shown(std::string_view name) {
    const Weak<Object> found = stage.Find(name);
    return found && found->Active() ? found : Weak<Object>();
  }

  CoreWorld core{GAME_DATA};
  AudioMgr audio{core.app};
  ResourceManager pool{core.app};
  BattleStage& stage = core.app.scenes.New("Stage").Add<BattleStage>();
  Owner life;
};
}  // namespace

TEST_F(BattleStageTest, WhatCirclesAHeroIsSeen) {
  Hero& hero = AddHero();
  Follow(hero);
  SurrounderUnitData record;
  record.funnelPrefab = "Feather";
  Step([&] { hero.surrounderMgr->AddSurrounder(battle.entities->CreateSurrounderEntity(hero, nullptr, {}, &record)); });
  EXPECT_TRUE(Shown("Feather"));
}

// State graphs name messages and give their fields.
TEST_F(BattleStageTest, AMessageWhoseFieldsDontFitStopsNothingElse) {
  Hero& hero = AddHero();
  Follow(hero);
  MessageSent wrong(BattleViewMsg::HitCountShow::kId);
  wrong.fields[0] = std::string_view("somebody");
  SurrounderUnitData record;
  record.funnelPrefab = "Feather";
  std::vector<std::string> log;
  const Log::Listener listener{[&log](Log::Level, std::string_view line) { log.emplace_back(line); }};
  Step([&] {
    battle.Show(wrong);
    hero.surrounderMgr->AddSurrounder(battle.entities->CreateSurrounderEntity(hero, nullptr, {}, &record));
  });
  EXPECT_THAT(log, testing::Contains(testing::HasSubstr("argument 1 of HitCountShow is of another kind")));
  EXPECT_TRUE(Shown("Feather"));
}

TEST_F(BattleStageTest, ABodyGlidesFromStepToStep) {
  Hero& hero = AddHero();
  Follow(hero);
  battle.Step();
  hero.SetupPosition({4, 2});
  stage.Show({});
  stage.Place(0.25f);
  const Weak<Object> body = stage.Find("Hero");
  ASSERT_TRUE(body);
  EXPECT_FLOAT_EQ(body->LocalPosition().x, 1);
  EXPECT_FLOAT_EQ(body->LocalPosition().y, 0.5f);
  stage.Show({});
  stage.Place(-0.25f);  // a team sees it a little later
  EXPECT_FLOAT_EQ(body->LocalPosition().x, 3);
  stage.Show({EntityPlaced{hero.entityId}});
  stage.Place(-0.25f);  // but nobody sees it glide to where the battle puts it
  EXPECT_FLOAT_EQ(body->LocalPosition().x, 4);
  Step([&] {
    hero.SetupPosition({8, 2});
    hero.SetupPosition({8, 2}, true);  // where it stands, as each door does
  });
  stage.Place(0.25f);
  EXPECT_FLOAT_EQ(body->LocalPosition().x, 5);
}

TEST_F(BattleStageTest, AShotLeavesTheGunAtOnceAndArrivesWhenItHurts) {
  Hero& hero = AddHero();
  Follow(hero);
  const auto record =
      battle.unitData->ParseData<BulletUnitData>(R"({"bulletShape":"Common/Bullet/Shot","bulletSpeed":15000})");
  Counted<BaseBullet> bullet;
  Step([&] {
    bullet = battle.entities->CreateBulletEntity(hero, nullptr, {}, record);
    bullet->SetupOriginDirection(kRight2);
    bullet->Trigger();
    bullet->Update();  // as in the frame of its shot
  });
  const Weak<Object> shot = stage.Find("Shot");
  ASSERT_TRUE(shot);
  EXPECT_FLOAT_EQ(shot->LocalPosition().x, 0.5f);
  float ahead = 0.5f, step = 0.5f;  // of where it is in the battle, to which it comes without a jerk
  for (int i = 1; i <= 6; ++i) {
    const float last = shot->LocalPosition().x;
    Step();
    EXPECT_GT(shot->LocalPosition().x - last, step);
    EXPECT_LT(shot->LocalPosition().x - float(i), ahead);
    step = shot->LocalPosition().x - last;
    ahead = shot->LocalPosition().x - float(i);
  }
  EXPECT_NEAR(ahead, 0, 0.05f);

  stage.Show({BulletStopped{bullet->entityId, {7, 0}}, EntityDied{bullet->entityId}});
  core.app.Steps(6);
  EXPECT_GT(shot->LocalPosition().x, 6.1f);
  EXPECT_TRUE(shot->Active());
  core.app.Steps(6);
  pool.Update();
  EXPECT_FALSE(Shown("Shot"));
}

TEST_F(BattleStageTest, AShotThatTurnsPointsWhereItFlies) {
  Hero& hero = AddHero();
  Monster& foe = AddMonster({0, 6});
  Follow(hero);
  const auto record =
      battle.unitData->ParseData<BulletUnitData>(R"({"bulletShape":"Common/Bullet/Shot","bulletSpeed":7500})");
  Step([&] {
    const Counted<BaseBullet> bullet = battle.entities->CreateBulletEntity(hero, nullptr, {}, record);
    bullet->SetupOriginDirection(kRight2);
    bullet->Trigger();
    bullet->SetupTarget(&foe);
  });
  for (int i = 0; i < 3; ++i) Step();
  ASSERT_TRUE(Shown("Shot"));
  EXPECT_NEAR(Shown("Shot")->Angle(), 90, 1);
}

TEST_F(BattleStageTest, AKickOfTheCameraMovesNoAim) {
  const Hero& hero = AddHero();
  SceneCamera& camera = core.app.scenes.New("Camera").Add<SceneCamera>();
  stage.camera = &camera;
  Follow(hero);
  stage.Place(1);
  const Vec2f place = camera.GetObject().Position().Flat(), aim = stage.ScreenToWorld({300, 200});
  stage.Show({NumberShown{.entityId = hero.entityId, .amount = 1}});
  stage.Place(1);
  EXPECT_NE(camera.GetObject().Position().Flat(), place);
  EXPECT_LT((stage.ScreenToWorld({300, 200}) - aim).Length(), 0.001f);
}

TEST_F(BattleStageTest, TheHeroIsInSightWhateverTheCameraLooksAt) {
  const Hero& hero = AddHero();
  SceneCamera& camera = core.app.scenes.New("Camera").Add<SceneCamera>();
  stage.camera = &camera;
  Follow(hero);
  for (const Vec2 place : {Vec2{30, 0}, Vec2{-30, 20}, Vec2{2, -30}}) {
    stage.Show({CameraChanged{CameraState::BOSS_CREATE, place}});
    for (int i = 0; i < 200; ++i) Step();
    const Vec2f seen = camera.WorldToScreen({0, 0, 0}), size = camera.TargetSize();
    EXPECT_TRUE((Rect{0, 0, size.x, size.y}.Grown(-size.y / 6).Contains(seen))) << seen.x << ", " << seen.y;
  }
}

TEST_F(BattleStageTest, AMonstersHealthStandsAboveItFromTheFirstHitToItsDeath) {
  Hero& hero = AddHero();
  Avatar& monster = AddMonster({3, 0});
  Follow(hero);
  EXPECT_FALSE(Shown("EnemyHpBar"));
  Step([&] { monster.healthMgr->UpdateHp(-40, false); });
  const Weak<Object> bar = Shown("EnemyHpBar");
  ASSERT_TRUE(bar);
  EXPECT_FLOAT_EQ(bar->LocalPosition().x, 3);
  core.app.Steps(200);
  EXPECT_EQ(bar->Get<CanvasGroup>()->alpha, 0) << "in a crowd only those just hit have one";
  Step([&] { monster.healthMgr->UpdateHp(-60, false); });
  EXPECT_FALSE(Shown("EnemyHpBar"));
}

TEST_F(BattleStageTest, TheDeadHeroLiesThereUntilItIsRevived) {
  Hero& hero = AddHero();
  Follow(hero);
  Step([&] { hero.healthMgr->UpdateHp(-1000, false); });
  Step();
  EXPECT_TRUE(Shown("Hero"));
  Step([&] { battle.entities->RebirthHero(hero, {2, 0}, 1000); });
  const Weak<Object> body = Shown("Hero");
  ASSERT_TRUE(body);
  EXPECT_FLOAT_EQ(body->LocalPosition().x, 2);
}

TEST_F(BattleStageTest, AGateIsSeenToOpen) {
  RoomAsset asset;
  asset.render = asset.camera = Box::Around({}, {10, 10, 0});
  asset.doors = {{.id = "OR", .isExit = true, .gate = Box::Around({4, 0, 0}, {1, 3, 0}), .isGateOpen = false}};
  auto room = std::make_unique<Room>(battle, 1, 1, asset, true);
  room->GetOutCrossInfo("OR")->enable = true;
  battle.map->AppendRoom(std::move(room));
  Follow(AddHero());
  const Weak<Object> gate = stage.Find("Rooms/Room1/OR");
  ASSERT_TRUE(gate);
  EXPECT_TRUE(gate->Active());
  stage.Show({DoorChanged{1, "OR", true}});
  EXPECT_FALSE(gate->Active());
}

TEST_F(BattleStageTest, WhoeverHasFallenWatchesTheOthers) {
  Hero &hero = AddHero(), &other = AddHero();
  battle.data.curPlayers = {{.userId = 1}, {.userId = 2}};
  hero.userId = 1;
  other.userId = 2;
  other.SetupPosition({4, 0});
  SceneCamera& camera = core.app.scenes.New("Camera").Add<SceneCamera>();
  stage.camera = &camera;
  Follow(hero);
  Step([&] { hero.healthMgr->UpdateHp(-1000, false); });
  for (int i = 0; i < 60; ++i) Step();
  EXPECT_NEAR(camera.GetObject().Position().x, 4, 1);
  Step([&] { battle.entities->RebirthHero(hero, {-4, 0}, 1000); });
  for (int i = 0; i < 60; ++i) Step();
  EXPECT_NEAR(camera.GetObject().Position().x, -4, 1);
  Step([&] { other.healthMgr->UpdateHp(-1000, false); });
  EXPECT_FALSE(Shown("EnemyHpBar"));
}

TEST_F(BattleStageTest, AHeroChangesHisClothes) {
  const Hero& hero = AddHero();
  Follow(hero);
  UseTables({{"dressHero", R"({"dataList":[
      {"id":1,"type":1,"modePrefab":"Common/Dress/Body/bodyWinter"},{"id":2,"type":2,"modePrefab":"Crown"}]})"}});
  AvatarData crownFirst, coatOnly;
  crownFirst.avatarSkins = {2, 77, 1};
  coatOnly.avatarSkins = {1};
  stage.Dress(hero.entityId, crownFirst);
  EXPECT_FALSE(Shown("Hero"));
  const Weak<Object> coat = Shown("Winter");
  ASSERT_TRUE(coat);
  EXPECT_TRUE(coat->FindDeep("Crown")) << "it hangs on the new body";
  stage.Dress(hero.entityId, crownFirst);
  EXPECT_EQ(Shown("Winter").get(), coat.get()) << "nothing changed";
  stage.Dress(hero.entityId, coatOnly);
  EXPECT_FALSE(Shown("Winter")->FindDeep("Crown"));
}

TEST_F(BattleStageTest, AWarningLiesWhereTheBlowWillLandUntilItDoes) {
  Follow(AddHero());
  stage.Show({WarningShown{
      .uid = 1, .isRectangle = false, .position = {4, 2}, .direction = {}, .size = {3, 3}, .seconds = Fixed(1)}});
  stage.Place(1);
  const Weak<Object> mark = Shown("WarnCircle");
  ASSERT_TRUE(mark);
  EXPECT_FLOAT_EQ(mark->LocalPosition().x, 4);
  EXPECT_FLOAT_EQ(mark->scale.x, 3);
  core.app.Steps(70);
  stage.Place(1);
  EXPECT_FALSE(Shown("WarnCircle"));
}

TEST(BattleNumbersTest, LargeAmountsAreShort) {
  const std::pair<std::int64_t, const char*> kCases[] = {{9999, "9999"},    {-50, "-50"},      {12345, "1.23W"},
                                                         {123456, "12.3W"}, {1234567, "123W"}, {123456789, "1.23Y"}};
  for (const auto& [amount, text] : kCases) EXPECT_EQ(BattleNumbers::Short(amount), text);
}

TEST_F(BattleStageTest, LootFliesToTheHeroWhoIsToldOfEachPiece) {
  Follow(AddHero());
  std::vector<int> fetched;
  stage.OnLoot([&](const LootItem& item) { fetched.push_back(item.itemId * item.count); });
  stage.ThrowLoot({{.itemId = 11, .count = 1}, {.itemId = 12, .count = 2}});
  const auto wait = [&](int frames) {
    for (int i = 0; i < frames; ++i) {
      core.app.Steps(1);
      stage.Place(1);
    }
  };
  wait(20);
  EXPECT_TRUE(fetched.empty());  // it lies there for a moment
  wait(150);
  EXPECT_EQ(fetched, (std::vector{11, 24}));
}

TEST_F(BattleStageTest, TheStrongestOfTheLastRoomLeavesTheLootNotOneOnTheWayThere) {
  Follow(AddHero());
  Monster &early = AddMonster({3, 0}), &last = AddMonster({5, 0});
  Step();
  stage.bossLoot = {{.itemId = 11, .count = 1}};
  stage.Show({BattleViewMsg::EliteMonsterShow{.entity = last.entityId}});
  const auto kill = [&](Monster& monster) {
    Step([&] { monster.healthMgr->UpdateHp(-100, false); });
    core.app.Steps(60);
    return bool(Shown("EquipEffect"));
  };
  EXPECT_FALSE(kill(early));
  EXPECT_TRUE(kill(last));
}

TEST_F(BattleStageTest, AnEffectOfTheCameraGoesWhereThePlayerLooks) {
  Follow(AddHero());
  SceneCamera& camera = core.app.scenes.New("Camera").Add<SceneCamera>();
  stage.Show({BattleMsg::ShowCameraEffect{.effect = 7}, EffectShown{.uid = 7, .path = "Rain"},
              EffectShown{.uid = 8, .path = "Spark"}});
  EXPECT_TRUE(camera.GetObject().Find("Rain"));
  EXPECT_TRUE(Shown("Spark"));
}

TEST_F(BattleStageTest, WhatIsPickedUpGlidesFromStepToStep) {
  Follow(AddHero());
  stage.Show({EffectShown{.uid = 7, .path = "Heart"}});
  const Weak<Object> heart = Shown("Heart");
  ASSERT_TRUE(heart);
  stage.Show({EffectMoved{7, {4, 0}}});
  stage.Place(0.25f);
  EXPECT_FLOAT_EQ(heart->LocalPosition().x, 1);
  stage.Show({});
  stage.Place(0.25f);  // it has arrived
  EXPECT_FLOAT_EQ(heart->LocalPosition().x, 4);
}

TEST_F(BattleStageTest, AnEffectGoesByEachOfItsKeywords) {
  const Hero& hero = AddHero();
  Follow(hero);
  const auto remove = [&](std::string_view keyword) {
    stage.Show({EffectsRemoved{hero.entityId, keyword}});
    stage.Place(1);
  };
  stage.Show({EffectShown{.uid = 7, .entityId = hero.entityId, .path = "Aura", .keyword = "Fire,Shield"}});
  remove("Shields");
  EXPECT_TRUE(Shown("Aura"));
  remove("Shield");
  EXPECT_FALSE(Shown("Aura"));
}

TEST_F(BattleStageTest, AZoomWithoutATimeLastsForTheBattle) {
  const Hero& hero = AddHero();
  Follow(hero);
  using enum EffectsZoomed::What;
  for (const int frames : {0, 2}) {
    stage.Show({EffectsZoomed{kComing, hero.entityId, "Fire", 2, 2, 1, frames}});
  }
  for (int i = 0; i < 5; ++i) Step();
  stage.Show({EffectShown{.uid = 7, .path = "Flame", .keyword = "Fire", .senderId = hero.entityId}});
  ASSERT_TRUE(Shown("Flame"));
  EXPECT_FLOAT_EQ(Shown("Flame")->scale.x, 2) << "the other one is over";
}

TEST_F(BattleStageTest, AnEffectWithoutATimeGoesWithTheMonsterThatShowsIt) {
  const Hero& hero = AddHero();
  Monster& monster = AddMonster({3, 0});
  Follow(hero);
  stage.Show({EffectShown{.uid = 7,
                          .path = "Common/Effect/FoeShield",
                          .position = {4, 0},
                          .hasDisappear = true,
                          .hostId = monster.entityId}});
  Step([&] { monster.ForceDead(); });
  for (int i = 0; i < 5; ++i) Step();
  EXPECT_TRUE(Shown("FoeShield")) << "it has a clip for that";
  for (int i = 0; i < 60; ++i) Step();
  EXPECT_FALSE(Shown("FoeShield"));
}

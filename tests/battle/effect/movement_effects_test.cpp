#include <optional>

#include "battle/entity/avatar.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/map/path/a_star_path.h"
#include "battle/map/room.h"
#include "effect_world.h"

namespace {
class MovementEffects : public EffectWorld {
 protected:
  // Starts a rush of the hero along x. Documents count in 1/30 s.
  BaseEffect* Rush(std::string_view speeds, std::string_view rest = "") {
    return Start(hero, Effect("Impact", Format("'effectImpact_Distance':9000,'effectImpact_Time':60,"
                                               "'effectImpact_Speed':'{0}'{1}",
                                               speeds, rest)));
  }
  void EnterRoom(std::vector<Box> walls, std::vector<Box> low) {
    asset_.render = Box::Around({}, {20, 20, 0});
    asset_.walls = std::move(walls);
    asset_.low = std::move(low);
    room_.emplace(battle, 1, 1, asset_, true);
    battle.collisions->AddRoomWallBounds(*room_);
    battle.collisions->UpdateRoomWallBounds(1);
    battle.aStarPath->ScanAStarMap(1, asset_.render, room_->UnwalkableBounds());
    battle.aStarPath->InitWithSaveDatas(1);
  }
  // How far an entity moves along x in each of the next frames, as a speed.
  std::vector<int> Speeds(const IEntity& entity, int frames) {
    std::vector<int> speeds;
    for (int i = 0; i < frames; ++i) {
      const Fixed before = entity.GetPosition().x;
      Step();
      speeds.push_back(((entity.GetPosition().x - before) * 15000 + kHalf).Floor());
    }
    return speeds;
  }
  static std::string Place(std::string_view position, std::string_view follow = "NotFollow") {
    return Format(
        "{'effectType':'effectSearchPosition','effectSearchPosition_Call':{"
        "'effectSearchPosition_FollowMove':'effectSearchPosition_FollowMove_{1}',"
        "'effectSearchPosition_Type':{'effectSearchPosition_Type_{0}}}}",
        position, follow);
  }
  // A push or pull of all monsters around a place.
  static std::string Push(std::string_view kind, std::string_view direction, std::string_view position) {
    return Effect(kind, Format("'effect{0}_Target':{3},'effect{0}_Position':{2},'effect{0}_Value':1500,"
                               "'effect{0}_Time':6,'effect{0}_Range':5000,'effect{0}_Diretion':'{1}'",
                               kind, direction, position, Targets("SelfOpponent")));
  }

 private:
  RoomAsset asset_;
  std::optional<Room> room_;
};

TEST_F(MovementEffects, ARushFollowsItsProfileOfSpeeds) {
  Rush("2000,2000,10|4000,0,20");
  EXPECT_EQ(Speeds(hero, 12), (std::vector{0, 2000, 2000, 2000, 2000, 2000, 1600, 1200, 800, 400, 0, 0}));
  EXPECT_TRUE(hero.inControl);
}

TEST_F(MovementEffects, ARushStrikesWhatLiesInItsWayAndEnds) {
  Monster& monster = AddMonster({3, 0});
  Monster& aside = AddMonster({3, 4});
  const std::string hit = Format(",'effectImpact_Collision_Target':{0},'effectImpact_Collision_Effect_Array':[{1}]",
                                 Targets("SelfOpponent"), Damage("Single"));
  Rush("7500,7500,60", hit);
  Step(12);
  EXPECT_EQ(hero.GetPosition(), (Vec2{1, 0}));  // the next half unit would bring both bodies together
  EXPECT_FALSE(hero.inControl);
  EXPECT_EQ(Hp(monster), 90);
  EXPECT_EQ(Hp(aside), 100);
}

TEST_F(MovementEffects, ARushEndsAtAWallUnlessItsProfileGoesOn) {
  const Box wall = Box::Around({5, 0, 0}, {2, 20, 0});
  battle.aStarPath->ScanAStarMap(1, Box::Around({}, {20, 20, 0}), {&wall, 1});
  battle.aStarPath->InitWithSaveDatas(1);
  for (const bool goesOn : {false, true}) {
    hero.SetupPosition({});
    BaseEffect* rush = Rush(goesOn ? "7500,7500,10|7500,7500,60" : "7500,7500,60");
    Step(12);
    EXPECT_GT(hero.GetPosition().x, 3);
    EXPECT_LT(hero.GetPosition().x, 4);
    EXPECT_EQ(bool(hero.inControl), goesOn);
    if (goesOn) rush->Finish();
  }
}

// A unit and a half a frame: behind the wall there is ground again.
TEST_F(MovementEffects, NobodyIsPushedThroughAWall) {
  EnterRoom({Box::Around({5, 0, 0}, {1, 20, 0})}, {});
  Rush("22500,22500,60");
  Step(12);
  EXPECT_GT(hero.GetPosition().x, 2);
  EXPECT_LT(hero.GetPosition().x, 5);
}

// The third step would end between the pond's edge and the next point of the walking grid.
TEST_F(MovementEffects, NobodyRushesIntoAPond) {
  EnterRoom({}, {Box{{Fixed(31) / 10, -3, 0}, {6, 3, 0}}});
  Rush("16000,16000,60");
  Step(12);
  EXPECT_GT(hero.GetPosition().x, 2);
  EXPECT_LT(hero.GetPosition().x, 3);
}

TEST_F(MovementEffects, TheLastOfSeveralRushesLetsGo) {
  BaseEffect* first = Rush("0,0,60");
  BaseEffect* second = Rush("0,0,60");
  second->Finish();
  EXPECT_TRUE(hero.inControl);
  first->Finish();
  first->Finish();
  EXPECT_FALSE(hero.inControl);
}

TEST_F(MovementEffects, ForcesAndFieldsReadTheirDirectionsDifferently) {
  struct Case {
    const char* kind;
    const char* direction;
    int speed;
  };
  for (const auto& [kind, direction, speed] : {Case{"Force", "effectForceField_Diretion_Attract", 1500},
                                               Case{"Force", "effectForceField_Diretion_Reject", -1500},
                                               Case{"ForceField", "effectForceField_Diretion_Attract", -1500},
                                               Case{"ForceField", "effectForceField_Diretion_Reject", 1500}}) {
    Monster& monster = AddMonster({3, 0});
    Monster& firm = AddMonster({0, 3}, 4);
    Monster& far = AddMonster({7, 0});
    Start(hero, Push(kind, direction, Place("SelfCoordinate':'0,0'")));
    EXPECT_EQ(Speeds(monster, 4), (std::vector{0, speed, speed, 0})) << kind << direction;
    EXPECT_EQ(firm.GetPosition() == (Vec2{0, 3}), kind == std::string_view("ForceField"));
    EXPECT_EQ(far.GetPosition(), (Vec2{7, 0}));
    for (Monster* done : {&monster, &firm, &far}) done->ForceDead();
    Step(2);
  }
}

TEST_F(MovementEffects, AFieldMayGoAlongWithItsHost) {
  for (const bool follows : {false, true}) {
    Monster& monster = AddMonster({2, 0});
    hero.SetupPosition({});
    Start(hero, Push("ForceField", "", Place("SelfCoordinate':'0,0'", follows ? "Follow" : "NotFollow")));
    Step(2);
    hero.SetupPosition({4, 0});
    EXPECT_EQ(Speeds(monster, 1).front(), follows ? -1500 : 1500);
    monster.ForceDead();
    Step(5);
  }
}

TEST_F(MovementEffects, TeleportsKeepContactsOffUntilTheLastHasEnded) {
  const std::string there =
      Format("{'effectType':'effectTeleport','effectTeleport_Position':{0}", Place("SceneCoordinate':'5,2'"));
  const auto teleport = [&](std::string_view times) {
    std::string json = there + std::string(times) + "}";
    std::replace(json.begin(), json.end(), '\'', '"');
    Start(hero, json);
  };
  teleport("");
  EXPECT_EQ(hero.GetPosition(), (Vec2{5, 2}));
  EXPECT_TRUE(hero.NeedCheckBounds());

  hero.SetupPosition({});
  teleport(",'effectTeleportDelayTime':2,'effectTeleportLockTime':3");
  teleport(",'effectTeleportDelayTime':1");
  for (int frame = 0; frame < 6; ++frame) {
    EXPECT_FALSE(hero.NeedCheckBounds()) << frame;
    EXPECT_EQ(hero.GetPosition() == Vec2(), frame < 2) << frame;
    Step();
  }
  EXPECT_TRUE(hero.NeedCheckBounds());
}

TEST_F(MovementEffects, ABulletIsTurnedTowardsItsTargetStepByStep) {
  const std::string track = Effect("Track", "'effectTrack_Approximate':'1000,30'");
  Monster& monster = AddMonster({0, 9});
  const auto bullet = Fire(R"({"bulletSpeed":7500})");
  bullet->SetupTarget(&monster);
  Start(*bullet, track);
  Step(2);
  EXPECT_EQ(bullet->GetForward(), kRight2);
  Step();
  const Vec2 forward = bullet->GetForward();
  EXPECT_GT(forward.x, 0);
  EXPECT_GT(forward.y, 0);

  const auto passed = Fire(R"({"bulletSpeed":7500})", -kUp2);
  passed->SetupTarget(&monster);
  Start(*passed, track);
  Step(9);
  EXPECT_EQ(passed->GetForward(), -kUp2);
}
}  // namespace

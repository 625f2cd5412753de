#include "player/rogue_run.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace {
std::string Event(int type, std::string_view data) {
  return Format(R"({"type":{0},"data":{1},"is_complete":false})", type, data);
}

class RogueRunTest : public testing::Test {
 protected:
  // Stages 2 and 1, in this order, of two rooms each; the first has a second event.
  RogueRunTest() {
    for (const std::uint32_t index : {2u, 1u}) {
      Messages::RogueStageInfo& stage = *stages.Add();
      stage.set_index(index);
      for (const std::uint32_t room : {1u, 2u}) {
        Messages::RogueRoomInfo& added = *stage.add_roomlist();
        added.set_roomid(index * 10 + room);
        added.set_mapid(room);
      }
    }
    stages[1].set_subeventid(9);
    stages[1].set_submapid(7);
    Messages::RoomEvent& event = *next.add_roomeventlist();
    event.set_roomid(22);
    event.set_event(Event(11, R"("shop")"));
  }

  const BattleRogueRoomData& Room(int stage, int room) const {
    return battle.run.stages.at(std::size_t(stage)).roomDatas.at(std::size_t(room));
  }

  google::protobuf::RepeatedPtrField<Messages::RogueStageInfo> stages;
  Messages::NextStageInfo next;
  Messages::RogueInfo info;
  BattleData battle;
};

TEST_F(RogueRunTest, NumbersItsRoomsAndKnowsWhatHappensInThem) {
  RogueRun::ParseRogueInfo(battle, 1, Event(1, R"({"add":5})"), Event(10, "null"), next, stages, info);
  EXPECT_EQ(Room(0, 0).roomId, 1);
  EXPECT_EQ(Room(0, 2).roomId, 3);
  EXPECT_EQ(Room(1, 0).roomId, 4);
  EXPECT_EQ(Room(0, 1).rogueEventType, RogueEventType::RET_Coupon);
  EXPECT_EQ(Room(0, 1).eventParams, R"({"add":5})");
  EXPECT_EQ(Room(0, 2).rogueEventType, RogueEventType::RET_ResNpc);
  EXPECT_EQ(Room(0, 2).mapId, 7);
  EXPECT_EQ(Room(1, 0).strRoomParams, "");
  EXPECT_EQ(Room(1, 1).eventParams, "shop");

  // On into the second stage. What can't be read changes nothing.
  for (const std::string_view text : {"", "{}", R"({"type":3,"is_complete":true})", "no JSON"}) {
    BattleData moved = battle;
    RogueRun::UpdateNextStageInfo(moved, 22, std::string(text), "", {});
    EXPECT_EQ(moved.run.stageIndex, 2);
    EXPECT_EQ(moved.run.roomIndex, 22);
    EXPECT_EQ(moved.run.stages[1].roomDatas[1].eventParams, "shop") << text;
  }
  RogueRun::UpdateNextStageInfo(battle, 21, Event(2, "3"), "", {});
  EXPECT_EQ(Room(1, 0).eventParams, "3");
  EXPECT_EQ(Room(1, 1).eventParams, "shop");
}

TEST_F(RogueRunTest, KeepsWhatTheClientCountsAndAddsItself) {
  info.set_shopresetcount(2);
  info.add_bufflist()->set_buffid(5);
  info.mutable_bufflist(0)->set_level(3);
  info.add_timebufflist()->set_buffid(6);
  RogueRun::ParseRogueInfo(battle, 1, "", "", next, stages, info);
  BattleRogueInfoData& run = *battle.run.info;
  run.shopResetCount = 3;
  run.battleTimeBuffDatas.push_back({.keepStage = 9999, .buffId = 60, .isClientAdd = true});

  info.set_hp(700);
  info.mutable_timebufflist(0)->set_buffid(7);
  RogueRun::UpdateRogueInfo(battle, &info, {});
  EXPECT_EQ(run.hp, 700u);
  EXPECT_EQ(run.shopResetCount, 3);
  ASSERT_EQ(run.battleBuffDatas.size(), 1u);
  EXPECT_EQ(run.battleBuffDatas[0].buffLevel, 3);
  ASSERT_EQ(run.battleTimeBuffDatas.size(), 2u);
  EXPECT_EQ(run.battleTimeBuffDatas[0].buffId, 7);
  EXPECT_EQ(run.battleTimeBuffDatas[1].buffId, 60);

  RogueRun::UpdateRogueInfo(battle, nullptr, next);
  EXPECT_EQ(run.hp, 700u);
}
}  // namespace

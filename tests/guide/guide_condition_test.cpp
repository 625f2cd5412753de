#include "guide/guide_condition.h"

#include <gmock/gmock.h>

#include "player/models/guide_data.h"
#include "session/battle_manager.h"
#include "ui_world.h"

namespace {
std::string Parsed(std::string_view text) {
  std::string all;
  for (const ConditionData& condition : ConditionParse(text)) {
    all += std::to_string(condition.id) + "(";
    for (const std::string& arg : condition.args) all += "[" + arg + "]";
    all += ")";
  }
  return all;
}

TEST(GuideConditionTest, ReadsConditionsAndActions) {
  const std::pair<std::string_view, std::string_view> cases[] = {{"", ""},
                                                                 {"0@5", "0([5])"},
                                                                 {"3@ ", "3()"},
                                                                 {"0@5||2@6", "0([5])2([6])"},
                                                                 {"nothing|1@", "1()"},
                                                                 {"4@10,20", "4([10][20])"},
                                                                 {"4@10,,20", "4([10][,20][,20])"}};
  for (const auto& [text, expected] : cases) EXPECT_EQ(Parsed(text), expected) << text;
}

TEST(GuideConditionTest, WhatCantBeCheckedDoesntHold) {
  UiWorld world;
  BattleManager battles{world.app, world.folder.path};
  world.player.playerInfo.level = 5;
  world.player.bestRun = {2, 7};
  const auto holds = [&](std::string conditions) {
    return CanBegin(world.app, RecordNode{.nodeCondition = std::move(conditions)});
  };
  for (const char* met : {"", "0@5", "7@2,7", "0@5|7@1,9", "9@0"}) EXPECT_TRUE(holds(met)) << met;
  for (const char* unmet : {"0@6", "0@", "7@2,8", "7@2", "1@1,0", "1@1,-3", "5@1", "6@1,1", "8@1,1", "10@1001,500",
                            "11@", "12@1", "-1@1", "0@5|99@"}) {
    EXPECT_FALSE(holds(unmet)) << unmet;
  }
}
}  // namespace

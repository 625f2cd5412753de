#include "screens/screen_check.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {
using testing::Contains;
using testing::HasSubstr;

GameData SampleData() {
  GameData data;
  data.ReadFolder(TEST_DATA "/../../data");
  return data;
}

TEST(ScreenCheck, TheSampleDataIsSound) { EXPECT_THAT(CheckScreens(SampleData(), GAME_DATA), testing::IsEmpty()); }

TEST(ScreenCheck, NamesEachMistake) {
  GameData data = SampleData();
  data.Add("Chinese/UI/Layout/ShopView.json",
           "{\"title\": {\n \"positon\": [1, 2]}, \"close\": {\"components\": [\n {\"class\": \"Imag\"}]},\n "
           "\"titel\": {}, \"like\": \"SeasonVeiw\"}");
  data.Add("Chinese/UI/Layout/ShopsView.json", "{}");
  data.Add(
      "Common/Monster/Fox.json",
      "{\"template\": {\"name\": \"Fox\", \"components\": [\n {\"class\": \"SpriteRenderer\", \"spite\": \"\"}]}}");
  data.Add("Common/Lands/Moor.json", "{\"ground\": {\n \"tiled\": true}, \"light\": 5, \"shores\": [\"white\"]}");
  data.Add("Chinese/GuideConfig/guideConfig.json", R"({
 "nodeList": [{"value": 0, "childNodeList": [{"stepId": 9999}]},
  {"value": 7, "startId": 1, "finishId": 5, "nodeCondition": "12@1"}],
 "stepList": [
  {"id": 1, "nextId": 3, "completeType": 12, "npcMsgId": 4711},
  {"id": 2, "nextId": 9999, "useArrow": true, "arrowData": {"objPath": "ShopView/such"}},
  {"id": 4, "nextId": 9999, "beforeStepStart": "4@9999|7@1", "needSendMessage": true, "handFunction": 77}]})");
  const std::vector<std::string> faults = CheckScreens(data, GAME_DATA);
  for (const char* report : {
           "ShopView.json:2: there is no field of layouts, \"positon\", but \"position\"",
           "ShopView.json:4: a layout places titel, which ShopView doesn't have; it has title",
           "ShopView.json:4: there is no layout \"SeasonVeiw\", but \"SeasonView\"",
           "ShopsView.json: there is no screen \"ShopsView\", but \"ShopView\"",
           "ShopView.json:3: there is no component \"Imag\"",
           "Fox.json:2: there is no field of SpriteRenderer, \"spite\", but \"sprite\"",
           "Moor.json:2: there is no field \"tiled\"",
           "Moor.json: light: expected a text, found a number",
           "Moor.json:2: a colour is written as #1d2633, not \"white\"",
           "guideConfig.json:3: guide 7: there is no step 5",
           "guide 7: nodeCondition: there is no condition 12 with 1 arguments",
           "guideConfig.json:5: step 1: nextId: there is no step 3",
           "step 1: completeType: there is no 12",
           "step 1: npcMsgId: there is no row 4711 in guidedialog",
           "step 2: objPath: no screen has \"ShopView/such\"",
           "step 4: there is no screen 9999",
           "step 4: beforeStepStart: there is no action 7",
           "step 4: handFunction: there is no 77",
       }) {
    EXPECT_THAT(faults, Contains(HasSubstr(report)));
  }
}
}  // namespace

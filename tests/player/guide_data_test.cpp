#include "player/models/guide_data.h"

#include <gtest/gtest.h>

namespace {
constexpr const char* kDocument = R"({"nodeList": [
  {"name": "third", "sortId": 3, "value": 2, "startId": 20, "finishId": 21, "finishType": 1,
   "childNodeList": [{"stepId": 20}, {"stepId": 22}]},
  {"name": "first", "sortId": 1, "value": 0, "startId": 1},
  {"name": "second", "sortId": 2, "value": 1, "startId": 10, "finishId": 11, "guideType": 1},
  {"name": "far", "sortId": 4, "value": 20},
  {"name": "null", "value": 0, "childNodeList": [{"stepId": 99}]}],
  "stepList": [{"id": 10, "nextId": 11}, {"id": 11, "nextId": 99}, {"id": 99}]})";

GuideDataManager Login(std::string document, std::string flags) {
  GuideDataManager guides;
  guides.document = std::move(document);
  guides.InitGuideData(flags, 0);
  return guides;
}

TEST(GuideDataTest, TheServersFlagsSayWhatWasFinished) {
  GuideDataManager guides = Login(kDocument, "\x04");
  EXPECT_TRUE(guides.IsGuideComplete(0));  // one without a flag of its own
  EXPECT_FALSE(guides.IsGuideComplete(1));
  EXPECT_TRUE(guides.IsGuideComplete(2));
  EXPECT_FALSE(guides.IsGuideComplete(20));  // beyond the flags
  EXPECT_FALSE(guides.IsGuideComplete(77));
  EXPECT_EQ(guides.GetStepDataById(99), nullptr);
  guides.guideOpen = false;
  EXPECT_TRUE(guides.IsGuideComplete(77));
}

TEST(GuideDataTest, KnowsWhereGuidesEnd) {
  const GuideDataManager guides = Login(kDocument, "");
  const std::pair<int, bool> steps[] = {{10, false}, {11, true}, {20, false}, {21, false}, {22, true}};
  for (const auto& [step, isEnd] : steps) EXPECT_EQ(guides.IsFinishRecordByStepId(step), isEnd) << step;
}

TEST(GuideDataTest, OnlyAFreeGuideGivesWay) {
  GuideDataManager guides = Login(kDocument, "");
  for (const auto& [value, givesWay] : {std::pair(1, true), std::pair(2, false)}) {
    guides.Begin(*guides.GetRecordNodeByValue(value));
    EXPECT_TRUE(guides.IsInGuide());
    guides.InitFreeGuideState();
    EXPECT_EQ(guides.IsInGuide(), !givesWay) << value;
  }
}

TEST(GuideDataTest, ADocumentThatIsNoneHasNoGuides) {
  for (const char* document : {"", "{", "[1, 2]", "{\"nodeList\": 5}"}) {
    const GuideDataManager guides = Login(document, "\xff");
    EXPECT_TRUE(guides.Guides().empty()) << document;
    EXPECT_FALSE(guides.LeadsFirstBattle()) << document;
  }
}
}  // namespace

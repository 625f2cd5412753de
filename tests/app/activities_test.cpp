#include <gtest/gtest.h>

#include "base/messages/activitymsg.h"
#include "core/common/screens/chargeactivityview.h"
#include "core/common/screens/festivalactivityview.h"
#include "core/common/screens/mainactivityview.h"
#include "core/common/screens/themeactivityview.h"
#include "core/common/screens/timegiftactivityview.h"
#include "core/common/time_manager.h"
#include "hall_world.h"
#include "net/commands/task.h"
#include "player/models/activity_model.h"

namespace {
class ActivitiesTest : public testing::Test, protected HallWorld {
 protected:
  static ActivityModel& Model() { return OwnActivities(); }

  std::vector<std::string> errors;
  Log::Listener listener{[this](Log::Level level, std::string_view line) {
    if (level == Log::Level::Error) errors.emplace_back(line);
  }};
};

// What servers write can be newer than this client, or broken.
TEST_F(ActivitiesTest, PagesStandWhateverTheirTextSays) {
  constexpr std::pair<ActivityType, ViewType> kHubs[] = {{ActivityType::Main, Screens::MainActivityView::kType},
                                                         {ActivityType::Feast, Screens::FestivalActivityView::kType},
                                                         {ActivityType::Charge, Screens::ChargeActivityView::kType},
                                                         {ActivityType::TimeGift, Screens::TimeGiftActivityView::kType},
                                                         {ActivityType::Theme, Screens::ThemeActivityView::kType}};
  for (const auto& [type, view] : kHubs) {
    Open(view);
    for (const char* text :
         {"", "[", "{}", "[]", R"({"curLoginDay":12,"hasRewardDays":[0,1,2,3,4,5,6,7]})", R"({"activityDay":99})",
          R"([{"tplId":999999,"rewardState":0}])", R"({"allItemList":[{"tplId":999999}],"nextFreeTime":1})"}) {
      for (const ActivitySource* activity : Model().GetActivitySourcesByType(type)) {
        SCOPED_TRACE(std::to_string(activity->tplId) + " with " + text);
        Model().Find(activity->tplId)->jsonData = text;
        Tell(ActivityMsg::ActivityRedSignUpdate());
        Play("tap activity" + std::to_string(activity->tplId) + "\nwait 2");
        EXPECT_EQ(errors, std::vector<std::string>());
        errors.clear();
      }
    }
    CloseAll();
  }
}

TEST_F(ActivitiesTest, AnEndMakesTheHubAskTheServer) {
  Open(Screens::MainActivityView::kType);
  const DateTime end = Model().Find(2)->endTime;
  Model().Find(2)->endTime = TimeManager::Instance().GetDateTime().AddDays(-1);
  // The hub looks once a second.
  const auto patience = std::chrono::steady_clock::now() + std::chrono::minutes(3);
  while (Model().Find(2)->endTime != end && std::chrono::steady_clock::now() < patience) Play("wait 5");
  EXPECT_EQ(Model().Find(2)->endTime, end);
}

TEST_F(ActivitiesTest, ARankingStaysWholeWhenItIsRefusedLater) {
  bool isRefused = true;
  games.SetStandIn([&](std::string_view command, google::protobuf::Message&, const auto& perform) {
    return isRefused && command == ActivityRankGetList::kInfo.name ? ERR_UNKNOW : perform();
  });
  const auto showsOwnRow = [&] { return bool(PlayScript(app, "").Find("MainRogueRankActivity/own")); };
  Open(Screens::ThemeActivityView::kType);
  Play("tap activity13\nwait 20");
  EXPECT_FALSE(showsOwnRow());  // nothing is known yet
  isRefused = false;
  Play("tap activity12\nwait 20\ntap activity13\nwait 20");
  EXPECT_TRUE(showsOwnRow());
  isRefused = true;
  Play("tap activity12\nwait 20\ntap activity13\nwait 20");
  EXPECT_TRUE(showsOwnRow());
}
}  // namespace

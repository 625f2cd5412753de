#include <algorithm>

#include "config/tables/mainroguerank.h"
#include "config/text_reference.h"
#include "config/texts/activity.h"
#include "core/common/screens/activityrankrewardpopview.h"
#include "core/common/time_manager.h"
#include "net/commands/task.h"
#include "net/messages/task.pb.h"
#include "player/models/activity_model.h"
#include "ui/activity/activity_panel.h"
#include "ui/activity/ranking.h"
#include "ui/race/rank_reward_view.h"

// What the places of the ranking bring.
class RankRewardPopView final : public RankRewardView<MainroguerankData> {
 public:
  RankRewardPopView() : RankRewardView(Lang::Activity::RankRewardTitle, Lang::Activity::MyRankReward) {}
  int OwnRank() const override {
    return LastRanking().thisPlayerRank ? static_cast<int>(LastRanking().thisPlayerRank->rankNum) : 0;
  }
  std::string OwnText(int rank, bool) const override {  // tells a place that brings nothing, too
    return RankRewardView::OwnText(rank, rank > 0);
  }
};
REGISTER_VIEW(RankRewardPopView);

// Who got farthest: the first three as they look, all others in a list.
class MainRogueRankActivity final : public BannerPanel {
 public:
  PanelOf<Podium> podium{*this, "podium"};
  RowList<RankRow> ranks{*this, "ranks", RankRow::kHeight};
  PanelOf<RankRow> own{*this, "own"};
  Button rewards{*this, "rewards", Lang::Activity::ViewRankRewards, &MainRogueRankActivity::ShowRewards};
  Every phaseTick{*this, 1, &MainRogueRankActivity::ShowPhase};

 private:
  void OnCreate() override {
    BannerPanel::OnCreate();
    own.Hide();  // until the first answer
  }
  void Renew() override {
    ShowBanner(Row().activityName, Row().activityInfo);
    ShowPhase();
    if (LastRanking().activityId != Id()) return;
    own.Show();
    ShowRanking(*podium, ranks, *own);
  }
  void OnChosen() override {
    LastRanking() = {};  // of another activity
    ActivityRankGetListRequest request;
    request.set_tplid(Id());
    Send<ActivityRankGetList>(std::move(request), &MainRogueRankActivity::OnRanking);
  }

  void ShowPhase() {
    if (CountsDown() && EndOfRanking() <= TimeManager::Instance().GetDateTime())
      banner->info.Set(Lang::Activity::RankingClosed.Get());
  }

  bool CountsDown() const { return IntList(Row().existenceTime)[0] != 0; }
  DateTime EndOfRanking() const {
    return TimeManager::Instance().GetTime(
        static_cast<std::int64_t>(PageData<ActivityRankTimeInfoJson>().inactiveTime));
  }

  std::string TimeText() const override {
    return CountsDown() ? RankingTimeText(EndOfRanking(), EndTime()) : std::string();
  }

  void OnRanking(const ActivityRankGetListResponse& reply) {
    const ActivitySource* activity = OwnActivities().Find(Id());
    if (!activity) return;
    LastRanking() = ActivityRankModel(*activity, reply);
    RenewSoon();
  }

  void ShowRewards() {
    OpenScreen(Screens::ActivityRankRewardPopView{.group = CellList<std::int32_t>(Row().param)[1]});
  }
};
REGISTER_COMPONENT(MainRogueRankActivity);

/*
 * Asks the server how far the player is in one activity and draws the answer as lists to claim
 * from, or as a ranking with a countdown. The two claim lists share a template that sends the
 * requests and keeps the last answer in info_; the classes under it pick the cells and fill the
 * rows. Each claim is followed by a new request for the list, so states are not changed locally.
 * The ranking screen fills the shared LastRanking(), from which the rank reward screen reads the
 * player's place, so the ranking has to be loaded first.
 */
#include <string>
#include <vector>

#include "config/tables/worldhuntrank.h"
#include "config/tables/worldhuntreward.h"
#include "config/tables/worldhuntstar.h"
#include "config/texts/activity.h"
#include "config/texts/spacetower.h"
#include "core/common/screens/worldbosshuntrankview.h"
#include "core/common/screens/worldbosshuntrewardview.h"
#include "core/common/screens/worldbossrankrewardview.h"
#include "core/common/time_manager.h"
#include "net/commands/task.h"
#include "net/commands/trial.h"
#include "net/messages/task.pb.h"
#include "net/messages/trial.pb.h"
#include "player/models/activity_model.h"
#include "ui/activity/ranking.h"
#include "ui/race/claim_row.h"
#include "ui/race/rank_reward_view.h"
#include "ui/rewards/rewards.h"

// What the world hunt brings: for stars, for victories over the boss, and for a place in its ranking. Each screen's
// argument is the activity.

namespace {
// The number is cast without a mapping, so ClaimRow::State has to number its states as the server
// does.
ClaimRow::State StateOf(const Messages::WorldHuntCell& cell) { return ClaimRow::State(cell.state()); }
}  // namespace

// A list of rewards whose states the server tells, also after each claim. `GetInfo` and `GetReward` are its commands.
template <class GetInfo, class GetReward>
class HuntRewardView : public View {
 public:
  Text title{*this, "title"};
  Button close{*this, "close", &HuntRewardView::HideView};
  RowList<ClaimRow> rows{*this, "rows", ClaimRow::kHeight};

  HuntRewardView() { this->showMode = ViewShowMode::WaitNetwork; }
  void BeginShow(const Args& args) override {
    const Screens::WorldBossHuntRewardView opened = args;  // or WorldBossStarRewardView: they open with the same
    if (opened.activity == 0) return;
    activity_ = opened.activity;
    typename GetInfo::Request request;
    request.set_tplid(activity_);
    this->template OpenWith<GetInfo>(std::move(request), &HuntRewardView::OnInfo);
  }
  void Renew() override {
    rows.Renew(CellsOf(info_).size(), [this](ClaimRow& row, int i) { ShowReward(row, CellsOf(info_)[i]); });
  }

 protected:
  using Cells = google::protobuf::RepeatedPtrField<Messages::WorldHuntCell>;

  std::string_view LayoutName() const override { return "ClaimView"; }
  // The reference has to point into info, for Renew calls this again for each row and keeps no
  // copy.
  virtual const Cells& CellsOf(const typename GetInfo::Response& info) const = 0;
  virtual void ShowReward(ClaimRow& row, const Messages::WorldHuntCell& cell) = 0;

  // Adds the activity here, so a row's onClaim sets only the field that picks the reward.
  void Claim(typename GetReward::Request request) {
    request.set_tplid(activity_);
    this->template Send<GetReward>(std::move(request), &HuntRewardView::OnClaimed);
  }

  typename GetInfo::Response info_;
  int activity_ = 0;

 private:
  void OnInfo(const typename GetInfo::Response& reply) { info_ = reply; }
  void OnClaimed(const typename GetReward::Response& reply) {
    ShowRewardList(reply.reward());
    // The list is asked for again because info_ still holds the states from before the claim.
    typename GetInfo::Request request;
    request.set_tplid(activity_);
    this->template Send<GetInfo>(std::move(request), &HuntRewardView::OnInfo);
  }
};

class WorldBossStarRewardView final
    : public HuntRewardView<ActivityWorldHuntGetStarInfo, ActivityWorldHuntGetStarReward> {
 public:
  void OnCreate() override {
    HuntRewardView::OnCreate();
    title.Set(Lang::Activity::HuntStarRewards.Get());
  }

 private:
  const Cells& CellsOf(const ActivityWorldHuntGetStarInfoResponse& info) const override { return info.starinfolist(); }
  // Adds up the star entries of all levels: levels with 3, 2 and 0 entries give 5. An activity
  // that is not found counts as 0.
  int Stars() const {
    const ActivitySource* activity = OwnActivities().Find(activity_);
    std::size_t stars = 0;
    if (!activity) return 0;
    for (const auto& level : activity->Json<ActivityWorldBossJson>().levelInfos) stars += level.stars.size();
    return int(stars);
  }

  void ShowReward(ClaimRow& row, const Messages::WorldHuntCell& cell) override {
    const auto star = GetConfigDic<WorldhuntstarData>().Find(int(cell.tplid()));
    if (!star) return;
    row.Show(StateOf(cell), "Ui|star", StarsOf(Stars(), star->needStar), Lang::SpaceTower::StarsNeeded.Get(),
             star->rewardShow);
    // The server is told the number of stars needed, not the row's id. It is copied into the
    // closure, which runs only when the player claims.
    row.onClaim = [this, needed = star->needStar] {
      ActivityWorldHuntGetStarRewardRequest request;
      request.set_rewardstar(needed);
      Claim(std::move(request));
    };
  }
};
REGISTER_VIEW(WorldBossStarRewardView);

class WorldBossHuntRewardView final
    : public HuntRewardView<ActivityWorldHuntGetCountRewardInfo, ActivityWorldHuntGetCountReward> {
 public:
  void OnCreate() override {
    HuntRewardView::OnCreate();
    title.Set(Lang::Activity::HuntWinRewards.Get());
  }

 private:
  const Cells& CellsOf(const ActivityWorldHuntGetCountRewardInfoResponse& info) const override {
    return info.wincountlist();
  }

  void ShowReward(ClaimRow& row, const Messages::WorldHuntCell& cell) override {
    constexpr int kOwn = 1;  // victories of the player; others count for everybody
    const auto reward = GetConfigDic<WorldhuntrewardData>().Find(int(cell.tplid()));
    if (!reward) return;
    const bool isOwn = reward->type == kOwn;
    // With 3 victories and an arg of 5 this gives "3/5"; the count is wincount or gwincount, by
    // the row's type.
    const std::string progress = Format("{0}/{1}", isOwn ? info_.wincount() : info_.gwincount(), reward->arg);
    // Progress is shown only while the state is TooFew; in other states that text is empty.
    row.Show(StateOf(cell), "Ui|skull", StateOf(cell) == ClaimRow::State::TooFew ? progress : std::string(),
             Format((isOwn ? Lang::Activity::HuntOwnWins : Lang::Activity::HuntServerWins).Get(), reward->arg),
             reward->rewardShow);
    row.onClaim = [this, sort = reward->sort] {
      ActivityWorldHuntGetCountRewardRequest request;
      // The request names the reward by its sort, not by the tplid that found the row.
      request.set_rewardsort(sort);
      Claim(std::move(request));
    };
  }
};
REGISTER_VIEW(WorldBossHuntRewardView);

// ----- The ranking -----

class WorldBossRankRewardView final : public RankRewardView<WorldhuntrankData> {
 public:
  WorldBossRankRewardView() : RankRewardView(Lang::Activity::RankRewardTitle, Lang::Activity::HuntMyReward) {}
  // No own entry in the last ranking gives 0, which RankRewardView takes as having no place.
  int OwnRank() const override { return LastRanking().thisPlayerRank ? int(LastRanking().thisPlayerRank->rankNum) : 0; }
  // Differs from the base in showing the place even when no reward covers it: place 57 gives "57".
  // Without a place the text is empty, which hides the card for it.
  std::string OwnText(int rank, bool) const override { return rank > 0 ? std::to_string(rank) : std::string(); }
};
REGISTER_VIEW(WorldBossRankRewardView);

class WorldBossHuntRankView final : public View {
 public:
  Text title{*this, "title", Lang::Activity::HuntRankTitle};
  Button close{*this, "close", &WorldBossHuntRankView::HideView};
  PanelOf<Podium> podium{*this, "podium"};
  RowList<RankRow> ranks{*this, "ranks", RankRow::kHeight};
  PanelOf<RankRow> own{*this, "own"};
  Text countdown{*this, "countdown"};
  Text state{*this, "state"};
  Button rewards{*this, "rewards", Lang::Activity::ViewRankRewards, &WorldBossHuntRankView::ShowRewards};
  Every second{*this, 1, &WorldBossHuntRankView::ShowTime};

  WorldBossHuntRankView() { showMode = ViewShowMode::WaitNetwork; }
  void BeginShow(const Args& args) override {
    const Screens::WorldBossHuntRankView opened = args;
    if (opened.activity == 0) return;
    activity_ = opened.activity;
    // Emptied before asking, so the old list is not left standing if OnRanking drops the reply.
    LastRanking() = {};  // of another activity
    ActivityRankGetListRequest request;
    request.set_tplid(activity_);
    OpenWith<ActivityRankGetList>(std::move(request), &WorldBossHuntRankView::OnRanking);
  }
  void Renew() override {
    ShowRanking(*podium, ranks, *own);
    ShowTime();
  }

 private:
  const ActivitySource* Activity() const { return OwnActivities().Find(activity_); }

  void OnRanking(const ActivityRankGetListResponse& reply) {
    // The model is built from the activity, so a reply that comes when it is gone is dropped.
    if (Activity()) LastRanking() = ActivityRankModel(*Activity(), reply);
  }

  void ShowTime() {
    const ActivitySource* activity = Activity();
    countdown.Show(activity && IntList(activity->tplData->existenceTime)[0] != 0);
    if (!activity) return;
    const TimeManager& time = TimeManager::Instance();
    // The ranking counts as open strictly before bossTime; at that very moment it is closed.
    const DateTime end = time.GetTime(std::int64_t(activity->Json<ActivityWorldBossJson>().bossTime));
    countdown.Set(RankingTimeText(end, activity->endTime));
    state.Set((time.GetDateTime() < end ? Lang::Activity::HuntRankingOpen : Lang::Activity::RankingClosed).Get());
  }

  void ShowRewards() {
    if (!Activity()) return;
    // The second entry of param is the reward group, by which RankRewardView::BeginShow picks its
    // rows.
    OpenScreen(Screens::WorldBossRankRewardView{.group = CellList<std::int32_t>(Activity()->tplData->param)[1]});
  }

  int activity_ = 0;
};
REGISTER_VIEW(WorldBossHuntRankView);

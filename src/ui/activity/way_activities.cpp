/*
 * Presents two activities whose buttons lead out of the page: one into a trial, the other to the
 * expeditions. The trial may first have to be opened by the server; its records then come from the
 * reply, or from the page's data if it was open already, and both ways meet in Go. The expedition
 * page just shows its drops and passes the player on.
 */
#include "base/messages/trialviewmsg.h"
#include "config/tables/trialeventgroup.h"
#include "config/text_reference.h"
#include "config/texts/activity.h"
#include "config/texts/chapter.h"
#include "core/common/screens/mainactivityview.h"
#include "core/common/time_manager.h"
#include "engine/app.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "player/user_info_manager.h"
#include "ui/activity/activity_panel.h"
#include "ui/chapter/trial_logic.h"
#include "ui/framework/navigation.h"
#include "ui/shop/price.h"

// Activities that lead into fights.

// A trial of its own, which the server opens for a price so many times.
class TrialActivity final : public BannerPanel {
 public:
  Picture scene{*this, "scene", "StageView|peaks"};
  Text rewardLabel{*this, "rewardLabel", Lang::Activity::RewardPreview};
  ItemCells rewards{*this, "rewards", {160, 160}, 20};
  Text level{*this, "level"};
  Text count{*this, "count"};
  Button fight{*this, "fight", Lang::Chapter::Fight, &TrialActivity::Enter};
  Picture costIcon{*this, "costIcon"};
  Text cost{*this, "cost"};

 private:
  // param holds nothing but the trial's id. The result is dereferenced at once, so the table must
  // have that row.
  const TrialeventgroupData& Trial() const { return *ConfigUtility::GetTrialeventgroupData(Int(Row().param)); }

  void Renew() override {
    ShowBanner(Row().activityName, Row().activityInfo);
    const TrialeventgroupData& trial = Trial();
    rewards.ShowItems(trial.rewardShow);
    const bool isReached = User().guardianData.guardianLevel >= trial.lvLimit;
    level.Set(Format((isReached ? Lang::Activity::NeedLevel : Lang::Activity::NeedLevelShort).Get(), trial.lvLimit));
    const auto data = PageData<TrialActivityJson>();
    // The attempts left are shown only for trials with isOnTimes set to 1; for others the text is
    // emptied, which also clears an older one.
    count.Set(trial.isOnTimes == 1 ? Format(Lang::Activity::AttemptsLeft.Get(), data.count) : std::string());
    // Once the trial is open the price disappears, because Enter then goes straight in without a
    // request to open it.
    const bool hasPrice = !trial.onCost.empty() && !data.is_open;
    costIcon.Show(hasPrice);
    cost.Show(hasPrice);
    if (hasPrice) ShowPrice(SingleItem(trial.onCost), costIcon, cost);
  }

  // A first number of 0 in existenceTime means that no time is shown.
  std::string TimeText() const override {
    return IntList(Row().existenceTime)[0] == 0 ? std::string() : TimeTextOrZero();
  }

  // An open trial is entered with the records at hand. Otherwise the request goes out and OnOpened
  // enters with those from the reply, so a failed opening must not get as far as Go.
  void Enter() {
    const auto data = PageData<TrialActivityJson>();
    if (!data.is_open) {
      ActivityTrialOpenRequest request;
      request.set_tplid(Id());
      return Send<ActivityTrialOpen>(std::move(request), &TrialActivity::OnOpened);
    }
    Go(data);
  }
  void OnOpened(const ActivityTrialOpenResponse& reply) { Go(reply.trialinfolist()); }

  template <class Records>
  void Go(const Records& records) {
    // Go is a template because its two callers bring different types: the page's data and the list
    // from the reply.
    const int activity = Id();  // this page ends with its hub
    CloseScreen(Screens::MainActivityView());
    ShowActivityTrial(activity, records);
    // Told last, when the hub is closed and the trial has been handed its records.
    Tell(TrialViewMsg::RefreshChapterView());
  }
};
REGISTER_COMPONENT(TrialActivity);

// For some days expeditions bring more.
class MainRogueDropActivity final : public BannerPanel {
 public:
  Picture chest{*this, "chest", "Event|chestBox"};
  ItemCells drops{*this, "drops", {180, 180}, 24};
  Button go{*this, "go", Lang::Activity::GoNow, [](MainRogueDropActivity&) { OpenExpeditions(); }};

 private:
  void Renew() override {
    ShowBanner(Row().activityName, Row().activityInfo);
    // The drops come directly from the activity's own row, with no table of their own.
    drops.ShowItems(Row().uiParam);
  }
  std::string TimeText() const override {
    // The same test as for the trial, but an activity with a time falls back on the panel's usual
    // text.
    return IntList(Row().existenceTime)[0] == 0 ? std::string() : BannerPanel::TimeText();
  }
};
REGISTER_COMPONENT(MainRogueDropActivity);

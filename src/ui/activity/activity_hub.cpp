#include "ui/activity/activity_hub.h"

#include <algorithm>
#include <map>
#include <vector>

#include "base/log.h"
#include "base/messages/activitymsg.h"
#include "base/messages/globalmsg.h"
#include "config/tables/trialeventgroup.h"
#include "config/text_reference.h"
#include "config/texts/lobby.h"
#include "config/texts/picture.h"
#include "core/common/screens/mainactivityview.h"
#include "core/common/time_manager.h"
#include "engine/app.h"
#include "net/commands/task.h"
#include "net/messages/task.pb.h"
#include "net/protocol/protocol_manager.h"
#include "player/models/activity_model.h"
#include "player/models/entry_popups.h"
#include "player/user_info_manager.h"
#include "ui/activity/activity_panel.h"
#include "ui/parts/page.h"

namespace {
constexpr int kRanking = 6;  // column type of an activity

// A ranking counts down to the moment when it is settled.
DateTime ShownEnd(const ActivitySource& activity) {
  if (activity.tplData->type != kRanking) return activity.endTime;
  const auto times = activity.Json<ActivityRankTimeInfoJson>();
  return TimeManager::Instance().GetTime(static_cast<std::int64_t>(times.inactiveTime));
}

bool IsOver(const ActivitySource& activity) {
  return activity.endTime != kNoEnd && activity.endTime < TimeManager::Instance().GetDateTime();
}

bool IsRequestUnderWay() { return ProtocolManager::Instance().state() == ProtocolManager::State::Running; }
}  // namespace

const HubKind* HubOf(ActivityType type) {
  // clang-format off
  static const HubKind kHubs[] = {
      {.type = ActivityType::Main,
       .select = ActivityMsg::SelectMainActivity::kId, .update = ActivityMsg::UpdateMainActivity::kId,
       .name = Lang::Lobby::Activities, .hasPicture = true, .shown = &EntryPopups::MainActivityShown},
      {.type = ActivityType::Feast,
       .select = ActivityMsg::SelectFestivalActivity::kId, .update = ActivityMsg::UpdateFestivalActivity::kId,
       .name = Lang::Lobby::FestivalEvents},
      {.type = ActivityType::Charge,
       .select = ActivityMsg::SelectChargeActivity::kId, .update = ActivityMsg::UpdateChargeActivity::kId,
       .name = Lang::Lobby::RechargeEvents, .hearsWhileHidden = true,
       .shown = &EntryPopups::ChargeActivityShown},
      {.type = ActivityType::TimeGift,
       .select = ActivityMsg::SelectTimeGiftActivity::kId, .update = ActivityMsg::UpdateTimeGiftActivity::kId,
       .name = Lang::Lobby::TimeGift, .hearsWhileHidden = true},
      {.type = ActivityType::Theme,
       .select = ActivityMsg::SelectThemeActivity::kId, .update = ActivityMsg::UpdateThemeActivity::kId,
       .name = Lang::Lobby::ThemeEvents, .hearsWhileHidden = true},
  };
  // clang-format on
  const auto hub = std::ranges::find(kHubs, type, &HubKind::type);
  return hub == std::end(kHubs) ? nullptr : &*hub;
}

// The tab of an activity: what it is called, how long it lasts, and whether something waits there.
class ActivityItem final : public UiPart {
 public:
  static constexpr float kHeight = 122;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Picture chosen{*this, "chosen", "Ui|cardChosen"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text time{*this, "time"};
  Picture mark{*this, "mark", "Ui|dot"};

  void InitItem(const ActivitySource& activity, bool isChosen) {
    if (std::exchange(id_, activity.tplId) != activity.tplId) time.Set({});
    GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) { OnClickItem(); };
    GetObject().name = "activity" + std::to_string(id_);
    chosen.Show(isChosen);
    icon.Set(GetApp().assets.LoadSprite(activity.tplData->activityIcon));
    name.Set(Utility::GetLangValueByLine(activity.tplData->activityName));
    name->color = isChosen ? Kit::kAccent : Kit::kBright;
    mark.Show(activity.IsMarked());
    ShowTime();
  }

  // An activity that is over has no end any more, see OnSecond. Its tab says so until the server's next list is there.
  void ShowTime() {
    const ActivitySource* activity = OwnActivities().Find(id_);
    const bool hasEnd = activity && activity->endTime != kNoEnd;
    if (!hasEnd && time->text == kTimeIsOver) return;
    const TimeSpan left = hasEnd ? TimeManager::Instance().GetLeftTimeSpan(ShownEnd(*activity)) : TimeSpan();
    const std::string text = !hasEnd             ? std::string()
                             : IsOver(*activity) ? std::string(kTimeIsOver)
                             : left < TimeSpan() ? std::string()
                                                 : ActivityTimeText(left);
    time.Set(text);
    name.GetObject().area.position.y = text.empty() ? 0 : 21;  // in the middle where it stands alone
  }

 private:
  void OnClickItem() {
    const ActivitySource* activity = OwnActivities().Find(id_);
    const HubKind* hub = activity ? HubOf(static_cast<ActivityType>(activity->tplData->UiType)) : nullptr;
    if (hub) MessageManager::Instance().Dispatch(hub->select, activity);
  }

  int id_ = 0;
};
REGISTER_COMPONENT(ActivityItem);

// ---------------------------------------------------------------------------------------------------------------------

// Its activities are asked for each time that it opens; without any it closes. Pages live as long as the hub.
class ActivityHub : public View {
 private:
  const HubKind& kind_;

 public:
  Picture picture{*this, "picture"};
  Text heading{*this, "heading"};
  Button back{*this, "back", &ActivityHub::HideView};
  RowList<ActivityItem> tabs{*this, "tabs", ActivityItem::kHeight};
  Picture frame{*this, "frame", "Ui|glass"};
  Node pages{*this, "pages"};
  On selected{*this, kind_.select, &ActivityHub::OnSelect};
  On changed{*this, kind_.update, &ActivityHub::AskAgain};
  On newDay{*this, GlobalMsg::DailyRefresh::kId, &ActivityHub::OnNewDay};
  Every second{*this, 1, &ActivityHub::OnSecond};

  explicit ActivityHub(ActivityType type) : kind_(*HubOf(type)) {
    backdrop = Backdrop::Room;
    showMode = ViewShowMode::WaitNetwork;
    moneyTopInfo_ = {{MoneyType::Diamond}, {true}};
  }

  void OnCreate() override {
    View::OnCreate();
    heading.Set(kind_.name.Get());
    heading.Show(!kind_.hasPicture);
    picture.Set(GetApp().assets.LoadSprite(Lang::Picture::ActivityTitle.Get()));
    picture.Show(kind_.hasPicture);
  }

  void BeginShow(const Args& args) override {
    const Screens::MainActivityView opened = args;  // the other hubs open with the same
    wanted_ = opened.activity;
    if (wanted_ >= 0) chosen_ = 0;  // else the one that was chosen last
    isOpening_ = true;
    OpenWith<GetActivityInfo>(Question(), &ActivityHub::OnInfo);
  }
  // What the player did elsewhere is told by the server alone.
  void OnUncovered() override { Send<GetActivityInfo>(Question(), &ActivityHub::OnInfo, false); }
  void OnNewDay() {
    if (GetObject().Active()) OnUncovered();
  }
  void Renew() override {
    const std::vector<int> before = std::exchange(shown_, Activities());
    tabs.Renew(static_cast<int>(shown_.size()), [this](ActivityItem& tab, int i) {
      const ActivitySource* activity = OwnActivities().Find(shown_[i]);
      if (activity) tab.InitItem(*activity, activity->tplId == chosen_);
    });
    const int chosen = ChosenOrNeighbour(chosen_, before, shown_);
    if (chosen != chosen_ || shown_.empty()) StartRoutine(ChooseAnother(chosen));
  }

 protected:
  std::string_view LayoutName() const override { return "ActivityHub"; }

 private:
  static GetActivityInfoRequest Question() {
    GetActivityInfoRequest request;
    request.set_id(1);
    return request;
  }
  bool IsDeaf() const { return !kind_.hearsWhileHidden && !GetObject().Active(); }
  void AskAgain() {
    if (!IsDeaf()) Send<GetActivityInfo>(Question(), &ActivityHub::OnInfo);
  }
  void OnInfo(const GetActivityInfoResponse& reply) {
    OwnActivities().RefreshActivityInfo(reply.activitylist());
    const std::vector<int> activities = Activities();
    if (activities.empty()) return HideView();
    const int wanted = std::exchange(wanted_, -1);
    const auto found =
        std::ranges::find(activities, wanted, [](int id) { return ConfigUtility::GetActivityData(id)->logicType; });
    const bool isThere = wanted >= 0 && found != activities.end();
    const int chosen = isThere ? *found : ChosenOrNeighbour(chosen_, shown_, activities);
    const bool isOpening = std::exchange(isOpening_, false);
    if (chosen != chosen_ || isOpening) Choose(chosen);
    if (isOpening) {
      Renew();  // there may have been no tabs yet
      const auto tab = static_cast<int>(std::ranges::find(activities, chosen) - activities.begin());
      tabs->JumpTo(tab, {.listOffset = 0.5f, .rowOffset = 0.5f});
    }
    if (kind_.shown) (OwnEntryPopups().*kind_.shown)();
  }

  std::vector<int> Activities() const {
    std::vector<int> ids;
    for (const ActivitySource* each : OwnActivities().GetActivitySourcesByType(kind_.type)) ids.push_back(each->tplId);
    return ids;
  }

  void Choose(int id) {
    chosen_ = id;
    for (const auto& [activity, page] : pages_) {
      if (page && activity != id) page->GetObject().SetActive(false);
    }
    if (ActivityPanel* page = PageOf(*OwnActivities().Find(id))) {
      page->GetObject().SetActive(true);
      page->Begin(id);
      moneyTopInfo_ = page->Money();
      ShowEconomy();
    }
    RenewSoon();
  }

  // The chosen one has ended. A page may ask the server as it begins, which a Renew must not do.
  Routine ChooseAnother(int neighbour) {
    co_await EndOfFrame();
    if (OwnActivities().Find(neighbour)) {
      Choose(neighbour);
    } else if (Activities().empty()) {
      HideView();
    }
  }

  // Two activities with the same template have a page each.
  ActivityPanel* PageOf(const ActivitySource& activity) {
    Weak<ActivityPanel>& page = pages_[activity.tplId];
    if (page) return page.get();
    const std::string path = "Chinese/UI/View/MainActivityView/Panel/" + std::to_string(activity.tplData->viewId);
    if (!std::dynamic_pointer_cast<Template>(GetApp().assets.load(path))) {
      Log::Error("The activity {0} has no page {1}", activity.tplId, path);
      return nullptr;
    }
    Object& made = GetApp().scenes.Instantiate(path, &pages.GetObject());
    made.area = Area::Fill();
    page = made.Get<ActivityPanel>();
    if (page) made.name = page->Class().name;
    return page.get();
  }

  void OnSelect(const Args& args) {
    const ActivityMsg::SelectMainActivity message = args;  // those of the other hubs carry the same
    if (!IsDeaf() && message.activity->tplId != chosen_) Choose(message.activity->tplId);
  }

  // What has ended leaves with the server's next list. Until then it counts as one without an end, so that this is
  // asked for once.
  void OnSecond() {
    for (ActivityItem* tab : tabs.GetObject().GetInChildren<ActivityItem>()) tab->ShowTime();
    if (IsRequestUnderWay()) return;
    bool isAnyOver = false;
    for (ActivitySource* activity : OwnActivities().GetActivitySourcesByType(kind_.type)) {
      if (!IsOver(*activity)) continue;
      activity->endTime = kNoEnd;
      isAnyOver = true;
    }
    if (isAnyOver) AskAgain();
  }

  std::vector<int> shown_;                    // by the tabs
  std::map<int, Weak<ActivityPanel>> pages_;  // by activity
  int chosen_ = 0, wanted_ = -1;
  bool isOpening_ = false;  // its page begins anew, and its tab is in sight
};

class MainActivityView final : public ActivityHub {
 public:
  MainActivityView() : ActivityHub(ActivityType::Main) {}
};
class FestivalActivityView final : public ActivityHub {
 public:
  FestivalActivityView() : ActivityHub(ActivityType::Feast) {}
};
class ChargeActivityView final : public ActivityHub {
 public:
  ChargeActivityView() : ActivityHub(ActivityType::Charge) {}
};
class TimeGiftActivityView final : public ActivityHub {
 public:
  TimeGiftActivityView() : ActivityHub(ActivityType::TimeGift) {}
};
class ThemeActivityView final : public ActivityHub {
 public:
  ThemeActivityView() : ActivityHub(ActivityType::Theme) {}
};
REGISTER_VIEW(MainActivityView);
REGISTER_VIEW(FestivalActivityView);
REGISTER_VIEW(ChargeActivityView);
REGISTER_VIEW(TimeGiftActivityView);
REGISTER_VIEW(ThemeActivityView);

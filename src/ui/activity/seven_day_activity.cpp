/*
 * Shows the login gifts as a grid of days, with the rewards and the claim button of one selected
 * day. Pressing a day sends a message that the page receives in OnPicked, so the nodes know
 * nothing of the page. selected_ ties the parts together: 0 means that no day is chosen yet, and
 * Renew then lets SelectNext choose. A claim records its day in the page's data first and moves
 * the selection on afterwards, because SelectNext reads that data.
 */
#include <algorithm>
#include <memory>
#include <vector>

#include "base/messages/activitymsg.h"
#include "config/tables/sevendayslogin.h"
#include "config/text_reference.h"
#include "config/texts/activity.h"
#include "config/texts/picture.h"
#include "engine/app.h"
#include "net/commands/task.h"
#include "net/messages/task.pb.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/activity/activity_panel.h"
#include "ui/rewards/levelled_rewards.h"
#include "ui/rewards/rewards.h"

namespace {
constexpr int kDays = 7;
bool IsClaimed(const SevenDayActivityJson& data, int day) {
  return std::ranges::find(data.hasRewardDays, day) != data.hasRewardDays.end();
}
// Days that were reached but not claimed stay open. With curLoginDay 3 and day 1 claimed, days 2
// and 3 can be taken and day 4 can't.
bool CanClaim(const SevenDayActivityJson& data, int day) { return day <= data.curLoginDay && !IsClaimed(data, day); }
}  // namespace

// One of the seven days, with the first thing that it brings.
class SevenDayActivityNode final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|card"};
  Picture chosen{*this, "chosen", "Ui|cardChosen"};
  Text day{*this, "day"};
  Picture icon{*this, "icon"};
  Picture taken{*this, "taken", "Ui|tick"};
  Picture ready{*this, "ready", "Ui|dot"};

  void InitItem(const SevendaysloginData& row, const SevenDayActivityJson& data, int selected) {
    const int number = row.day;
    GetObject().name = "day" + std::to_string(number);
    const bool isTaken = IsClaimed(data, number);
    day.Set(Format(Lang::Activity::DayTitle.Get(), number));
    // The selection wins over the claim, so a claimed day that is selected still has the accent
    // colour.
    day->color = number == selected ? Kit::kAccent : isTaken ? Kit::kQuiet : Kit::kBright;
    // Only the first reward gives the icon, so rewardShow must hold at least one. An item missing
    // from the table leads to an empty path instead of a null access.
    const auto item = GetConfigDic<ItemData>().Find(ItemList(row.rewardShow)[0].item);
    icon.Set(GetApp().assets.LoadSprite(item ? item->iconPath : ""));
    icon->color.a = isTaken ? 0.45f : 1;
    chosen.Show(number == selected);
    taken.Show(isTaken);
    ready.Show(CanClaim(data, number));
    // Assigned, not added: when the node is filled again for another day, the new handler replaces
    // the old one. The number is captured by value and outlives this call.
    GetObject().GetOrAdd<ClickListener>().onClick = [number](const PointerEvent&) {
      Tell(ActivityMsg::ClickSevenDayNode{.day = number});
    };
  }
};
REGISTER_COMPONENT(SevenDayActivityNode);

// A gift for each of seven days on which the player comes. The server counts them.
class SevenDayActivity final : public BannerPanel {
 public:
  GridList<SevenDayActivityNode> days{*this, "days", {186, 250}, 10};
  Text tip{*this, "tip"};
  ItemCells rewards{*this, "rewards", {150, 150}};
  Button claim{*this, "claim", Lang::Activity::Claim, &SevenDayActivity::Claim};
  Picture claimed{*this, "claimed"};
  // Receives the message that a pressed day node sends.
  On picked{*this, &SevenDayActivity::OnPicked};

  void OnCreate() override {
    BannerPanel::OnCreate();
    days.centred = true;
    claimed.Set(GetApp().assets.LoadSprite(Lang::Picture::DailyScore.Get()));
  }

 private:
  void Renew() override {
    ShowBanner(Row().activityAdInfo, Row().activityInfo);
    rows_.clear();
    for (const SevendaysloginData& row : GetConfigDic<SevendaysloginData>()) {
      if (row.groupId == Int(Row().param)) rows_.push_back(&row);
    }
    // Only when nothing is selected, so that a day picked by the player survives later renewals.
    if (selected_ == 0) SelectNext();
    ShowDays();
  }
  // Forgets the day, and the next Renew selects one afresh.
  void OnChosen() override { selected_ = 0; }

  std::string TimeText() const override { return EndTime() == kNoEnd ? "" : TimeTextOrZero(); }

  // The first that can be taken, else the next to come.
  void SelectNext() {
    // With curLoginDay 3 and days 1 and 2 claimed, the loop stops at 3. With day 3 claimed as well
    // it stops at 4, the next to come. With all seven claimed it reaches 8, which the last line
    // brings back to 7. A curLoginDay of 0 gives day 1.
    const auto data = PageData<SevenDayActivityJson>();
    const int today = std::clamp(data.curLoginDay, 0, kDays);
    selected_ = 1;
    while (selected_ <= today && IsClaimed(data, selected_)) ++selected_;
    selected_ = std::min(selected_, kDays);
  }

  void ShowDays() {
    days.Renew(static_cast<int>(rows_.size()), [this](SevenDayActivityNode& node, int i) {
      node.InitItem(*rows_[i], PageData<SevenDayActivityJson>(), selected_);
    });
    const auto data = PageData<SevenDayActivityJson>();
    tip.Set(Format(Lang::Activity::DayRewardTip.Get(), selected_));
    // Stays empty if the group has no row for the selected day; the cells are then shown with no
    // items.
    std::vector<Item> items;
    for (const SevendaysloginData* row : rows_) {
      if (row->day == selected_) items = LevelledRewards(row->rewardShow, row->equipLevel);
    }
    rewards.ShowItems(std::move(items));
    claim.Show(CanClaim(data, selected_));
    claimed.Show(IsClaimed(data, selected_));
  }

  void OnPicked(const ActivityMsg::ClickSevenDayNode& message) {
    // Only the selection changes here; the grid and the details follow with the renewal.
    selected_ = message.day;
    RenewSoon();
  }

  void Claim() {
    SevenDaysLoginGetRewardRequest request;
    request.set_tplid(Id());
    request.set_day(static_cast<std::uint32_t>(selected_));
    Send<SevenDaysLoginGetReward>(std::move(request), &SevenDayActivity::OnClaimed);
  }
  void OnClaimed(const SevenDaysLoginGetRewardResponse& reply, const SevenDaysLoginGetRewardRequest& request) {
    auto data = PageData<SevenDayActivityJson>();
    // The day is taken from the request, because the player may have picked another one while the
    // reply was on its way.
    data.hasRewardDays.push_back(static_cast<int>(request.day()));
    Keep(data);
    // Has to come after Keep: before it, the day just claimed would still look open and would be
    // selected again.
    SelectNext();
    RevealRewards(reply.reward());
    TrackMgr::SendGameTrackWithParam("af_7day_task", {{"ActivityID", std::to_string(Id())},
                                                      {"Day", std::to_string(selected_)},
                                                      {"UserId", std::to_string(User().playerInfo.id)}});
  }

  // Rows of this activity's group, borrowed from the config table.
  std::vector<const SevendaysloginData*> rows_;
  int selected_ = 0;
};
REGISTER_COMPONENT(SevenDayActivity);

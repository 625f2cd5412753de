#include <algorithm>
#include <memory>
#include <vector>

#include "base/messages/globalmsg.h"
#include "config/cells.h"
#include "config/tables/item.h"
#include "config/tables/signinmonth.h"
#include "config/tables/signinmonthreward.h"
#include "config/text_reference.h"
#include "config/texts/signin.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/task.h"
#include "net/messages/task.pb.h"
#include "player/user_info_manager.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/red_point.h"
#include "ui/rewards/reward_light.h"
#include "ui/rewards/rewards.h"

namespace {
std::vector<std::uint32_t>& SignedDays() { return User().signDayList; }
bool IsSigned(int day) {
  return std::ranges::find(SignedDays(), static_cast<std::uint32_t>(day)) != SignedDays().end();
}
// A day begins at 05:00.
int Today() {
  const TimeManager& time = TimeManager::Instance();
  return time.GetFiveClockDateTime(time.GetCurrentTime()).Day();
}
// Missed is no day before the player's first one.
bool IsMissed(int day) {
  const TimeManager& time = TimeManager::Instance();
  const DateTime today = time.GetFiveClockDateTime(time.GetCurrentTime());
  const DateTime first = time.GetFiveClockDateTime(std::int64_t(User().playerInfo.registerTime));
  const bool isNew = first.Year() == today.Year() && first.Month() == today.Month();
  return day < today.Day() && !IsSigned(day) && (!isNew || day >= first.Day());
}
}  // namespace

// A day of the month and what it brings.
class SignDailyItem final : public UiPart {
 public:
  static constexpr Vec2f kSize{147, 170};
  static constexpr std::string_view kCard = "card";

  Picture today{*this, "today", "Ui|glassChosen"};
  Text date{*this, "date"};
  ItemCell reward{*this, "reward"};
  Picture taken{*this, "taken", "Ui|tick"};
  Text missed{*this, "missed", Lang::SignIn::MakeUp};

  void InitItem(const SigninmonthrewardData& row, std::function<void(int)> onMissed) {
    const int day = row.day;
    const bool isSigned = IsSigned(day), isMissed = IsMissed(day);
    GetObject().name = "day" + std::to_string(day);
    const ItemCount shown = SingleItem(row.signRewardShow);
    item_ = std::make_unique<Item>(shown.item, static_cast<std::uint64_t>(shown.count));
    reward.Set(*item_);
    date.Set(Format(Lang::SignIn::DayNumber.Get(), day));
    date->color = day == Today() ? Kit::kAccent : isSigned ? Kit::kQuiet : Kit::kBright;
    today.Show(day == Today());
    taken.Show(isSigned);
    missed.Show(isMissed);
    GetObject().GetOrAdd<ClickListener>().onClick = [=, onMissed = std::move(onMissed)](const PointerEvent&) {
      if (isMissed) onMissed(day);
    };
    reward->onClickItem = [](Item& item) { ShowItemTip(item); };
  }

 private:
  std::unique_ptr<Item> item_;
};
REGISTER_COMPONENT(SignDailyItem);

// A gift for every day on which the player comes. Missed days can be made up for.
class SignInView final : public View {
 public:
  Text title{*this, "title", Lang::SignIn::Title};
  Button back{*this, "back", &SignInView::HideView};
  GridList<SignDailyItem> days{*this, "days", SignDailyItem::kSize, 10};
  Button makeUpAll{*this, "makeUpAll", Lang::SignIn::MakeUpTitle,
                   [](SignInView& view) { view.OfferMakeUp(kAllMissed); }};
  Button sign{*this, "sign", Lang::SignIn::SignButton, &SignInView::SignToday};
  RedPoint signMark{*this, "sign/mark", [] { return !IsSigned(Today()); }};
  On newDay{*this, GlobalMsg::DailyRefresh::kId, &SignInView::AskAgain};

  SignInView() { showMode = ViewShowMode::WaitNetwork; }
  void BeginShow(const Args&) override { OpenWith<SignInGetInfo>({}, &SignInView::OnMonth); }
  void Renew() override {
    days.Renew(static_cast<int>(rows_.size()),
               [this](SignDailyItem& item, int i) { item.InitItem(*rows_[i], [this](int day) { OfferMakeUp(day); }); });
    sign.Show(!IsSigned(Today()));
    makeUpAll.Show(!DaysOf(kAllMissed).empty());
    if (std::exchange(isNewMonth_, false)) days->JumpTo(std::max(Today() - 1, 0) / days.Columns());
  }

 private:
  static constexpr int kAllMissed = -1;

  void AskAgain() {
    if (GetObject().Active()) Send<SignInGetInfo>({}, &SignInView::OnMonth);
  }
  void OnMonth(const SignInGetInfoResponse& reply) {
    SignedDays().assign(reply.signedlist().begin(), reply.signedlist().end());
    const auto month = ConfigUtility::GetSigninmonthData(static_cast<int>(reply.month()));
    rows_.clear();
    for (const SigninmonthrewardData& row : GetConfigDic<SigninmonthrewardData>()) {
      if (row.monthGroup == month->monthGroup && rows_.size() < reply.days()) rows_.push_back(&row);
    }
    std::ranges::stable_sort(rows_, {}, [](const auto* row) { return row->day; });
    isNewMonth_ = true;
    RenewSoon();
  }

  std::vector<const SigninmonthrewardData*> DaysOf(int wanted) const {
    std::vector<const SigninmonthrewardData*> days;
    for (const auto* row : rows_) {
      const bool isMeant = wanted == kAllMissed ? IsMissed(row->day) : row->day == wanted;
      if (isMeant) days.push_back(row);
    }
    return days;
  }
  // The latest of the days names the item.
  static ItemCount PriceOf(const std::vector<const SigninmonthrewardData*>& days) {
    ItemCount price;
    for (const auto* row : days) {
      const ItemCount cost = SingleItem(row->cost);
      price = {cost.item, price.count + cost.count};
    }
    return price;
  }

  void OfferMakeUp(int day) {
    const auto days = DaysOf(day);
    if (days.empty()) return;
    const ItemCount price = PriceOf(days);
    const auto name = Utility::GetLangValueByLine(ConfigUtility::GetItemData(price.item)->nameTextPath);
    ScreenManager::Instance().ShowDialog(
        {.content = Format("{0}\n{1}", Format(Lang::SignIn::MakeUpDays.Get(), days.size()),
                           Format(Lang::SignIn::MakeUpCost.Get(), name, price.count)),
         .yesText = Lang::SignIn::MakeUpConfirm,
         .titleText = Lang::SignIn::MakeUpTitle},
        [self = Weak(this), day, asked = days.size()] {
          if (self) self->MakeUp(day, asked);
        });
  }
  void MakeUp(int day, std::size_t asked) {
    const auto days = DaysOf(day);
    if (days.size() != asked) return OfferMakeUp(day);  // a new day has begun
    if (User().items.Has(PriceOf(days))) return SendSign(day);
    ScreenManager::Instance().ShowTip(Lang::SignIn::ItemShortTip.Get());
    OfferMakeUp(day);  // the question stays
  }
  void SignToday() {
    IsSigned(Today()) ? ScreenManager::Instance().ShowTip(Lang::SignIn::SignedTip.Get()) : SendSign(Today());
  }

  void SendSign(int day) {
    asked_ = day;
    SignInRequest request;
    request.set_day(day);
    Send<SignIn>(std::move(request), &SignInView::OnSigned);
  }
  void OnSigned(const SignInResponse& reply) {
    const auto days = DaysOf(asked_);
    days.size() > 1 ? ShowRewardList(reply.reward()) : ShowRewardTips(GetAllTypeItems(reply.reward()));
    for (const auto* row : days) SignedDays().push_back(static_cast<std::uint32_t>(row->day));
    if (const Weak<Object> cell = this->days.GetObject().FindDeep("day" + std::to_string(asked_))) PopIn(*cell);
  }

  std::vector<const SigninmonthrewardData*> rows_;
  int asked_ = 0;
  bool isNewMonth_ = false;  // its list begins with today
};
REGISTER_VIEW(SignInView);

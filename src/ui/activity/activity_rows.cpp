#include "ui/activity/activity_rows.h"

#include "base/messages/viewmsg.h"
#include "config/rules/gift_bags.h"
#include "config/tables/item.h"
#include "config/tables/rechargegoods.h"
#include "config/text_reference.h"
#include "config/texts/activity.h"
#include "config/texts/picture.h"
#include "config/texts/shopinfo.h"
#include "core/common/screens/shopview.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"
#include "ui/shop/price.h"

// A game day begins at five.
int TodayOf(std::uint64_t begin) {
  const TimeManager& time = TimeManager::Instance();
  const auto day = [&](std::int64_t moment) { return time.GetFiveClockDateTime(moment).Date(); };
  return (day(time.GetCurrentTime()) - day(static_cast<std::int64_t>(begin))).Days() + 1;
}

void DayRewardRow::Show(Data data) {
  data_ = std::move(data);
  GetObject().name = "day" + std::to_string(data_.day);
  day.Set(Format(Lang::Activity::DayTitle.Get(), data_.day));
  day->color = data_.state == State::Claimable || data_.state == State::Recharge ? Kit::kAccent : Kit::kBright;
  today.Show(data_.isToday);
  note.Set(data_.note);
  const float place = data_.note.empty() ? -kHeight / 2 : -45;  // alone it stands in the middle
  day.GetObject().area.position.y = today.GetObject().area.position.y = place;
  rewards.ShowItems(std::move(data_.rewards));
  done.Set(GetApp().assets.LoadSprite(Lang::Picture::DailyScore.Get()));
  claim.Show(data_.state == State::Claimable);
  recharge.Show(data_.state == State::Recharge);
  done.Show(data_.state == State::Claimed);
  locked.Show(data_.state == State::Locked);
}

void DayRewardRow::OpenShop() {
  Tell(ViewMsg::HideAllViews());
  OpenScreen(Screens::ShopView());
}
REGISTER_COMPONENT(DayRewardRow);

// ---------------------------------------------------------------------------------------------------------------------

namespace {
std::string MoneyText(const GiftbagData& bag) {
  return std::string(Utility::GetLangValueByLine(ConfigUtility::GetRechargegoodsData(Int(bag.typeArg))->moneyText));
}
}  // namespace

void GiftPrice::Show(const GiftbagData& bag, std::string_view name, bool isSoldOut, std::function<void()> onBuy) {
  bag_ = &bag;
  name_ = name;
  isSoldOut_ = isSoldOut;
  onBuy_ = std::move(onBuy);
  const bool isItem = bag.type == ActivityBag::kItems && !isSoldOut;
  icon.Show(isItem);
  count.Show(isItem);
  if (isItem) ShowPrice(SingleItem(bag.typeArg), icon, count);
  buy.SetText(isItem                            ? std::string(" ")
              : isSoldOut                       ? std::string(Lang::Activity::Bought)
              : bag.type == ActivityBag::kMoney ? MoneyText(bag)
                                                : std::string(Lang::Activity::Free));
  buy->interactable = !isSoldOut;
  Kit::SetLook(*buy, isItem ? Kit::Look::Normal : Kit::Look::Accent);  // gold coins would be lost on gold
}

void GiftPrice::Press() {
  if (isSoldOut_) return;
  if (bag_->type == ActivityBag::kFree) return onBuy_();
  std::string price;
  if (bag_->type == ActivityBag::kMoney) {
    price = MoneyText(*bag_);
  } else if (bag_->type == ActivityBag::kItems) {
    const ItemCount cost = SingleItem(bag_->typeArg);
    if (!User().items.Has(cost)) {
      ScreenManager::Instance().ShowTip(Lang::ShopInfo::NotEnoughItems.Get());
      Item lacking(cost.item, static_cast<std::uint64_t>(cost.count));
      return ShowItemTip(lacking);
    }
    const auto item = ConfigUtility::GetItemData(cost.item);
    price = Format("{0} ×{1}", Utility::GetLangValueByLine(item->nameTextPath), cost.count);
  } else {
    return;
  }
  ScreenManager::Instance().ShowDialog(Format(Lang::ShopInfo::BuyFor.Get(), price, name_), [self = Weak(this)] {
    if (self) self->onBuy_();
  });
}
REGISTER_COMPONENT(GiftPrice);

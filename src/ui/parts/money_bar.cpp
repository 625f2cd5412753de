#include "ui/parts/money_bar.h"

#include "base/messages/moneytopmsg.h"
#include "config/tables/dailystamina.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/item.h"
#include "config/tables/vip.h"
#include "core/common/numbers.h"
#include "core/common/screens/buypowerpopview.h"
#include "core/common/screens/currencyexchangeview.h"
#include "core/common/screens/propstipview.h"
#include "core/common/screens/shopview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"

namespace {
constexpr float kWidth = 240, kHeight = 60, kGap = 30;

std::int64_t AmountOf(int item) {
  UserInfoManager& player = User();
  return static_cast<std::int64_t>(item == kPowerId ? player.power() : player.items.GetItemNum(item));
}

// The next energy of today costs nothing, and there is room for all of it.
bool HasFreePower() {
  UserInfoManager& player = User();
  const auto vip = GetConfigDic<VipData>().Find(static_cast<int>(player.playerInfo.vipLevel));
  const auto next = GetConfigDic<DailystaminaData>().Find(static_cast<int>(player.powerBuyCount) + 1);
  const auto level = GetConfigDic<GuardianlevelData>().Find(player.guardianData.guardianLevel);
  const std::int64_t gift = next ? SingleItem(next->reward).count : 0;
  if (level && static_cast<std::int64_t>(player.power()) + gift > level->apMax) return false;
  return vip && next && static_cast<int>(player.powerBuyCount) < vip->dailyStamina && next->type == 1;
}

void GetMore(int item) {
  constexpr int kRecharge = 4;  // tab of the shop
  switch (static_cast<MoneyType>(item)) {
    case MoneyType::Diamond:
      return OpenScreen(Screens::ShopView{.page = kRecharge});
    case MoneyType::Action:
      return OpenScreen(Screens::BuyPowerPopView());
    case MoneyType::Lottery:
      return OpenScreen(Screens::CurrencyExchangeView());
    case MoneyType::Coin:
    case MoneyType::ExploreCard:
    case MoneyType::GuildCoin:
      return;
    default: {  // also what an event is paid with
      Item none(item, 0);
      Item* own = User().items.GetItemByTplId(item);
      return OpenScreen(Screens::PropsTipView{.item = own ? own : &none});
    }
  }
}
}  // namespace

REGISTER_COMPONENT(MoneyBar);

MoneyBar& MoneyBar::Add(Object& parent) {
  Object& bar = parent.NewChild("MoneyBar");
  bar.area = Area::At({1, 1}, {-36, -36}, {780, 64});
  return bar.Add<MoneyBar>();
}

void MoneyBar::ShowMoneyTop(const MoneyTopMsg::ShowMoneyNodes& message) {
  const MoneyTopInfo& info = *message.money;
  HideMoneyTop();
  const std::size_t count = info.moneyTopTypes.size();
  for (std::size_t i = 0; i < count; ++i) {
    AddCounter(static_cast<int>(info.moneyTopTypes[i]), i < info.showAddBtns.size() && info.showAddBtns[i],
               static_cast<float>(count - 1 - i) * (kWidth + kGap));
  }
  Renew();
}

void MoneyBar::HideMoneyTop() {
  GetObject().DestroyChildren();
  counters_.clear();
}

void MoneyBar::AddCounter(int item, bool hasMore, float right) {
  Object& pill = Kit::AddImage(GetObject(), std::to_string(item), "pill");
  pill.area = Area::At({1, 0.5f}, {-right, 0}, {kWidth, kHeight});
  const auto row = GetConfigDic<ItemData>().Find(item);
  Object& icon = Kit::AddDrawing(pill, "icon", {}, Area::At({0, 0.5f}, {-14, 0}, {72, 72}));
  icon.area.pivot = {0.5f, 0.5f};  // it swells around its middle
  icon.area.position.x += icon.area.size.x / 2;
  icon.Get<ImageWidget>()->sprite = GetApp().assets.LoadSprite(row ? row->iconPath : "");
  const std::int64_t amount = known_.try_emplace(item, AmountOf(item)).first->second;
  Object& text = Kit::AddText(pill, "amount", Utility::DigitalConversion(amount));
  text.area = {{0, 0}, {1, 1}, {0.5f, 0.5f}, {0, 0}, {-124, 0}};
  text.Get<TextWidget>()->style.bold = true;
  Object& mark = Kit::AddDrawing(pill, "mark", "dot", Area::At({1, 1}, {4, 8}, {32, 32}));
  mark.SetActive(false);
  counters_.push_back({item, text.Get<TextWidget>(), &icon, &mark, amount, {}});
  if (!hasMore) return;
  Object& more = Kit::AddImage(pill, "more", "plus");
  more.area = Area::At({1, 0.5f}, {-6, 0}, {48, 48});
  more.Add<ButtonWidget>().onClick = [item](const PointerEvent&) { GetMore(item); };
  mark.SetAsLastSibling();
}

void MoneyBar::Renew() {
  for (std::size_t i = 0; i < counters_.size(); ++i) {
    const Counter& counter = counters_[i];
    counter.mark->SetActive(counter.item == kPowerId && HasFreePower());
    if (const std::int64_t amount = AmountOf(counter.item); amount != counter.shown) CountTo(i, amount);
  }
}

// A change in the middle of another goes on from the value that was to come.
void MoneyBar::CountTo(std::size_t counter, std::int64_t amount) {
  constexpr float kSeconds = 0.7f;
  Counter& it = counters_[counter];
  const std::int64_t from = std::exchange(it.shown, amount);
  known_[it.item] = amount;
  if (it.counting) it.counting->Kill();
  TextWidget& text = *it.amount;
  const auto share = std::make_shared<float>(0.f);
  it.counting = GetApp().tweens.Play(Tween(
      text, [share] { return *share; },
      [share, &text, from, amount](float now) {
        *share = now;
        const double value = static_cast<double>(from) + static_cast<double>(amount - from) * static_cast<double>(now);
        text.text = Utility::DigitalConversion(now < 1 ? static_cast<std::int64_t>(value) : amount);
      },
      1.f, kSeconds));
  if (amount < from) return;
  GetApp().tweens.KillAllOf(*it.icon);
  GetApp().tweens.Play(
      Tween().Append(ScaleTo(*it.icon, {1.25f, 1.25f, 1}, 0.12f)).Append(ScaleTo(*it.icon, {1, 1, 1}, 0.3f)));
}

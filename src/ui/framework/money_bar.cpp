#include "ui/framework/money_bar.h"

#include "config/tables/item.h"
#include "core/common/numbers.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"

namespace {
constexpr float kWidth = 240, kHeight = 60, kGap = 30;

void GetMore(MonenyTopType type) {
  const ViewType shop = type == MonenyTopType::Action ? ViewType::BuyPowerPopView : ViewType::ShopView;
  MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, shop);
}
}  // namespace

REGISTER_COMPONENT(MoneyBar);

void MoneyBar::Show(const MoneyTopInfo& info) {
  GetObject().DestroyChildren();
  counters_.clear();
  const std::size_t count = info.moneyTopTypes.size();
  for (std::size_t i = 0; i < count; ++i) {
    Add(info.moneyTopTypes[i], i < info.showAddBtns.size() && info.showAddBtns[i],
        float(count - 1 - i) * (kWidth + kGap));
  }
  Refresh();
}

void MoneyBar::Add(MonenyTopType type, bool hasMore, float right) {
  Object& pill = Kit::AddImage(GetObject(), std::to_string(int(type)), "pill");
  pill.area = Area::At({1, 0.5f}, {-right, 0}, {kWidth, kHeight});
  const auto item = ConfigUtility::GetItemData(int(type));
  Object& icon = Kit::AddDrawing(pill, "icon", {}, Area::At({0, 0.5f}, {-14, 0}, {72, 72}));
  icon.Get<ImageWidget>()->sprite = GetApp().assets.LoadSprite(item ? item->iconPath : "");
  Object& amount = Kit::AddText(pill, "amount", {}, 32);
  amount.area = {{0, 0}, {1, 1}, {0.5f, 0.5f}, {0, 0}, {-124, 0}};
  amount.Get<TextWidget>()->style.bold = true;
  counters_.push_back({type, amount.Get<TextWidget>()});
  if (!hasMore) return;
  Object& more = Kit::AddImage(pill, "more", "plus");
  more.area = Area::At({1, 0.5f}, {-6, 0}, {48, 48});
  more.Add<ButtonWidget>().onClick = [type](const PointerEvent&) { GetMore(type); };
}

void MoneyBar::Refresh() {
  UserInfoManager& player = UserInfoManager::Instance();
  for (const Counter& counter : counters_) {
    const bool grows = counter.type == MonenyTopType::Action;
    const std::uint64_t count = grows ? player.power() : player.items.GetItemNum(int(counter.type));
    counter.amount->text = Utility::DigitalConversion(static_cast<std::int64_t>(count));
  }
}

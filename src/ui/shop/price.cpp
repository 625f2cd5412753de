#include "ui/shop/price.h"

#include "config/tables/item.h"
#include "core/common/numbers.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"

MoneyTopInfo MoneyFor(const ItemCount& price) { return {{static_cast<MoneyType>(price.item)}, {false}}; }

ItemCount PriceToPay(std::string_view costChoice) {
  ItemCount price;
  for (const ItemCount& choice : ItemList(costChoice)) {
    price = choice;
    if (User().items.Has(choice)) break;
  }
  return price;
}

namespace {
// On a button the two stand in its middle together, however long the number is.
void Centre(Object& icon, Object& count) {
  constexpr float kGap = 6;
  if (!icon.Parent()->Get<ButtonWidget>() || icon.area.anchorMin.x != 0.5f || count.area.anchorMin.x != 0.5f) return;
  const float number = count.Get<TextWidget>()->PreferredSize(0).x;
  const float left = -(icon.area.size.x + kGap + number) / 2;
  icon.area.position.x = left + icon.area.size.x / 2;
  count.area.position.x = left + icon.area.size.x + kGap + count.area.size.x / 2;
}
}  // namespace

void ShowPrice(const ItemCount& price, Picture& icon, Text& count, bool withHeld) {
  const auto item = GetConfigDic<ItemData>().Find(price.item);
  icon.Set(icon.GetObject().GetApp().assets.LoadSprite(item ? item->iconPath : ""));
  auto& items = User().items;
  count.Set(withHeld
                ? Format("{0}/{1}", Utility::DigitalConversion(static_cast<std::int64_t>(items.GetItemNum(price.item))),
                         price.count)
                : std::to_string(price.count));
  count->color = items.Has(price) ? Kit::kBright : UiConfig::kLoss;
  Centre(icon.GetObject(), count.GetObject());
}

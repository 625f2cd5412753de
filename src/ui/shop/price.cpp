#include "ui/shop/price.h"

#include "config/tables/item.h"
#include "core/common/numbers.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"

ItemCount PriceToPay(std::string_view costChoice) {
  ItemCount price;
  for (const ItemCount& choice : ItemList(costChoice)) {
    price = choice;
    if (UserInfoManager::Instance().items.Has(choice)) break;
  }
  return price;
}

void ShowPrice(const ItemCount& price, Picture& icon, Text& count) {
  const auto item = GetConfigDic<ItemData>().Find(price.item);
  icon.Set(icon.GetObject().GetApp().assets.LoadSprite(item ? item->iconPath : ""));
  count.Set(Utility::DigitalConversion(price.count));
  count->color = UserInfoManager::Instance().items.Has(price) ? Kit::kBright : UiConfig::kLoss;
}

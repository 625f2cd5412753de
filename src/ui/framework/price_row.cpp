#include "ui/framework/price_row.h"

#include "config/tables/item.h"
#include "core/common/numbers.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"

void PriceRow::Show(const std::vector<ItemCount>& price) {
  constexpr float kIcon = 36, kNumber = 74, kStep = kIcon + kNumber;
  GetObject().DestroyChildren();
  float x = -kStep * static_cast<float>(price.size()) / 2;
  for (const auto& [item, count] : price) {
    Kit::AddDrawing(GetObject(), "Icon", ConfigUtility::GetItemData(item)->iconPath,
                    Area::At({0.5f, 0.5f}, {x + kIcon / 2, 0}, {kIcon, kIcon}));
    const bool isThere = UserInfoManager::Instance().items.GetItemNum(item) >= static_cast<std::uint64_t>(count);
    Object& number = Kit::AddText(GetObject(), "Count", Utility::DigitalConversion(count), Kit::kSmallText,
                                  isThere ? Kit::kBright : UiConfig::kLoss);
    number.Get<TextWidget>()->style.across = TextStyle::Across::Left;
    number.Get<TextWidget>()->style.bold = true;
    number.area.size = {kNumber, kIcon};
    number.area.position.x = x + kIcon + 5 + kNumber / 2;
    x += kStep;
  }
}

REGISTER_COMPONENT(PriceRow);

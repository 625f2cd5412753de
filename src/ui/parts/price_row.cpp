#include "ui/parts/price_row.h"

#include "config/tables/item.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"

void PriceRow::Show(const std::vector<ItemCount>& price) {
  constexpr float kIcon = 36, kGap = 5, kBetween = 18;
  if (price == price_) return Renew();
  price_ = price;
  GetObject().DestroyChildren();
  float end = 0;
  for (const auto& [item, count] : price) {
    Kit::AddDrawing(GetObject(), "Icon", ConfigUtility::GetItemData(item)->iconPath,
                    Area::At({0.5f, 0.5f}, {end + kIcon / 2, 0}, {kIcon, kIcon}));
    Object& number = Kit::AddText(GetObject(), "Count", std::to_string(count), Kit::kSmallText);
    TextWidget& text = *number.Get<TextWidget>();
    text.style.bold = true;
    number.area.size = {text.PreferredSize(0).x + 1, kIcon};
    number.area.position.x = end + kIcon + kGap + number.area.size.x / 2;
    end += kIcon + kGap + number.area.size.x + kBetween;
  }
  for (Object* part : GetObject().Children()) part->area.position.x -= (end - kBetween) / 2;
  Renew();
}

void PriceRow::Renew() {
  const std::vector<TextWidget*> numbers = GetObject().GetInChildren<TextWidget>(true);
  for (std::size_t i = 0; i < numbers.size(); ++i) {
    numbers[i]->color = User().items.Has(price_[i]) ? Kit::kBright : UiConfig::kLoss;
  }
}

REGISTER_COMPONENT(PriceRow);

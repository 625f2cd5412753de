#include "ui/chapter/growth_row.h"

#include "config/text_reference.h"
#include "config/texts/growthability.h"
#include "engine/app.h"
#include "engine/ui/pointer.h"

void GrowthRow::OnCreate() {
  UiPart::OnCreate();
  GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) {
    if (onClick) onClick();
  };
}

void GrowthRow::ShowAbility(const GrowthabilityData& row, std::int64_t own) {
  Show(row, std::string(Utility::GetLangValueByLine(row.name)), own, false);
}

void GrowthRow::ShowGroup(const GrowthabilityData& first, std::size_t count, std::int64_t own, bool isOpen) {
  Show(first, Format(Lang::GrowthAbility::GroupName.Get(), Utility::GetLangValueByLine(first.groupName), count), own,
       true);
  arrow.Set(GetApp().assets.LoadSprite(isOpen ? "Ui|up" : "Ui|down"));
}

void GrowthRow::Show(const GrowthabilityData& row, const std::string& title, std::int64_t own, bool isGroup) {
  const float light = isGroup ? 1 : 0.5f;
  card->color = {light, light, light, 1};
  icon.Show(isGroup);
  icon.Set(GetApp().assets.LoadSprite(row.iconPath));
  name.Set(title);
  score.Set(std::to_string(own));
  arrow.Show(isGroup);
  onClick = nullptr;
}

#include "ui/parts/details_card.h"

#include <cmath>

#include "base/text.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "ui/framework/ui_config.h"

namespace {
// Green upwards or red downwards; nothing where it stays the same.
void ShowChange(float difference, Picture& arrow, Text& number) {
  // There is room for four digits.
  const bool isGain = difference > 0, isWhole = difference == std::round(difference) || std::fabs(difference) >= 100;
  arrow.Show(difference != 0);
  number.Show(difference != 0);
  if (difference == 0) return;
  arrow.Set(arrow->GetApp().assets.LoadSprite(isGain ? "Ui|better" : "Ui|worse"));
  number.Set(isWhole ? std::to_string(std::llabs(std::llround(difference))) : Format("{0:F1}", std::fabs(difference)));
  number->color = isGain ? UiConfig::kGain : UiConfig::kLoss;
}
}  // namespace

void DetailsLine::Show(const Details::Line& line) {
  constexpr float kWhole = 286, kBesideChange = 178;
  name.Set(line.name);
  value.Set(line.value);
  value->GetObject().area.size.x = line.change == 0 ? kWhole : kBesideChange;
  ShowChange(line.change, arrow, change);
}

void DetailsCard::Show(const Details& details) {
  glow->color = UiConfig::QualityColor(details.quality).WithAlpha(0.4f);
  picture.Set(details.picture);
  name.Set(details.name);
  name->color = UiConfig::QualityColor(details.quality);
  kind.Set(details.kind);
  changeName.Set(details.changeName);
  changeName->color = details.change ? Kit::kBright : Kit::kAccent;
  ShowChange(static_cast<float>(details.change), arrow, change);
  lines.Renew(static_cast<int>(details.lines.size()),
              [lines = details.lines](DetailsLine& line, int i) { line.Show(lines[i]); });
  text.Set(details.text);
  action.Widget::Show(!details.action.empty());
  action.SetText(details.action);
  other.Widget::Show(!details.other.empty());
  other.SetText(details.other);
}

REGISTER_COMPONENT(DetailsLine);
REGISTER_COMPONENT(DetailsCard);

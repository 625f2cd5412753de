#include "ui/parts/trial_row.h"

#include "engine/app.h"
#include "engine/ui/pointer.h"

REGISTER_COMPONENT(TrialRow);

void TrialRow::OnCreate() {
  UiPart::OnCreate();
  mark.Hide();
  GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) { onClick(); };
}

void TrialRow::Show(std::string_view sprite, std::string_view title, const std::string& state, bool isLocked,
                    bool isChosen) {
  picture.Set(GetApp().assets.LoadSprite(std::string(sprite)));
  const float light = isLocked ? 0.45f : 1;
  picture->color = {light, light, light, 1};
  name.Set(title);
  remark.Set(state);
  lock.Show(isLocked);
  chosen.Show(isChosen);
}

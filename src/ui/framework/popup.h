#pragma once
#include "base/type_name.h"
#include "engine/ui/layout.h"
#include "ui/framework/view.h"

// Builds a screen that the data has no template for: "Mask" to cover it while it waits, and "Info" with the card
// "Panel", large enough for the widgets that the class declares. Pages of the medium layer fill the screen. The object
// is switched off.
Object& BuildScreen(Object& parent, std::string_view name, const ComponentClass& view, ViewShowType layer);

// The card of a pop-up: as high as what it holds. A list or text that fills it from top to bottom, but for its margins,
// decides; without one the card keeps its size.
class PopupCard final : public LayoutGroup {
 public:
  Vec2f PreferredSize(float width) const override;
  void Arrange() override {}
};

// The back key presses the last button that the pop-up declares: it leads out.
void LetBackKeyClose(UiPart& popup);

// A pop-up of one screen, which has no id of its own: it lies above the object, is made on first use and then shown
// again. The class derives from UiPart and registers itself.
//
//   ShowPopup<LoginServerView>(GetObject()).SetupView(...);
template <class T>
T& ShowPopup(Object& above) {
  Weak<Object> popup = above.Find(TypeName<T>());
  if (!popup) popup = &BuildScreen(above, TypeName<T>(), ClassOf<T>(), ViewShowType::Pop);
  popup->SetAsLastSibling();
  popup->SetActive(true);
  T& panel = *popup->Get<T>();
  LetBackKeyClose(panel);
  return panel;
}

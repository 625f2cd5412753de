#include "ui/framework/popup.h"

#include <algorithm>

#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "ui/framework/back_button.h"
#include "ui/framework/safe_area.h"

namespace {
// Large enough for what the screen declares. Pages fill the screen; pop-ups take what they need.
Area PanelArea(ViewShowType layer, const std::vector<Widget*>& widgets) {
  if (layer == ViewShowType::Medium) return Area::Fill(40);
  int rows = 0, buttons = 0;
  bool hasList = false;
  for (const Widget* widget : widgets) {
    using enum Widget::Kind;
    rows += widget->GetKind() == Text || widget->GetKind() == Control ? 1 : widget->GetKind() == Picture ? 2 : 0;
    buttons += widget->GetKind() == Widget::Kind::Button;
    hasList |= widget->GetKind() == List || widget->GetKind() == Panel;
  }
  const bool isWide = hasList || rows > 8;
  const float height = 190 + 76 * static_cast<float>(isWide ? std::max(rows / 2, 6) : rows) + (buttons > 1 ? 110 : 0);
  return Area::At({0.5f, 0.5f}, {}, {isWide ? 1500.f : 1000.f, std::clamp(height, 350.f, 960.f)});
}
}  // namespace

Object& BuildScreen(Object& parent, std::string_view name, const ComponentClass& view, ViewShowType layer) {
  Object& root = parent.NewChild(name);
  root.SetActive(false);
  root.area = Area::Fill();
  const auto& screen = static_cast<UiPart&>(root.Add(view));
  for (const char* part : {"Info", "Mask"}) {
    root.NewChild(part).area = Area::Fill();
    Object& cover = Kit::AddImage(*root.Find(part), "Cover");  // takes the touches meant for what lies behind
    cover.area = Area::Fill();
    cover.Get<ImageWidget>()->color = Kit::kBackground.WithAlpha(layer == ViewShowType::Medium ? 0.72f : 0.6f);
    cover.Add<UiRecover>();
  }
  root.Find("Mask")->SetActive(false);
  const auto* page = dynamic_cast<const ViewBase*>(&screen);
  if (page && !page->hasCard) {
    root.Find("Info")->NewChild("Panel").area = Area::Fill();
    return root;
  }
  Object& panel = Kit::AddPanel(*root.Find("Info"), "Panel");
  panel.area = PanelArea(layer, screen.DeclaredWidgets());
  // Light falls on it from above.
  Kit::AddDrawing(panel, "Light", "glow", {{0, 1}, {1, 1}, {0.5f, 0.5f}, {0, -190}, {-30, 360}},
                  Color::Hex(0x8fb4ff, 0.14f));
  return root;
}

void LetBackKeyClose(UiPart& popup) {
  UiBackButtonNode& node = popup.GetObject().GetOrAdd<UiBackButtonNode>();
  node.actionImm = false;  // it may refuse
  for (Widget* widget : popup.DeclaredWidgets()) {
    if (widget->GetKind() == Widget::Kind::Button) node.backTargetObj = &widget->GetObject();
  }
}

#include "ui/framework/popup.h"

#include <algorithm>

#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "ui/framework/back_button.h"
#include "ui/framework/safe_area.h"
#include "ui/parts/page_stage.h"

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

// Distance from the card's upper or lower edge to the far end of what hangs there.
float Reach(const Area& area, bool fromTop) {
  return fromTop ? area.size.y * area.pivot.y - area.position.y : area.size.y * (1 - area.pivot.y) + area.position.y;
}

// How high the content of a part is that grows with the card; negative: any height does.
float ContentHeight(const Object& part) {
  constexpr float kShortest = 140;
  if (const Weak<ScrollWidget> scroll = part.Get<ScrollWidget>()) {
    return scroll->vertical ? std::max(scroll->content->Size().y, kShortest) : -1;
  }
  const Weak<TextWidget> text = part.Get<TextWidget>();
  return text ? text->PreferredSize(part.Size().x).y : -1;
}

// The quiet evening behind the pages, which fills the display.
void AddRoom(Object& info) {
  Object& room = info.NewChild("Room");
  room.area = Area::Fill();
  room.Add<UiRecover>();
  Kit::AddImage(room, "Night", "Page|night").area = Area::Fill();
  Object& bricks = Kit::AddImage(room, "Bricks", "Page|bricks");
  bricks.area = Area::Fill();
  bricks.Get<ImageWidget>()->fill = Renderer::Fill::Tile;
  Object& floor = Kit::AddImage(room, "Floor", "Page|floor");
  floor.area = {{0, 0}, {1, PageStage::kFloor}, {0.5f, 0.5f}, {}, {}};
  floor.Get<ImageWidget>()->color.a = 0.55f;  // the light of the room falls on it
  floor.Add<RoomFloor>().Carry(0);
}
}  // namespace

Vec2f PopupCard::PreferredSize(float) const {
  constexpr float kLowest = 300, kMargin = 60;
  const Object& card = GetObject();
  float wanted = 0, head = 0, foot = 0;
  for (const Object* part : card.Children()) {
    const Area& area = part->area;
    const Weak<ImageWidget> image = part->Get<ImageWidget>();
    const bool isDrawing = image && !image->touchable;
    if (!part->ActiveSelf() || isDrawing) continue;
    if (area.anchorMin.y < area.anchorMax.y) {
      const float content = ContentHeight(*part);
      if (content < 0 && !image) return card.Size();  // a panel with parts of its own
      if (content >= 0) wanted = std::max(wanted, content - area.size.y);
    } else if (area.anchorMin.y != 0.5f) {
      float& reach = area.anchorMin.y > 0.5f ? head : foot;
      reach = std::max(reach, Reach(area, area.anchorMin.y > 0.5f));
    }
  }
  if (wanted == 0) return card.Size();
  const float highest = card.Parent()->Size().y - 2 * kMargin;
  return {card.Size().x, std::min(std::max({wanted, head + foot, kLowest}), highest)};
}
REGISTER_COMPONENT(PopupCard);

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
  const auto* page = dynamic_cast<const View*>(&screen);
  if (page && page->backdrop != Backdrop::Card) {
    if (page->backdrop == Backdrop::Room) AddRoom(*root.Find("Info"));
    root.Find("Info")->NewChild("Panel").area = Area::Fill();
    return root;
  }
  Object& panel = Kit::AddPanel(*root.Find("Info"), "Panel");
  panel.area = PanelArea(layer, screen.DeclaredWidgets());
  if (layer != ViewShowType::Medium) {
    panel.Add<PopupCard>();
    panel.Add<FitContent>();
  }
  // Light falls on it from above.
  Kit::AddDrawing(panel, "Light", "glow", {{0, 1}, {1, 1}, {0.5f, 0.5f}, {0, -190}, {-30, 360}},
                  Color::Hex(0x8fb4ff, 0.14f));
  return root;
}

void LetBackKeyClose(UiPart& popup) {
  UiBackButtonNode& node = popup.GetObject().GetOrAdd<UiBackButtonNode>();
  for (Widget* widget : popup.DeclaredWidgets()) {
    if (widget->GetKind() == Widget::Kind::Button) node.backTargetObj = &widget->GetObject();
  }
}

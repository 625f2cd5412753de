#include "engine/ui/kit.h"

#include <algorithm>

#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/layout.h"

namespace Kit {
namespace {
Sprite SpriteNamed(Object& object, std::string_view name) {
  return object.GetApp().assets.LoadSprite(name.find('|') == name.npos ? "Ui|" + std::string(name) : std::string(name));
}

template <class T>
T& AddScrolling(Object& parent, std::string_view name) {
  Object& object = AddPanel(parent, name, Panel::Inset);
  object.area.size = {700, 420};
  object.Add<Mask>();
  T& scroll = object.Add<T>();
  scroll.content = &object.NewChild("Content");
  scroll.content->area = {{0, 1}, {1, 1}, {0.5f, 1}, {}, {0, 0}};
  // The soft halves of two shadows that lie upon the edges. They show once it is known that more follows.
  constexpr float kShade = 110;
  constexpr Color kUnseen{1, 1, 1, 0};
  scroll.moreBefore =
      &AddDrawing(object, "MoreBefore", "shadow", {{0, 1}, {1, 1}, {0.5f, 0.5f}, {0, 16}, {60, kShade}}, kUnseen);
  scroll.moreAfter =
      &AddDrawing(object, "MoreAfter", "shadow", {{0, 0}, {1, 0}, {0.5f, 0.5f}, {0, -16}, {60, kShade}}, kUnseen);
  return scroll;
}
}  // namespace

Object& AddImage(Object& parent, std::string_view name, std::string_view sprite, const Color& color) {
  Object& object = parent.NewChild(name);
  ImageWidget& image = object.Add<ImageWidget>();
  if (!sprite.empty()) image.sprite = SpriteNamed(object, sprite);
  image.color = color;
  image.SetNativeSize();
  return object;
}

Object& AddDrawing(Object& parent, std::string_view name, std::string_view sprite, const Area& area,
                   const Color& color) {
  Object& object = AddImage(parent, name, sprite, color);
  object.area = area;
  object.Get<ImageWidget>()->touchable = false;
  return object;
}

Object& AddSprite(Object& parent, std::string_view name, std::string_view sprite, Vec2f place) {
  Object& object = AddImage(parent, name, sprite);
  object.area.position = place;
  object.Get<ImageWidget>()->touchable = false;
  return object;
}

Object& AddPanel(Object& parent, std::string_view name, Panel panel) {
  constexpr const char* kSprites[] = {"panel", "inset", "tip"};
  Object& object = AddImage(parent, name, kSprites[int(panel)]);
  if (!object.Get<ImageWidget>()->sprite) object.Get<ImageWidget>()->color = kBackground;
  object.area.size = {600, 400};
  return object;
}

Object& AddText(Object& parent, std::string_view name, std::string_view text, float size, const Color& color) {
  Object& object = parent.NewChild(name);
  TextWidget& widget = object.Add<TextWidget>();
  widget.text = text;
  widget.color = color;
  widget.style.size = size;
  widget.style.fitDownTo = std::max(size * 0.7f, kSmallText);  // what is smaller can't be read on a phone
  object.area.size = {400, size * 1.5f};
  return object;
}

Object& AddButton(Object& parent, std::string_view name, std::string_view text, Look look) {
  Object& object = AddImage(parent, name);
  object.area.size = {280, 84};
  if (!text.empty()) {
    Object& label = AddText(object, "Text", text);
    label.area = Area::Fill(18);
    label.area.position.y = 4;  // the sprites have a thicker lower edge
    label.Get<TextWidget>()->style.bold = true;
  }
  SetLook(object.Add<ButtonWidget>(), look);
  return object;
}

void SetLook(ButtonWidget& button, Look look) {
  Object& object = button.GetObject();
  const bool accent = look == Look::Accent;
  const Sprite pressed = SpriteNamed(object, accent ? "buttonGoldDown" : "buttonDown");
  if (button.pressedSprite.name == pressed.name) return;  // a finger may be on it
  object.Get<ImageWidget>()->sprite = SpriteNamed(object, accent ? "buttonGold" : "button");
  button.pressedSprite = pressed;
  if (const Weak<Object> label = object.Find("Text")) {
    label->Get<TextWidget>()->color = accent ? kBackground : kBright;
  }
}

Object& AddSlider(Object& parent, std::string_view name) {
  Object& object = parent.NewChild(name);
  object.area.size = {420, kRowHeight};
  // Invisible, so that a finger needn't hit the thin bar.
  object.Add<ImageWidget>().color = {1, 1, 1, 0};
  Object& way = AddImage(object, "Way", "sliderBack");
  way.area = {{0, 0.5f}, {1, 0.5f}, {0.5f, 0.5f}, {}, {-44, 18}};
  Object& fill = AddImage(way, "Fill", "bar", kAccent);
  fill.area = {{0, 0}, {0, 1}, {0, 0.5f}, {3, 0}, {-6, -6}};
  Object& handle = AddImage(way, "Handle", "handle");
  handle.area.size = {44, 44};
  SliderWidget& slider = object.Add<SliderWidget>();
  slider.fill = &fill;
  slider.handle = &handle;
  slider.SetValueQuietly(0);
  return object;
}

Object& AddToggle(Object& parent, std::string_view name, std::string_view text) {
  Object& object = parent.NewChild(name);
  object.area.size = {text.empty() ? kRowHeight : 360, kRowHeight};
  object.Add<ImageWidget>().color = {1, 1, 1, 0};
  Object& box = AddImage(object, "Box", "toggle");
  box.area = Area::At({0, 0.5f}, {8, 0}, {48, 48});
  Object& mark = AddImage(box, "Mark", "toggleOn");
  mark.area = Area::Fill();
  if (!text.empty()) {
    Object& label = AddText(object, "Text", text);
    label.area = {{0, 0}, {1, 1}, {0.5f, 0.5f}, {34, 0}, {-84, 0}};
    label.Get<TextWidget>()->style.across = TextStyle::Across::Left;
  }
  ToggleWidget& toggle = object.Add<ToggleWidget>();
  toggle.mark = &mark;
  toggle.SetOnQuietly(false);
  return object;
}

Object& AddTextField(Object& parent, std::string_view name, std::string_view placeholder) {
  Object& object = AddImage(parent, name, "input");
  object.area.size = {520, 72};
  object.Add<Mask>();
  Object& label = AddText(object, "Text", "");
  label.area = Area::Fill(20);
  label.Get<TextWidget>()->style.across = TextStyle::Across::Left;
  TextFieldWidget& field = object.Add<TextFieldWidget>();
  field.label = label.Get<TextWidget>();
  field.placeholder = placeholder;
  return object;
}

Object& AddDropDown(Object& parent, std::string_view name) {
  Object& object = AddImage(parent, name, "input");
  object.area.size = {420, 72};
  Object& label = AddText(object, "Text", "");
  label.area = {{0, 0}, {1, 1}, {0.5f, 0.5f}, {-18, 0}, {-76, 0}};
  label.Get<TextWidget>()->style.across = TextStyle::Across::Left;
  Object& arrow = AddImage(object, "Arrow", "down", kQuiet);
  arrow.area = Area::At({1, 0.5f}, {-18, 0}, {32, 32});
  object.Add<DropDownWidget>().label = label.Get<TextWidget>();
  return object;
}

Object& AddScroll(Object& parent, std::string_view name) {
  return AddScrolling<ScrollWidget>(parent, name).GetObject();
}
Object& AddList(Object& parent, std::string_view name) {
  ListWidget& list = AddScrolling<ListWidget>(parent, name);
  list.spacing = 10;
  list.marginStart = list.marginEnd = list.marginSide = 14;
  return list.GetObject();
}

}  // namespace Kit

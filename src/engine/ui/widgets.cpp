#include "engine/ui/widgets.h"

#include <algorithm>

#include "base/log.h"
#include "engine/app.h"
#include "engine/ui/kit.h"

void Widgets::BindWidgets(Object& root) {
  std::vector<Widget*> missing;
  for (Widget* widget : widgets_) {
    Weak<Object> object = root.Find(widget->Name());
    if (!object && widget->Name().find('/') == std::string::npos) object = root.FindDeep(widget->Name());
    if (object) {
      widget->Bind(*object);
    } else {
      missing.push_back(widget);
    }
  }
  if (!missing.empty()) BuildWidgets(root, missing);
}

// ---------------------------------------------------------------------------------------------------------------------
// The kinds

void Text::Bind(Object& object) {
  ComponentWidget::Bind(object);
  if (!text_.empty()) Set(text_);
}
Object& Text::Build(Object& parent, std::string_view name) { return Kit::AddText(parent, name, text_); }

void Picture::Bind(Object& object) {
  ComponentWidget::Bind(object);
  if (!sprite_.empty()) Set(object.GetApp().assets.LoadSprite(sprite_));
}
Object& Picture::Build(Object& parent, std::string_view name) {
  Object& object = Kit::AddImage(parent, name);
  object.Get<ImageWidget>()->keepShape = true;
  return object;
}

void Button::SetText(std::string_view text) {
  const std::vector<TextWidget*> labels = GetObject().GetInChildren<TextWidget>(true);
  if (!labels.empty()) labels.front()->text = text;
}
void Button::Bind(Object& object) {
  ComponentWidget::Bind(object);
  if (!text_.empty()) SetText(text_);
  (*this)->onClick = onClick_;
}
Object& Button::Build(Object& parent, std::string_view name) {
  return Kit::AddButton(parent, name, text_.empty() ? Name() : text_);
}

void Slider::Bind(Object& object) {
  ComponentWidget::Bind(object);
  if (onChange_) (*this)->onChange = onChange_;
}
Object& Slider::Build(Object& parent, std::string_view name) { return Kit::AddSlider(parent, name); }

void Toggle::Bind(Object& object) {
  ComponentWidget::Bind(object);
  if (onChange_) (*this)->onChange = onChange_;
}
Object& Toggle::Build(Object& parent, std::string_view name) {
  return Kit::AddToggle(parent, name, text_.empty() ? Name() : text_);
}

void TextField::Bind(Object& object) {
  ComponentWidget::Bind(object);
  if (!placeholder_.empty()) (*this)->placeholder = placeholder_;
}
Object& TextField::Build(Object& parent, std::string_view name) {
  return Kit::AddTextField(parent, name, placeholder_);
}

Object& DropDown::Build(Object& parent, std::string_view name) { return Kit::AddDropDown(parent, name); }
Object& Scroll::Build(Object& parent, std::string_view name) { return Kit::AddScroll(parent, name); }
Object& BuildListView(Object& parent, std::string_view name) { return Kit::AddList(parent, name); }

Object& BuildRow(Object& list) {
  Object& row = list.NewChild("Row");
  row.SetActive(false);
  row.area = {{0, 1}, {1, 1}, {0.5f, 1}, {}, {0, 96}};
  return row;
}

void ApplyLayout(Object& root, const JsonValue& layout) {
  for (const auto& [path, values] : layout.Members()) {
    Weak<Object> object = root.Find(path);
    if (!object) object = root.FindDeep(path);
    if (!object) {
      Log::Warning("a layout places {0}, which {1} doesn't have", path, root.Path());
      continue;
    }
    Fields::Read(*object, values);
    for (const JsonValue& component : values["components"].Items()) {
      const ComponentClass* type = ComponentClass::Named(component["class"].Text());
      if (!type) continue;
      const auto& all = object->Components();
      const auto known = std::ranges::find_if(all, [&](const auto& c) { return &c->Class() == type; });
      Fields::Read(known == all.end() ? object->Add(*type) : **known, component, root);
    }
  }
}

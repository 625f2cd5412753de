#include "engine/ui/widgets.h"

#include <algorithm>

#include "base/guard.h"
#include "base/log.h"
#include "base/nearest.h"
#include "base/text.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "engine/ui/layout.h"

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

void PlainText::Bind(Object& object) {
  Text::Bind(object);
  (*this)->style.rich = false;
}

// No tag begins with a carriage return, and none is ever drawn.
std::string Plain(std::string_view text) {
  std::string plain;
  for (const char letter : text) {
    plain += letter;
    if (letter == '<') plain += '\r';
  }
  return plain;
}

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

void ProgressBar::Bind(Object& object) {
  Slider::Bind(object);
  SliderWidget& slider = **this;
  slider.interactable = false;
  if (!slider.handle) return;
  slider.handle->SetActive(false);
  slider.handle->Parent()->area.size.x = 0;
}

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

Object& BuildRow(Object& list, bool hasCard) {
  Object& row = list.NewChild("Row");
  row.SetActive(false);
  row.area = {{0, 1}, {1, 1}, {0.5f, 1}, {}, {0, 96}};
  if (!hasCard) {  // what is seen doesn't fill it, but a finger between is on it, too
    const Weak<ImageWidget> back = list.Get<ImageWidget>();
    ImageWidget& clear = row.Add<ImageWidget>();
    clear.color.a = 0;
    clear.touchable = back && back->touchable;
    return row;
  }
  Object& card = Kit::AddImage(row, "card", "card");
  card.area = Area::Fill();
  card.Add<LayoutSize>().ignore = true;
  return row;
}

void SayNothingIsThere(Object& list, bool isEmpty, std::string_view text) {
  Weak<Object> word = list.Find("Nothing");
  if (!isEmpty) {
    if (word) word->SetActive(false);
    return;
  }
  if (!word) {
    word = &Kit::AddText(list, "Nothing", {}, Kit::kText);
    word->area = Area::Fill(12);
  }
  word->Get<TextWidget>()->text = text.empty() && Kit::wordForNothing ? Kit::wordForNothing() : std::string(text);
  word->SetActive(true);
}

namespace {
constexpr std::pair<std::string_view, Vec2f> kPoints[] = {
    {"topLeft", {0, 1}},    {"top", {0.5f, 1}},       {"topRight", {1, 1}},
    {"left", {0, 0.5f}},    {"middle", {0.5f, 0.5f}}, {"right", {1, 0.5f}},
    {"bottomLeft", {0, 0}}, {"bottom", {0.5f, 0}},    {"bottomRight", {1, 0}}};
constexpr std::pair<std::string_view, Color> kColors[] = {
    {"accent", Kit::kAccent}, {"bright", Kit::kBright}, {"quiet", Kit::kQuiet}, {"dark", Kit::kBackground}};

template <class T, std::size_t kSize>
const T* FindNamed(const std::pair<std::string_view, T> (&all)[kSize], std::string_view name) {
  const auto found = std::ranges::find(all, name, &std::pair<std::string_view, T>::first);
  return found == std::end(all) ? nullptr : &found->second;
}

void SetTextLook(TextWidget& text, std::string_view words) {
  for (const std::string_view word : Split(words, ' ')) {
    if (const Color* color = FindNamed(kColors, word)) {
      text.color = *color;
    } else if (word == "left") {
      text.style.across = TextStyle::Across::Left;
    } else if (word == "right") {
      text.style.across = TextStyle::Across::Right;
    } else if (word == "high") {
      text.style.down = TextStyle::Down::Top;
    } else if (word == "bold") {
      text.style.bold = true;
    } else if (word == "edged") {
      text.style.outline = 3;
    } else if (const float size = ToFloat(word); size > 0) {
      text.style.size = size;
    } else {
      throw std::invalid_argument(Format("a layout knows no text that is {0}", word));
    }
  }
}

void ApplyShortForms(Object& object, const JsonValue& values) {
  const auto number = [](const JsonValue& list, int i) { return static_cast<float>(list[i].Number()); };
  if (const JsonValue& at = values["at"]; at.IsList()) {
    const Vec2f* point = FindNamed(kPoints, at[0].Text());
    if (!point) throw std::invalid_argument(Format("a layout knows no place {0}", at[0].Text()));
    const Vec2f middle{0.5f, 0.5f}, place{number(at, 1), number(at, 2)}, size{number(at, 3), number(at, 4)};
    object.area = {*point, *point, middle, place + (middle - *point) * size, size};
  }
  if (const JsonValue& fill = values["fill"]; fill.IsList()) {
    const float left = number(fill, 0), top = number(fill, 1), right = number(fill, 2), bottom = number(fill, 3);
    object.area = Area::Fill();
    object.area.position = {(left - right) / 2, (bottom - top) / 2};
    object.area.size = {-left - right, -top - bottom};
  }
  if (const std::string_view look = values["look"].Text(); !look.empty()) {
    Kit::SetLook(*object.Get<ButtonWidget>(), look == "accent" ? Kit::Look::Accent : Kit::Look::Normal);
  }
  if (const JsonValue& text = values["text"]; text.IsText()) {
    for (TextWidget* widget : object.GetInChildren<TextWidget>(true)) SetTextLook(*widget, text.Text());
  }
}

// The way may begin anywhere below the root.
Weak<Object> FindPart(Object& root, std::string_view path) {
  if (Weak<Object> object = root.Find(path)) return object;
  const std::size_t slash = path.find('/');
  const Weak<Object> start = root.FindDeep(path.substr(0, slash));
  return start && slash != path.npos ? start->Find(path.substr(slash + 1)) : start;
}

void AddNames(const Object& place, std::vector<std::string_view>& names) {
  for (const Object* child : place.Children()) {
    names.push_back(child->name);
    AddNames(*child, names);
  }
}

// What could have stood where the way ends: the name that is nearest, or those that lie there.
std::string PartsBeside(Object& root, std::string_view path) {
  Object* place = &root;
  for (std::size_t slash; (slash = path.find('/')) != path.npos; path.remove_prefix(slash + 1)) {
    const Weak<Object> next = FindPart(*place, path.substr(0, slash));
    if (!next) break;
    place = next.get();
  }
  std::vector<std::string_view> below;
  AddNames(*place, below);
  if (const std::string_view nearest = Nearest(path.substr(0, path.find('/')), below); !nearest.empty())
    return std::string(nearest);
  std::string names;
  for (const Object* child : place->Children()) names.append(names.empty() ? "" : ", ").append(child->name);
  return names;
}

void ApplyPart(Object& root, Object& object, const JsonValue& values) {
  ApplyShortForms(object, values);
  Fields::Read(object, values);
  for (const JsonValue& component : values["components"].Items()) {
    const std::string& name = component["class"].Text();
    const ComponentClass* type = ComponentClass::Named(name);
    if (!type) throw std::invalid_argument(Format("there is no component {0}", name));
    const auto& all = object.Components();
    const auto known = std::ranges::find_if(all, [&](const auto& c) { return &c->Class() == type; });
    Fields::Read(known == all.end() ? object.Add(*type) : **known, component, root);
  }
}
}  // namespace

void ApplyLayout(Object& root, const JsonValue& layout) {
  for (const auto& [path, values] : layout.Members()) {
    if (const Weak<Object> object = FindPart(root, path)) {
      Guard(Format("the layout of {0} in {1}", path, root.Path()),
            [&, &values = values] { ApplyPart(root, *object, values); });
    } else {
      Log::Warning("a layout places {0}, which {1} doesn't have; it has {2}", path, root.Path(),
                   PartsBeside(root, path));
    }
  }
}

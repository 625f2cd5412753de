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

void Button::SetText(std::string text) {
  for (TextWidget* label : GetObject().GetInChildren<TextWidget>(true)) {
    label->text = std::move(text);
    return;
  }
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

// ---------------------------------------------------------------------------------------------------------------------
// The arrangement

namespace {
constexpr float kHeadHeight = 96, kFootHeight = 92, kMargin = 36, kGapInRow = 16;

bool NameHas(const Widget& widget, std::string_view part) {
  std::string name = LowerCase(AssetName(widget.Name()));
  return name.find(part) != name.npos;
}

bool IsWayOut(const Widget& widget) {
  return widget.GetKind() == Widget::Kind::Button &&
         (NameHas(widget, "close") || NameHas(widget, "back") || NameHas(widget, "exit"));
}

// Makes the object below the nodes that the widget's name tells, each as large as the one around it, so that places
// are the same as in the root.
Object& Make(Object& root, Widget& widget) {
  Object* parent = &root;
  std::string_view rest = widget.Name();
  for (size_t slash; (slash = rest.find('/')) != rest.npos; rest.remove_prefix(slash + 1)) {
    const std::string_view step = rest.substr(0, slash);
    Weak<Object> next = parent->Find(step);
    if (!next) {
      next = &parent->NewChild(step);
      next->area = Area::Fill();
    }
    parent = next.get();
  }
  Object& object = widget.Build(*parent, rest);
  widget.Bind(object);
  return object;
}

// A rectangle counted from the upper left corner of the root.
void Put(Object& object, const Rect& box) {
  object.area = {{0, 1}, {0, 1}, {0.5f, 0.5f}, {box.Center().x, -box.Center().y}, box.Size()};
}

// Fills a rectangle with equal cells, in as few columns as their height allows.
void PutInGrid(const std::vector<Object*>& objects, const Rect& room, float cellHeight, float gap) {
  if (objects.empty()) return;
  const int count = int(objects.size());
  const int rows = std::max(1, int((room.height + gap) / (cellHeight + gap)));
  const int columns = (count + rows - 1) / rows;
  const float width = (room.width - gap * float(columns - 1)) / float(columns);
  for (int i = 0; i < count; ++i) {
    Put(*objects[i],
        {room.x + float(i / rows) * (width + gap), room.y + float(i % rows) * (cellHeight + gap), width, cellHeight});
  }
}

// A small round button in the corner, whatever it looked like.
void MakeWayOut(Object& button, const Rect& room) {
  button.DestroyChildren();
  const auto sprite = [&](std::string_view name) { return button.GetApp().assets.LoadSprite(name); };
  button.Get<ImageWidget>()->sprite = sprite("Ui|buttonRound");
  button.Get<ButtonWidget>()->pressedSprite = sprite("Ui|buttonRoundDown");
  Put(button, {room.Max().x - 76, room.y - 8, 84, 84});
  Kit::AddImage(button, "Cross", "close").area.size = {44, 44};
}

void PutInLine(const std::vector<Object*>& objects, const Rect& room, float gap) {
  if (objects.empty()) return;
  const float width = (room.width - gap * float(objects.size() - 1)) / float(objects.size());
  for (size_t i = 0; i < objects.size(); ++i) {
    Put(*objects[i], {room.x + float(i) * (width + gap), room.y, width, room.height});
  }
}
}  // namespace

void BuildWidgets(Object& root, const std::vector<Widget*>& missing) {
  Vec2f size = root.Size();
  if (size.x < 1 || size.y < 1) root.SetSize(size = {1000, 700});

  Object *title = nullptr, *wayOut = nullptr;
  std::vector<Object*> body, lists, buttons;
  for (Widget* widget : missing) {
    const Widget::Kind kind = widget->GetKind();
    Object& object = Make(root, *widget);
    if (!title && kind == Widget::Kind::Text && NameHas(*widget, "title")) {
      title = &object;
    } else if (!wayOut && IsWayOut(*widget)) {
      wayOut = &object;
    } else if (kind == Widget::Kind::Button) {
      buttons.push_back(&object);
    } else if (kind == Widget::Kind::List) {
      lists.push_back(&object);
    } else if (kind == Widget::Kind::Node) {
      object.area = Area::Fill();
    } else {
      body.push_back(&object);
    }
  }

  // A row: everything side by side.
  if (size.y < 2 * kHeadHeight) {
    for (auto* group : {&lists, &buttons}) body.insert(body.end(), group->begin(), group->end());
    if (title) body.insert(body.begin(), title);
    if (wayOut) body.push_back(wayOut);
    return PutInLine(body, {kGapInRow, kGapInRow / 2, size.x - 2 * kGapInRow, size.y - kGapInRow}, kGapInRow);
  }

  Rect room{kMargin, kMargin, size.x - 2 * kMargin, size.y - 2 * kMargin};
  if (title || wayOut) {
    if (title) {
      Put(*title, {room.x + 100, room.y - 8, room.width - 200, kHeadHeight - 16});
      title->Get<TextWidget>()->style.size = 46;
      title->Get<TextWidget>()->style.bold = true;
      title->Get<TextWidget>()->color = Kit::kAccent;
    }
    if (wayOut) MakeWayOut(*wayOut, room);
    room.y += kHeadHeight;
    room.height -= kHeadHeight;
  }
  // What the screen is there for stands out; where there are many buttons, none is.
  if (!buttons.empty() && buttons.size() <= 3) Kit::SetLook(*buttons[0]->Get<ButtonWidget>(), Kit::Look::Accent);
  if (!buttons.empty()) {
    constexpr int kInLine = 6;
    const int lines = (int(buttons.size()) + kInLine - 1) / kInLine;
    for (int line = lines - 1; line >= 0; --line) {
      const auto first = buttons.begin() + line * kInLine;
      const std::vector<Object*> these(first, std::min(first + kInLine, buttons.end()));
      const float width = std::min(room.width, float(these.size()) * (340 + Kit::kGap) - Kit::kGap);
      room.height -= kFootHeight;
      PutInLine(these, {room.Center().x - width / 2, room.y + room.height + 8, width, kFootHeight - 8}, Kit::kGap);
    }
    room.height -= Kit::kGap;
  }
  if (!lists.empty()) {
    Rect rest = room;
    if (!body.empty()) {
      const bool wide = room.width > 1.2f * room.height;
      if (wide) {
        room.width = room.width * 0.4f - Kit::kGap;
        rest = {room.Max().x + Kit::kGap, rest.y, rest.width - room.width - Kit::kGap, rest.height};
      } else {
        room.height = std::min(room.height * 0.5f, float(body.size()) * (Kit::kRowHeight + 12));
        rest = {rest.x, room.Max().y + Kit::kGap, rest.width, rest.height - room.height - Kit::kGap};
      }
    }
    PutInLine(lists, rest, Kit::kGap);
  }
  float height = Kit::kRowHeight + 8;
  // Many widgets: lower rows before more than four columns.
  while (height > 34 && int(body.size()) > 4 * int((room.height + 12) / (height + 12))) height -= 6;
  PutInGrid(body, room, height, 12);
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

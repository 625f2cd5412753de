#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/replacements.h"
#include "base/type_name.h"
#include "engine/ui/controls.h"
#include "engine/ui/graphics.h"
#include "engine/ui/scroll.h"

// The widgets of a screen, panel or row, declared as its members and bound by name to the objects of its template:
//
//   class RenamePanel : public Component, public Widgets {
//    public:
//     Text      title{*this, "title", "A new name"};
//     TextField name{*this, "name", "Your name"};
//     Button    accept{*this, "accept", "Accept", &RenamePanel::Accept};
//
//     void OnCreate() override { BindWidgets(GetObject()); }
//     void Accept() { title.Set("Hello, " + name->Value()); }
//   };
//
// A name is looked for below the object, depth first; "Top/title" tells the way. What the template doesn't have is
// built, in a tidy arrangement that follows from the kinds and order of the declarations; see BuildWidgets.

class Widget;

class Widgets {
 public:
  const std::vector<Widget*>& DeclaredWidgets() const { return widgets_; }

  // Until then all widgets are empty, and using one throws.
  void BindWidgets(Object& root);

 protected:
  Widgets() = default;
  Widgets(const Widgets&) = delete;
  ~Widgets() = default;

 private:
  friend class Widget;
  std::vector<Widget*> widgets_;  // in the order of their declaration
};

// Any object by name. The kinds below also know its component: title->style, volume->SetValue(3).
class Widget {
 public:
  enum class Kind { Node, Text, Picture, Button, Control, Tabs, List, Panel };

  Widget(Widgets& owner, std::string_view name, Kind kind = Kind::Node) : kind_(kind), name_(name) {
    owner.widgets_.push_back(this);
  }
  Widget(const Widget&) = delete;
  virtual ~Widget() = default;

  const std::string& Name() const { return name_; }
  Kind GetKind() const { return kind_; }
  Object& GetObject() const { return *object_; }
  void Show(bool shown = true) { object_->SetActive(shown); }
  void Hide() { Show(false); }
  bool Shown() const { return object_->ActiveSelf(); }

  // For whoever binds screens by itself.
  virtual void Bind(Object& object) { object_ = &object; }
  virtual Object& Build(Object& parent, std::string_view name) { return parent.NewChild(name); }

 private:
  Kind kind_;
  std::string name_;
  Weak<Object> object_;
};
using Node = Widget;

template <class T>
class ComponentWidget : public Widget {
 public:
  using Widget::Widget;
  T* operator->() const { return &*component_; }
  T& operator*() const { return *component_; }

  void Bind(Object& object) override {
    Widget::Bind(object);
    component_ = &object.GetOrAdd<T>();
  }

 private:
  Weak<T> component_;
};

// A part of the screen that is a component with widgets of its own: a page, a sub-view. Pages that are built share one
// place, where the screen shows one at a time.
//
//   PanelOf<SkillPage> skills{*this, "skills"};
template <class T>
class PanelOf : public ComponentWidget<T> {
 public:
  PanelOf(Widgets& owner, std::string_view name) : ComponentWidget<T>(owner, name, Widget::Kind::Panel) {}
};

template <class Screen>
inline const Replacements::Known kHasWidgets{TypeName<Screen>()};

// How a declaration names what a finger does: a method of the screen, with or without arguments, or any function. A
// script can replace it as "Screen.widget". A widget that outlives its screen tells nobody.
template <class Screen, class Method, class... Arguments>
std::function<void(Arguments...)> Listener(Screen& screen, std::string_view widget, Method method) {
  return [screen = Weak<Screen>(&screen), widget = std::string(widget), method](Arguments... arguments) {
    if (!screen) return;
    const auto call = [&] {
      if constexpr (std::is_invocable_v<Method, Screen&, Arguments...>) {
        std::invoke(method, *screen, arguments...);
      } else {
        std::invoke(method, *screen);
      }
    };
    if (const auto* replaced = Replacements::Find(kHasWidgets<Screen>.owner, widget)) {
      (*replaced)(Args(), call);
    } else {
      call();
    }
  };
}

class Text : public ComponentWidget<TextWidget> {
 public:
  Text(Widgets& owner, std::string_view name, std::string text = {})
      : ComponentWidget(owner, name, Kind::Text), text_(std::move(text)) {}

  void Set(std::string_view text) { (*this)->text = text; }

  void Bind(Object& object) override;
  Object& Build(Object& parent, std::string_view name) override;

 private:
  std::string text_;  // that it shows at first; none: the template's
};

// What other players wrote: their names, notices, chat lines. Its markup is shown as it stands, not obeyed.
class PlainText : public Text {
 public:
  using Text::Text;
  void Bind(Object& object) override;
};
// The same for a part of another text: Format(Lang::Friend::Accept.Get(), Plain(friend.name)).
std::string Plain(std::string_view text);

class Picture : public ComponentWidget<ImageWidget> {
 public:
  Picture(Widgets& owner, std::string_view name, std::string sprite = {})
      : ComponentWidget(owner, name, Kind::Picture), sprite_(std::move(sprite)) {}

  void Set(const Sprite& sprite) { (*this)->sprite = sprite; }

  void Bind(Object& object) override;
  Object& Build(Object& parent, std::string_view name) override;

 private:
  std::string sprite_;
};

class Button : public ComponentWidget<ButtonWidget> {
 public:
  template <class Screen, class Method>
  Button(Screen& screen, std::string_view name, Method onClick) : Button(screen, name, std::string(), onClick) {}
  template <class Screen, class Method>
  Button(Screen& screen, std::string_view name, std::string text, Method onClick)
      : ComponentWidget(screen, name, Kind::Button),
        text_(std::move(text)),
        onClick_(Listener<Screen, Method, const PointerEvent&>(screen, name, onClick)) {}

  void SetText(std::string_view text);  // of the text inside

  void Bind(Object& object) override;
  Object& Build(Object& parent, std::string_view name) override;

 private:
  std::string text_;
  std::function<void(const PointerEvent&)> onClick_;
};

class Slider : public ComponentWidget<SliderWidget> {
 public:
  Slider(Widgets& owner, std::string_view name) : ComponentWidget(owner, name, Kind::Control) {}
  template <class Screen, class Method>
  Slider(Screen& screen, std::string_view name, Method onChange)
      : ComponentWidget(screen, name, Kind::Control),
        onChange_(Listener<Screen, Method, float>(screen, name, onChange)) {}

  void Bind(Object& object) override;
  Object& Build(Object& parent, std::string_view name) override;

 private:
  std::function<void(float)> onChange_;
};

// Only shows how much there is: no finger moves it, and the bar takes the whole width.
class ProgressBar : public Slider {
 public:
  using Slider::Slider;
  void Bind(Object& object) override;
};

class Toggle : public ComponentWidget<ToggleWidget> {
 public:
  Toggle(Widgets& owner, std::string_view name, std::string text = {})
      : ComponentWidget(owner, name, Kind::Control), text_(std::move(text)) {}
  template <class Screen, class Method>
  Toggle(Screen& screen, std::string_view name, std::string text, Method onChange)
      : ComponentWidget(screen, name, Kind::Control),
        text_(std::move(text)),
        onChange_(Listener<Screen, Method, bool>(screen, name, onChange)) {}

  void Bind(Object& object) override;
  Object& Build(Object& parent, std::string_view name) override;

 private:
  std::string text_;
  std::function<void(bool)> onChange_;
};

class TextField : public ComponentWidget<TextFieldWidget> {
 public:
  TextField(Widgets& owner, std::string_view name, std::string placeholder = {})
      : ComponentWidget(owner, name, Kind::Control), placeholder_(std::move(placeholder)) {}

  void Bind(Object& object) override;
  Object& Build(Object& parent, std::string_view name) override;

 private:
  std::string placeholder_;
};

class DropDown : public ComponentWidget<DropDownWidget> {
 public:
  DropDown(Widgets& owner, std::string_view name) : ComponentWidget(owner, name, Kind::Control) {}
  Object& Build(Object& parent, std::string_view name) override;
};

class Scroll : public ComponentWidget<ScrollWidget> {
 public:
  Scroll(Widgets& owner, std::string_view name) : ComponentWidget(owner, name, Kind::List) {}
  Object& Build(Object& parent, std::string_view name) override;
};

Object& BuildListView(Object& parent, std::string_view name);
Object& BuildRow(Object& list, bool hasCard);  // an empty one, as wide as the list
void SayNothingIsThere(Object& list, bool isEmpty, std::string_view text);

// Rows have a card behind them, but for low ones, which are lines of a text, and classes that say no.
template <class Row>
constexpr bool HasCard(float height) {
  if constexpr (requires { Row::kHasCard; }) return Row::kHasCard;
  return height >= 70;
}

// A long list whose rows are components of one class, each with widgets of its own. The template has a row as the
// child "Row" of the list; a class without one gets its rows built.
//
//   RowList<FriendRow> friends{*this, "friends"};
//   friends.Show(count, [this](FriendRow& row, int i) { row.name.Set(friendNames_[i]); });
template <class Row>
class RowList : public ComponentWidget<ListWidget>, private ListSource {
 public:
  RowList(Widgets& owner, std::string_view name, float rowSize = 96)
      : ComponentWidget(owner, name, Kind::List), rowSize_(rowSize) {}

  std::string emptyText;  // what it says without any rows; else the client's word for it

  using Widget::Show;
  // `fill` is called for each row that comes into sight, as long as the list shows these rows.
  void Show(int count, std::function<void(Row&, int)> fill, float position = 0) {
    count_ = count;
    fill_ = std::move(fill);
    (*this)->SetSource(this);
    (*this)->Reload(position);
    SayNothingIsThere(this->GetObject(), count == 0, emptyText);
  }

  // What the list shows now. It stays where it stands, and each row keeps its cell. `fill` reads only what a Renew
  // writes, for it is called later, too: for rows that come into sight, and once a finger has left the list.
  void Renew(int count, std::function<void(Row&, int)> fill) {
    count_ = count;
    fill_ = std::move(fill);
    (*this)->SetSource(this);
    (*this)->Renew();
    SayNothingIsThere(this->GetObject(), count == 0, emptyText);
  }

  Object& Build(Object& parent, std::string_view name) override { return BuildListView(parent, name); }

 protected:
  // The row of which all others are copies.
  Object& Template() {
    if (template_) return *template_;
    Object& list = (*this)->GetObject();
    template_ = list.Find("Row");
    if (!template_) template_ = &BuildRow(list, HasCard<Row>(rowSize_));
    template_->SetActive(false);
    template_->template GetOrAdd<Row>();
    return *template_;
  }
  void Fill(Object& view, int row) { fill_(*view.template Get<Row>(), row); }

 private:
  int RowCount(ListWidget&) override { return count_; }
  float RowSize(ListWidget&, int) override { return rowSize_; }
  Object& RowView(ListWidget& list, int row) override {
    Object& view = list.TakeView(Template());
    Fill(view, row);
    return view;
  }
  void FillAgain(ListWidget&, int row, Object& view) override { Fill(view, row); }

  int count_ = 0;
  float rowSize_;
  std::function<void(Row&, int)> fill_;
  Weak<Object> template_;
};

// Builds widgets that a template lacks. Titles and the way out stand on top, tabs below them, texts, pictures and
// controls in columns, lists beside them with all the room that is left, buttons in a line at the bottom. A root that
// stretches with its parent is a page, whose heading begins at the left; others are cards with a title plate. In a low
// rectangle, as rows have, everything stands in one line. All become direct children of `root` (or of the nodes that
// their names tell), whose size they are fitted to.
void BuildWidgets(Object& root, const std::vector<Widget*>& missing);

// Lays a table of changes over a tree, whoever built it: by the way to an object fields of its own, and under
// "components" those of its components.
//
//   {"title": {"scale": [2, 2, 1]}, "Top/icon": {"components": [{"class": "ImageWidget", "sprite": "Ui|star"}]}}
//
// What almost every line says has a short form:
//
//   "at": ["topLeft", 48, -64, 360, 44]   the point of the parent on which it hangs, the way from there, its size; it
//                                         turns and grows around its middle
//   "fill": [48, 122, 48, 110]            fills the parent but for these margins: left, top, right, bottom
//   "text": "32 bold left accent"         of all texts in it: size, bold, edged (upon the world); left, right, high (at
//                                         the upper edge); a colour of the kit: accent, bright, quiet, dark
//   "look": "accent"                      of a button that matters most; "normal" of one that doesn't
void ApplyLayout(Object& root, const JsonValue& layout);

#include "engine/ui/controls.h"

#include <algorithm>
#include <cmath>

#include "base/guard.h"
#include "base/text.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"

REGISTER_COMPONENT(ButtonWidget, &ButtonWidget::Press);
REGISTER_COMPONENT(SliderWidget);
REGISTER_COMPONENT(ToggleGroup);
REGISTER_COMPONENT(ToggleWidget);
REGISTER_COMPONENT(DropDownWidget);
REGISTER_COMPONENT(TextFieldWidget);

bool Control::Interactable() const {
  if (!interactable) return false;
  for (const Object* object = &GetObject(); object; object = object->Parent().get()) {
    if (const Weak<CanvasGroup> group = object->Get<CanvasGroup>(); group && !group->interactable) return false;
  }
  return true;
}

bool Control::Takes(PointerEvent::Kind kind) const {
  using enum PointerEvent::Kind;
  return kind == Click || kind == Down || kind == Up || kind == Enter || kind == Exit;
}

void Control::OnPointer(const PointerEvent& event) {
  using enum PointerEvent::Kind;
  if (event.kind == Enter || event.kind == Exit) hovered_ = event.kind == Enter;
  if (event.kind == Down || event.kind == Up) pressed_ = event.kind == Down;
  if (!Interactable()) return;
  Work(event);
}

void Control::OnEnable() {
  pressed_ = hovered_ = false;
  ShowState();
}

void Control::OnLateFrame() { ShowState(); }

void Control::ShowState() {
  const Weak<ImageWidget> image = Get<ImageWidget>();
  if (!image) return;
  const bool works = Interactable(), pressed = works && pressed_;
  const float pale = pressed_ ? 0.36f : 0.5f;  // a refused touch is seen, too
  image->light = !works ? pale : pressed ? 0.82f : hovered_ ? 1.12f : 1;
  // Between frames others may give the image another sprite, which then is its own.
  if (!pressedSprite) return;
  if (pressed && image->sprite.name != pressedSprite.name) ownSprite_ = std::exchange(image->sprite, pressedSprite);
  if (!pressed && image->sprite.name == pressedSprite.name) image->sprite = ownSprite_;
}

void Control::Describe(Fields& fields) {
  fields("interactable", interactable)("pressedSprite", pressedSprite)("sound", sound);
}

// ---------------------------------------------------------------------------------------------------------------------

void ButtonWidget::Work(const PointerEvent& event) {
  if (event.kind != PointerEvent::Click) return;
  const Weak<ButtonWidget> self = this;
  const auto listener = onClick;  // it may be replaced, or end with the button, while it runs
  if (listener) listener(event);
  if (!self || operation.empty()) return;
  for (Object* object = &GetObject(); object; object = object->Parent().get()) {
    for (Component* component : object->GetAll<Component>()) {
      if (const Operation found = component->FindOperation(operation)) return found(Args());
    }
  }
  Log::Warning("the button {0} finds no operation {1}", GetObject().Path(), operation);
}

void ButtonWidget::Describe(Fields& fields) {
  Control::Describe(fields);
  fields("operation", operation);
}

// ---------------------------------------------------------------------------------------------------------------------

// One that only shows progress leaves the finger to the button or list around it.
bool SliderWidget::Takes(PointerEvent::Kind kind) const {
  using enum PointerEvent::Kind;
  return interactable && (Control::Takes(kind) || kind == BeginDrag || kind == Drag || kind == EndDrag);
}

void SliderWidget::SetValue(float value) {
  const float before = value_;
  SetValueQuietly(value);
  if (value_ != before && onChange) onChange(value_);
}

void SliderWidget::SetValueQuietly(float value) {
  if (wholeNumbers) value = std::round(value);
  value_ = std::clamp(value, minimum, std::max(minimum, maximum));
  const float share = maximum > minimum ? (value_ - minimum) / (maximum - minimum) : 0;
  if (fill) fill->area.anchorMax.x = share;
  if (handle) handle->area.anchorMin.x = handle->area.anchorMax.x = share;
}

void SliderWidget::OnEnable() {
  Control::OnEnable();
  SetValueQuietly(value_);
}

void SliderWidget::OnLateFrame() {
  Control::OnLateFrame();
  if (handle) handle->SetActive(interactable);
}

void SliderWidget::Work(const PointerEvent& event) {
  using enum PointerEvent::Kind;
  if (event.kind == Down || event.kind == Drag) {
    // The value follows the finger along the way that the handle can go.
    const Object& way = handle ? *handle->Parent() : GetObject();
    const Rect area = way.Rectangle();
    const float share = (Interface::ScreenToLocal(way, event.position).x - area.x) / std::max(1.0f, area.width);
    SetValue(Mix(minimum, maximum, std::clamp(share, 0.0f, 1.0f)));
  }
  if (event.kind == Up && onRelease) onRelease(value_);
}

void SliderWidget::Describe(Fields& fields) {
  Control::Describe(fields);
  fields("minimum", minimum)("maximum", maximum)("wholeNumbers", wholeNumbers)("value", value_);
  fields("fill", fill)("handle", handle);
}

// ---------------------------------------------------------------------------------------------------------------------

void ToggleWidget::SetOnQuietly(bool on) {
  on_ = on;
  if (mark) mark->SetActive(on);
  if (!group) return;
  const Weak<ToggleWidget> before = group->chosen_;
  if (on && before && before.get() != this) {
    group->chosen_ = this;
    before->SetOn(false);
  }
  if (on) group->chosen_ = this;
  if (!on && before.get() == this) group->chosen_ = {};
}

void ToggleWidget::SetOn(bool on) {
  if (on == on_) return;
  SetOnQuietly(on);
  if (onChange) onChange(on);
}

void ToggleWidget::OnEnable() {
  Control::OnEnable();
  SetOnQuietly(on_);
}

void ToggleWidget::Work(const PointerEvent& event) {
  if (event.kind != PointerEvent::Click) return;
  if (on_ && group && !group->canBeEmpty) return;
  SetOn(!on_);
}

void ToggleWidget::Describe(Fields& fields) {
  Control::Describe(fields);
  fields("on", on_)("mark", mark)("group", group);
}

// ---------------------------------------------------------------------------------------------------------------------

void DropDownWidget::SetOptions(std::vector<std::string> options) {
  options_ = std::move(options);
  SetValueQuietly(value_);
}

void DropDownWidget::SetValueQuietly(int option) {
  value_ = std::clamp(option, 0, std::max(0, int(options_.size()) - 1));
  if (label) label->text = options_.empty() ? "" : options_[value_];
}

void DropDownWidget::SetValue(int option) {
  const int before = value_;
  SetValueQuietly(option);
  if (value_ != before && onChange) onChange(value_);
}

void DropDownWidget::Work(const PointerEvent& event) {
  if (event.kind == PointerEvent::Click) list_ ? Close() : Open();
}

void DropDownWidget::Open() {
  GetApp().interface.focus = this;
  // In front of everything, and behind the rows a layer that closes the list when a finger goes elsewhere.
  Object& cover = GetObject().NewChild("Options");
  list_ = &cover;
  Canvas& canvas = cover.Add<Canvas>();
  canvas.ownOrder = true;
  canvas.layer = SortingLayer::Warn;
  cover.area = Area::Fill();
  ClickListener& elsewhere = cover.Add<ClickListener>();
  elsewhere.onClick = [this](const PointerEvent&) { Close(); };
  Object& screen = Kit::AddImage(cover, "Elsewhere", {}, Color{0, 0, 0, 0});
  screen.area.size = Canvas::kDesignSize * 4;

  // What doesn't fit above the display's lower edge is scrolled to.
  const float height = GetObject().Size().y, whole = height * float(options_.size());
  const float below = Interface::ScreenRectangle(GetObject()).y / Canvas::Unit(GetApp().renderer.ScreenSize());
  Object& list = Kit::AddPanel(cover, "List");
  list.area = {{0, 0}, {1, 0}, {0.5f, 1}, {0, -6}, {0, std::min(whole + 16, below - 12)}};
  Object& view = list.NewChild("View");
  view.area = Area::Fill(8);
  view.Add<Mask>();
  Object& rows = view.NewChild("Rows");
  rows.area = {{0, 1}, {1, 1}, {0.5f, 1}, {}, {0, whole}};
  ScrollWidget& scroll = view.Add<ScrollWidget>();
  scroll.content = &rows;
  scroll.SetOffset({0, height * (float(value_) + 0.5f) - view.Size().y / 2});  // what is chosen can be seen
  for (int i = 0; i < int(options_.size()); ++i) {
    Object& row = Kit::AddText(rows, "Option" + std::to_string(i), options_[i], Kit::kSmallText);
    row.area = {{0, 1}, {1, 1}, {0.5f, 1}, {0, -height * float(i)}, {0, height}};
    const Weak<TextWidget> text = row.Get<TextWidget>();
    text->touchable = true;
    if (i == value_) text->color = Kit::kAccent;
    row.Add<ClickListener>().onClick = [this, i](const PointerEvent&) {
      Close();
      SetValue(i);
    };
  }
}

void DropDownWidget::Close() {
  if (!list_) return;
  list_->Destroy();
  if (HasFocus()) GetApp().interface.focus = {};
}

bool DropDownWidget::HasFocus() const { return GetApp().interface.focus.get() == this; }

// The back key takes the focus away, as from a text field.
void DropDownWidget::OnFrame() {
  if (list_ && !HasFocus()) Close();
}

void DropDownWidget::Describe(Fields& fields) {
  Control::Describe(fields);
  fields("label", label)("options", options_)("value", value_);
}

// ---------------------------------------------------------------------------------------------------------------------

namespace {
// Those that a finger could touch, as one reads them.
std::vector<TextFieldWidget*> FieldsInReach(const App& app) {
  std::vector<TextFieldWidget*> fields;
  for (const auto& root : app.scenes.Roots()) {
    for (TextFieldWidget* field : root->GetInChildren<TextFieldWidget>()) {
      if (field->Interactable() && app.interface.CanTouch(field->GetObject())) fields.push_back(field);
    }
  }
  std::ranges::stable_sort(fields, {}, [](const TextFieldWidget* field) {
    const Vec2f place = Interface::ScreenRectangle(field->GetObject()).Center();
    return std::pair(-std::round(place.y), place.x);
  });
  return fields;
}

// To the next field, or with -1 to the one before. Not in this very frame: there the key would lead on from that, too.
Routine LeadOn(const TextFieldWidget& from, int steps) {
  co_await EndOfFrame();
  const std::vector<TextFieldWidget*> fields = FieldsInReach(from.GetApp());
  const auto here = std::ranges::find(fields, &from);
  if (here == fields.end() || from.GetApp().interface.focus) co_return;
  const std::ptrdiff_t count = std::ssize(fields);
  fields[(here - fields.begin() + steps + count) % count]->Focus();
}

// Before that letter, or behind the last one. It takes no room, so nothing moves when it blinks.
void ShowCaret(TextWidget& label, bool isOn, size_t letter) {
  Object& text = label.GetObject();
  Weak<Object> caret = text.Find("Caret");
  if (isOn && !caret) caret = &Kit::AddDrawing(text, "Caret", {}, {}, Kit::kBright);
  if (caret) caret->SetActive(isOn);
  if (!isOn) return;
  TextLayout layout = label.Layout();
  if (layout.letters.empty()) layout = label.GetApp().fonts.Layout("|", label.style, text.Rectangle());
  const bool isBehind = letter >= layout.letters.size();
  const Letter& beside = isBehind ? layout.letters.back() : layout.letters[letter];
  constexpr float kBelowLine = 0.2f, kHeight = 1.05f, kWidth = 3;  // the first two are shares of the letters' size
  const float side = isBehind ? 0 : letter > 0 ? 0.5f : 1;         // it touches no letter at either end
  const Vec2f foot = beside.place + Vec2f{isBehind ? beside.advance : 0, -kBelowLine * beside.size};
  caret->area = {text.area.pivot, text.area.pivot, {side, 0}, foot, {kWidth, kHeight * beside.size}};
}
}  // namespace

void TextFieldWidget::SetValue(std::string value) {
  value_ = limit > 0 ? std::string(CutToUtf16Length(value, limit)) : std::move(value);
  caret_ = value_.size();
  ShowValue();
}

void TextFieldWidget::Focus() {
  GetApp().interface.focus = this;
  editing_ = true;
  caret_ = value_.size();
}

bool TextFieldWidget::Focused() const { return GetApp().interface.focus.get() == this; }

void TextFieldWidget::Work(const PointerEvent& event) {
  if (event.kind == PointerEvent::Click) Focus();
}

void TextFieldWidget::OnEnable() {
  Control::OnEnable();
  ShowValue();
}

void TextFieldWidget::OnDisable() {
  if (Focused()) GetApp().interface.focus = {};
  editing_ = false;
}

void TextFieldWidget::OnFrame() {
  if (Focused()) Edit();
  if (editing_ && !Focused()) EndEdit();
  if (label) ShowValue();
}

void TextFieldWidget::Edit() {
  const Input& input = GetApp().input;
  const auto before = [&](size_t at) {
    while (at > 0 && (value_[--at] & 0xc0) == 0x80) continue;
    return at;
  };
  const auto after = [&](size_t at) {
    while (at < value_.size() && (value_[++at] & 0xc0) == 0x80) continue;
    return std::min(at, value_.size());
  };
  const std::string old = value_;
  for (const int key : input.Pressed()) {
    if (key == kKeyLeft) caret_ = before(caret_);
    if (key == kKeyRight) caret_ = after(caret_);
    if (key == kKeyHome) caret_ = 0;
    if (key == kKeyEnd) caret_ = value_.size();
    if (key == kKeyDelete) value_.erase(caret_, after(caret_) - caret_);
    if (key == kKeyBackspace) {
      const size_t start = before(caret_);
      value_.erase(start, caret_ - start);
      caret_ = start;
    }
  }
  if (!input.Typed().empty()) {
    const int room = limit > 0 ? std::max(0, limit - Utf16Length(value_)) : INT32_MAX;
    const std::string_view typed = CutToUtf16Length(input.Typed(), room);
    value_.insert(caret_, typed);
    caret_ += typed.size();
  }
  if (value_ != old && onChange) onChange(value_);
  const int leaving[] = {kKeyEnter, kKeyTab, kKeyBackTab};
  if (std::ranges::any_of(leaving, [&input](int key) { return input.WasPressed(key); })) GetApp().interface.focus = {};
}

void TextFieldWidget::EndEdit() {
  editing_ = false;
  if (onEndEdit) onEndEdit(value_);
  const Input& input = GetApp().input;
  const int steps = int(input.WasPressed(kKeyTab)) - int(input.WasPressed(kKeyBackTab));
  if (steps != 0) StartRoutine(LeadOn(*this, steps));
}

void TextFieldWidget::ShowValue() {
  if (!label) return;
  const std::string composed = Focused() ? GetApp().input.Composed() : std::string();
  const auto shown = [&](std::string_view part) {
    return password ? std::string(size_t(Utf16Length(part)), '*') : std::string(part);
  };
  const std::string_view value = value_;
  const std::string before = shown(value.substr(0, caret_)) + shown(composed);
  const std::string typed = before + shown(value.substr(caret_));
  label->style.rich = false;
  label->text = typed.empty() ? placeholder : typed;
  label->color = typed.empty() ? Kit::kQuiet.WithAlpha(0.7f) : Kit::kBright;
  const bool isOn = Focused() && std::fmod(GetApp().clock.realTime, 1.0) < 0.6;
  ShowCaret(*label, isOn, size_t(std::ranges::count_if(before, [](char byte) { return (byte & 0xc0) != 0x80; })));
}

void TextFieldWidget::Describe(Fields& fields) {
  Control::Describe(fields);
  fields("label", label)("placeholder", placeholder)("password", password)("limit", limit)("value", value_);
}

#include "engine/ui/interface.h"

#include <gmock/gmock.h>

#include <limits>

#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "engine/ui/layout.h"
#include "engine/ui/widgets.h"
#include "test_app.h"

using testing::ElementsAre;

namespace {
// Notes the events that it takes.
class Listening final : public PointerListener {
 public:
  bool drags = true;
  std::vector<std::string> events;

  void Describe(Fields& fields) override { fields("drags", drags); }
  bool Takes(PointerEvent::Kind kind) const override {
    using enum PointerEvent::Kind;
    const bool isDrag = kind == BeginDrag || kind == Drag || kind == EndDrag;
    return isDrag ? drags : kind != Enter && kind != Exit && kind != Scroll;
  }
  void OnPointer(const PointerEvent& event) override {
    constexpr const char* kNames[] = {"enter", "exit", "down", "up", "click", "begin", "drag", "end", "drop", "scroll"};
    if (event.kind == PointerEvent::Drag && !events.empty() && events.back() == "drag") return;
    events.push_back(kNames[event.kind]);
    if (event.kind == PointerEvent::Click && event.dragging) events.back() += " while dragging";
  }
};

// The screen has 1280 x 720 pixels, the canvas 1920 x 1080 units.
struct OnScreen : testing::Test {
  OnScreen() : canvas(app.scenes.New("Canvas")) {
    canvas.Add<Canvas>();
    app.Steps(1);
  }
  void Drag(Vec2f from, Vec2f to, int finger = 1) {
    app.input.TouchDown(finger, from);
    app.Steps(1);
    for (int i = 1; i <= 4; ++i) {
      if (to != from) app.input.TouchMove(finger, Mix(from, to, float(i) / 4));
      app.Steps(1);
    }
    app.input.TouchUp(finger, to);
    app.Steps(1);
  }
  void Tap(const Object& object) {
    const Vec2f place = Interface::ScreenRectangle(object).Center();
    Drag(place, place);
  }
  TestApp app;
  Object& canvas;
};

TEST_F(OnScreen, ATouchGoesThroughItsEventsInOrder) {
  Object& panel = Kit::AddPanel(canvas, "Panel");
  Listening& listener = panel.Add<Listening>();
  Drag({640, 360}, {640, 360});
  EXPECT_THAT(listener.events, ElementsAre("down", "up", "click"));
  listener.events.clear();
  Drag({640, 360}, {700, 360});
  EXPECT_THAT(listener.events, ElementsAre("down", "begin", "drag", "up", "click while dragging", "drop", "end"));
  listener.events.clear();
  Drag({640, 360}, {1270, 360});  // ends elsewhere
  EXPECT_THAT(listener.events, ElementsAre("down", "begin", "drag", "up", "end"));
}

TEST_F(OnScreen, ATapBetweenTwoFramesIsNotLost) {
  Listening& listener = Kit::AddPanel(canvas, "Panel").Add<Listening>();
  app.input.TouchDown(1, {640, 360});
  app.input.TouchUp(1, {640, 360});
  app.input.TouchDown(2, {650, 360});
  app.Steps(1);
  app.Steps(1);
  EXPECT_EQ(app.input.Touches().size(), 2u);  // the one that ended is still listed
  EXPECT_EQ(app.input.FindTouch(1)->phase, Touch::Phase::Ended);
  app.Steps(1);
  EXPECT_EQ(app.input.Touches().size(), 1u);
  EXPECT_THAT(listener.events, ElementsAre("down", "up", "click", "down"));
}

TEST_F(OnScreen, TheTopmostTouchableGraphicGetsTheTouch) {
  Object &below = Kit::AddPanel(canvas, "Below"), &above = Kit::AddPanel(canvas, "Above");
  const auto hit = [&] { return app.interface.At({640, 360}).get(); };
  EXPECT_EQ(hit(), &above);
  above.SetAsFirstSibling();
  EXPECT_EQ(hit(), &below);
  Canvas& own = above.Add<Canvas>();
  own.ownOrder = true;
  own.order = 1;
  EXPECT_EQ(hit(), &above);
  above.Add<CanvasGroup>().touchable = false;
  EXPECT_EQ(hit(), &below);
  below.SetActive(false);
  EXPECT_EQ(hit(), nullptr);
  // A mask hides from the finger, too.
  Object& window = canvas.NewChild("Window");
  window.area.size = {100, 100};
  window.Add<Mask>();
  Kit::AddPanel(window, "Inside");
  EXPECT_TRUE(hit());
  EXPECT_FALSE(app.interface.At({740, 360}));
}

struct NumberRow final : Component {
  int number = -1;
};

struct Numbers final : ListSource {
  int count = 10'000;
  Object* row = nullptr;
  int made = 0;
  int RowCount(ListWidget&) override { return count; }
  float RowSize(ListWidget&, int index) override { return 50 + float(index % 2) * 50; }
  Object& RowView(ListWidget& list, int index) override {
    Object& view = list.TakeView(*row);
    view.Get<NumberRow>()->number = index;
    ++made;
    return view;
  }
};

struct InAList : OnScreen {
  InAList() : object(Kit::AddList(canvas, "List")), list(*object.Get<ListWidget>()) {
    object.area.size = {600, 600};
    numbers.row = &Kit::AddPanel(object, "Row");
    numbers.row->Add<NumberRow>();
    numbers.row->Add<Listening>().drags = false;
    numbers.row->SetActive(false);
    list.spacing = list.marginStart = list.marginEnd = 0;
    list.SetSource(&numbers);
    list.Reload();
  }
  int First() const { return list.VisibleRows().front()->Get<NumberRow>()->number; }
  int Last() const { return list.VisibleRows().back()->Get<NumberRow>()->number; }
  Object& object;
  ListWidget& list;
  Numbers numbers;
};

TEST_F(InAList, OnlyVisibleRowsHaveViews) {
  EXPECT_EQ(list.RowCount(), 10'000);
  EXPECT_EQ(First(), 0);
  EXPECT_EQ(Last(), 7);
  list.Reload(1);
  EXPECT_EQ(Last(), 9999);
  list.JumpTo(5000, {.listOffset = 0.5f, .rowOffset = 0.5f});
  EXPECT_NEAR(list.ScrollPosition(), 5000 * 75 + 25 - 300, 1);
  const int children = list.content->ChildCount();
  for (int i = 0; i < 300; ++i) list.SetScrollPosition(float(i) * 700);
  EXPECT_LE(list.content->ChildCount(), children + 2);  // views were used again

  const int made = numbers.made;
  app.Steps(5);
  EXPECT_EQ(numbers.made, made);
  numbers.count = 0;
  list.Reload(1);
  EXPECT_TRUE(list.VisibleRows().empty());
}

TEST_F(InAList, AnEndlessWindowShowsEveryRowSoThatAllCanBeMeasured) {
  numbers.count = 30;
  object.SetSize({600, std::numeric_limits<float>::max()});
  list.Reload(0);
  EXPECT_EQ(list.VisibleRows().size(), 30u);
  object.SetSize({600, 600});
  list.Reload(1);
  EXPECT_EQ(Last(), 29);
}

TEST_F(InAList, ADragOnARowMovesTheListAndDoesNotClickTheRow) {
  const Weak<Listening> row = list.VisibleRows()[5]->Get<Listening>();
  const Vec2f place = Interface::ScreenRectangle(row->GetObject()).Center();
  Drag(place, place);
  EXPECT_THAT(row->events, ElementsAre("down", "up", "click"));
  row->events.clear();
  Drag(place, place + Vec2f{0, 100});
  EXPECT_THAT(row->events, ElementsAre("down", "up", "drop"));
  EXPECT_GT(list.ScrollPosition(), 100);
  // Pulled beyond its start, it comes back.
  list.Reload();
  Drag({640, 500}, {640, 300});
  EXPECT_LT(list.ScrollPosition(), 0);
  app.Steps(120);
  EXPECT_NEAR(list.ScrollPosition(), 0, 0.01f);
  // Also if its page closes under the finger and opens again.
  app.input.TouchDown(1, {640, 500});
  app.Steps(1);
  app.input.TouchMove(1, {640, 300});
  app.Steps(2);
  object.SetActive(false);
  app.input.TouchUp(1, {640, 300});
  app.Steps(1);
  object.SetActive(true);
  app.Steps(120);
  EXPECT_NEAR(list.ScrollPosition(), 0, 0.01f);
}

TEST_F(OnScreen, ControlsTellChangesButNotQuietOnes) {
  std::vector<std::string> heard;
  Object &slider = Kit::AddSlider(canvas, "Slider"), &one = Kit::AddToggle(canvas, "One"),
         &two = Kit::AddToggle(canvas, "Two");
  slider.area.position.y = 200;
  one.area.position.x = -200;
  ToggleGroup& group = canvas.Add<ToggleGroup>();
  one.Get<ToggleWidget>()->group = two.Get<ToggleWidget>()->group = &group;
  one.Get<ToggleWidget>()->onChange = [&](bool on) { heard.push_back(on ? "one" : "not one"); };
  two.Get<ToggleWidget>()->onChange = [&](bool on) { heard.push_back(on ? "two" : "not two"); };
  slider.Get<SliderWidget>()->onChange = [&](float) { heard.push_back("slid"); };

  slider.Get<SliderWidget>()->SetValueQuietly(0.2f);
  one.Get<ToggleWidget>()->SetOnQuietly(true);
  EXPECT_THAT(heard, ElementsAre());
  Tap(slider);
  EXPECT_NEAR(slider.Get<SliderWidget>()->Value(), 0.5f, 0.01f);
  Tap(two);
  EXPECT_THAT(heard, ElementsAre("slid", "not one", "two"));
  Tap(two);  // the last one stays on
  EXPECT_TRUE(two.Get<ToggleWidget>()->On());
}

TEST_F(OnScreen, TextFieldsTakeWhatIsTyped) {
  TextFieldWidget& field = *Kit::AddTextField(canvas, "Name").Get<TextFieldWidget>();
  field.limit = 4;
  std::string ended;
  field.onEndEdit = [&](const std::string& value) { ended = value; };
  app.input.Type("lost");
  app.Steps(1);
  Tap(field.GetObject());
  app.input.Type("安娜abc");
  app.Steps(1);
  EXPECT_EQ(field.Value(), "安娜ab");
  for (const int key : {int(kKeyHome), int(kKeyRight), int(kKeyBackspace)}) app.input.KeyDown(key);
  app.Steps(1);
  EXPECT_EQ(field.Value(), "娜ab");
  int backs = 0;
  app.interface.onBack = [&] { ++backs; };
  app.input.KeyDown(kKeyBack);
  app.input.KeyUp(kKeyBack);
  app.Steps(1);
  EXPECT_EQ(ended, "娜ab");
  EXPECT_EQ(backs, 0);
  app.Steps(1);
  app.input.KeyDown(kKeyBack);
  app.Steps(1);
  EXPECT_EQ(backs, 1);
}

TEST_F(OnScreen, AnEmptyFieldSaysWhatItIsForBesideItsCursor) {
  TextFieldWidget& field = *Kit::AddTextField(canvas, "Field", "Password").Get<TextFieldWidget>();
  field.password = true;
  Object& text = field.label->GetObject();
  const auto caret = [&] {
    for (int i = 0; i < 60 && !(text.Find("Caret") && text.Find("Caret")->Active()); ++i) app.Steps(1);  // it blinks
    return text.Find("Caret")->area.position.x;
  };
  Tap(field.GetObject());
  const float start = caret();
  EXPECT_EQ(field.label->text, "Password");
  EXPECT_NEAR(start, text.Rectangle().x, 1);
  app.input.Type("안나");
  app.Steps(1);
  const float end = caret();
  EXPECT_EQ(field.label->text, "**");
  app.input.KeyDown(kKeyLeft);
  app.Steps(1);
  EXPECT_NEAR(caret(), (start + end) / 2, 1);
}

TEST_F(OnScreen, AButtonSwitchedOffByItsGroupDoesNothing) {
  Object& panel = canvas.NewChild("Panel");
  Object& button = Kit::AddButton(panel, "Button", "Press");
  int clicks = 0;
  button.Get<ButtonWidget>()->onClick = [&](const PointerEvent&) { ++clicks; };
  Tap(button);
  panel.Add<CanvasGroup>().interactable = false;
  Tap(button);
  EXPECT_EQ(clicks, 1);
}

TEST_F(OnScreen, TheSecondHalfOfADoubleTapIsNotForWhatHasOpened) {
  const Vec2f place{640, 360};
  std::vector<std::string> clicked;
  const auto add = [&](const std::string& name, const std::function<void()>& then) {
    Kit::AddPanel(canvas, name).Add<ClickListener>().onClick = [&clicked, name, then](const PointerEvent& event) {
      clicked.push_back(name + (event.isSecond ? " twice" : ""));
      then();
    };
  };
  add("page", [&] { add("box", [&] { canvas.Find("box")->Destroy(); }); });
  Drag(place, place);
  Drag(place, place);
  EXPECT_THAT(clicked, ElementsAre("page"));
  app.Steps(30);
  Drag(place, place);
  EXPECT_THAT(clicked, ElementsAre("page", "box"));
  // Who goes on tapping is heard, and the same button may be meant twice.
  clicked.clear();
  add("next", [] {});
  for (int i = 0; i < 6; ++i) Drag(place, place);
  EXPECT_THAT(clicked, ElementsAre("next", "next twice"));
}

TEST_F(OnScreen, AFingerThatJustMissesAButtonMeansIt) {
  Listening& row = Kit::AddPanel(canvas, "Row").Add<Listening>();
  row.GetObject().area.size = {600, 200};
  Object &small = Kit::AddButton(row.GetObject(), "Small", ""), &neighbour = Kit::AddButton(canvas, "Neighbour", "");
  small.area = neighbour.area = Area::At({0.5f, 0.5f}, {}, {48, 48});
  neighbour.area.position = {60, 0};
  const Vec2f middle{640, 360};  // two thirds of a pixel are a unit
  const auto hit = [&](Vec2f units) { return app.interface.At(middle + units * (2.0f / 3)).get(); };
  EXPECT_EQ(hit({0, 50}), &small) << "though the row could be clicked, too";
  EXPECT_EQ(hit({0, 54}), &row.GetObject());
  EXPECT_EQ(hit({28, 0}), &small) << "it is nearer";
  EXPECT_EQ(hit({38, 0}), &neighbour);
  // What else can be touched there comes first.
  Object& cell = Kit::AddImage(canvas, "Cell");
  cell.area = Area::At({0.5f, 0.5f}, {0, 70}, {60, 60});
  cell.SetAsFirstSibling();
  row.GetObject().Get<ImageWidget>()->touchable = false;
  EXPECT_EQ(hit({0, 45}), &small);
  cell.Add<ClickListener>();
  EXPECT_EQ(hit({0, 45}), &cell);
}

TEST_F(OnScreen, ABarThatOnlyShowsProgressLeavesTheTouchToTheButtonAroundIt) {
  Object& button = Kit::AddButton(canvas, "Points", "");
  Object& bar = Kit::AddSlider(button, "bar");
  bar.Get<SliderWidget>()->interactable = false;
  int clicks = 0;
  button.Get<ButtonWidget>()->onClick = [&](const PointerEvent&) { ++clicks; };
  Tap(bar);
  EXPECT_EQ(clicks, 1);
}

TEST_F(OnScreen, WhateverDoesSomethingIsHeard) {
  std::vector<std::string> heard;
  app.interface.playSound = [&](std::string_view sound) { heard.emplace_back(sound); };
  Object& button = Kit::AddButton(canvas, "Button", "Press");
  Tap(button);
  button.Get<ButtonWidget>()->interactable = false;
  Tap(button);
  Object& cell = Kit::AddImage(canvas, "Cell");
  cell.area.size = {100, 100};
  ClickListener& listener = cell.Add<ClickListener>();
  Tap(cell);
  app.Steps(30);  // else it would be the second half of a double tap
  listener.onClick = [](const PointerEvent&) {};
  listener.sound = kBackSound;
  Tap(cell);
  EXPECT_THAT(heard, ElementsAre(kClickSound, "Common/Music/Ui/Deny", kBackSound));
}

TEST_F(OnScreen, RebuildingALayoutGivesFinalSizesAtOnce) {
  Object& message = Kit::AddPanel(canvas, "Message");
  message.area.size = {300, 0};
  message.Add<FitContent>();
  LineLayout& line = message.Add<LineLayout>();
  line.vertical = true;
  line.padding = {10, 10, 10, 10};
  line.spacing = {0, 5};
  Kit::AddText(message, "Name", "Ann");
  Object& text = Kit::AddText(message, "Text", "A long message that needs more than one line to say what it says.");
  Kit::AddText(message, "Hidden", "Hidden").SetActive(false);
  RebuildLayout(message);
  EXPECT_GT(text.Size().y, 60);
  EXPECT_NEAR(message.Size().y, message.Find("Name")->Size().y + text.Size().y + 25, 0.01f);
  EXPECT_EQ(text.Size().x, 280);
}

// ---------------------------------------------------------------------------------------------------------------------

class Panel final : public Component, public Widgets {
 public:
  Text title{*this, "title", "Rename"};
  Text inside{*this, "Top/inside"};
  Button accept{*this, "accept", "Accept", &Panel::Accept};
  Button other{*this, "other", [](Panel& panel) { panel.accepted += 10; }};
  int accepted = 0;

  void OnCreate() override { BindWidgets(GetObject()); }
  void Accept() { ++accepted; }
};

TEST_F(OnScreen, DeclaredWidgetsBindToTheTemplateAndTheRestIsBuilt) {
  Object& root = canvas.NewChild("Panel");
  root.area.size = {900, 700};
  Object& known = Kit::AddText(root.NewChild("Deep"), "title", "old");
  Panel& panel = root.Add<Panel>();
  EXPECT_EQ(&panel.title.GetObject(), &known);
  EXPECT_EQ(panel.title->text, "Rename");
  EXPECT_EQ(root.Find("Top/inside").get(), &panel.inside.GetObject());
  Tap(panel.accept.GetObject());
  Tap(panel.other.GetObject());
  EXPECT_EQ(panel.accepted, 11);

  // A copy has widgets of its own.
  Object& copy = app.scenes.Copy(root, &canvas);
  copy.Get<Panel>()->title.Set("Copy");
  EXPECT_EQ(panel.title->text, "Rename");

  JsonValue layout;
  ASSERT_TRUE(ReadJson(R"({"accept": {"size": [50, 60], "components": [{"class": "ImageWidget", "color": "#102030"}]},
                           "nobody": {}})",
                       layout));
  ApplyLayout(root, layout);
  EXPECT_EQ(panel.accept.GetObject().Size(), (Vec2f{50, 60}));
  EXPECT_EQ(panel.accept.GetObject().Get<ImageWidget>()->color, Color::Hex(0x102030));
}

class PagedScreen final : public Component, public Widgets {
 public:
  Text title{*this, "title"};
  PanelOf<Panel> first{*this, "first"};
  PanelOf<Panel> second{*this, "second"};
  void OnCreate() override { BindWidgets(GetObject()); }
};

TEST_F(OnScreen, PanelsBuildTheirWidgetsInTheRoomThatTheirScreenGivesThem) {
  Object& root = canvas.NewChild("Screen");
  root.area.size = {1600, 900};
  PagedScreen& screen = root.Add<PagedScreen>();
  EXPECT_EQ(screen.first.GetObject().area, screen.second.GetObject().area);
  const Rect outer = Interface::ScreenRectangle(screen.first.GetObject());
  const Rect button = Interface::ScreenRectangle(screen.first->accept.GetObject());
  EXPECT_GT(button.width, 50);
  EXPECT_EQ(outer.Intersection(button), button);
  screen.second.Hide();
  Tap(screen.first->accept.GetObject());
  EXPECT_EQ(screen.first->accepted, 1);
}
}  // namespace

#include <algorithm>

#include "engine/app.h"
#include "engine/ui/kit.h"
#include "engine/ui/widgets.h"

namespace {
constexpr float kHeadHeight = 96, kFootHeight = 92, kMargin = 36, kGapInRow = 16;
constexpr float kTabHeight = 84, kRowButton = 220;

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
  // A panel builds its own widgets when it is active, and needs its size for that.
  if (widget.GetKind() == Widget::Kind::Panel) object.SetActive(false);
  widget.Bind(object);
  return object;
}

// A rectangle counted from the upper left corner of the root.
void Put(Object& object, const Rect& box) {
  object.area = {{0, 1}, {0, 1}, {0.5f, 0.5f}, {box.Center().x, -box.Center().y}, box.Size()};
}

// Hangs an object that was put there on a point of its parent, so that it keeps to it when a layout changes the size.
void Pin(Object& object, Vec2f point) {
  object.area.position += (object.area.anchorMin - point) * object.Parent()->Size();
  object.area.anchorMin = object.area.anchorMax = point;
}

// Keeps its distance from the upper and lower edge instead of its height.
void StretchDown(Object& object) {
  const float height = object.Parent()->Size().y;
  object.area.anchorMin.y = 0;
  object.area.position.y += height / 2;
  object.area.size.y -= height;
}

// Fills a rectangle with equal cells, column by column, in as few columns as their height allows.
void PutInGrid(const std::vector<Object*>& objects, const Rect& room, float lowest, float gap) {
  if (objects.empty()) return;
  const int count = int(objects.size());
  const int fitting = std::max(1, int((room.height + gap) / (lowest + gap)));
  const int columns = (count + fitting - 1) / fitting, rows = (count + columns - 1) / columns;
  const Vec2f step{(room.width + gap) / float(columns),
                   std::min((room.height + gap) / float(rows), 1.4f * lowest + gap)};
  for (int i = 0; i < count; ++i) {
    Put(*objects[i],
        {room.x + float(i / rows) * step.x, room.y + float(i % rows) * step.y, step.x - gap, step.y - gap});
  }
}

// A small round button, whatever it looked like.
void MakeWayOut(Object& button, const Rect& place, std::string_view sign) {
  button.DestroyChildren();
  const auto sprite = [&](std::string_view name) { return button.GetApp().assets.LoadSprite(name); };
  button.Get<ImageWidget>()->sprite = sprite("Ui|buttonRound");
  button.Get<ButtonWidget>()->pressedSprite = sprite("Ui|buttonRoundDown");
  button.Get<ButtonWidget>()->sound = kBackSound;
  Put(button, place);
  Kit::AddImage(button, "Cross", sign).area.size = {44, 44};
}

// Pictures are squares, and buttons may have a width of their own. All others share what is left of the line.
void PutInLine(const std::vector<Object*>& objects, const Rect& room, float gap, float buttonWidth = 0) {
  const auto ownWidth = [&](const Object* object) {
    const Weak<ImageWidget> image = object->Get<ImageWidget>();
    return image && image->keepShape ? room.height : object->Get<ButtonWidget>() ? buttonWidth : 0;
  };
  float left = room.width - gap * float(objects.size() - 1), sharing = 0;
  for (const Object* object : objects) {
    left -= ownWidth(object);
    sharing += ownWidth(object) == 0;
  }
  float x = room.x;
  for (Object* object : objects) {
    const float width = ownWidth(object) > 0 ? ownWidth(object) : left / sharing;
    Put(*object, {x, room.y, width, room.height});
    x += width + gap;
  }
}

// What was built for a screen, by where it goes, and the room that is left for the rest.
struct Arrangement {
  Rect room;
  bool isPage = false;
  Object *title = nullptr, *wayOut = nullptr, *tabs = nullptr;
  std::vector<Object*> pictures{}, body{}, lists{}, panels{}, buttons{};

  void Add(Object& object, const Widget& widget) {
    switch (widget.GetKind()) {
      case Widget::Kind::Node:
        if (object.area == Area()) object.area = Area::Fill();  // others know their place
        return;
      case Widget::Kind::Picture:
        return pictures.push_back(&object);
      case Widget::Kind::List:
        return lists.push_back(&object);
      case Widget::Kind::Panel:
        return panels.push_back(&object);
      case Widget::Kind::Control:
        return body.push_back(&object);
      case Widget::Kind::Tabs:
        if (tabs) return body.push_back(&object);
        tabs = &object;
        return;
      case Widget::Kind::Text:
        if (title || LowerCase(AssetName(widget.Name())) != "title") return body.push_back(&object);
        title = &object;
        return;
      case Widget::Kind::Button:
        if (wayOut || !IsWayOut(widget)) return buttons.push_back(&object);
        wayOut = &object;
        return;
    }
  }

  void PlaceAsRow() {
    std::vector<Object*> line;
    for (const auto& group : {pictures, {title}, body, {tabs}, lists, panels, buttons, {wayOut}}) {
      std::ranges::copy_if(group, std::back_inserter(line), [](const Object* object) { return object != nullptr; });
    }
    PutInLine(line, {room.x + kGapInRow, room.y + kGapInRow / 2, room.width - 2 * kGapInRow, room.height - kGapInRow},
              kGapInRow, kRowButton);
    if (room.width < 2 * room.height) return;  // a cell
    // Whose row it is can be read down the list.
    const auto name = std::ranges::find_if(line, [](Object* object) { return bool(object->Get<TextWidget>()); });
    if (name != line.end()) (*name)->Get<TextWidget>()->style.across = TextStyle::Across::Left;
  }

  void PlaceAsScreen() {
    room = {kMargin, kMargin, room.width - 2 * kMargin, room.height - 2 * kMargin};
    isPage ? PlaceHeading() : PlaceHead();
    if (title || wayOut) TakeFromTop(kHeadHeight);
    if (tabs) {
      Put(*tabs, {room.x, room.y, room.width, kTabHeight});
      TakeFromTop(kTabHeight + Kit::kGap);
    }
    PlaceButtons();
    if (body.size() == 1 && lists.empty() && panels.empty() && pictures.empty() && body[0]->Get<TextWidget>()) {
      Put(*body[0], room);
      return StretchDown(*body[0]);
    }
    PlaceListsAndPanels();
    PlacePictures();
    float height = Kit::kRowHeight + 8;
    // Many widgets: lower rows before more than four columns.
    while (height > 34 && int(body.size()) > 4 * int((room.height + 12) / (height + 12))) height -= 6;
    PutInGrid(body, room, height, 12);
  }

  void PlaceHead() {
    if (title) {
      // A plate that lies on the upper edge.
      const Rect place{room.Center().x - 280, -36, 560, 100};
      Object& plate = Kit::AddDrawing(*title->Parent(), "TitlePlate", "panelTitle", {});
      plate.SetAsFirstSibling();
      constexpr float kFold = 40, kEdge = 20;  // of the ribbon
      Put(plate, place);
      Put(*title, {place.x + kFold, place.y + kEdge, place.width - 2 * kFold, place.height - 2 * kEdge});
      for (Object* part : {title, &plate}) Pin(*part, {0.5f, 1});
      const Weak<TextWidget> text = title->Get<TextWidget>();
      text->style.size = Kit::kTitleText;
      text->style.fitDownTo = Kit::kSmallText;
      text->style.bold = true;
      text->color = Kit::kBackground;
    }
    if (wayOut) {
      MakeWayOut(*wayOut, {room.Max().x - 76, room.y - 8, 84, 84}, "close");
      Pin(*wayOut, {1, 1});
    }
  }

  // The right half stays free for the player's money.
  void PlaceHeading() {
    float x = room.x;
    if (wayOut) {
      MakeWayOut(*wayOut, {x - 8, room.y - 16, 88, 88}, "back");
      Pin(*wayOut, {0, 1});
      x += 100;
    }
    if (!title) return;
    Put(*title, {x, room.y - 16, room.width / 2 - 100, 88});
    const Weak<TextWidget> text = title->Get<TextWidget>();
    text->style.size = Kit::kTitleText;
    text->style.bold = true;
    text->style.outline = 3;
    text->style.across = TextStyle::Across::Left;
  }

  void PlaceButtons() {
    constexpr size_t kInLine = 6;
    // What the screen is there for stands out; where there are many buttons, none does.
    if (!buttons.empty() && buttons.size() <= 3) Kit::SetLook(*buttons[0]->Get<ButtonWidget>(), Kit::Look::Accent);
    for (size_t end = buttons.size(); end > 0;) {
      const size_t begin = (end - 1) / kInLine * kInLine;
      const std::vector<Object*> line(buttons.begin() + long(begin), buttons.begin() + long(end));
      const float width = std::min(room.width, float(line.size()) * (340 + Kit::kGap) - Kit::kGap);
      room.height -= kFootHeight;
      PutInLine(line, {room.Center().x - width / 2, room.Max().y + 8, width, kFootHeight - 8}, Kit::kGap);
      for (Object* button : line) Pin(*button, {0.5f, 0});
      end = begin;
    }
    if (!buttons.empty()) room.height -= Kit::kGap;
  }

  // Beside all else, or below it where the screen is narrow. All panels lie in one place.
  void PlaceListsAndPanels() {
    std::vector<Object*> line = lists;
    if (!panels.empty()) line.push_back(panels[0]);
    if (line.empty()) return;
    Rect rest = room;
    if (!body.empty() || !pictures.empty()) {
      if (room.width > 1.2f * room.height) {
        room.width = room.width * 0.4f - Kit::kGap;
        rest = {room.Max().x + Kit::kGap, rest.y, rest.width - room.width - Kit::kGap, rest.height};
      } else {
        room.height = std::min(room.height * 0.5f, float(body.size() + 2 * !pictures.empty()) * (Kit::kRowHeight + 12));
        rest = {rest.x, room.Max().y + Kit::kGap, rest.width, rest.height - room.height - Kit::kGap};
      }
    }
    PutInLine(line, rest, Kit::kGap);
    for (Object* object : line) StretchDown(*object);
    for (Object* panel : panels) panel->area = panels[0]->area;
  }

  void PlacePictures() {
    constexpr size_t kInLine = 6;
    for (size_t begin = 0; begin < pictures.size(); begin += kInLine) {
      const size_t end = std::min(begin + kInLine, pictures.size());
      const std::vector<Object*> line(pictures.begin() + long(begin), pictures.begin() + long(end));
      const auto count = float(line.size());
      const float size =
          std::min(pictures.size() > kInLine ? 90.0f : 120.0f, (room.width + Kit::kGap) / count - Kit::kGap);
      const float width = count * (size + Kit::kGap) - Kit::kGap;
      PutInLine(line, {room.Center().x - width / 2, room.y, width, size}, Kit::kGap);
      TakeFromTop(size + Kit::kGap);
    }
  }

  void TakeFromTop(float height) {
    room.y += height;
    room.height -= height;
  }
};
}  // namespace

void BuildWidgets(Object& root, const std::vector<Widget*>& missing) {
  if (root.Size().x < 1 || root.Size().y < 1) root.SetSize({1000, 700});
  Arrangement arrangement{.room = {0, 0, root.Size().x, root.Size().y}};
  for (Widget* widget : missing) arrangement.Add(Make(root, *widget), *widget);
  const bool closes =
      arrangement.wayOut && arrangement.wayOut->name == "close";  // a pop-up, however large; pages lead back
  arrangement.isPage = root.area.anchorMin.x < root.area.anchorMax.x && !closes;
  root.Size().y < 2 * kHeadHeight ? arrangement.PlaceAsRow() : arrangement.PlaceAsScreen();
  for (Object* panel : arrangement.panels) panel->SetActive(true);
}

#include "engine/play_script.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <optional>
#include <stdexcept>
#include <thread>

#include "base/files.h"
#include "base/text.h"
#include "engine/app.h"
#include "engine/painter.h"
#include "engine/ui/controls.h"
#include "engine/ui/graphics.h"

namespace {
constexpr float kFrame = 1.0f / 60;
constexpr int kPatience = 1800, kLongPatience = 18000;  // frames
constexpr std::chrono::milliseconds kShortestFrame{2};  // or those that nobody draws are over before a server answers

std::vector<std::string> WordsOf(std::string_view line) {
  std::vector<std::string> words;
  while (!(line = Trim(line)).empty() && line[0] != '#') {
    const bool quoted = line[0] == '"';
    if (quoted) line.remove_prefix(1);
    const size_t end = std::min(line.find(quoted ? '"' : ' '), line.size());
    words.emplace_back(line.substr(0, end));
    line.remove_prefix(std::min(end + 1, line.size()));
  }
  return words;
}

bool IsSame(const Placement& a, const Placement& b) {
  constexpr float kSeen = 0.3f;  // of a pixel
  const auto isNear = [](Vec2f one, Vec2f other, float most) { return (one - other).Length() < most; };
  return isNear(a.origin, b.origin, kSeen) && isNear(a.right, b.right, 0.01f) && isNear(a.up, b.up, 0.01f);
}

int KeyNamed(const std::string& name) {
  static const std::map<std::string, int> keys{{"back", kKeyBack},     {"enter", kKeyEnter},
                                               {"tab", kKeyTab},       {"space", kKeySpace},
                                               {"delete", kKeyDelete}, {"backspace", kKeyBackspace},
                                               {"left", kKeyLeft},     {"right", kKeyRight},
                                               {"up", kKeyUp},         {"down", kKeyDown}};
  const auto found = keys.find(name);
  if (found != keys.end()) return found->second;
  return name.size() == 1 && 'a' <= name[0] && name[0] <= 'z' ? name[0] - 'a' + 'A' : name.empty() ? 0 : name[0];
}

// Other words name what is to be touched.
bool IsPoint(const std::vector<std::string>& words) { return words.size() == 2 && words[0] != "text"; }

// Waits ask for it in every frame, so a path is only put together where the name fits.
Object* FindBelow(Object& object, const std::string& name) {
  if (!object.ActiveSelf() || object.Ending()) return nullptr;
  if (name.ends_with(object.name)) {
    const std::string path = object.Path();
    if (path == name || path.ends_with("/" + name)) return &object;
  }
  for (Object* child : object.Children()) {
    if (Object* found = FindBelow(*child, name)) return found;
  }
  return nullptr;
}
}  // namespace

PlayScript::PlayScript(App& app, std::string_view script, std::string pictures, std::string scripts)
    : app_(app),
      pictures_(std::move(pictures)),
      scripts_(std::move(scripts)),
      listener_([this](Log::Level, std::string_view line) { log_.emplace_back(line); }) {
  int number = 0;
  for (const std::string_view line : Split(script, '\n')) {
    ++number;
    if (std::vector<std::string> words = WordsOf(line); !words.empty()) steps_.push_back({number, std::move(words)});
  }
}

bool PlayScript::Run() {
  StepFrames(1);
  for (const Step& step : steps_) {
    bool done = false;
    try {
      done = Do(step);
    } catch (const std::exception& error) {
      Fail(error.what());
    }
    if (done) continue;
    std::string text;
    for (const std::string& word : step.words) text += " " + word;
    failure_ = Format("line {0},{1}: {2}", step.line, text, failure_);
    return false;
  }
  return true;
}

bool PlayScript::Fail(std::string reason) {
  failure_ = std::move(reason);
  return false;
}

void PlayScript::StepFrames(int count) {
  for (int i = 0; i < count && !app_.Quitting(); ++i) {
    const auto end = std::chrono::steady_clock::now() + kShortestFrame;
    app_.Step(kFrame);
    std::this_thread::sleep_until(end);
  }
}

bool PlayScript::Do(const Step& step) {
  const std::string& what = step.words[0];
  const std::vector<std::string> rest(step.words.begin() + 1, step.words.end());
  if (what == "tap") {
    if (!IsPoint(rest)) {
      // While the client waits for an answer, this one takes every touch.
      if (!WaitFor({"no", "object", "LockScreen"}, kPatience)) return false;
      WaitFor({rest.size() == 1 ? "object" : "text", rest.back()}, 60);
    }
    // Who taps something has seen it first; a point is also tapped blindly.
    while (!IsPoint(rest) && app_.interface.IsTooSoon(PlaceOf(rest))) StepFrames(1);
    const Vec2f place = PlaceOf(rest);
    return Drag(place, place, 1);
  }
  if (what == "hold" && rest.size() >= 2) {
    const Vec2f place = PlaceOf({rest.begin(), rest.end() - 1});
    return Drag(place, place, ToInt(rest.back()));
  }
  if (what == "drag" && rest.size() >= 3) {
    const Vec2f from = PlaceOf({rest.begin(), rest.end() - 2});
    return Drag(from, from + Vec2f{ToFloat(rest.end()[-2]), -ToFloat(rest.end()[-1])}, 12);
  }
  if (what == "key" && !rest.empty()) {
    const std::string way = rest.size() > 1 ? rest[1] : "";
    if (way != "up") app_.input.KeyDown(KeyNamed(rest[0]));
    if (way != "down") app_.input.KeyUp(KeyNamed(rest[0]));
    StepFrames(2);
    return true;
  }
  if (what == "mouse" && rest.size() >= 2) {
    const Vec2f place = PointAt(rest[0], rest[1]);
    const std::string way = rest.size() > 2 ? rest[2] : "";
    app_.input.MouseMove(place);
    app_.input.TouchMove(Input::kMouse, place);
    if (way == "down") app_.input.TouchDown(Input::kMouse, place);
    if (way == "up") app_.input.TouchUp(Input::kMouse, place);
    StepFrames(2);
    return true;
  }
  if (what == "type" && rest.size() == 1) {
    app_.input.Type(rest[0]);
    StepFrames(1);
    return true;
  }
  if (what == "wait" && rest == std::vector<std::string>{"still"}) return WaitUntilStill();
  if (what == "wait" && rest.size() == 1) {
    StepFrames(ToInt(rest[0]));
    return true;
  }
  if (what == "wait") return WaitFor(rest, kPatience);
  if (what == "expect") return Holds(rest) || Fail(WhatIsThere(rest[rest[0] == "no"]));
  if ((what == "if" || what == "until") && rest.size() >= 3) {
    std::ptrdiff_t length = rest[0] == "no" ? 3 : 2;
    if (rest.size() > size_t(length) + 2 && rest[size_t(length)] == "in") length += 2;
    const auto then = rest.begin() + length;
    const std::vector<std::string> condition(rest.begin(), then), words(then, rest.end());
    if (what == "if") return !Holds(condition) || Do({step.line, words});
    const auto outer = std::exchange(isEnough_, [&, outer = isEnough_] { return outer() || Holds(condition); });
    const std::unique_ptr<LongStep> longStep = MakeLong(*this, words);
    const bool isDone = WaitFor(condition, kLongPatience, [&] {
      return longStep ? longStep->Go(), true : Do({step.line, words});
    });
    isEnough_ = outer;
    return isDone;
  }
  if (what == "screenshot" && rest.size() == 1) {
    app_.Draw();
    const Image picture = app_.renderer.Screenshot();
    if (!picture) return Fail("there is nothing to see without a device to draw with");
    WriteFile(pictures_ + "/" + rest[0], EncodePng(picture));
    return true;
  }
  if (what == "play" && !rest.empty()) return Play(rest[0], rest.size() > 1 ? rest[1] : "");
  if (const std::unique_ptr<LongStep> longStep = MakeLong(*this, step.words)) return GoOn(*longStep);
  return Fail("this is no step of a play script");
}

bool PlayScript::Play(const std::string& file, const std::string& word) {
  const std::filesystem::path path = std::filesystem::path(scripts_) / file;
  const std::optional<std::string> text = ReadFile(path);
  if (!text) return Fail("there is no such script");
  PlayScript script(app_, *text, pictures_, path.parent_path());
  script.patience = patience;
  script.isEnough_ = isEnough_;
  for (Step& step : script.steps_) std::ranges::replace(step.words, "$1", word);
  return script.Run() || Fail(file + ", " + script.Failure());
}

bool PlayScript::Drag(Vec2f from, Vec2f to, int frames) {
  constexpr int kFinger = 1;
  app_.input.TouchDown(kFinger, from);
  StepFrames(1);
  for (int i = 1; i <= frames; ++i) {
    if (to != from) app_.input.TouchMove(kFinger, Mix(from, to, float(i) / float(frames)));
    StepFrames(1);
  }
  app_.input.TouchUp(kFinger, to);
  StepFrames(2);
  return true;
}

std::map<std::string, PlayScript::MakeStep>& PlayScript::LongSteps() {
  static std::map<std::string, MakeStep> steps;
  return steps;
}

std::unique_ptr<PlayScript::LongStep> PlayScript::MakeLong(const PlayScript& script,
                                                           const std::vector<std::string>& words) {
  const auto found = LongSteps().find(words.at(0));
  return found == LongSteps().end() ? nullptr : found->second(script, {words.begin() + 1, words.end()});
}

bool PlayScript::GoOn(LongStep& step) {
  for (int i = 0; i < kLongPatience && !app_.Quitting(); ++i) {
    if (step.Go() || isEnough_()) return true;
    StepFrames(1);
  }
  return Fail("this came to no end; " + WhatIsThere("text"));
}

bool PlayScript::WaitFor(const std::vector<std::string>& condition, int frames,
                         const std::function<bool()>& meanwhile) {
  const auto end = std::chrono::steady_clock::now() + patience;
  const int start = app_.clock.frame;
  while (app_.clock.frame < start + frames || std::chrono::steady_clock::now() < end) {
    if (Holds(condition)) return true;
    if (app_.Quitting()) return Fail("the client has ended");
    if (meanwhile && !meanwhile()) return false;
    StepFrames(1);
  }
  return Fail("waited in vain; " + WhatIsThere(condition[condition[0] == "no"]));
}

// What opens, flies, fades and counts is soon at its end. Lights that turn and figures that breathe never rest, but
// they stay at their place; birds that circle have done so for long. Neither is looked at again.
bool PlayScript::WaitUntilStill() {
  constexpr int kCalm = 12, kRestless = 45, kEndless = 120, kLongest = 240;  // frames
  constexpr float kPlace = 12;                                               // pixels
  struct Seen {
    Placement place;
    float alpha = 0;
    std::string text;
    int moved = -kCalm;  // when it last did
    int begun = 0;       // the movement, and where
    Vec2f from;
    int since = 0;  // when it was last calm
    bool isEndless = false;
  };
  std::map<const Visual*, Seen> all;
  if (!WaitFor({"no", "object", "LockScreen"}, kPatience)) return false;
  for (const Weak<Visual>& visual : endless_) {
    if (visual) all[visual.get()].isEndless = true;
  }
  for (int frame = 0; frame < kLongest; ++frame) {
    bool isStill = frame >= kCalm;
    for (const Painter::Item& item : Painter(app_).Interface()) {
      const auto [entry, isNew] = all.try_emplace(item.visual);
      Seen& seen = entry->second;
      if (seen.isEndless) continue;
      const auto* widget = dynamic_cast<const TextWidget*>(item.visual);
      const std::string text = widget ? widget->text.substr(0, std::size_t(widget->shownLetters)) : "";
      const bool isToCome = item.place.right.Length() < 0.01f;  // it will pop up
      if (isNew || isToCome || !IsSame(seen.place, item.place) || std::abs(seen.alpha - item.alpha) > 0.01f ||
          text != seen.text) {
        const bool wasCalm = frame - seen.moved >= kCalm;
        const bool isOther =
            wasCalm || isToCome || text != seen.text || (item.place.origin - seen.from).Length() > kPlace;
        if (isOther) seen.begun = frame, seen.from = item.place.origin;
        if (wasCalm) seen.since = frame;
        seen.place = item.place, seen.alpha = item.alpha, seen.text = text, seen.moved = frame;
      }
      if (frame - seen.moved >= kCalm) continue;
      seen.isEndless = seen.moved - seen.begun >= kRestless || seen.moved - seen.since > kEndless;
      if (seen.isEndless) endless_.push_back(item.visual);
      isStill = isStill && seen.isEndless;
    }
    if (isStill && !Find("LockScreen")) return true;
    StepFrames(1);
  }
  return true;
}

bool PlayScript::Holds(const std::vector<std::string>& condition) {
  const bool no = condition.at(0) == "no";
  const std::string &kind = condition.at(no), &wanted = condition.at(no + 1);
  const auto contains = [&](const std::string& text) { return text.find(wanted) != text.npos; };
  // Between strokes, so that no name is taken for the end of another.
  const std::string place = condition.size() > no + 3u ? "/" + condition[no + 3u] + "/" : "";
  const auto isMeant = [&](const TextWidget* shown) {
    return contains(shown->text) && ("/" + shown->GetObject().Path() + "/").find(place) != std::string::npos;
  };
  if (kind == "text") return std::ranges::any_of(ShownTexts(), isMeant) != no;
  if (kind == "log") return std::ranges::any_of(log_, contains) != no;
  if (kind == "object") return bool(Find(wanted)) != no;
  if (kind == "free") return IsFree(Find(wanted).get()) != no;
  throw std::invalid_argument("only a text, an object, a free one or a line of the log can be expected");
}

// Whether a finger on its middle reaches each button there.
bool PlayScript::IsFree(const Object* object) const {
  if (!object || !object->ActiveSelf()) return bool(object);
  if (object->Get<ButtonWidget>() && !app_.interface.CanTouch(*object)) return false;
  return std::ranges::all_of(object->Children(), [this](const Object* child) { return IsFree(child); });
}

// Active objects only. A path may begin anywhere in the hierarchy.
Weak<Object> PlayScript::Find(const std::string& name) const {
  for (const auto& root : app_.scenes.Roots()) {
    if (Object* found = FindBelow(*root, name)) return found;
  }
  return {};
}

// "Peaks I" stands in "Peaks II", too, so whoever says just that comes first.
Weak<Object> PlayScript::FindText(const std::string& text) const {
  Weak<Object> found;
  for (const TextWidget* shown : ShownTexts()) {
    if (shown->text == text) return &shown->GetObject();
    if (!found && shown->text.find(text) != text.npos) found = &shown->GetObject();
  }
  return found;
}

Vec2f PlayScript::PlaceOf(const std::vector<std::string>& words) const {
  if (IsPoint(words)) return PointAt(words[0], words[1]);
  Weak<Object> object = words.size() == 1 ? Find(words[0]) : FindText(words.back());
  if (words.size() == 3 && words[1] == "of") {
    Weak<Object> around = object;
    for (object = {}; around && !object; around = around->Parent()) object = FindBelow(*around, words[0]);
  }
  if (!object) throw std::invalid_argument("there is no such object; " + WhatIsThere("object"));
  return Interface::ScreenRectangle(*object).Center();
}

Vec2f PlayScript::PointAt(const std::string& x, const std::string& y) const {
  return {ToFloat(x), app_.renderer.ScreenSize().y - ToFloat(y)};
}

std::vector<const TextWidget*> PlayScript::ShownTexts() const {
  std::vector<const TextWidget*> texts;
  for (const Painter::Item& item : Painter(app_).Interface()) {
    const auto* text = dynamic_cast<const TextWidget*>(item.visual);
    if (text && item.alpha > 0 && !text->text.empty()) texts.push_back(text);
  }
  return texts;
}

std::string PlayScript::WhatIsThere(std::string_view kind) const {
  const bool isLog = kind == "log";
  std::vector<std::string> found;
  if (isLog) found = log_;
  for (const TextWidget* text : isLog ? std::vector<const TextWidget*>() : ShownTexts()) found.push_back(text->text);
  std::string list = isLog ? "the log says" : "the screen shows";
  constexpr size_t kMost = 40;
  for (size_t i = found.size() > kMost ? found.size() - kMost : 0; i < found.size(); ++i) list += "\n  " + found[i];
  return list;
}

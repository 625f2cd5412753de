#include "engine/app.h"

#include <SDL.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>
#include <random>
#include <thread>

#include "base/guard.h"
#include "engine/keyboard.h"
#include "engine/painter.h"
#include "engine/ui/controls.h"

namespace {
// A frame that took longer, because something was loaded, counts as this much game time.
constexpr float kLongestFrame = 1.0f / 3;
constexpr int kUnseenRate = 10;  // frames a second while nobody sees them: servers and teams go on

// Only text needs a key again and again while it is held.
bool EditsText(int key) { return key == kKeyBackspace || key == kKeyDelete || key == kKeyLeft || key == kKeyRight; }

// By what is printed on the key, as everywhere on a desk; where that isn't Latin, by its place.
bool IsPaste(const SDL_Keysym& key) {
  return (key.mod & KMOD_CTRL) && (key.sym < 0x80 ? key.sym == SDLK_v : key.scancode == SDL_SCANCODE_V);
}

// The first line of what was copied.
std::string Clipboard() {
  const std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), SDL_free);
  std::string line = text ? text.get() : "";
  line.resize(std::min(line.size(), line.find_first_of("\r\n")));
  std::erase_if(line, [](char c) { return 0 <= c && c < ' '; });
  return line;
}
}  // namespace

App::App(const Options& options)
    : random(options.screen == Screen::Window ? std::random_device()() : 1),
      renderer({options.screen, options.width, options.height, options.title}),
      fonts(renderer),
      sounds(options.screen == Screen::Window ? Sounds::Output::Speaker : Sounds::Output::Silent),
      preferences(options.preferences),
      assets(renderer, sounds, options.assets),
      interface(*this),
      scenes(*this) {}

App::~App() { preferences.Save(); }

void App::Step(float seconds) {
  ++clock.frame;
  clock.realDelta = seconds;
  clock.realTime += seconds;
  clock.delta = std::min(seconds, kLongestFrame) * clock.scale;
  clock.time += clock.delta;
  clock.smoothDelta = clock.frame == 1 ? clock.delta : Mix(clock.smoothDelta, clock.delta, 0.2f);

  input.BeginFrame();
  interface.HandleInput();

  scenes.RunStarts();
  for (unsimulated_ += clock.delta; unsimulated_ >= Clock::kFixedStep; unsimulated_ -= Clock::kFixedStep) {
    clock.fixedTime += Clock::kFixedStep;
    scenes.RunFixedSteps();
    physics.Step();
    routines.Step(RoutineMoment::FixedStep);
  }
  scenes.RunStarts();
  scenes.RunFrames();
  scenes.RunCalls(clock.delta);
  routines.Step(clock.delta, clock.realDelta);
  scenes.RunAnimations();
  tweens.Step(clock.delta);
  scenes.RunLateFrames();
  routines.Step(RoutineMoment::EndOfFrame);
  scenes.FinishEnds();

  interface.Layout();
  sounds.Step(seconds);
  const bool isNewSecond = std::floor(clock.realTime) != std::floor(clock.realTime - seconds);
  if (isNewSecond) preferences.Save();  // what changed, so that it outlives a client that is killed
  // Unseen, too, as long as pictures are missing: those come with the frames, and a loading screen waits for them.
  if (drawsFrames && !(paused_ && renderer.HasAllPictures())) Draw();
}

void App::Draw() { Painter(*this).Draw(); }

void App::SetPaused(bool paused) {
  if (std::exchange(paused_, paused) == paused) return;
  sounds.SetPaused(paused);
  if (paused) preferences.Save();
  if (host) Guard("the pause", [&] { host->OnPause(paused); });
}

// An input method takes the keys that move the hero, so it works for text fields alone, and shows its choices there.
void App::FollowTextField() {
  const auto* field = dynamic_cast<const TextFieldWidget*>(interface.focus.get());
  if (bool(field) != bool(SDL_IsTextInputActive())) {
    field ? SDL_StartTextInput() : SDL_StopTextInput();
    input.Compose({});
  }
  if (!field) return;
  const Rect area = Interface::ScreenRectangle(field->GetObject());
  if (std::exchange(textPlace_, area) == area) return;
  int height = 0;
  SDL_GetWindowSize(renderer.Window(), nullptr, &height);
  const float scale = float(height) / renderer.ScreenSize().y;
  const SDL_Rect place{int(area.x * scale), height - int((area.y + area.height) * scale), int(area.width * scale),
                       int(area.height * scale)};
  SDL_SetTextInputRect(&place);
}

void App::ReadWindow() {
  FollowTextField();
  const auto place = [&](int x, int y) { return renderer.FromWindow({float(x), float(y)}); };
  int width = 0, height = 0;
  SDL_GetWindowSize(renderer.Window(), &width, &height);
  const auto fingerPlace = [&](const SDL_TouchFingerEvent& finger) {
    return renderer.FromWindow({finger.x * float(width), finger.y * float(height)});
  };

  SDL_Event event;
  while (SDL_PollEvent(&event)) {
    switch (event.type) {
      case SDL_QUIT:
        Quit();
        break;
      case SDL_MOUSEMOTION:
        if (event.motion.which == SDL_TOUCH_MOUSEID) break;
        input.MouseMove(place(event.motion.x, event.motion.y));
        input.TouchMove(Input::kMouse, place(event.motion.x, event.motion.y));
        break;
      case SDL_MOUSEBUTTONDOWN:
        if (event.button.button == SDL_BUTTON_LEFT && event.button.which != SDL_TOUCH_MOUSEID) {
          input.TouchDown(Input::kMouse, place(event.button.x, event.button.y));
        }
        break;
      case SDL_MOUSEBUTTONUP:
        if (event.button.button == SDL_BUTTON_LEFT && event.button.which != SDL_TOUCH_MOUSEID) {
          input.TouchUp(Input::kMouse, place(event.button.x, event.button.y));
        }
        break;
      case SDL_MOUSEWHEEL:
        input.MouseWheel({event.wheel.preciseX, event.wheel.preciseY});
        break;
      case SDL_FINGERDOWN:
        input.TouchDown(int(event.tfinger.fingerId), fingerPlace(event.tfinger));
        break;
      case SDL_FINGERMOTION:
        input.TouchMove(int(event.tfinger.fingerId), fingerPlace(event.tfinger));
        break;
      case SDL_FINGERUP:
        input.TouchUp(int(event.tfinger.fingerId), fingerPlace(event.tfinger));
        break;
      case SDL_KEYDOWN: {
        const SDL_Keysym& pressed = event.key.keysym;
        const int key = KeyAt(pressed.scancode);
        if (event.key.repeat && !EditsText(key)) break;
        if (IsPaste(pressed)) {
          input.Type(Clipboard());
        } else {
          input.KeyDown(key == kKeyTab && (pressed.mod & KMOD_SHIFT) ? int(kKeyBackTab) : key);
        }
        break;
      }
      case SDL_KEYUP: {
        const int key = KeyAt(event.key.keysym.scancode);
        input.KeyUp(key);
        if (key == kKeyTab) input.KeyUp(kKeyBackTab);
        break;
      }
      case SDL_TEXTEDITING:
        input.Compose(event.edit.text);
        break;
      case SDL_TEXTINPUT:
        input.Type(event.text.text);
        break;
      case SDL_WINDOWEVENT:
        if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) SetPaused(true);
        if (event.window.event == SDL_WINDOWEVENT_RESTORED) SetPaused(false);
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) hasFocus_ = true;
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) {
          hasFocus_ = false;
          input.TouchCancel(Input::kMouse);  // the button may be let go over another window, which alone hears of it
        }
        break;
      case SDL_APP_DIDENTERBACKGROUND:
        SetPaused(true);
        break;
      case SDL_APP_WILLENTERFOREGROUND:
        SetPaused(false);
        break;
      default:
        break;
    }
  }
}

// A display that sets the pace is followed: frames at another one would be shown for unequal times.
void App::Run() {
  using SystemClock = std::chrono::steady_clock;
  constexpr int kFastest = 500;  // where the display should set it, and doesn't
  auto last = SystemClock::now(), next = last;
  while (!quit_) {
    ReadWindow();
    const bool isUnseen = paused_ && renderer.HasAllPictures();
    const int rate = isUnseen ? kUnseenRate : renderer.HasVerticalSync() ? kFastest : std::max(1, frameRate);
    next += std::chrono::duration_cast<SystemClock::duration>(std::chrono::duration<double>(1.0 / rate));
    next = std::max(next, SystemClock::now());  // a frame that took too long delays the others
    std::this_thread::sleep_until(next);
    const auto now = SystemClock::now();
    const float seconds = std::chrono::duration<float>(now - last).count();
    last = now;
    if (!paused_ || runInBackground) Step(seconds);
  }
  if (host) Guard("the end", [&] { host->OnQuit(); });
}

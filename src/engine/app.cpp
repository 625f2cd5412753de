#include "engine/app.h"

#include <SDL.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <random>
#include <thread>

#include "base/guard.h"
#include "engine/painter.h"

namespace {
// A frame that took longer, because something was loaded, counts as this much game time.
constexpr float kLongestFrame = 1.0f / 3;

int KeyOf(SDL_Keycode code) {
  switch (code) {
    case SDLK_LEFT:
      return kKeyLeft;
    case SDLK_RIGHT:
      return kKeyRight;
    case SDLK_UP:
      return kKeyUp;
    case SDLK_DOWN:
      return kKeyDown;
    case SDLK_HOME:
      return kKeyHome;
    case SDLK_END:
      return kKeyEnd;
    case SDLK_KP_ENTER:
      return kKeyEnter;
    case SDLK_AC_BACK:
      return kKeyBack;
    default:
      return 'a' <= code && code <= 'z' ? code - 'a' + 'A' : code;
  }
}

// Keyboards of other scripts have Latin letters, too: by their place.
int KeyOf(const SDL_Keysym& key) {
  const bool isLetter = SDL_SCANCODE_A <= key.scancode && key.scancode <= SDL_SCANCODE_Z;
  const bool isForeign = 0x80 <= key.sym && !(key.sym & SDLK_SCANCODE_MASK);
  return isLetter && isForeign ? 'A' + key.scancode - SDL_SCANCODE_A : KeyOf(key.sym);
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
  if (drawsFrames && !paused_) Draw();
}

void App::Draw() { Painter(*this).Draw(); }

void App::ReadWindow() {
  const auto place = [&](int x, int y) { return renderer.FromWindow({float(x), float(y)}); };
  int width = 0, height = 0;
  SDL_GetWindowSize(renderer.Window(), &width, &height);
  const auto fingerPlace = [&](const SDL_TouchFingerEvent& finger) {
    return renderer.FromWindow({finger.x * float(width), finger.y * float(height)});
  };
  const auto pause = [&](bool paused) {
    if (std::exchange(paused_, paused) == paused) return;
    sounds.SetPaused(paused);
    if (paused) preferences.Save();
    if (host) Guard("the pause", [&] { host->OnPause(paused); });
  };

  // An input method takes the keys that move the hero, so it works for text fields alone.
  if (const bool types = bool(interface.focus); types != bool(SDL_IsTextInputActive())) {
    types ? SDL_StartTextInput() : SDL_StopTextInput();
  }
  if (interface.focus) {  // where an input method shows its choices
    const Rect field = interface.ScreenRectangle(interface.focus->GetObject());
    const float scale = float(height) / renderer.ScreenSize().y;
    const SDL_Rect place{int(field.x * scale), height - int((field.y + field.height) * scale), int(field.width * scale),
                         int(field.height * scale)};
    SDL_SetTextInputRect(&place);
  }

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
      case SDL_KEYDOWN:
        if (event.key.repeat && !interface.focus) break;  // only text is typed by holding a key
        if (event.key.keysym.sym == SDLK_v && (event.key.keysym.mod & KMOD_CTRL) && interface.focus) {
          char* text = SDL_GetClipboardText();
          input.Type(std::string_view(text).substr(0, std::string_view(text).find_first_of("\r\n")));
          SDL_free(text);
        }
        input.KeyDown(KeyOf(event.key.keysym));
        break;
      case SDL_KEYUP:
        input.KeyUp(KeyOf(event.key.keysym));
        break;
      case SDL_TEXTINPUT:
        input.Type(event.text.text);
        break;
      case SDL_WINDOWEVENT:
        if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) pause(true);
        if (event.window.event == SDL_WINDOWEVENT_RESTORED) pause(false);
        // The button may be let go over another window, which alone hears of it.
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) input.TouchUp(Input::kMouse, input.Mouse());
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST && host)
          Guard("the lost focus", [&] { host->OnFocusLost(); });
        break;
      case SDL_APP_DIDENTERBACKGROUND:
        pause(true);
        break;
      case SDL_APP_WILLENTERFOREGROUND:
        pause(false);
        break;
      default:
        break;
    }
  }
}

void App::Run() {
  using SystemClock = std::chrono::steady_clock;
  auto last = SystemClock::now();
  while (!quit_) {
    ReadWindow();
    const auto next = last + std::chrono::duration_cast<SystemClock::duration>(
                                 std::chrono::duration<double>(1.0 / std::max(1, frameRate)));
    std::this_thread::sleep_until(next);
    const auto now = SystemClock::now();
    const float seconds = std::chrono::duration<float>(now - last).count();
    last = now;
    if (!paused_ || runInBackground) Step(seconds);
  }
  if (host) Guard("the end", [&] { host->OnQuit(); });
}

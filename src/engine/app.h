#pragma once
#include <functional>
#include <string>

#include "base/preferences.h"
#include "base/random.h"
#include "base/routine.h"
#include "engine/assets.h"
#include "engine/draw/font.h"
#include "engine/draw/renderer.h"
#include "engine/input.h"
#include "engine/physics.h"
#include "engine/scene.h"
#include "engine/sound/sound.h"
#include "engine/tween.h"
#include "engine/ui/interface.h"

// The process as the engine sees it: one App holds the window, the scenes and every facility, and Step is the only
// clock. Nothing below it asks the system for the time, so a test runs a thousand frames as fast as it can.
//
// A frame goes in this order: touches and keys, start hooks, fixed steps with their triggers, frame hooks, timed calls,
// routines, clips and tweens, late hooks, routines that wait for the end of the frame, the end of what was destroyed,
// layout, drawing.

struct Clock {
  static constexpr float kFixedStep = 0.02f;

  int frame = 0;
  double time = 0;       // seconds of the game, which `scale` slows down, speeds up and all but stops
  double fixedTime = 0;  // of the last fixed step
  double realTime = 0;   // seconds of the player
  float delta = 0;       // of the game, in this frame
  float realDelta = 0;
  float smoothDelta = 0;
  float scale = 1;
};

// Whoever the program belongs to hears here what happens to it as a whole.
class AppHost {
 public:
  virtual void OnPause(bool paused) = 0;  // the player left the client, or came back
  virtual void OnQuit() = 0;

 protected:
  ~AppHost() = default;
};

class App {
 public:
  struct Options {
    Screen screen = Screen::Window;
    int width = 1280, height = 720;
    std::string title{};
    std::string preferences{};  // file; none: kept in memory
    std::string assets{};       // folder of the bundles
  };
  explicit App(const Options& options);
  ~App();
  App(const App&) = delete;

  void Step(float seconds);
  void Draw();
  void Run();  // with a window: steps by the system's clock until the player or Quit() ends it
  void Quit() { quit_ = true; }
  bool Quitting() const { return quit_; }
  bool IsAttended() const { return !paused_ && hasFocus_; }  // the window is seen, and keys go to it

  AppHost* host = nullptr;

  int frameRate = 60;  // aimed at
  bool runInBackground = false;
  bool drawsFrames = true;  // off where nobody looks: that saves most of the work

  Clock clock;
  Random random;  // for looks, and for the seeds of battles; the same at every start without a window
  Renderer renderer;
  Fonts fonts;
  Sounds sounds;
  Input input;
  Preferences preferences;
  Assets assets;
  Routines routines;
  Tweens tweens;
  Physics physics;
  Interface interface;
  Scenes scenes;  // last, to end first: what they hold uses all the others

 private:
  void ReadWindow();
  void SetPaused(bool paused);
  void FollowTextField();

  bool quit_ = false;
  bool paused_ = false;
  bool hasFocus_ = true;   // a window that never had it is played all the same
  Rect textPlace_;         // where an input method shows its choices
  float unsimulated_ = 0;  // game time that no fixed step has covered yet
};

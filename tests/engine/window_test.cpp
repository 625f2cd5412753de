#include <SDL.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"

namespace {
// A window that no one sees still gets the events of mouse and keyboard.
TEST(Window, BringsMouseAndKeysToTheInterface) {
  setenv("SDL_VIDEODRIVER", "offscreen", 1);
  App app({.screen = Screen::Window, .width = 1280, .height = 720});
  Object& canvas = app.scenes.New("Canvas");
  canvas.Add<Canvas>();
  Object& field = Kit::AddTextField(canvas, "Name");
  field.area.position = {300, 300};  // units of the canvas, upwards: 840 and 160 on the window
  const auto mouse = [](uint32_t type, int x, int y) {
    SDL_Event event{};
    event.type = type;
    event.button.button = SDL_BUTTON_LEFT;
    event.button.x = x;
    event.button.y = y;
    SDL_PushEvent(&event);
  };
  mouse(SDL_MOUSEBUTTONDOWN, 840, 160);
  mouse(SDL_MOUSEBUTTONUP, 840, 160);
  const Weak<TextFieldWidget> name = field.Get<TextFieldWidget>();
  struct Host final : AppHost {
    int quits = 0;
    void OnPause(bool) override {}
    void OnFocusLost() override {}
    void OnQuit() override { ++quits; }
  } host;
  app.host = &host;

  struct Typist final : Component {
    Weak<TextFieldWidget> name;
    void OnFrame() override {
      if (GetApp().clock.frame == 5) {
        SDL_Event event{};
        event.type = SDL_TEXTINPUT;
        event.text.text[0] = 'A';
        SDL_PushEvent(&event);
      }
      if (!name->Value().empty() || GetApp().clock.frame > 100) GetApp().Quit();
    }
  };
  app.scenes.New("Typist").Add<Typist>().name = name;
  app.Run();
  EXPECT_EQ(name->Value(), "A");
  EXPECT_EQ(host.quits, 1);
}
}  // namespace

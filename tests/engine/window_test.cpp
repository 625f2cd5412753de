#include <SDL.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>
#include <string>
#include <vector>

#include "engine/app.h"
#include "engine/keyboard.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"

// A window that no one sees still gets the events of mouse and keyboard.
class Window : public testing::Test {
 protected:
  struct Host final : AppHost {
    std::vector<bool> pauses;
    int quits = 0;
    void OnPause(bool paused) override { pauses.push_back(paused); }
    void OnQuit() override { ++quits; }
  };
  // Does one thing a frame, and then ends the program. What it pushes is there in the next frame.
  struct Hand final : Component {
    std::vector<std::function<void()>> acts;
    void OnFrame() override {
      if (acts.empty()) return GetApp().Quit();
      const auto act = acts.front();
      acts.erase(acts.begin());
      act();
    }
  };

  Window() {
    app.host = &host;
    canvas.Add<Canvas>();
  }
  void Play(std::vector<std::function<void()>> acts) {
    app.scenes.New("Hand").Add<Hand>().acts = std::move(acts);
    app.Run();
  }
  TextFieldWidget& Field(float y) {
    Object& field = Kit::AddTextField(canvas, "Field");
    field.area.position = {0, y};
    return *field.Get<TextFieldWidget>();
  }

  static void Mouse(uint32_t type, int x, int y) {
    SDL_Event event{};
    event.type = type;
    event.button.button = SDL_BUTTON_LEFT;
    event.button.x = x;
    event.button.y = y;
    SDL_PushEvent(&event);
  }
  static void Key(SDL_Scancode place, SDL_Keycode printed, int modifiers = 0, bool isRepeated = false) {
    SDL_Event event{};
    event.type = SDL_KEYDOWN;
    event.key.keysym = {place, printed, uint16_t(modifiers), 0};
    event.key.repeat = isRepeated;
    SDL_PushEvent(&event);
  }
  static void Text(uint32_t type, const char* text) {
    SDL_Event event{};
    event.type = type;
    SDL_strlcpy(type == SDL_TEXTINPUT ? event.text.text : event.edit.text, text, 32);
    SDL_PushEvent(&event);
  }
  static void Tell(SDL_WindowEventID what) {
    SDL_Event event{};
    event.type = SDL_WINDOWEVENT;
    event.window.event = uint8_t(what);
    SDL_PushEvent(&event);
  }

  const int isUnseen = setenv("SDL_VIDEODRIVER", "offscreen", 1);
  App app{{.screen = Screen::Window, .width = 1280, .height = 720}};
  Host host;
  Object& canvas = app.scenes.New("Canvas");
};

TEST_F(Window, KeysCountByTheirPlaceWhateverIsPrintedThere) {
  Play({[] {
          Key(SDL_SCANCODE_W, 0x446);   // Russian
          Key(SDL_SCANCODE_A, SDLK_q);  // French
          Key(SDL_SCANCODE_1, SDLK_AMPERSAND);
        },
        [&] {
          for (const int key : {int('W'), int('A'), int('1')}) EXPECT_TRUE(app.input.IsDown(key)) << char(key);
          EXPECT_FALSE(app.input.IsDown('Q'));
        }});
  EXPECT_EQ(PrintedOn('W'), "W");
  EXPECT_EQ(host.quits, 1);
}

TEST_F(Window, AHeldKeyRepeatsOnlyWhatEditsText) {
  Play({[] {
          Key(SDL_SCANCODE_Q, SDLK_q, 0, true);
          Key(SDL_SCANCODE_ESCAPE, SDLK_ESCAPE, 0, true);
          Key(SDL_SCANCODE_BACKSPACE, SDLK_BACKSPACE, 0, true);
        },
        [&] { EXPECT_EQ(app.input.Pressed(), std::vector<int>{kKeyBackspace}); }});
}

TEST_F(Window, TabLeadsThroughTheFieldsOfAPage) {
  TextFieldWidget &password = Field(-100), &name = Field(100);
  password.GetObject().SetActive(false);
  name.onEndEdit = [&](const std::string&) { password.GetObject().SetActive(true); };  // as one that is asked for
  const auto tab = [](int modifiers) { return [modifiers] { Key(SDL_SCANCODE_TAB, SDLK_TAB, modifiers); }; };
  const auto type = [](const char* text) { return [text] { Text(SDL_TEXTINPUT, text); }; };
  const auto wait = [] {};
  Play({[&] { name.Focus(); }, type("Ann"), tab(0), wait, type("secret"), tab(0), wait, type("a"), tab(KMOD_LSHIFT),
        wait, type("!"), wait});
  EXPECT_EQ(name.Value(), "Anna");
  EXPECT_EQ(password.Value(), "secret!");
}

TEST_F(Window, InputMethodsWorkForTextFieldsAlone) {
  TextFieldWidget& field = Field(0);
  Play({[] { EXPECT_FALSE(SDL_IsTextInputActive()); }, [&] { field.Focus(); },
        [] {
          EXPECT_TRUE(SDL_IsTextInputActive());
          Text(SDL_TEXTEDITING, "ni");
        },
        [&] { EXPECT_EQ(app.input.Composed(), "ni"); },
        [&] {
          EXPECT_TRUE(field.label->text.starts_with("ni")) << field.label->text;
          EXPECT_EQ(field.Value(), "");
          Text(SDL_TEXTINPUT, "你");
        },
        [] {
          SDL_SetClipboardText("好\nrm");
          Key(SDL_SCANCODE_V, 0x43c, KMOD_LCTRL);  // on a Russian keyboard
        },
        [&] { app.interface.focus = {}; }, [] { EXPECT_FALSE(SDL_IsTextInputActive()); }});
  EXPECT_EQ(field.Value(), "你好");
}

TEST_F(Window, AnotherWindowTakesTheMouseAndNothingIsClicked) {
  int clicks = 0;
  Object& button = Kit::AddButton(canvas, "Buy", "Buy");
  button.Get<ButtonWidget>()->onClick = [&](const PointerEvent&) { ++clicks; };
  Play({[] { Mouse(SDL_MOUSEBUTTONDOWN, 640, 360); },
        [&] {
          ASSERT_TRUE(app.input.FindTouch(Input::kMouse));
          Tell(SDL_WINDOWEVENT_FOCUS_LOST);
        },
        [] {},
        [&] {
          EXPECT_FALSE(app.input.FindTouch(Input::kMouse));
          EXPECT_FALSE(app.IsAttended());
          EXPECT_EQ(clicks, 0);
          Tell(SDL_WINDOWEVENT_FOCUS_GAINED);
          Mouse(SDL_MOUSEBUTTONDOWN, 640, 360);
          Mouse(SDL_MOUSEBUTTONUP, 640, 360);
        },
        [] {}, [] {}});
  EXPECT_TRUE(app.IsAttended());
  EXPECT_EQ(clicks, 1);
}

TEST_F(Window, TheHostHearsOnceThatThePlayerLeftAndCameBack) {
  app.runInBackground = true;
  Play({[] {
          Tell(SDL_WINDOWEVENT_MINIMIZED);
          Tell(SDL_WINDOWEVENT_MINIMIZED);
        },
        [&] {
          EXPECT_FALSE(app.IsAttended());
          Tell(SDL_WINDOWEVENT_RESTORED);
        },
        [&] { EXPECT_TRUE(app.IsAttended()); }});
  EXPECT_EQ(host.pauses, (std::vector{true, false}));
}

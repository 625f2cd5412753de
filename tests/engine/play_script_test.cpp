#include "engine/play_script.h"

#include <gmock/gmock.h>

#include "base/files.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "temporary_folder.h"
#include "test_app.h"

using testing::HasSubstr;

namespace {
TEST(PlayScript, EndsAtTheFirstFailureAndSaysWhatWasThere) {
  TestApp app;
  Object& canvas = app.scenes.New("Canvas");
  canvas.Add<Canvas>();
  int clicks = 0;
  Kit::AddButton(canvas, "Start", "Start the game").Get<ButtonWidget>()->onClick = [&](const PointerEvent&) {
    ++clicks;
    Log::Info("the game starts");
  };
  const TemporaryFolder scripts;
  WriteFile(scripts / "inner.txt", "expect text \"$1\"\nexpect text Victory");
  const std::pair<const char*, const char*> cases[] = {
      {"tap Start\nexpect log \"game starts\"\nexpect no text Victory\nwait object Canvas/Start", ""},
      {"# nothing\n\nexpect text Victory\ntap Start",
       "line 3, expect text Victory: the screen shows\n  Start the game"},
      {"expect text Start in Canvas/Start\nexpect no text Start in Stop\nif text Start in Stop dance", ""},
      {"if text Start in Canvas dance", "this is no step of a play script"},
      {"tap Stop", "there is no such object"},
      {"expect log Victory", "the log says"},
      {"wait text Victory", "waited in vain"},
      {"play inner.txt Start", "line 1, play inner.txt Start: inner.txt, line 2, expect text Victory"},
      {"play other.txt", "there is no such script"},
      {"dance", "this is no step of a play script"},
      {"screenshot a.png", "nothing to see without a device"}};
  for (const auto& [text, failure] : cases) {
    PlayScript script(app, text, ".", scripts.path);
    script.patience = {};
    EXPECT_EQ(script.Run(), *failure == 0) << text;
    EXPECT_THAT(script.Failure(), HasSubstr(failure));
  }
  EXPECT_EQ(clicks, 1);
}

// What pops up late is waited for, what circles for ever isn't.
TEST(PlayScript, WaitsUntilNothingMoves) {
  TestApp app;
  Object& canvas = app.scenes.New("Canvas");
  canvas.Add<Canvas>();
  Object& bird = Kit::AddImage(canvas, "bird", "Ui|white");
  Object& prize = Kit::AddImage(canvas, "prize", "Ui|white");
  app.tweens.Play(Tween().Append(MoveTo(bird, {400, 0, 0}, 0.5f)).SetLoops(Tween::kEndless, true));
  prize.scale = {0, 0, 1};
  app.tweens.Play(Tween().Wait(0.8f).Append(ScaleTo(prize, {1, 1, 1}, 0.2f)));
  const auto framesOf = [&app](PlayScript& script) {
    const int start = app.clock.frame;
    EXPECT_TRUE(script.Run()) << script.Failure();
    return app.clock.frame - start;
  };
  PlayScript script(app, "wait still");
  script.patience = {};
  EXPECT_LT(framesOf(script), 180);
  EXPECT_EQ(prize.scale.x, 1);
  EXPECT_LT(framesOf(script), 30);  // the bird is known
}
}  // namespace

// What a player writes to those who make the game reaches them, but not too often.
//
//   SCREEN_PICTURES=/tmp/screens build/release/tests/app_test --gtest_filter=Feedback*     also draws it

#include <gtest/gtest.h>

#include <semaphore>

#include "core/common/screens/feedbackview.h"
#include "core/init_app.h"
#include "hall_world.h"
#include "loopback_server.h"

namespace {
TEST(FeedbackTest, ThreeLettersADay) {
  const char* const pictures = std::getenv("SCREEN_PICTURES");
  HallWorld world(pictures ? Screen::Offscreen : Screen::None);
  const auto write = [&](std::string_view answer) {
    world.Open(Screens::FeedbackView::kType);
    world.Play("tap submit\nwait text \"write a little more\"");
    world.Play(
        "tap content\ntype \"More foxes & fewer bats, please!\"\nwait 5\ntap submit\nwait text \"Choose a category\"");
    if (pictures) world.Play("tap category3\nwait 5\nscreenshot FeedbackView.png\ntap category3", pictures);
    world.Play(Format("tap category2\nwait 5\nexpect no object submit/lock\ntap submit\nwait text \"{0}\"", answer));
  };
  for (int i = 0; i < 3; ++i) write("Thank you");
  world.Open(Screens::FeedbackView::kType);
  world.Play("tap submit\nwait text \"No more feedback\"");
}

// The lock ends with the question that it waits for, also when the player goes away.
TEST(FeedbackTest, WhoeverLeavesWhileItIsSentCanPlayOn) {
  std::binary_semaphore over(0);
  const LoopbackServer slow(
      [&](const std::string&, const LoopbackServer::Send&) { (void)over.try_acquire_for(std::chrono::seconds(30)); });
  HallWorld world;
  const_cast<ServerInfo&>(InitApp::Instance().GetCurServerInfo()).feedBackUrl = slow.Url("/feedback");
  world.Open(Screens::FeedbackView::kType);
  world.Play(
      "tap content\ntype \"More foxes & fewer bats, please!\"\nwait 5\ntap category2\nwait 5\ntap submit\nwait 20");
  world.Play("expect object LockScreen\nkey back\nwait 5\nexpect no object FeedbackView\nexpect no object LockScreen");
  over.release();
}
}  // namespace

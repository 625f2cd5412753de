#include <gmock/gmock.h>

#include "base/messages/loadingmsg.h"
#include "base/messages/noticemsg.h"
#include "base/text.h"
#include "core/loading_ui_root.h"
#include "core/resolution_manager.h"
#include "core/scene_load_manager.h"
#include "core/text_check_service.h"
#include "core_world.h"

namespace {
using testing::ElementsAre;

// Notes the messages that it is told to hear.
class Hearer : public Owner {
 public:
  explicit Hearer(std::initializer_list<MsgId> ids) {
    for (const MsgId id : ids) subscriptions_.emplace_back(MessageManager::Instance(), id, Bind<&Hearer::Hear>(this));
  }
  std::vector<std::string> heard;

 private:
  void Hear(const Args& args) {
    const std::string_view id = MessageManager::Instance().CurDispatchMsg().Text();
    heard.push_back(std::string(id.substr(id.rfind('.') + 1)));
    if (!args.empty() && args[0].Is<float>()) heard.back() += " " + ToText(args[0].As<float>());
  }
  std::vector<MessageManager::Subscription> subscriptions_;
};

TEST(SceneLoadManagerTest, EmptiesCachesInTheirOrderAndTellsTheProgress) {
  CoreWorld world;
  SceneLoadManager scenes(world.app);
  Hearer hearer({LoadingMsg::StartLoading::kId, LoadingMsg::UpdateProcess::kId, LoadingMsg::EndLoading::kId});
  struct Caches : Owner {
    void Sounds() { cleared += "sounds "; }
    void Screens() { cleared += "screens "; }
    std::string cleared;
  } caches;
  scenes.SetClear(SceneCache::Screens, Bind<&Caches::Screens>(&caches));
  scenes.SetClear(SceneCache::AudioClips, Bind<&Caches::Sounds>(&caches));

  scenes.Load(kLobbyScene, [&] { scenes.AddLoadProcess(SceneLoadManager::kFivePoint); });
  scenes.Load(kBattleScene);  // refused
  world.app.Steps(30);
  EXPECT_EQ(world.app.scenes.Current(), kLobbyScene);
  EXPECT_EQ(caches.cleared, "sounds screens ");
  EXPECT_THAT(hearer.heard, ElementsAre("StartLoading", "UpdateProcess 0.2", "UpdateProcess 0.7"));
  scenes.AddLoadProcess(0.4f);
  EXPECT_EQ(hearer.heard.back(), "EndLoading");
}

TEST(LoadingUIRootTest, TheBarFollowsTheProgressAndTheScreenOpensWhenItIsFull) {
  CoreWorld world;
  LoadingUIRoot& screen = world.app.scenes.New("Loading").Add<LoadingUIRoot>();
  const auto bar = [&] { return screen.fill.GetObject().area.anchorMax.x; };
  const auto send = [](MsgId id, float value) { MessageManager::Instance().Dispatch(id, value); };
  world.app.Steps(2);
  EXPECT_TRUE(screen.info.Shown());
  send(LoadingMsg::UpdateProcess::kId, 0.05f);
  world.app.Steps(70);
  EXPECT_FLOAT_EQ(bar(), 0.1f);
  send(LoadingMsg::UpdateProcess::kId, 0.7f);
  world.app.Steps(70);
  EXPECT_FLOAT_EQ(bar(), 0.7f);
  send(LoadingMsg::UpdateProcess::kId, 0.3f);  // something is done again
  Tell(LoadingMsg::StartLoading());            // the next thing follows at once
  send(LoadingMsg::UpdateProcess::kId, 0.5f);
  world.app.Steps(70);
  EXPECT_FLOAT_EQ(bar(), 0.85f);
  Tell(LoadingMsg::EndLoading());
  world.app.Steps(10);
  EXPECT_TRUE(screen.info.Shown());
  world.app.Steps(60);
  EXPECT_FALSE(screen.info.Shown());
  Tell(LoadingMsg::StartLoading());
  EXPECT_TRUE(screen.info.Shown());
  EXPECT_FLOAT_EQ(bar(), 0.1f);
}

TEST(ScreenManagerTest, TheLockEndsWithTheLastOfItsOwners) {
  CoreWorld world;
  Hearer hearer({NoticeMsg::ShowLockScreen::kId, NoticeMsg::HideLockScreen::kId});
  world.screens.Lock();
  world.screens.Lock(false);
  world.screens.UnLock();
  EXPECT_THAT(hearer.heard, ElementsAre("ShowLockScreen", "ShowLockScreen"));
  world.screens.UnLock();
  EXPECT_EQ(hearer.heard.size(), 3u);
  world.screens.UnLock();  // one too many changes nothing
  world.screens.Lock();
  world.screens.UnLock();
  EXPECT_EQ(hearer.heard.back(), "HideLockScreen");
}

TEST(ResolutionManagerTest, JudgesADisplayByItsPixels) {
  const std::tuple<float, float, ResolutType> cases[] = {{1280, 720, ResolutType::Middle},
                                                         {1920, 1080, ResolutType::High},
                                                         {2400, 1080, ResolutType::Middle},
                                                         {3200, 1440, ResolutType::Low}};
  for (const auto& [width, height, type] : cases) {
    EXPECT_EQ(ResolutionManager::JudgeResolutionLevel(width, height), type) << width;
  }
  TestApp app;
  const Vec2f size = app.renderer.ScreenSize();
  ResolutionManager automatic(app.renderer, app.preferences);
  EXPECT_EQ(app.renderer.ScreenSize(), (Vec2f{float(int(size.x * 0.7f)), float(int(size.y * 0.7f))}));
  app.preferences.SetInt("ResolutionIntValue", 90);
  automatic.ScreenChange();
  EXPECT_FLOAT_EQ(automatic.ResRate(), 0.9f);
  for (const int unreadable : {1, 100'000}) {
    app.preferences.SetInt("ResolutionIntValue", unreadable);
    automatic.ScreenChange();
    EXPECT_FLOAT_EQ(automatic.ResRate(), 0.7f);
  }
}

TEST(TextCheckServiceTest, SignsItsRequestsAndLetsNothingPassThatWasntJudged) {
  TestApp app;
  HttpClient http;
  ClientSettings settings;
  settings.textCheckAppId = "app";
  settings.textCheckSecret = "secret";
  const TextCheckService service(app, http, settings);
  const HttpRequest request = service.MakeRequest(5, "hello", 2, 1700000000, 123456);
  EXPECT_TRUE(request.body.starts_with(R"({"account":"5","content":"hello","textType":2,"ip":")"));
  EXPECT_EQ(request.headers[4], (std::pair<std::string, std::string>("boom-timestamp", "1700000000000")));
  // Of
  // "boom-app-id=app&boom-nonce=123456&boom-signature-method=HMAC-SHA1&boom-timestamp=1700000000000&boom-version=2.0"
  EXPECT_EQ(request.headers.back().second, "HQEj8cgAZuRweYOkJg0q7MsXLk4%3D");

  const std::pair<const char*, CheckResult> replies[] = {{R"({"result":{"action":0}})", CheckResult::Success},
                                                         {R"({"result":"{\"action\":\"1\"}"})", CheckResult::Suspicion},
                                                         {R"({"result":{"action":2}})", CheckResult::Nopass},
                                                         {R"({"result":{}})", CheckResult::Nopass},
                                                         {"<html>", CheckResult::Nopass}};
  for (const auto& [body, verdict] : replies) {
    EXPECT_EQ(TextCheckService::ReadVerdict({.status = 200, .error = {}, .body = body}), verdict) << body;
  }
  EXPECT_EQ(TextCheckService::ReadVerdict({.status = 500, .error = {}, .body = replies[0].first}), CheckResult::Nopass);
}

}  // namespace

#include "core/scene_load_manager.h"

#include "base/guard.h"
#include "base/message_bus.h"
#include "base/messages/loadingmsg.h"
#include "core/audio_mgr.h"
#include "engine/app.h"

namespace {
constexpr float kCurtain = 0.3f;  // seconds in which the loading screen covers the old scene
}

void SceneLoadManager::Load(std::string scene, std::function<void()> loaded) {
  if (isLoading_ && scene == kLoginScene) {
    login_ = std::move(loaded);
    return;
  }
  if (isLoading_) {
    Log::Error("load scene:{0}, but scene:{1} is runing ", scene, scene_);
    return;
  }
  isLoading_ = true;
  scene_ = std::move(scene);
  process_ = 0;
  if (AudioMgr::Exists()) AudioMgr::Instance().StopGameMusic();
  Tell(LoadingMsg::StartLoading());
  app_.routines.Start(*this, ChangeScene(std::move(loaded)));
}

Routine SceneLoadManager::ChangeScene(std::function<void()> loaded) {
  co_await RealSeconds(kCurtain);
  app_.scenes.Load(kBridgeScene);
  for (const Callback<>& clear : clears_) Guard(clear.Name(), [&] { clear(); });
  co_await EndOfFrame();

  const Weak<Scenes::Loading> loading = app_.scenes.LoadInBackground(scene_);
  while (loading && !loading->done) co_await NextFrame();
  if (!login_) {
    AddLoadProcess(loaded ? kTwoPoint : kFullPoint);
    if (loaded) Guard(scene_, loaded);  // which may end the session
  }
  isLoading_ = false;
  if (login_) Load(kLoginScene, *std::exchange(login_, std::nullopt));
}

void SceneLoadManager::AddLoadProcess(float step) {
  process_ += step;
  if (process_ >= kFullPoint) {
    process_ = kFullPoint;
    Tell(LoadingMsg::EndLoading());
  } else {
    Tell(LoadingMsg::UpdateProcess{.share = process_});
  }
}

#pragma once
#include <array>
#include <functional>
#include <optional>
#include <string>

#include "base/callback.h"
#include "base/owner.h"
#include "base/routine.h"
#include "base/singleton.h"

class App;

// Changes of scene. The loading screen covers everything, the old scene and all that was cached for it go, and the new
// one loads; whoever asked for it then adds up the progress until the screen opens:
//
//   SceneLoadManager::Instance().Load(kLobbyScene, [this] {
//     BuildLobby();
//     SceneLoadManager::Instance().AddLoadProcess(SceneLoadManager::kFullPoint);
//   });

inline constexpr const char* kLoginScene = "Login";
inline constexpr const char* kLobbyScene = "Lobby";
inline constexpr const char* kBattleScene = "Battle";
inline constexpr const char* kBridgeScene = "Bridge";  // empty: what the old scene had ends before the new one loads

// What is emptied between two scenes, in this order.
enum class SceneCache {
  FloatingNumbers,
  AudioClips,
  RenderTextures,
  Debris,
  HealthBars,
  PooledObjects,
  Bundles,
  AudioMixer,
  Screens,
  kCount
};

class SceneLoadManager : public OwnedSingleton<SceneLoadManager>, public Owner {
 public:
  explicit SceneLoadManager(App& app) : app_(app) {}

  // While another scene loads, this is refused. Only the login scene then follows by itself, for a session can end at
  // any moment; what the other change would have called is dropped.
  void Load(std::string scene, std::function<void()> loaded = {});

  // The loading screen opens when the steps add up to 1. A loaded scene has 0.2.
  void AddLoadProcess(float step);
  static constexpr float kTwoPoint = 0.2f, kFivePoint = 0.5f, kFullPoint = 1;

  // The one that loads or was loaded last.
  const std::string& GetCurSceneName() const { return scene_; }
  bool IsLoading() const { return isLoading_; }

  // Whoever keeps things for the length of a scene has them emptied here.
  void SetClear(SceneCache cache, Callback<> clear) { clears_[size_t(cache)] = std::move(clear); }

 private:
  Routine ChangeScene(std::function<void()> loaded);

  App& app_;
  std::string scene_;
  bool isLoading_ = false;
  std::optional<std::function<void()>> login_;  // waits until the running change is over
  float process_ = 0;
  std::array<Callback<>, size_t(SceneCache::kCount)> clears_;
};

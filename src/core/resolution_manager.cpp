#include "core/resolution_manager.h"

#include <array>

#include "base/log.h"
#include "engine/draw/renderer.h"

ResolutionManager::ResolutionManager(Renderer& renderer, const Preferences& preferences)
    : renderer_(renderer), preferences_(preferences) {
  ScreenChange();
}

ResolutType ResolutionManager::JudgeResolutionLevel(float width, float height) {
  const float pixels = width * height;
  if (pixels <= 1'500'000) return ResolutType::Middle;
  if (pixels <= 2'500'000) return ResolutType::High;
  return pixels <= 3'200'000 ? ResolutType::Middle : ResolutType::Low;
}

void ResolutionManager::ScreenChange() {
  constexpr std::array kRates = {0.8f, 0.7f, 0.6f};
  const Vec2f size = renderer_.ScreenSize() / rate_;
  const int chosen = preferences_.GetInt("ResolutionIntValue", -1);
  const bool isOffered = 50 <= chosen && chosen <= 100;  // by the settings; with less nobody could read them
  SetResPercent(isOffered ? float(chosen) / 100 : kRates[size_t(JudgeResolutionLevel(size.x, size.y))]);
}

void ResolutionManager::SetResPercent(float rate) {
  rate_ = rate;
  renderer_.SetResolution(rate);
  const Vec2f size = renderer_.ScreenSize();
  Log::Info("cur resolution is:{0} x {1}", int(size.x), int(size.y));
}

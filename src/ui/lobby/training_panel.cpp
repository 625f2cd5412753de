#include "ui/lobby/training_panel.h"

#include <algorithm>
#include <numeric>

#include "base/text.h"
#include "engine/app.h"

namespace {
constexpr float kPatience = 6;  // seconds without a blow
}

REGISTER_COMPONENT(LobbyTrainPanel);

void LobbyTrainPanel::OnEnable() {
  UiPart::OnEnable();
  End();
  Clear();
}

void LobbyTrainPanel::Clear() {
  sinceSecond_ = 0;
  total_ = current_ = 0;
  seconds_ = 0;
  last_ = {};
  ShowNumbers(0);
}

void LobbyTrainPanel::OnHit(const BattleViewMsg::AvatarStatistics& message) {
  if (!GetObject().Active() || message.attacker != heroId) return;
  if (!isRunning_) Clear();
  isRunning_ = true;
  sinceHit_ = 0;
  const auto damage = double(message.damage);
  total_ += damage;
  current_ += damage;
  ShowNumbers(double(seconds_) + double(sinceSecond_));
}

void LobbyTrainPanel::OnFrame() {
  if (!isRunning_) return;
  const float passed = GetApp().clock.delta;
  sinceHit_ += passed;
  sinceSecond_ += passed;
  if (sinceSecond_ >= 1) {
    --sinceSecond_;
    last_[std::size_t(seconds_) % last_.size()] = std::exchange(current_, 0);
    ++seconds_;
    ShowNumbers(seconds_);
  }
  if (sinceHit_ >= kPatience) End();
}

void LobbyTrainPanel::ShowNumbers(double passed) {
  const auto show = [](Text& text, double number) { text.Set(std::to_string(std::int64_t(number))); };
  show(second, total_ / std::max(passed, 1.));
  show(best, *std::ranges::max_element(last_));
  show(average, std::accumulate(last_.begin(), last_.end(), 0.) / std::clamp(seconds_, 1, int(last_.size())));
  time.Set(Format("{0:D2}:{1:D2}", seconds_ / 60, seconds_ % 60));
}

#pragma once
#include "base/preferences.h"
#include "base/singleton.h"

class Renderer;

// How many of the display's pixels are drawn: fewer on large displays, whose cards are seldom as large, and on small
// ones, which belong to weak devices. The player's choice in the settings comes first.
enum class ResolutType { High, Middle, Low };

class ResolutionManager : public OwnedSingleton<ResolutionManager> {
 public:
  ResolutionManager(Renderer& renderer, const Preferences& preferences);

  static ResolutType JudgeResolutionLevel(float width, float height);
  void ScreenChange();             // the display is another one now
  void SetResPercent(float rate);  // at once, whatever is stored
  float ResRate() const { return rate_; }

 private:
  Renderer& renderer_;
  const Preferences& preferences_;
  float rate_ = 1;
};

#pragma once
#include <cstdint>
#include <string>

#include "config/enums.h"

// How far the player is in the tutorial.
struct GuideData {
  std::string noviceFlags;  // a bit for each guide that was finished
  std::uint32_t noviceProgress = 0;
  GuideState state = GuideState::FINISH;  // of the guide that runs

  bool IsInGuide() const { return state == GuideState::UNDERWAY; }
};

#pragma once
#include <memory>
#include <string>

#include "engine/component.h"

// The gallery's page of what the screens of the game share. It needs what they need: the game's tables, managers, a
// player who has everything, and a place where pop-ups open; but no server.
class SharedPage final : public Component {
 public:
  static inline std::string gameData;  // the packed tables

  void OnCreate() override;
  void OnDestroy() override;

 private:
  struct Parts;
  std::shared_ptr<Parts> parts_;
};

#pragma once
#include "ui/battle/trailing_bar.h"
#include "ui/framework/view.h"

class HealthMgr;

// What is left of an avatar's shield, as long as there is one, and the moment in which it breaks.
class ShieldBar final : public UiPart {
 public:
  Bar left{*this, "left", Color::Hex(0x8fe3ff)};
  Picture broken{*this, "broken", "Ui|glow"};

  void Show(const HealthMgr& health);  // every frame
  void OnCreate() override;

 private:
  void Break();
};

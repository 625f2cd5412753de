#pragma once
#include "ui/framework/view.h"

struct ActionPoint;

// A word on what waits where the hero stands: behind a portal, at a stall, by a fire. Empty where there is none.
class ActionHint final : public UiPart {
 public:
  Picture plate{*this, "plate", "Ui|pill"};
  Text name{*this, "plate/name"};
  Text info{*this, "plate/info"};

  void Tell(const ActionPoint& point);
  void OnFrame() override;  // a screen that opens there has a title of its own
};

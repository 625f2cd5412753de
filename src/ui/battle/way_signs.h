#pragma once
#include <array>

#include "ui/framework/view.h"

struct ActionPoint;

// Points from the hero to a portal, and tells what waits behind it.
class WaySign final : public UiPart {
 public:
  Node turn{*this, "turn"};
  Picture arrow{*this, "turn/arrow", "Ui|right"};
  Picture back{*this, "back", "Ui|disc"};
  Picture icon{*this, "icon"};
};

// The ways on from a room that is over, for players who are still new to it.
class WaySigns final : public UiPart {
 public:
  PanelOf<WaySign> signs[4]{{*this, "1"}, {*this, "2"}, {*this, "3"}, {*this, "4"}};

  void OnCreate() override;
  void OnFrame() override;

 private:
  void ShowSign(std::size_t index, bool isWanted);                         // pops up or shrinks away when that changes
  bool Point(WaySign& sign, const ActionPoint& portal, Vec2f hero) const;  // false: it is right here

  std::array<bool, 4> areWanted_{};
};

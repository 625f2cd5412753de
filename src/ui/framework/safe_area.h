#pragma once
#include "engine/component.h"
#include "engine/geometry.h"

// Keeps an object between the notches of the screen. Only left and right count.
class UiAdaptive final : public Component {
 public:
  void OnEnable() override { OnLateFrame(); }
  void OnLateFrame() override;
};

// Below one that is kept from the edges: reaches them all the same, as backgrounds do.
class UiRecover final : public Component {
 public:
  void OnEnable() override { OnLateFrame(); }
  void OnLateFrame() override;
};

#pragma once
#include "engine/visual.h"

// An interface begins at a canvas. The outermost one fills the screen wherever its object stands: its rectangle is the
// screen's, in units of which 1920 x 1080 always fit in. A canvas further inside can have a place of its own in the
// drawing order; otherwise the order of the hierarchy counts.
class Canvas final : public Component {
 public:
  static constexpr Vec2f kDesignSize{1920, 1080};
  static float Unit(Vec2f screen);  // in pixels of a screen of that size

  bool ownOrder = false;  // outermost ones always have one
  SortingLayer layer = SortingLayer::UI;
  int order = 0;
  bool touchable = true;

  bool Outermost() const;
  void FitScreen();  // the loop does so every frame

  void OnEnable() override;
  void Describe(Fields& fields) override;
};

// Changes an object and all below it.
class CanvasGroup final : public Component {
 public:
  float alpha = 1;
  bool touchable = true;
  bool interactable = true;  // false: buttons and the like are switched off

  void Describe(Fields& fields) override;
};

Tween FadeTo(CanvasGroup& group, float alpha, float seconds);

// Hides what lies below its object but outside of the object's rectangle.
class Mask final : public Component {};

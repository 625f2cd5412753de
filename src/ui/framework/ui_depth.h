#pragma once
#include "engine/visual.h"

// Gives a part of a screen a place of its own in the drawing order, before or behind what the hierarchy would say.
class UiDepth final : public Component {
 public:
  int order = 0;
  bool isUI = true;  // false: sprites and effects below the object are sorted, not a part of the interface
  SortingLayer sortLayer = SortingLayer::Default;
  bool isRaycastTarget = false;
  bool isObserveRule = true;  // goes down while another screen covers this one

  void SetDepth();
  void ResetDepth(SortingLayer layer, int order);  // just below that

  void OnStart() override { SetDepth(); }
  void Describe(Fields& fields) override;

 private:
  void Apply(SortingLayer layer, int place);
};

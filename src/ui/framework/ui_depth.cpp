#include "ui/framework/ui_depth.h"

#include "engine/ui/canvas.h"

void UiDepth::SetDepth() {
  Apply(sortLayer, order);
  if (isUI) GetObject().Get<Canvas>()->touchable = isRaycastTarget;
}

void UiDepth::ResetDepth(SortingLayer layer, int above) { Apply(layer, above - 1); }

void UiDepth::Apply(SortingLayer layer, int place) {
  if (isUI) {
    Canvas& canvas = GetObject().GetOrAdd<Canvas>();
    canvas.ownOrder = true;
    canvas.layer = layer;
    canvas.order = place;
    return;
  }
  for (Visual* visual : GetObject().GetInChildren<Visual>(true)) {
    visual->layer = layer;
    visual->order = place;
  }
}

void UiDepth::Describe(Fields& fields) {
  fields("order", order)("isUI", isUI)("sortLayer", sortLayer)("isRaycastTarget", isRaycastTarget)("isObserveRule",
                                                                                                   isObserveRule);
}

REGISTER_COMPONENT(UiDepth);

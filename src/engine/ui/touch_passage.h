#pragma once
#include "engine/component.h"

// Of an object that lies over another one and hands its touches on to it.
class TouchPassage final : public Component {
 public:
  Weak<Object> to;
};

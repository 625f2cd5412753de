#pragma once
#include "engine/component.h"

// A row of points above a hero: what builds up, and how much it can be. Full ones are bright.
class StackPoints final : public Component {
 public:
  void Show(int count, int most);

 private:
  int count_ = 0, most_ = 0;
};

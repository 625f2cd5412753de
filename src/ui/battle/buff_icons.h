#pragma once
#include <vector>

#include "engine/ui/widgets.h"
#include "ui/battle/hud_graphics.h"

class BuffMgr;

// The buffs on an avatar that have an icon, the first few of them, each with what is left of its time around it.
class BuffIcons final : public Component {
 public:
  static constexpr int kMost = 5;

  void Show(const BuffMgr& buffs, int frame);

 private:
  struct Icon {
    Weak<Object> object;
    Weak<ImageWidget> picture;
    Weak<RingWidget> left;
    Weak<TextWidget> stacks;
    int buff = -1;  // its uid
  };
  Icon& At(int place);

  std::vector<Icon> icons_;
};

class BuffRow : public ComponentWidget<BuffIcons> {
 public:
  using ComponentWidget::ComponentWidget;
};

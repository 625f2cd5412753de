#pragma once
#include <vector>

#include "engine/ui/widgets.h"
#include "ui/battle/hud_graphics.h"

class BuffMgr;
struct BattlebufficonData;

// The buffs on an avatar that have an icon, each with what is left of its time around it. A touch tells what one does.
// Only the first few are shown; a touch on the number behind them opens all, until few are left or it is touched again.
class BuffIcons final : public Component {
 public:
  static constexpr int kMost = 5;

  bool isShort = true;  // false: there is always room for all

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
  Area PlaceOf(int place) const;
  void Fill(Icon& icon, const BattlebufficonData& row);
  void Pop(Object& icon);
  void ShowMore(int place, int others);

  std::vector<Icon> icons_;
  Weak<Object> more_;
  bool inMoreState_ = false;
  int told_ = -1;  // the buff of the last tip
  Weak<Object> toldBeside_;
};

class BuffRow : public ComponentWidget<BuffIcons> {
 public:
  using ComponentWidget::ComponentWidget;
};

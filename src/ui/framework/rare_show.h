#pragma once
#include <functional>
#include <string_view>

#include "config/tables/heroicsoul.h"
#include "ui/framework/reward_light.h"
#include "ui/framework/view.h"

// One rare thing that has the whole display for a moment: it pops in upon rays in the colour of its rarity, with the
// picture text that praises it, and then its name.
class RareShow final : public UiPart {
 public:
  Picture picture{*this, "picture"};
  Picture words{*this, "words"};
  Text name{*this, "name"};

  // `praise` is the row of the first of its pictures; 0: there is none.
  void Show(const Sprite& sprite, std::string_view itsName, int rarity, int praise);
  void Show(const HeroicsoulData& servant, int praise);

  void OnCreate() override;

 private:
  Routine Praise(int row);

  RoutineHandle praise_;
  Weak<RewardLight> light_;
};

#pragma once
#include <functional>
#include <string_view>

#include "config/tables/heroicsoul.h"
#include "ui/framework/view.h"
#include "ui/rewards/reward_light.h"

// One rare thing that has the whole display for a moment: it pops in upon rays in the colour of its rarity, with the
// picture text that praises it, and then its name.
class RareShow final : public UiPart {
 public:
  Picture picture{*this, "picture"};
  Picture words{*this, "words"};
  Text name{*this, "name"};

  // `praise` is the first of its pictures, if there is one.
  void Show(const Sprite& sprite, std::string_view itsName, int rarity, LangText praise = {});
  void Show(const HeroicsoulData& servant, LangText praise);

  void OnCreate() override;

 private:
  Routine Praise(LangText first);

  RoutineHandle praise_;
  Weak<RewardLight> light_;
};

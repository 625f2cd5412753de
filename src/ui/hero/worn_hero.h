#pragma once
#include "battle/avatar_data.h"
#include "ui/framework/view.h"
#include "ui/hero/equip_slots.h"
#include "ui/parts/hero_model.h"
#include "ui/parts/page_stage.h"
#include "ui/parts/value_text.h"

// One of the values below the hero.
class HeroValuePlate final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  ValueText value{*this, "value"};
  Text name{*this, "name"};

  void Name(std::string_view sprite, LangText text);
};

// The hero on the stage of a page, between all that he wears, with what he is worth.
class WornHero final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Node slotsRoot{*this, "slots"};
  Text powerName{*this, "powerName"};
  ValueText power{*this, "power"};
  PanelOf<HeroValuePlate> attack{*this, "attack"};
  PanelOf<HeroValuePlate> critRate{*this, "critRate"};
  PanelOf<HeroValuePlate> health{*this, "health"};
  PanelOf<HeroValuePlate> defence{*this, "defence"};

  void OnCreate() override;
  void StandOn(PageStage& stage);

  enum class Power { kTotal, kGear };               // of himself, or of what he wears
  void Begin(const AvatarData& hero, Power power);  // what he is worth now; from then on it counts
  void Show(const AvatarData& hero, bool marksBetter);

  EquipSlots& slots() const { return *slots_; }

 private:
  void ShowValues(const AvatarData& hero, bool counts);

  Weak<EquipSlots> slots_;
  Weak<HeroModel> model_;
  Power shown_ = Power::kTotal;
};

#pragma once
#include <optional>

#include "config/enums/equiphandletype.h"
#include "config/texts/heroinfo.h"
#include "ui/equip/equip_lines.h"
#include "ui/framework/navigation.h"
#include "ui/parts/props_item.h"
#include "ui/parts/red_point.h"

// A piece of equipment in full, on a card of its own: what it does, and what the player can do with it. Its screen
// shows it anew with each Renew.
struct EquipPanelShows {
  bool isWorn = false;
  bool takeOff = false, wear = false, replace = false, levelUp = false, lock = false;  // its buttons
  bool change = false;   // of the fight value, by wearing it
  bool expects = false;  // nobody has it yet: the affixes that it can get
  bool story = true;     // the words about it; without them its lines have more room
  std::optional<SlotGain> gain{};
};

class EquipInfoPopPanel final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|panel"};
  Picture glow{*this, "glow", "Ui|glow"};
  ItemCell cell{*this, "item"};
  Text name{*this, "name"};
  Text kind{*this, "kind"};
  Text state{*this, "state"};  // that it is worn, or how much better it is
  Picture arrow{*this, "arrow"};
  Button lock{*this, "lock", " ", &EquipInfoPopPanel::Lock};
  Picture lockSign{*this, "lock/sign"};
  EquipLines lines{*this, "lines"};
  Text info{*this, "info"};
  Text limit{*this, "limit"};
  Button expedition{*this, "expedition", Lang::HeroInfo::GoExpedition, [](EquipInfoPopPanel&) { OpenExpeditions(); }};
  Button takeOff{*this, "takeOff", Lang::HeroInfo::TakeOff, &EquipInfoPopPanel::TakeOff};
  Button wear{*this, "wear", Lang::HeroInfo::Wear, &EquipInfoPopPanel::Wear};
  Button replace{*this, "replace", Lang::HeroInfo::Replace, &EquipInfoPopPanel::Replace};
  Button levelUp{*this, "levelUp", Lang::HeroInfo::SlotLevelUp, &EquipInfoPopPanel::LevelUp};
  RedPoint levelUpMark{*this, "levelUp/mark", [this] { return CanLevelUp(); }};

  void OnCreate() override;
  void ShowPanel(const AvatarData& hero, Item& piece, const EquipPanelShows& shows);

 private:
  void ShowState(const AvatarData& hero, const EquipPanelShows& shows);
  void ShowButtons(const AvatarData& hero, const EquipPanelShows& shows);
  bool CanLevelUp() const;

  void Wear() { PutOn(EquipHandleType::Wear); }
  void Replace() { PutOn(EquipHandleType::Replace); }
  void PutOn(EquipHandleType change);
  void TakeOff() { SendEquip(EquipHandleType::Takeoff, 0); }
  void SendEquip(EquipHandleType change, std::uint64_t id);
  void OnEquipped();
  void Lock();
  void OnLocked();
  void LevelUp();

  int hero_ = 0;
  Weak<Item> piece_;
  EquipHandleType change_{};  // that the server was asked for
};

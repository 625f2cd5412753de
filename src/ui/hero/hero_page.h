#pragma once
#include <string>
#include <vector>

#include "config/texts/heroinfo.h"
#include "player/rules/skill_books.h"
#include "player/rules/upgrades.h"
#include "ui/framework/lists.h"
#include "ui/framework/navigation.h"
#include "ui/hero/equip_slots.h"
#include "ui/parts/hero_model.h"
#include "ui/parts/hero_values.h"
#include "ui/parts/page.h"
#include "ui/parts/props_item.h"
#include "ui/parts/red_point.h"
#include "ui/parts/value_text.h"

// One of the values below the hero.
class HeroValuePlate final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  ValueText value{*this, "value"};
  Text name{*this, "name"};
};

// A piece in the bag; the one whose details are shown has a golden frame.
class BagCell final : public UiPart {
 public:
  ItemCell item{*this, "item"};
  Picture better{*this, "better", "Ui|better"};
  Picture chosen{*this, "chosen", "Ui|cellChosen"};
};

// A suit or a skill that is in force.
class HeroEffectLine final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|card"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text level{*this, "level"};
  Text info{*this, "info"};
};

// The hero with all that he wears. The tab "Hero" tells what it does for him, the tab "Gear" has the bag beside it.
class HeroPage final : public FigurePage {
 public:
  Node slotsRoot{*this, "Stage/slots"};
  Text powerName{*this, "Stage/powerName"};
  ValueText power{*this, "Stage/power"};
  PanelOf<HeroValuePlate> attack{*this, "Stage/attack"};
  PanelOf<HeroValuePlate> critRate{*this, "Stage/critRate"};
  PanelOf<HeroValuePlate> health{*this, "Stage/health"};
  PanelOf<HeroValuePlate> defence{*this, "Stage/defence"};
  Button raise{*this, "Stage/raise", Lang::HeroInfo::QuickLevelUp, &HeroPage::RaiseSlots};
  Picture priceBack{*this, "Stage/raise/priceBack", "Ui|pill"};
  Node price{*this, "Stage/raise/price"};
  Text cap{*this, "Stage/raise/cap"};
  Text notice{*this, "Stage/notice"};
  Button expedition{*this, "Stage/expedition", Lang::HeroInfo::GoExpedition, [](HeroPage&) { OpenExpeditions(); }};

  Button ability{*this, "Stage/ability", " ", &Open<ViewType::GrowthAbilityView>};
  Picture abilityIcon{*this, "Stage/ability/icon", "Ui|info"};
  Node ways{*this, "Stage/ways"};
  Button attributes{*this, "Stage/ways/attributes", Lang::HeroInfo::AttributeTitle,
                    &Open<ViewType::HeroAttrDetailsPopView>};
  Button body{*this, "Stage/ways/body", Lang::HeroInfo::BodyEnhance, &HeroPage::OpenBody};
  Picture bodyLock{*this, "Stage/ways/body/lock", "Ui|lock"};
  RedPoint bodyMark{*this, "Stage/ways/body/mark", [] { return Upgrades::Chips(true); }};
  Button books{*this, "Stage/ways/books", Lang::HeroInfo::SkillBooks, &HeroPage::OpenBooks};
  RedPoint booksMark{*this, "Stage/ways/books/mark", [] { return AnyBookLevelUp() || AnyBookGradeUp(); }};
  Button outfit{*this, "Stage/ways/outfit", Lang::HeroInfo::DressOutfit, &Open<ViewType::HeroDressView>};

  Text suitTitle{*this, "Side/Property/suitTitle", Lang::HeroInfo::Suit};
  Picture suitCard{*this, "Side/Property/suitCard", "Ui|card"};
  Picture suitIcon{*this, "Side/Property/suitIcon"};
  Text suitName{*this, "Side/Property/suitName"};
  Text suitInfo{*this, "Side/Property/suitInfo"};
  Text effectsTitle{*this, "Side/Property/effectsTitle", Lang::HeroInfo::ActiveSkills};
  Button allEffects{*this, "Side/Property/allEffects", Lang::HeroInfo::SkillDetailTitle,
                    &Open<ViewType::HeroDetailsSkillPopView>};
  Tabs weapons{*this, "Side/Property/weapons", &HeroPage::OnWeapon};
  RowList<HeroEffectLine> effects{*this, "Side/Property/effects", 124};

  DropDown filter{*this, "Side/Equip/filter"};
  Tabs sort{*this, "Side/Equip/sort", &HeroPage::OnSort};
  GridList<BagCell> bag{*this, "Side/Equip/bag"};
  Button breakDown{*this, "Side/Equip/breakDown", Lang::HeroInfo::Decompose, &Open<ViewType::SmithyResolveView>};

  Button more{*this, "Details/more", " ", &HeroPage::ShowMore};
  Picture moreSign{*this, "Details/more/sign", "Ui|info"};

  On slotRaised{*this, MsgType::HeroViewMsg::HeroViewPlayEffectMsg, &HeroPage::OnSlotRaised};

  bool showsBag = false;               // of the two tabs
  std::function<void()> onSkillBooks;  // the way to their page

  void OnCreate() override;
  void InitPage() override;
  void Renew() override;

 private:
  enum Sort { kByQuality, kBySet };

  template <ViewType kView>
  static void Open(HeroPage& page) {
    OpenScreen(kView, &page.Hero());
  }
  void OpenBody();
  void OpenBooks() { onSkillBooks(); }

  AvatarData& Hero() const;
  void ShowValues(bool counts);
  void ShowGrowth();
  void ShowSuit();
  void ShowEffects();
  void OnWeapon() {
    effects->ShowStart();
    RenewSoon();
  }
  void OnSlotRaised(const Args& args);

  void OnFilter(int option);
  void OnSort(int sort);
  void ListBag();
  Item* BestOf(const std::vector<Item*>& pieces) const;
  void ShowChosen();
  void Choose(const Item* piece) {  // none: what is best
    chosen_ = piece ? piece->dataId : 0;
    RenewSoon();
  }
  Item* Chosen() const;

  void ShowMore();
  void Wear();
  void TakeOff();
  void SendEquip(EquipPos position, std::uint64_t id);
  void OnEquipped();
  void FlashSuit(const Item& piece);

  void RaiseSlots();
  template <class Command>
  void AskToRaise();
  void OnRaised();

  Weak<EquipSlots> slots_;
  Weak<HeroModel> model_;
  std::vector<std::uint64_t> listed_;
  std::uint64_t chosen_ = 0;
  EquipPos filter_ = EquipPos::Unknown;
  int sort_ = kByQuality;
  EquipPos changed_ = EquipPos::Unknown;                          // the slot that waits for the server
  std::map<std::int32_t, AvatarData::EquipPosLevelData> before_;  // the slots when more was asked for
};

#pragma once
#include <functional>

#include "config/texts/heroinfo.h"
#include "core/common/screens/growthabilityview.h"
#include "core/common/screens/heroattrdetailspopview.h"
#include "core/common/screens/herodetailsskillpopview.h"
#include "core/common/screens/herodressview.h"
#include "player/rules/skill_books.h"
#include "player/rules/upgrades.h"
#include "ui/framework/lists.h"
#include "ui/hero/worn_hero.h"
#include "ui/parts/page.h"
#include "ui/parts/red_point.h"

// A suit or a skill that is in force.
class HeroEffectLine final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|card"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text level{*this, "level"};
  Text info{*this, "info"};
};

// The hero with all that he wears, what it does for him, and the ways to more.
class HeroPage final : public FigurePage {
 public:
  PanelOf<WornHero> worn{*this, "Stage/worn"};
  Button ability{*this, "Stage/ability", " ", [](HeroPage&) { OpenScreen(Screens::GrowthAbilityView()); }};
  Picture abilityIcon{*this, "Stage/ability/icon", "Ui|info"};
  Node ways{*this, "Stage/ways"};
  Button attributes{*this, "Stage/ways/attributes", Lang::HeroInfo::AttributeTitle,
                    &Open<Screens::HeroAttrDetailsPopView>};
  Button body{*this, "Stage/ways/body", Lang::HeroInfo::BodyEnhance, &HeroPage::OpenBody};
  Picture bodyLock{*this, "Stage/ways/body/lock", "Ui|lock"};
  RedPoint bodyMark{*this, "Stage/ways/body/mark", [] { return Upgrades::Chips(true); }};
  Button books{*this, "Stage/ways/books", Lang::HeroInfo::SkillBooks, &HeroPage::OpenBooks};
  RedPoint booksMark{*this, "Stage/ways/books/mark", [] { return AnyBookLevelUp() || AnyBookGradeUp(); }};
  Button outfit{*this, "Stage/ways/outfit", Lang::HeroInfo::DressOutfit, &Open<Screens::HeroDressView>};

  Text suitTitle{*this, "Side/Property/suitTitle", Lang::HeroInfo::Suit};
  Picture suitCard{*this, "Side/Property/suitCard", "Ui|card"};
  Picture suitIcon{*this, "Side/Property/suitIcon"};
  Text noSuit{*this, "Side/Property/noSuit", Lang::HeroInfo::NoActiveSuit};
  Text suitName{*this, "Side/Property/suitName"};
  Text suitInfo{*this, "Side/Property/suitInfo"};
  Text effectsTitle{*this, "Side/Property/effectsTitle", Lang::HeroInfo::ActiveSkills};
  Button allEffects{*this, "Side/Property/allEffects", Lang::HeroInfo::SkillDetailTitle,
                    &Open<Screens::HeroDetailsSkillPopView>};
  Tabs weapons{*this, "Side/Property/weapons", &HeroPage::OnWeapon};
  RowList<HeroEffectLine> effects{*this, "Side/Property/effects", 124};

  std::function<void()> onSkillBooks;  // the way to their page

  void OnCreate() override;
  void InitPage() override;
  void Renew() override;

 private:
  template <class Screen>
  static void Open(HeroPage& page) {
    OpenScreen(Screen{.hero = &page.Hero()});
  }
  void OpenBody();
  void OpenBooks() { onSkillBooks(); }

  AvatarData& Hero() const;
  void ShowSuit();
  void ShowEffects();
  void OnWeapon() {
    effects->ShowStart();
    RenewSoon();
  }
};

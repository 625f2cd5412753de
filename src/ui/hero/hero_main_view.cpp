#include <algorithm>
#include <array>

#include "base/messages/heroviewmsg.h"
#include "battle/data/build/build_spells.h"
#include "config/enums/guidelevelp.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/hero.h"
#include "config/tables/suit.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/parts.h"
#include "core/common/screens/growthabilityview.h"
#include "core/common/screens/herochipview.h"
#include "core/common/screens/herodetailspopview.h"
#include "core/common/screens/heromainview.h"
#include "core/common/screens/heroview.h"
#include "engine/app.h"
#include "player/battle_player.h"
#include "player/rules/abilities.h"
#include "player/rules/equipment.h"
#include "player/rules/fight_value.h"
#include "player/rules/functions.h"
#include "player/rules/servants.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/framework/navigation.h"
#include "ui/hero/equip_slots.h"
#include "ui/hero/hero_tab.h"
#include "ui/parts/hero_model.h"
#include "ui/parts/props_item.h"
#include "ui/parts/red_point.h"

// A way from the hero to what makes him stronger.
class HeroWayRow final : public UiPart {
 public:
  Text name{*this, "name"};
  Picture lock{*this, "lock", "Ui|lock"};
  Picture mark{*this, "mark", "Ui|dot"};
};
REGISTER_COMPONENT(HeroWayRow);

// A hero on one page: what he is worth, what he wears, and the ways to all that can grow.
class HeroMainPage final : public FigurePage {
 public:
  Node slotsRoot{*this, "Stage/slots"};
  Text level{*this, "Stage/level"};
  Text gearLevel{*this, "Stage/gearLevel"};
  Text weapons{*this, "Stage/weapons"};
  Text chips{*this, "Stage/chips"};
  Picture rank{*this, "Side/rank"};
  Text guardian{*this, "Side/guardian"};
  Text ability{*this, "Side/ability"};
  Text suits{*this, "Side/suits"};
  RowList<HeroWayRow> ways{*this, "Side/ways", 84};

  void SetHero(int hero) { hero_ = hero; }
  void OnCreate() override;
  void InitPage() override { RenewSoon(); }
  void Renew() override;

 private:
  AvatarData& Hero() const { return OwnHero(hero_); }
  void ShowTexts();
  void ShowWays();

  int hero_ = 0;
  Weak<EquipSlots> slots_;
  Weak<HeroModel> model_;
};
REGISTER_COMPONENT(HeroMainPage);

namespace {
struct Way {
  LangText name;
  GuideLevelP function;
  bool (*isMarked)();
  void (*open)(AvatarData& hero);
};
template <HeroTabType kTab>
void OpenTab(AvatarData&) {
  OpenScreen(Screens::HeroView{.tab = kTab});
}
constexpr Way kWays[] = {
    {Lang::HeroInfo::HeroDetails,
     {},
     nullptr,
     [](AvatarData& hero) { OpenScreen(Screens::HeroDetailsPopView{.hero = &hero}); }},
    {Lang::HeroInfo::SkillBooks, {}, nullptr, &OpenTab<HeroTabType::Skill>},
    {Lang::HeroInfo::BodyEnhance, GuideLevelP::bodyEnhance, [] { return Upgrades::Chips(true); },
     [](AvatarData& hero) { OpenScreen(Screens::HeroChipView{.hero = &hero}); }},
    {Lang::HeroInfo::Servants, GuideLevelP::heroSoul, [] { return Servants::AtWeapon(1) || Servants::AtWeapon(2); },
     &OpenTab<HeroTabType::Servant>},
    {Lang::HeroInfo::WeaponTalents, GuideLevelP::weaponTalent, &Upgrades::WeaponTalents, &OpenTab<HeroTabType::Talent>},
    {Lang::Parts::Title, GuideLevelP::weaponParts, &Upgrades::NewWeaponPart, &OpenTab<HeroTabType::Parts>},
    {Lang::HeroInfo::AbilityScore, {}, nullptr, [](AvatarData&) { OpenScreen(Screens::GrowthAbilityView()); }}};
}  // namespace

void HeroMainPage::OnCreate() {
  FigurePage::OnCreate();
  slots_ = &slotsRoot.GetObject().Add<EquipSlots>();
  slots_->onClick = [this](EquipPos position) {
    if (Item* piece = WornAt(Hero(), position)) ShowItemTip(*piece);
  };
  model_ = &stage->Figure().NewChild("Hero").Add<HeroModel>();
}

void HeroMainPage::Renew() {
  slots_->Show(Hero(), false);
  model_->Show(Hero());
  ShowTexts();
  ShowWays();
}

void HeroMainPage::ShowTexts() {
  const AvatarData& hero = Hero();
  const BattlePlayerData player = BattlePlayerOf(hero);
  level.Set(Format(Lang::HeroInfo::Level.Get(), hero.level));
  gearLevel.Set(Format(Lang::HeroInfo::AverageGearLevel.Get(), AverageGearLevel(hero)));
  std::string scores;
  for (const int weapon : {1, 2}) {
    scores +=
        Format("{0}: {1} {2}  {3} {4}\n", (weapon == 1 ? Lang::HeroInfo::WeaponOne : Lang::HeroInfo::WeaponTwo).Get(),
               Lang::HeroInfo::AttackScore.Get(), AttackScore(player, weapon), Lang::HeroInfo::DefenceScore.Get(),
               DefenseScore(player, weapon));
  }
  weapons.Set(scores);
  std::string levels;
  for (const HeroChipData& chip : hero.chipDatas) levels += Format(Lang::HeroInfo::Level.Get(), chip.level) + "  ";
  chips.Set(std::string(Lang::HeroInfo::BodyEnhance) + ": " + levels);

  const auto row = ConfigUtility::GetGuardianlevelData(User().guardianData.guardianLevel);
  rank.Set(GetApp().assets.LoadSprite(row->icon));
  guardian.Set(Utility::GetLangValueByLine(row->nameText));
  ability.Set(std::to_string(OwnAbility()));
  std::string active;
  for (const AttrSuitData& suit : BuildRules::GetSuitSkillIds(hero.equipDatas)) {
    const auto suitRow = suit.isActive ? ConfigUtility::GetSuitData(suit.suitId) : nullptr;
    if (suitRow) active += std::string(Utility::GetLangValueByLine(suitRow->nameTextPath)) + "  ";
  }
  suits.Set(active.empty() ? std::string(Lang::HeroInfo::NoActiveSuit) : active);
}

void HeroMainPage::ShowWays() {
  ways.Renew(static_cast<int>(std::size(kWays)), [this](HeroWayRow& line, int i) {
    const Way& way = kWays[i];
    const bool isOpen = way.function == GuideLevelP{} || IsFunctionOpen(way.function);
    line.name.Set(way.name.Get());
    line.lock.Show(!isOpen);
    line.mark.Show(isOpen && way.isMarked && way.isMarked());
    line.GetObject().GetOrAdd<ClickListener>().onClick = [this, &way](const PointerEvent&) {
      if (!RefuseClosedFunction(way.function)) way.open(Hero());
    };
  });
}

class HeroMainView final : public View {
 public:
  PanelOf<HeroMainPage> page{*this, "page"};
  Button back{*this, "back", &HeroMainView::Leave};
  Text heading{*this, "heading"};

  HeroMainView() { backdrop = Backdrop::Room; }
  void BeginShow(const Args& args) override {
    const Screens::HeroMainView opened = args;
    heading.Set(Utility::GetLangValueByLine(ConfigUtility::GetHeroData(opened.hero->tplId)->nameTextPath));
    page->SetHero(opened.hero->tplId);
    page->InitPage();
    page->SlideIn();
  }

 private:
  void Leave() {
    HideView();
    Tell(HeroViewMsg::HeroViewExit());
  }
};
REGISTER_VIEW(HeroMainView);

#include "ui/hero/hero_page.h"

#include <algorithm>

#include "battle/data/build/build_spells.h"
#include "config/cells.h"
#include "config/enums/equiphandletype.h"
#include "config/enums/guidelevelp.h"

#include "config/rules/costs.h"
#include "config/tables/spell.h"
#include "config/tables/spellgrouplist.h"
#include "config/tables/suit.h"
#include "config/text_reference.h"
#include "core/common/screens/equipinfomainpopview.h"
#include "core/common/screens/equipinfopopview.h"
#include "core/common/screens/herochipview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/hero.h"
#include "player/battle_player.h"
#include "player/rules/functions.h"
#include "player/rules/skill_entries.h"
#include "player/user_info_manager.h"
#include "ui/framework/navigation.h"
#include "ui/framework/ui_config.h"

namespace {
Color SkillColor(int group) {
  const auto row = ConfigUtility::GetSpellgrouplistData(group);
  return row ? UiConfig::SkillGroupColor(row->quality) : Kit::kBright;
}
}  // namespace

void HeroPage::OnCreate() {
  FigurePage::OnCreate();
  worn.Show();
  worn->StandOn(*stage);
  worn->slots().onClick = [this](EquipPos position) {
    if (Item* piece = TouchedPiece(Hero(), position)) {
      OpenScreen(Screens::EquipInfoPopView{.hero = &Hero(), .piece = piece, .onlyShows = IsWorn(*piece)});
    }
  };
  suitCard.GetObject().Add<ClickListener>().onClick = [this](const PointerEvent&) {
    OpenScreen(Screens::EquipInfoMainPopView{.hero = &Hero()});
  };
}

AvatarData& HeroPage::Hero() const { return *User().playerInfo.selectAvatar(); }

void HeroPage::InitPage() {
  worn->Begin(Hero(), WornHero::Power::kTotal);
  weapons->InitTabGroup({Lang::HeroInfo::WeaponOneSkills, Lang::HeroInfo::WeaponTwoSkills}, 0);
  for (const int tab : {0, 1}) weapons->GetTab(tab)->GetObject().area.size = {242, 60};
  RenewSoon();
}

void HeroPage::Renew() {
  worn->Show(Hero(), false);
  bodyLock.Show(!IsFunctionOpen(GuideLevelP::bodyEnhance));
  ShowSuit();
  ShowEffects();
}

void HeroPage::ShowSuit() {
  const auto suits = BuildRules::GetSuitSkillIds(Hero().equipDatas);
  const bool hasSuit = !suits.empty();
  suitIcon.Show(hasSuit);
  suitInfo.Show(hasSuit);
  suitName.Show(hasSuit);
  noSuit.Show(!hasSuit);
  if (!hasSuit) return;
  const auto active = std::ranges::find(suits, true, &AttrSuitData::isActive);
  const AttrSuitData& worn = active == suits.end() ? suits.front() : *active;
  const auto row = ConfigUtility::GetSuitData(worn.suitId);
  const IntList needed(row->needNum);
  suitIcon.Set(GetApp().assets.LoadSprite(row->suitIcon));
  suitName.Set(std::string(Utility::GetLangValueByLine(row->nameTextPath)) +
               Format(Lang::HeroInfo::SuitCount.Get(), worn.equipIds.size(), needed[needed.size() - 1]));
  std::string info;
  for (int i = 0; i < needed.size(); ++i) {
    const bool isActive = worn.activeSpellIds[i] != 0;
    const auto spell = GetConfigDic<SpellData>().Find((isActive ? worn.activeSpellIds : worn.unActiveSpellIds)[i]);
    if (!spell) continue;
    const std::string line = Format(Lang::HeroInfo::SuitPieces.Get(), needed[i]) + "  " +
                             std::string(Utility::GetLangValueByLine(spell->infoTextPath));
    info += (info.empty() ? "" : "\n") +
            Format((isActive ? Lang::HeroInfo::SkillRowActiveLevel : Lang::HeroInfo::SkillRowNormal).Get(), line);
  }
  suitInfo.Set(info);
}

// Of the weapon that is chosen.
void HeroPage::ShowEffects() {
  const bool hasTwo = IsFunctionOpen(GuideLevelP::weapon2Equip);
  weapons.Show(hasTwo);
  effects.GetObject().area = {
      {0, 0}, {1, 1}, {0.5f, 0.5f}, {0, hasTwo ? -175.f : -140.f}, {-4, hasTwo ? -374.f : -304.f}};
  std::vector<SkillEntry> entries = SkillEntriesOf(BattlePlayerOf(Hero()), weapons->Selected() + 1);
  SortByWorth(entries);
  effects.emptyText = Lang::HeroInfo::NoSkills;
  effects.Renew(static_cast<int>(entries.size()), [this, entries](HeroEffectLine& line, int i) {
    const SkillEntry& entry = entries[i];
    const SpellData* spell = BuildRules::GetGroupSpellData(entry.groupId, entry.level);
    if (!spell) return;
    line.icon.Set(GetApp().assets.LoadSprite(spell->iconPath));
    line.name.Set(Utility::GetLangValueByLine(spell->nameTextPath));
    line.name->color = SkillColor(entry.groupId);
    line.level.Set(Format(Lang::HeroInfo::BookLevel.Get(), entry.level));
    line.info.Set(Utility::GetLangValueByLine(spell->infoTextPath));
  });
}

void HeroPage::OpenBody() {
  if (!RefuseClosedFunction(GuideLevelP::bodyEnhance)) Open<Screens::HeroChipView>(*this);
}

REGISTER_COMPONENT(HeroEffectLine);
REGISTER_COMPONENT(HeroPage);

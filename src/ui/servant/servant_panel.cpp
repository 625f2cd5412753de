#include "ui/servant/servant_panel.h"

#include <algorithm>

#include "battle/frames.h"
#include "config/rules/servant_rows.h"
#include "config/tables/heroicsoulgrade.h"
#include "config/tables/heroicsoulspell.h"
#include "config/tables/spell.h"
#include "config/tables/spellgrouplist.h"
#include "config/text_reference.h"
#include "config/texts/servant.h"
#include "core/common/screens/equipskillpopview.h"
#include "core/common/screens/servantskilltipsview.h"
#include "core/common/screens/servantupgradeskillview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/rules/servants.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/figure.h"
#include "ui/rewards/reward_light.h"

REGISTER_COMPONENT(ServantSkillCell);
REGISTER_COMPONENT(ServantPanel);

namespace {
constexpr LangText kKinds[] = {Lang::Servant::ShieldSkill, Lang::Servant::TransformSkill, Lang::Servant::ExtraSkill,
                               Lang::Servant::EntrySkill};

// The first grade that unlocks a skill; 0: it is unlocked.
int LockedUntil(const ServantData& servant, ServantSkill skill) {
  const bool isLocked = skill == ServantSkill::Extra   ? !servant.exSpellUnlock()
                        : skill == ServantSkill::Level ? !servant.entrySpellUnlock()
                                                       : false;
  const auto* row = !isLocked ? nullptr : ServantRows::First<HeroicsoulgradeData>([&](const auto& grade) {
    return (skill == ServantSkill::Extra ? grade.exSpellUnlock : grade.lvSpellUnlock) > 0;
  });
  return row ? row->id : 0;
}

// The words for a skill that only weapons of an element bring out.
std::string WrongElement(int element, const std::optional<int>& weapon) {
  const bool isWrong = weapon && element > 0 && element != *weapon;
  return isWrong ? std::string(Lang::Servant::NeedsFire[element - 1].Get()) : std::string();
}

void Explain(const ServantData& servant, ServantSkill skill) {
  if (skill != ServantSkill::Level) {
    const HeroicsoulspellData* row = SkillRowOf(servant, skill, SkillLevelOf(servant, skill));
    return OpenScreen(Screens::ServantSkillTipsView{.spell = row});
  }
  const SpellData* spell = SkillOf(servant, skill);
  if (!spell->groupId) return;
  OpenScreen(Screens::EquipSkillPopView{.group = spell->groupId, .level = spell->level});
}
}  // namespace

void ServantSkillCell::OnCreate() {
  UiPart::OnCreate();
  GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) {
    if (onClick) onClick();
  };
}

void ServantSkillCell::Show(const ServantData& servant, ServantSkill shown, const std::string& why) {
  skill = shown;
  const SpellData& spell = *SkillOf(servant, skill);
  const int grade = LockedUntil(servant, skill);
  const bool counts = grade == 0 && why.empty();
  icon.Set(GetApp().assets.LoadSprite(spell.iconPath));
  icon->color = counts ? Color() : Color::Hex(0x59607c);
  lock.Show(grade > 0);
  name.Set(Format(Lang::Servant::SkillLevel.Get(), Utility::GetLangValueByLine(spell.nameTextPath),
                  SkillLevelOf(servant, skill)));
  const auto group = spell.groupId ? ConfigUtility::GetSpellgrouplistData(spell.groupId) : nullptr;
  name->color = !counts ? Kit::kQuiet : group ? UiConfig::SkillGroupColor(group->quality) : Kit::kBright;
  kind.Set(grade         ? Format(Lang::Servant::UnlocksAtGrade.Get(), grade)
           : why.empty() ? std::string(kKinds[int(skill)])
                         : why);
  kind->color = counts ? Kit::kQuiet : Kit::kAccent;
  info.Set(Utility::GetLangValueByLine(spell.infoTextPath));
  info->color = counts ? Kit::kBright : Kit::kQuiet;
}

void ServantPanel::Show(const ServantData& servant, const ServantUse& use) {
  servant_ = servant;
  const HeroicsoulData& row = *ConfigUtility::GetHeroicsoulData(servant.tplId);
  picture.Set(row.picPath, use.type == ServantType::Morph ? row.picBigCardPos : row.picInfoCardPos);
  glow->color = UiConfig::QualityColor(row.rarity).WithAlpha(0.4f);
  name.Set(Utility::GetLangValueByLine(row.name));
  name->color = UiConfig::QualityColor(row.rarity);
  element.Show(row.soulElementShow != 0);
  if (row.soulElementShow) {
    element.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kServantAttributes, row.soulElementShow)));
  }
  const bool isSomebodys = servant.level > 0;
  stars.Show(isSomebodys || servant.starLevel > 0);
  stars.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kEquipStar, servant.starLevel)));
  level.Show(isSomebodys);
  attack.Show(isSomebodys);
  level.Set("LV." + std::to_string(servant.level));
  grade.Set(servant.grade ? Format(Lang::Servant::Grade.Get(), servant.grade) : "");
  attack.Set(Format(Lang::Servant::Attack.Get(), Servants::AttackOf(servant)));
  const int each = row.transformHpOutPer * kThirtieths;
  const std::string_view story = Utility::GetLangValueByLine(row.info);
  info.Set(use.type == ServantType::Morph
               ? Format(Lang::Servant::FormLasts.Get(), each ? row.transformHp / each : 0,
                        each ? row.transformHpOut / each : 0)
               : std::string(story.substr(0, story.find('\n'))));  // it has a page of its own
  ShowForm(use.type == ServantType::Morph ? row.transformUiPath : std::string_view());
  ShowStars(row, servant.starLevel, use);
  ShowSkills(row, use);
}

void ServantPanel::ShowForm(std::string_view body) {
  constexpr float kUnit = 270;
  picture.Show(body.empty());
  if (form_ == body) return;
  form_ = body;
  form.GetObject().DestroyChildren();
  if (!body.empty()) Figure::Add(form.GetObject(), body, kUnit);
}

// The first skill comes with the first star, and so on.
void ServantPanel::ShowStars(const HeroicsoulData& row, int starLevel, const ServantUse& use) {
  std::vector<const HeroicsoulstarData*> lines;
  for (const HeroicsoulstarData& star : GetConfigDic<HeroicsoulstarData>()) {
    if (star.groupId == row.starGroupId && star.spellId != 0) lines.push_back(&star);
  }
  const bool isShown = !lines.empty() && use.type != ServantType::Morph;
  starTitle.Show(isShown);
  starSkills.Widget::Show(isShown);
  if (!isShown) return;
  starSkills.Renew(static_cast<int>(lines.size()), [=](ServantAttributesCell& cell, int i) {
    const HeroicsoulstarData& line = *lines[i];
    cell.InitItem(*ConfigUtility::GetSpellData(line.spellId), starLevel > i, line.spellElement,
                  WrongElement(line.spellElement, use.weaponElement));
  });
}

void ServantPanel::ShowSkills(const HeroicsoulData& row, const ServantUse& use) {
  using enum ServantSkill;
  shown_.clear();
  for (const ServantSkill skill : {Shield, Level, Extra, Shape}) {
    const bool isAsked = use.type == ServantType{} || (skill == Shape) == (use.type == ServantType::Morph);
    if (isAsked && SkillOf(servant_, skill)) shown_.push_back(skill);
  }
  skills.Renew(static_cast<int>(shown_.size()), [this, &row, use](ServantSkillCell& cell, int i) {
    const ServantSkill skill = shown_[i];
    cell.Show(servant_, skill, skill == Level ? WrongElement(row.levelSpellElement, use.weaponElement) : std::string());
    cell.onClick = [this, skill, use] {
      const bool isCompared = use.comparesSkills && (skill == Shield || skill == Shape);
      if (!isCompared) return Explain(servant_, skill);
      OpenScreen(Screens::ServantUpgradeSkillView{.servant = &servant_, .skill = skill});
    };
  });
}

void ServantPanel::Flash(ServantSkill skill) {
  for (ServantSkillCell* cell : skills.GetObject().GetInChildren<ServantSkillCell>()) {
    if (cell->skill == skill) PopIn(cell->icon.GetObject());
  }
}

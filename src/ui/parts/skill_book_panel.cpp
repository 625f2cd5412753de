#include "ui/parts/skill_book_panel.h"

#include "battle/frames.h"
#include "config/tables/herospellex.h"
#include "config/tables/herospellgrade.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "engine/app.h"
#include "player/rules/skill_books.h"
#include "ui/framework/text_effects.h"
#include "ui/framework/ui_config.h"

REGISTER_COMPONENT(SkillBookEffectCell);
REGISTER_COMPONENT(SkillBookPanel);

void SkillBookEffectCell::InitCell(int effectId) {
  const auto effect = ConfigUtility::GetHerospellexData(effectId);
  const auto spell = effect ? ConfigUtility::GetSpellData(effect->spellId) : nullptr;
  next.Hide();
  icon.Show(bool(spell));
  if (spell) icon.Set(GetApp().assets.LoadSprite(spell->iconPath));
  name.Set(spell ? std::string(Utility::GetLangValueByLine(spell->nameTextPath)) : "");
  name->color = UiConfig::QualityColor(effect ? effect->quality : 1);
  content.Set(spell ? std::string(Utility::GetLangValueByLine(spell->infoTextPath)) : "");
}

void SkillBookEffectCell::InitNext() {
  icon.Hide();
  name.Set("");
  content.Set("");
  next.Show();
}

void SkillBookPanel::OnCreate() {
  UiPart::OnCreate();
  FollowLinks(*info);
}

void SkillBookPanel::Show(const Item& book) {
  ShowSkill(book);
  ShowEffects(book);
}

void SkillBookPanel::ShowSkill(const Item& book) {
  Assets& assets = GetApp().assets;
  const ItemData& row = *book.tplConfig;
  frame.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kSkillBookQualityBg, row.quality)));
  property.Show(row.weaponElement != 0);
  if (row.weaponElement) {
    property.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kWeaponProperty, row.weaponElement)));
  }
  name.Set(Utility::GetLangValueByLine(row.nameTextPath));
  name->color = UiConfig::QualityColor(row.quality);
  level.Set(Format(Lang::HeroInfo::BookLevel.Get(), book.skillBookData->level));

  const Ref<const SpellData> spell = GetBasicSpellData(book);
  if (!spell) return;
  icon.Set(assets.LoadSprite(spell->iconPath));
  type.Set(Format(Lang::HeroInfo::SkillType.Get(), Utility::GetLangValueByLine(spell->typeTextPath)));
  coolDown.Set(Format(Lang::HeroInfo::SkillCooldown.Get(), static_cast<float>(spell->castCD) / kThirtieths));
  cost.Set(Format(Lang::HeroInfo::SkillCost.Get(), spell->energy));
  info.Set(Utility::GetLangValueByLine(spell->infoTextPath));
}

void SkillBookPanel::ShowEffects(const Item& book) {
  const std::vector<int> ids = book.skillBookData->exEffectIds;
  const auto grade = ConfigUtility::GetHerospellgradeData(GetMaxGrade(book.tplConfig->quality));
  const bool hasNext = grade && static_cast<int>(ids.size()) < grade->exEffect;
  effects.Show(static_cast<int>(ids.size()) + hasNext, [ids](SkillBookEffectCell& cell, int i) {
    if (const auto at = static_cast<std::size_t>(i); at < ids.size()) {
      cell.InitCell(ids[at]);
    } else {
      cell.InitNext();
    }
  });
}

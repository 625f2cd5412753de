#include "ui/servant/servant_attributes_cell.h"

#include "config/tables/spell.h"
#include "config/tables/spellgrouplist.h"
#include "config/text_reference.h"
#include "engine/app.h"
#include "ui/framework/ui_config.h"

void ServantAttributesCell::InitItem(const SpellData& spell, bool isActive, int spellElement, bool isElementRight) {
  constexpr Color kLocked = Color::Hex(0x9299a8);
  element.Show(spellElement > 0);
  if (spellElement > 0) {
    element.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kServantAttributes, spellElement)));
  }
  const auto group = spell.groupId ? ConfigUtility::GetSpellgrouplistData(spell.groupId) : nullptr;
  info.Set(Utility::GetLangValueByLine(spell.nameTextPath));
  info->color = !isActive || !isElementRight ? kLocked : group ? UiConfig::SkillGroupColor(group->quality) : Color();
  level.Show(spell.groupId != 0);
  level.Set("LV." + std::to_string(spell.level));
}

REGISTER_COMPONENT(ServantAttributesCell);

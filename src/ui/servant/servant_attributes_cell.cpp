#include "ui/servant/servant_attributes_cell.h"

#include "config/tables/spell.h"
#include "config/tables/spellgrouplist.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "core/common/screens/equipskillpopview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "ui/framework/ui_config.h"

REGISTER_COMPONENT(ServantAttributesCell);

void ServantAttributesCell::InitItem(const SpellData& spell, bool isReached, int spellElement, const std::string& why) {
  const bool isActive = isReached && why.empty(), isWrong = isReached && !why.empty();
  star.Set(GetApp().assets.LoadSprite(isActive ? "Ui|star" : "Ui|starOff"));
  element.Show(spellElement > 0);
  if (spellElement > 0) {
    element.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kServantAttributes, spellElement)));
  }
  const auto group = spell.groupId ? ConfigUtility::GetSpellgrouplistData(spell.groupId) : nullptr;
  info.Set(isWrong ? std::string_view(why)
                   : Utility::GetLangValueByLine(group ? spell.nameTextPath : spell.infoTextPath));
  info->color = !isActive ? Color::Hex(0xa3adcb) : group ? UiConfig::SkillGroupColor(group->quality) : Kit::kBright;
  level.Set(group ? Format("{0}{1}", Lang::HeroInfo::LevelPrefix.Get(), spell.level) : std::string());
  GetObject().GetOrAdd<ClickListener>().onClick = [group = spell.groupId, at = spell.level](const PointerEvent&) {
    if (!group) return;
    OpenScreen(Screens::EquipSkillPopView{.group = group, .level = at});
  };
}

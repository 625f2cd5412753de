#include "ui/equip/equip_lines.h"

#include "config/tables/equipaffixdrop.h"
#include "config/tables/equipaffixlevel.h"
#include "config/tables/spell.h"
#include "config/tables/spellgrouplist.h"
#include "config/text_reference.h"
#include "ui/framework/ui_config.h"

namespace {
// The skill that a group of random affixes gives first, at the tier of the item.
Ref<const SpellData> FindAffix(int randomGroup, int tier) {
  Ref<const EquipaffixdropData> drop;
  for (const EquipaffixdropData& row : GetConfigDic<EquipaffixdropData>()) {
    if (row.affixRandomGroup == randomGroup && (!drop || row.id < drop->id)) drop = &row;
  }
  if (!drop) return nullptr;
  Ref<const EquipaffixlevelData> level;
  for (const EquipaffixlevelData& row : GetConfigDic<EquipaffixlevelData>()) {
    const bool fits = row.affixGroup == drop->affixGroup && row.equipTier >= tier;
    if (fits && (!level || row.equipTier < level->equipTier)) level = &row;
  }
  return level ? ConfigUtility::GetSpellData(level->spellId) : nullptr;
}
}  // namespace

void EquipAttributesCell::InitCell(std::string attribute, std::string amount) {
  name.Set(std::move(attribute));
  value.Set(std::move(amount));
}

void EquipAddAttributesCell::InitCell(const SpellData& spell) {
  SetPlain(std::string(Utility::GetLangValueByLine(spell.nameTextPath)));
  if (spell.groupId == 0) return;
  spell_ = &spell;
  details.Show();
  details.SetText(std::string(Lang::Heroinfo(194)) + std::to_string(spell.level));
  if (const auto group = ConfigUtility::GetSpellgrouplistData(spell.groupId)) {
    info->color = UiConfig::SkillGroupColor(group->quality);
  }
}

void EquipAddAttributesCell::InitRandomCell(const Item& item, int randomGroup) {
  const Ref<const SpellData> spell = FindAffix(randomGroup, static_cast<int>(item.tier));
  SetPlain(spell ? std::string(Utility::GetLangValueByLine(spell->nameTextPath)) : "");
}

void EquipAddAttributesCell::InitRandomCellNums(int count) { SetPlain(Format(Lang::Heroinfo(108).Get(), count)); }

void EquipAddAttributesCell::SetPlain(std::string text) {
  spell_ = nullptr;
  details.Hide();
  info.Set(std::move(text));
  info->color = UiConfig::QualityColor(1);
}

void EquipAddAttributesCell::OnClickItem() {
  MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::EquipSkillPopView, nullptr, spell_->groupId,
                                      spell_->level);
}

REGISTER_COMPONENT(EquipAttributesCell);
REGISTER_COMPONENT(EquipAddAttributesCell);

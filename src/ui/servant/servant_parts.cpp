#include "ui/servant/servant_parts.h"

#include <algorithm>

#include "battle/data/build/build_spells.h"
#include "config/tables/heroicsoul.h"
#include "config/text_reference.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/rules/servants.h"
#include "player/user_info_manager.h"
#include "ui/framework/props_item.h"
#include "ui/framework/ui_config.h"

REGISTER_COMPONENT(ServantCard);
REGISTER_COMPONENT(ServantHead);

std::string ServantFigure(const HeroicsoulData& row) {
  return "ServantModel|" + std::string(row.picPath.substr(row.picPath.find('|') + 1));
}

void TellServantChange(ServantAction action, ServantType type, int slot) {
  MessageManager::Instance().Dispatch(MsgType::ServantViewMsg::RefreshServantPanel, action, type, slot);
  // One level more is too little to speak of.
  if (action != ServantAction::LevelUp) UserInfoManager::Instance().ShowAttackScoreUpdate();
}

void ServantCard::OnCreate() {
  UiPart::OnCreate();
  GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) {
    if (onClick) onClick();
  };
}

void ServantCard::Show(const ServantData& servant, bool isOwned) {
  const HeroicsoulData& row = *ConfigUtility::GetHeroicsoulData(servant.tplId);
  Assets& assets = GetApp().assets;
  back.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kServantRarityBg, row.rarity)));
  frame.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kServantRarity, row.rarity)));
  picture.Set(assets.LoadSprite(ServantFigure(row)));
  picture->color = isOwned ? Color() : Color::Hex(0x1d2340);
  back->color = frame->color = isOwned ? Color() : Color::Hex(0x7f88a8);
  element.Show(row.soulElementShow != 0);
  if (row.soulElementShow) {
    element.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kServantAttributes, row.soulElementShow)));
  }
  cost.Set(std::to_string(row.ApCost));
  name.Set(Utility::GetLangValueByLine(row.name));
  name.Show(GetObject().Size().x > 200);  // small cards have no room for it
  stars.Show(servant.starLevel > 0);
  stars.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kEquipStar, servant.starLevel)));
  level.Set(isOwned ? "LV." + std::to_string(servant.level) : std::string(Lang::Servant(7)));
  Stamp({});
  chosen.Hide();
  mark.Hide();
}

void ServantCard::Stamp(std::string_view sprite) {
  stamp.Show(!sprite.empty());
  if (sprite.empty()) return;
  stamp.Set(GetApp().assets.LoadSprite(sprite));
  for (const Picture* part : {&back, &picture, &frame}) (*part)->color = Color::Hex(0x8e94ae);
}

void ServantHead::OnCreate() {
  UiPart::OnCreate();
  GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) {
    if (ServantData* own = Servants::Find(servant_)) {
      return OpenScreen(ViewType::ServantInfoPopView, own);
    }
    const auto row = ConfigUtility::GetHeroicsoulData(servant_);
    if (!row || !row->showItem) return;
    ShowItemTip(sought_.emplace(row->showItem, 1));
  };
}

void ServantHead::Show(const HeroicsoulData& row, int neededStars) {
  servant_ = row.id;
  const ServantData* own = Servants::Find(row.id);
  const bool isEnough = own && own->starLevel >= neededStars;
  icon.Set(GetApp().assets.LoadSprite(row.transformHeadIcon));
  icon->color = isEnough ? Color() : Color::Hex(0x59607c);
  ring->color = UiConfig::QualityColor(row.rarity);
  name.Set(Utility::GetLangValueByLine(row.name));
  missing.Set(!own ? Lang::Servant(61).Get() : !isEnough ? Lang::Soulhostels(5).Get() : std::string_view());
  stars.Show(neededStars > 0);
  stars.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kEquipStar, neededStars)));
  weapon.Set("");
  if (!own || neededStars >= 0) return;
  const auto worn = std::ranges::find(own->servantWearDatas, ServantType::Shield, &ServantWearData::type);
  if (worn == own->servantWearDatas.end()) return;
  weapon.Set(Lang::Servant(worn->equipPos == EquipPos::Weapon1 ? 87 : 88).Get());
}

std::vector<std::string> FinalSkillOptions() {
  constexpr int kFirst = 60, kLast = 66;
  std::vector<std::string> options{Lang::Heroinfo(209)};
  for (int text = kFirst; text <= kLast; ++text) options.emplace_back(Lang::Battlepve(text));
  return options;
}

bool IsOfFinalSkill(const ServantData& servant, int option) {
  return option == 0 || BuildRules::SeriesOfServant(servant.tplId).series == option;
}

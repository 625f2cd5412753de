#include "ui/servant/servant_parts.h"

#include <algorithm>

#include "base/messages/servantviewmsg.h"
#include "battle/data/build/build_spells.h"
#include "config/cells.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "config/texts/heroinfo.h"
#include "config/texts/servant.h"
#include "config/texts/soulhostels.h"
#include "core/common/screens/servantinfopopview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/rules/servants.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/props_item.h"
#include "ui/servant/servant_skills.h"

REGISTER_COMPONENT(ServantCard);
REGISTER_COMPONENT(ServantHead);

void TellServantChange(ServantAction action, ServantType type, int slot) {
  Tell(ServantViewMsg::RefreshServantPanel{.action = action, .type = type, .slot = slot});
}

void ServantCard::OnCreate() {
  UiPart::OnCreate();
  GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) {
    if (onClick) onClick();
  };
}

void ServantCard::Show(const ServantData& servant, ServantType use, bool isOwned) {
  const HeroicsoulData& row = *ConfigUtility::GetHeroicsoulData(servant.tplId);
  const bool isMorph = use == ServantType::Morph;
  Assets& assets = GetApp().assets;
  back.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kServantRarityBg, row.rarity)));
  frame.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kServantRarity, row.rarity)));
  picture.Set(row.picPath, isMorph ? row.picBigCardPos : row.picCardPos);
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
  level.Set(isOwned ? "LV." + std::to_string(servant.level) : std::string(Lang::Servant::NotOwned));
  const ServantSkill shown = isMorph ? ServantSkill::Shape : ServantSkill::Shield;
  ShowSkill(SkillOf(servant, shown));
  Stamp({});
  chosen.Hide();
  mark.Hide();
}

void ServantCard::ShowSkill(const SpellData* spell) {
  for (Widget* part : std::initializer_list<Widget*>{&skillBack, &skill}) part->Show(spell);
  if (!spell) return;
  skill.Set(GetApp().assets.LoadSprite(spell->iconPath));
}

void ServantCard::Stamp(std::string_view sprite) {
  stamp.Show(!sprite.empty());
  if (sprite.empty()) return;
  stamp.Set(GetApp().assets.LoadSprite(sprite));
  for (const Picture* part : std::initializer_list<const Picture*>{&back, &picture, &frame})
    (*part)->color = Color::Hex(0x8e94ae);
}

void ServantHead::OnCreate() {
  UiPart::OnCreate();
  GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) {
    if (ServantData* own = Servants::Find(servant_)) {
      return OpenScreen(Screens::ServantInfoPopView{.servant = own});
    }
    const auto row = ConfigUtility::GetHeroicsoulData(servant_);
    if (!row || !row->showItem) return;
    ShowItemTip(sought_.emplace(row->showItem, 1));
  };
}

void ServantHead::ShowNeed(const HeroicsoulData& row, int needed) {
  const ServantData* own = Servants::Find(row.id);
  const bool isEnough = own && own->starLevel >= needed;
  Show(row, !own ? Lang::Servant::Missing.Get() : !isEnough ? Lang::SoulHostels::StarShort.Get() : std::string_view());
  stars.Show(needed > 0);
  stars.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kEquipStar, needed)));
  missing.GetObject().area.position.y = needed > 0 ? -242 : -206;
}

void ServantHead::ShowOfSet(const HeroicsoulData& row, std::string_view fault) {
  Show(row, fault);
  stars.Hide();
}

void ServantHead::Show(const HeroicsoulData& row, std::string_view fault) {
  servant_ = row.id;
  const ServantData* own = Servants::Find(row.id);
  icon.Set(GetApp().assets.LoadSprite(row.transformHeadIcon));
  icon->color = fault.empty() ? Color() : Color::Hex(0x59607c);
  lock.Show(!own);
  ring->color = UiConfig::QualityColor(row.rarity);
  name.Set(Utility::GetLangValueByLine(row.name));
  missing.Set(fault);
  weapon.Set("");
  if (!own) return;
  const auto worn = std::ranges::find(own->servantWearDatas, ServantType::Shield, &ServantWearData::type);
  if (worn == own->servantWearDatas.end()) return;
  weapon.Set((worn->equipPos == EquipPos::Weapon1 ? Lang::Servant::MainShort : Lang::Servant::SecondShort).Get());
}

// ---------------------------------------------------------------------------------------------------------------------

void FinalSkillFilter::Offer(const std::vector<int>& servants) {
  std::vector<int> series{0};
  for (const int servant : servants) {
    const int own = BuildRules::SeriesOfServant(servant).series;
    if (std::ranges::find(series, own) == series.end()) series.push_back(own);
  }
  std::ranges::sort(series);
  if (series == series_ && !(*this)->Options().empty()) return;
  const int chosen = series_[std::size_t((*this)->Value())];
  series_ = std::move(series);
  std::vector<std::string> names{Lang::HeroInfo::AllSlots};
  for (std::size_t i = 1; i < series_.size(); ++i)
    names.emplace_back(Lang::BattlePve::BlessingSeriesFlame[series_[i] - 1]);
  (*this)->SetOptions(std::move(names));
  const auto place = std::ranges::find(series_, chosen);
  (*this)->SetValueQuietly(place == series_.end() ? 0 : static_cast<int>(place - series_.begin()));
}

bool FinalSkillFilter::Passes(int servant) const {
  const int wanted = series_[std::size_t((*this)->Value())];
  return wanted == 0 || BuildRules::SeriesOfServant(servant).series == wanted;
}

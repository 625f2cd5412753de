#include "ui/servant/servant_page.h"

#include <algorithm>

#include "battle/data/build/build_spells.h"
#include "config/tables/heroicsoul.h"
#include "config/text_reference.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"
#include "ui/hero/hero_tab.h"

static const HeroTab servants(HeroTabType::Servant, &ClassOf<ServantPage>);

void ServantPage::Choose(int index) {
  std::vector<const HeroicsoulData*> rows;
  for (const HeroicsoulData& row : GetConfigDic<HeroicsoulData>()) rows.push_back(&row);
  const auto ownOf = [](const HeroicsoulData& row) {
    const auto& all = UserInfoManager::Instance().playerInfo.ownServantList;
    const auto own = std::ranges::find(all, row.id, &ServantData::tplId);
    return own == all.end() ? nullptr : &*own;
  };
  servants.Show(static_cast<int>(rows.size()), [=, this](ServantCard& card, int i) {
    const HeroicsoulData& row = *rows[static_cast<std::size_t>(i)];
    const ServantData* own = ownOf(row);
    card.frame.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kItemQualityFrame, row.rarity)));
    card.icon.Set(GetApp().assets.LoadSprite(row.picPath));
    card.icon->color = own ? Color() : Color::Hex(0x2a2f48);
    card.level.Set(own ? Format(Lang::Heroinfo(46).Get(), own->level) : "");
    card.chosen.Show(i == index);
    card.GetObject().GetOrAdd<ClickListener>().onClick = [this, i](const PointerEvent&) { Choose(i); };
  });

  const HeroicsoulData& row = *rows[static_cast<std::size_t>(index)];
  const ServantData* own = ownOf(row);
  stage->SetFigure("ServantModel|" + std::string(row.picPath.substr(row.picPath.find('|') + 1)), {440, 440});
  stage->Hop();
  name.Set(Utility::GetLangValueByLine(row.name));
  name->color = UiConfig::QualityColor(row.rarity);
  const std::string state = own ? Format(Lang::Heroinfo(46).Get(), own->level) : std::string(Lang::Servant(7));
  level.Set(state);
  const BattleServantData grown{.tplId = row.id,
                                .starLevel = own ? own->starLevel : 0,
                                .stageLevel = own ? static_cast<int>(own->grade) : 1,
                                .servantLevel = own ? static_cast<int>(own->level) : 1};
  ShowDetails(true);
  details->Show({.name = std::string(Utility::GetLangValueByLine(row.name)),
                 .kind = state,
                 .text = std::string(Utility::GetLangValueByLine(row.info)),
                 .quality = row.rarity,
                 .picture = GetApp().assets.LoadSprite(row.picPath),
                 .lines = {{Lang::Heroinfo(95), std::to_string(BuildRules::GetServantAttack(grown))},
                           {Lang::Servant(49), std::to_string(row.ApCost)}},
                 .action = own ? std::string(Lang::Servant(20)) : std::string()});
  details->onAction = [] { ScreenManager::Instance().ShowTip(Lang::Commontips(3).Get()); };  // assigning comes later
}

REGISTER_COMPONENT(ServantCard);
REGISTER_COMPONENT(ServantPage);

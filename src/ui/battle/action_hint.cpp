#include "ui/battle/action_hint.h"

#include "battle/flow/action_points.h"
#include "config/tables/rogueeventtext.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "core/common/screens/battleview.h"
#include "ui/framework/view_manager.h"
#include "ui/rewards/reward_light.h"

REGISTER_COMPONENT(ActionHint);

void ActionHint::Tell(const ActionPoint& point) {
  const auto say = [this](std::string_view title, std::string_view text) {
    name.Set(title);
    info.Set(text);
  };
  const auto event = GetConfigDic<RogueeventtextData>().Find(Number(point.event));
  if (point.type == RogueActionType::RAT_SELL_SHOP) {
    say(Lang::BattlePve::BlessingBuybackTitle.Get(), Lang::BattlePve::SellHint.Get());
  } else if (point.type == RogueActionType::RAT_SMALL_SHOP) {
    say(Lang::BattlePve::SmallShopTitle.Get(), Lang::BattlePve::BuyHint.Get());
  } else if (point.type == RogueActionType::RAT_ORDEAL_BUFF) {
    say(Lang::BattlePve::OrdealTitle.Get(), Lang::BattlePve::PickOneOrdeal.Get());
  } else if (point.type == RogueActionType::RAT_THEME_RACE) {
    say(Lang::BattlePve::SupplyPointTitle.Get(), Lang::BattlePve::ChooseSupplyHint.Get());
  } else if (event) {
    say(Utility::GetLangValueByLine(event->name), Utility::GetLangValueByLine(event->info));
  } else {
    say("", "");
  }
  PopIn(GetObject());
}

void ActionHint::OnFrame() {
  const auto views = GetObject().GetInParents<ViewManager>();
  plate.Show(!views || views->currentView() == Screens::BattleView::kType);
}

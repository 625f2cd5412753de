#include "ui/battle/action_hint.h"

#include "battle/flow/action_points.h"
#include "config/tables/rogueeventtext.h"
#include "config/text_reference.h"
#include "ui/framework/reward_light.h"
#include "ui/framework/view_manager.h"

REGISTER_COMPONENT(ActionHint);

void ActionHint::Tell(const ActionPoint& point) {
  const auto say = [this](std::string_view title, std::string_view text) {
    name.Set(title);
    info.Set(text);
  };
  const auto event = GetConfigDic<RogueeventtextData>().Find(Number(point.event));
  if (point.type == RogueActionType::RAT_SELL_SHOP) {
    say(Lang::Battlepve(156).Get(), Lang::Battlepve(79).Get());
  } else if (point.type == RogueActionType::RAT_SMALL_SHOP) {
    say(Lang::Battlepve(77).Get(), "");
  } else if (point.type == RogueActionType::RAT_ORDEAL_BUFF) {
    say(Lang::Battlepve(78).Get(), "");
  } else if (point.type == RogueActionType::RAT_THEME_RACE) {
    say(Lang::Battlepve(153).Get(), Lang::Battlepve(134).Get());
  } else if (event) {
    say(Utility::GetLangValueByLine(event->name), Utility::GetLangValueByLine(event->info));
  } else {
    say("", "");
  }
  PopIn(GetObject());
}

void ActionHint::OnFrame() {
  const auto views = GetObject().GetInParents<ViewManager>();
  plate.Show(!views || views->currentView() == ViewType::BattleView);
}

#include "ui/battle/run_panel.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/mode/survive/survive_rogue_battle_logic.h"
#include "config/tables/roguestage.h"
#include "core/common/screens/roguebootyview.h"
#include "core/common/screens/roguebuffpopview.h"
#include "core/common/screens/themeraceheroview.h"
#include "engine/app.h"
#include "session/battle_manager.h"
#include "ui/parts/clock_text.h"
#include "ui/rewards/reward_light.h"
#include "ui/rogue/stage_sign.h"

REGISTER_COMPONENT(RunPanel);

namespace {
using enum BattleType;

struct Parts {
  BattleType type;
  bool buffs = false, stage = false, coupons = false, race = false, levels = false;
};
constexpr Parts kParts[] = {
    {.type = BT_ROGUE_PVE, .buffs = true, .stage = true, .coupons = true},
    {.type = BT_SURVIVE_ROGUE, .buffs = true, .levels = true},
    {.type = BT_THEME_RACE, .stage = true, .race = true},
    {.type = BT_ARENA, .race = true},
};
}  // namespace

void RunPanel::OnCreate() {
  UiPart::OnCreate();
  buffHint.Hide();
}

void RunPanel::OnFrame() {
  constexpr float kTop = -55, kBelowBoss = -171;
  const Battle* battle = BattleManager::Instance().battle();
  if (!battle) return;
  const auto found = std::ranges::find(kParts, battle->data.battleType, &Parts::type);
  const Parts parts = found == std::end(kParts) ? Parts{} : *found;
  for (Widget* part : {static_cast<Widget*>(&coupons), static_cast<Widget*>(&bag)}) part->Show(parts.coupons);
  hero.Show(battle->data.battleType == BT_THEME_RACE);
  stage.Show(parts.stage && !isMiddleTaken);
  race.Show(parts.race);
  race.GetObject().area.position.y = isMiddleTaken ? kBelowBoss : kTop;
  levels.Show(parts.levels);
  way.Show(parts.coupons && !isMiddleTaken);
  if (parts.coupons) ShowWay(battle->data);
  if (parts.levels) ShowLevel(*battle);
  if (!parts.buffs) more.Hide();
  if (parts.buffs) ShowBuffs(*battle);
  if (!parts.buffs) std::ranges::for_each(buffs, [](Widget& node) { node.Hide(); });
  const BattleData& data = battle->data;
  ShowNumber(stageNumber, data.battleType == BT_THEME_RACE ? data.race.layerIndex : data.run.stageIndex);
  ShowNumber(couponCount, data.run.info ? data.run.info->coupon : 0);
  if (!parts.race) return;
  raceIcon.Set(GetApp().assets.LoadSprite(data.battleType == BT_ARENA ? "Ui|star" : "Ui|clock"));
  const int number = battle->battleLogic->GetBattleLiveTime();
  data.battleType == BT_ARENA ? ShowNumber(raceNumber, number) : raceNumber.Set(ClockText(number));
}

// A great fight ends a part of the way; the next one begins behind it.
void RunPanel::ShowWay(const BattleData& battle) {
  constexpr int kCommon = 1;
  if (std::exchange(shownStage_, battle.run.stageIndex) == battle.run.stageIndex) return;
  int steps = 0, done = 0;
  for (const RoguestageData& row : GetConfigDic<RoguestageData>()) {
    if (row.grade != battle.trialGradeId) continue;
    ++steps;
    if (row.sort == battle.run.stageIndex) done = steps;
    if (row.stageTag == kCommon) continue;
    wayEnd.Set(GetApp().assets.LoadSprite(StageSign(row.stageTag)));
    if (done > 0) break;
    steps = 0;
  }
  way->SetShare(done > 0 ? float(done) / float(steps) : 0);
}

void RunPanel::ShowLevel(const Battle& battle) {
  const SRogueActionMgr& levels = static_cast<const SurviveRogueBattleLogic&>(*battle.battleLogic).levels();
  const int need = levels.needExp();
  experience->SetShare(need > 0 ? float(levels.exp()) / float(need) : 1);
  ShowNumber(level, levels.level());
}

void RunPanel::ShowNumber(Text& text, std::int64_t number) {
  const std::string shown = std::to_string(number);
  if (text->text == shown) return;
  const bool isFirst = text->text.empty();
  text.Set(shown);
  if (isFirst) return;
  text.GetObject().scale = {1.35f, 1.35f, 1};
  GetApp().tweens.Play(ScaleTo(text.GetObject(), {1, 1, 1}, 0.25f));
}

void RunPanel::ShowBuffs(const Battle& battle) {
  const std::vector<HeldBuff> held = HeldBuffs(battle);
  int others = CountOtherBuffs(battle);
  std::string known = std::to_string(others);
  for (const HeldBuff& buff : held) known += Format("{0}{1}{2} ", buff.name, buff.level, buff.quality);
  if (std::exchange(shownBuffs_, known) == known) return;

  for (const HeldBuff& buff : held) others += buff.tag < 1 || buff.tag > int(std::size(buffs));
  for (int place = 0; place < int(std::size(buffs)); ++place) {
    const auto last =
        std::find_if(held.rbegin(), held.rend(), [place](const auto& buff) { return buff.tag == place + 1; });
    const bool wasThere = buffs[place].Shown();
    buffs[place].Show(last != held.rend());
    if (last == held.rend()) continue;
    buffs[place]->InitData(*last);
    if (!wasThere) PopIn(buffs[place].GetObject());
  }
  more.SetText(others > 0 ? "+" + std::to_string(others) : "···");
  more.Show(others > 0 || !held.empty());
}

void RunPanel::OpenBuffs() { OpenScreen(Screens::RogueBuffPopView()); }
void RunPanel::OpenBag() { OpenScreen(Screens::RogueBootyView()); }

// The fight waits as long as the player looks.
void RunPanel::OpenHero() {
  BattleManager& battles = BattleManager::Instance();
  if (!battles.battle() || battles.battle()->data.curPlayers.empty()) return;
  const BattlePlayerData* player = &battles.battle()->data.curPlayers.front();
  const std::function<void()> onClose = [] { BattleManager::Instance().Pause(false); };
  const std::function<void()>* after = &onClose;
  battles.Pause(true);
  OpenScreen(Screens::ThemeRaceHeroView{.player = player, .onClose = after});
}

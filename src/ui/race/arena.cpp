#include "ui/race/arena.h"

#include <algorithm>

#include "config/enums/trialtype.h"
#include "config/tables/battlearenamapfix.h"
#include "config/tables/battlearenastage.h"
#include "config/tables/map.h"
#include "config/tables/mapbuff.h"
#include "config/text_reference.h"
#include "config/texts/battlearena.h"
#include "core/common/screens/fightracebufftipview.h"
#include "core/common/screens/fightraceview.h"
#include "engine/app.h"
#include "player/battle_player.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "ui/framework/ui_config.h"

REGISTER_COMPONENT(ArenaStage);
REGISTER_COMPONENT(ArenaBuffCell);

namespace {
Ref<const MapData> MapOf(int stage) {
  const auto row = GetConfigDic<BattlearenastageData>().Find(stage);
  return row ? GetConfigDic<MapData>().Find(row->mapId) : nullptr;
}
}  // namespace

std::string ArenaStage::NameOf(int stage) {
  const auto map = MapOf(stage);
  return map ? std::string(Utility::GetLangValueByLine(map->name)) : std::string();
}
std::string ArenaStage::InfoOf(int stage) {
  const auto map = MapOf(stage);
  return map ? std::string(Utility::GetLangValueByLine(map->info)) : std::string();
}

void ArenaStage::Show(int stage) {
  const auto row = GetConfigDic<BattlearenastageData>().Find(stage);
  const auto map = MapOf(stage);
  frame.Show(bool(map));
  icon.Show(bool(map));
  name.Set(NameOf(stage));
  if (!map) return;
  frame.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kFightRaceLevelFrame, row->tier)));
  icon.Set(GetApp().assets.LoadSprite(map->icon));
}

void ArenaBuffCell::OnCreate() {
  UiPart::OnCreate();
  GetObject().GetOrAdd<ButtonWidget>().onClick = [this](const PointerEvent&) {
    if (onClick) return onClick();
    OpenScreen(Screens::FightRaceBuffTipView{.buff = buff_});
  };
}

void ArenaBuffCell::Show(int buff) {
  buff_ = buff;
  GetObject().name = "buff" + std::to_string(buff);
  const MapbuffData* effect = ArenaRules::BuffOf(buff);
  chosen.Hide();
  lock.Hide();
  icon.Set(GetApp().assets.LoadSprite(effect ? effect->icon : std::string_view()));
  name.Set(effect ? Utility::GetLangValueByLine(effect->name) : std::string_view());
  info.Set(effect ? Utility::GetLangValueByLine(effect->info) : std::string_view());
}

void ArenaBuffCell::ShowChoice(int buff, bool isChosen) {
  Show(buff);
  const auto row = GetConfigDic<BattlearenamapfixData>().Find(buff);
  const bool isLocked = row && ArenaRules::GuardianLevel() < row->needLv;
  chosen.Show(isChosen);
  lock.Show(isLocked);
  if (isLocked) info.Set(Format(Lang::BattleArena::UnlockLevel.Get(), row->needLv));
}

ArenaBuffs::ArenaBuffs(Widgets& owner, std::string_view name) : GridList(owner, name, ArenaBuffCell::kSize, 12) {
  centred = true;
  emptyText = Lang::BattleArena::NoBuffs;
}
void ArenaBuffs::Renew(std::vector<std::int32_t> buffs) {
  buffs_ = std::move(buffs);
  GridList::Renew(int(buffs_.size()), [this](ArenaBuffCell& cell, int i) { cell.Show(buffs_[i]); });
}

namespace ArenaRules {

const MapbuffData* BuffOf(int mapFix) {
  const auto row = GetConfigDic<BattlearenamapfixData>().Find(mapFix);
  return row ? GetConfigDic<MapbuffData>().Find(row->mapBuff).get() : nullptr;
}

std::string BonusOf(const std::vector<std::int32_t>& mapFixes) {
  float rate = 0;
  for (const int id : mapFixes) {
    if (const auto row = GetConfigDic<BattlearenamapfixData>().Find(id)) rate += row->scoreRate;
  }
  const int hundredths = int(rate * 100 + 0.5f);
  std::string text = std::to_string(hundredths / 100);
  if (hundredths % 100 != 0) text += "." + std::to_string(hundredths % 100 / 10);
  if (hundredths % 10 != 0) text += std::to_string(hundredths % 10);
  return text;
}

int GuardianLevel() { return int(User().guardianData.guardianLevel); }

void Fight(const DefendedStage& stage, int progress, bool isDefence) {
  const auto row = ConfigUtility::GetBattlearenastageData(stage.tplId);
  BattleSetup setup;
  setup.data.battleType = BattleType::BT_ARENA;
  setup.data.battleId = row->mapId;
  setup.data.battleMapId = stage.tplId;
  setup.data.trialType = int(TrialType::Arena);
  setup.data.trialTplId = progress;
  setup.data.specifyMonsterData = row->stageMonsterFix;
  setup.data.arena.mapFixTplIds = stage.mapFixTplIds;
  setup.data.arena.isSetDefence = isDefence;
  setup.data.curPlayers = {OwnBattlePlayer()};
  for (const int id : stage.mapFixTplIds) {
    if (const MapbuffData* buff = BuffOf(id)) setup.mapBuffIds.push_back(buff->id);
  }
  BattleManager::Instance().StartBattle(std::move(setup), Screens::FightRaceView::kType);
}

}  // namespace ArenaRules

#include "ui/race/theme_race.h"

#include "battle/data/build/theme_race_build.h"
#include "config/cells.h"
#include "config/enums/trialtype.h"
#include "config/tables/themeracestage.h"
#include "config/tables/themeracetimeline.h"
#include "config/texts/commontips.h"
#include "config/texts/themerace.h"
#include "core/common/screens/servantdetailview.h"
#include "core/common/screens/servanttipview.h"
#include "core/common/screens/themeraceview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "ui/parts/hero_model.h"

REGISTER_COMPONENT(ThemeRaceNode);

namespace {
// "1,2|3,4": a number for each stage of each grade.
int NumberOf(std::string_view cell, int grade, int stage) { return CellList<CellList<int, ','>>(cell)[grade][stage]; }
}  // namespace

namespace ThemeRace {

Ref<const ThemeracetimelineData> Week() {
  return GetConfigDic<ThemeracetimelineData>().Find(OwnThemeRace().timeLineTplId);
}

int StagesOf(int grade) {
  const auto week = Week();
  return week ? CellList<int, ','>(week->stageMax)[grade] : 0;
}

BattlePlayerData HeroOf(int role) {
  const AvatarData& own = *User().playerInfo.selectAvatar();
  BattlePlayerData player = ThemeRaceBuild::Make(role, own);
  player.avatarData.skinId = own.skinId;
  return player;
}

BattlePlayerData HeroOfRun() {
  BattlePlayerData player = HeroOf(OwnThemeRace().roleId);
  for (const ThemeRaceBagItem& item : OwnThemeRace().bagItems) ThemeRaceBuild::Take(player, item);
  return player;
}

void Fight(Start start) {
  const ThemeRaceInfo& race = OwnThemeRace();
  const auto week = Week();
  if (!week || !race.battlePlayerData) return;
  const int group = NumberOf(week->stageGroup, start.grade, start.stage);
  const PlayerInfo& own = User().playerInfo;
  BattlePlayerData player = *race.battlePlayerData;
  player.userId = own.id;
  player.userName = own.name;
  player.headPic = own.headPic;
  player.framePic = own.framePic;

  BattleData battle;
  battle.battleType = BattleType::BT_THEME_RACE;
  battle.trialType = int(TrialType::ThemeRace);
  battle.trialGradeId = start.grade;
  battle.race.stageIndex = start.stage;
  battle.race.layerIndex = start.layer;
  battle.race.heroRemains = std::move(start.heroRemains);
  battle.race.secondsLeft =
      start.seconds > 0 ? start.seconds : NumberOf(week->stageBattleTime, start.grade, start.stage);
  battle.race.isResumed = start.isResumed;
  battle.curPlayers = {std::move(player)};
  for (const ThemeracestageData& row : GetConfigDic<ThemeracestageData>()) {
    if (row.groupId != group) continue;
    ThemeRaceLayerData& layer = battle.race.layers.emplace_back();
    layer = {.type = row.type,
             .layerSort = row.sort,
             .tplId = row.id,
             .mapId = row.mapId,
             .roomId = row.sort,
             .eventType = row.eventType,
             .eventSupIds = {}};
    if (row.sort == start.layer) layer.eventSupIds = race.supIdList;
  }
  if (battle.race.layers.empty()) return ScreenManager::Instance().ShowTip(Lang::CommonTips::NotAvailable.Get());
  battle.battleId = battle.race.layers.front().mapId;
  if (!start.isResumed) --OwnThemeRace().fightCount;
  BattleManager::Instance().StartBattle({.data = std::move(battle)}, Screens::ThemeRaceView::kType);
}

bool RefuseWithoutFight() {
  if (OwnThemeRace().fightCount > 0) return false;
  ScreenManager::Instance().ShowTip(Lang::ThemeRace::NoAttemptsTip.Get());
  return true;
}

HeroModel& ModelIn(Widget& node) {
  const Weak<Object> model = node.GetObject().Find("Model");
  return (model ? *model : node.GetObject().NewChild("Model")).GetOrAdd<HeroModel>();
}

Item PieceOf(const EquipInfoData& worn) {
  return {worn.equipId, 1,
          ItemPreview{.level = worn.equipLevel,
                      .skillIds = worn.attrIds,
                      .star = std::uint32_t(worn.equipStar),
                      .tier = std::uint32_t(worn.tier)}};
}

Item BookOf(const AvatarBookSkillData& held) {
  Item book(held.tplId, 1);
  book.skillBookData = SkillBookData{.stage = held.stage, .level = held.level, .exEffectIds = held.exEffectIds};
  return book;
}

void Explain(const BattleServantData& servant) {
  ServantData shown;
  shown.tplId = servant.tplId;
  shown.starLevel = servant.starLevel;
  servant.type == ServantType::Morph ? OpenScreen(Screens::ServantDetailView{.servant = &shown})
                                     : OpenScreen(Screens::ServantTipView{.servant = &shown});
}

}  // namespace ThemeRace

void ThemeRaceNode::InitItem(int stage, int points, int now) {
  const char* sprite = stage < now ? "Journey|stageDone" : stage == now ? "Journey|stageNext" : "Journey|stageLocked";
  plinth.Set(GetApp().assets.LoadSprite(sprite));
  number.Set(std::to_string(stage + 1));
  number->color = stage == now ? Kit::kAccent : Kit::kBright;
  score.Set(Format(Lang::ThemeRace::Score.Get(), points));
}

void ThemeRaceStages::Renew(const ThemeRaceInfo& scores, int grade, int now) {
  now_ = now;
  points_.clear();
  for (int stage = 0; stage < ThemeRace::StagesOf(grade); ++stage) {
    points_.push_back(scores.GetLevelInfo(grade, stage).score);
  }
  GridList::Renew(int(points_.size()), [this](ThemeRaceNode& node, int i) { node.InitItem(i, points_[i], now_); });
}

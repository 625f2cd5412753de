#include "battle/mode/guild_battle_logic.h"

#include <algorithm>

#include "base/log.h"
#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/mode/games/room_game.h"
#include "config/cells.h"
#include "config/tables/guildstagegroup.h"
#include "config/tables/monster.h"

namespace {
enum class Progress { kBoss = 1, kKills, kFigure, kPoints, kHits, kTime };

// "100|3,50|10": worth 100 up to 3, else 50.
int WorthOf(std::string_view cell, int value) {
  int worth = 0;
  for (const auto entry : CellList<CellList<int>, ','>(cell)) {
    worth = entry[0];
    if (entry[1] >= value) break;
  }
  return worth;
}
}  // namespace

void GuildBattleLogic::OnAvatarDeadMsg(const AvatarDeadMsg& message) {
  PveBattleLogic::OnAvatarDeadMsg(message);
  const Avatar& dead = *message.entity;
  if (isGameOver_ || dead.entityType == EntityType::ET_PLAYER || dead.killerId < 0) return;
  if (const auto row = GetConfigDic<MonsterData>().Find(dead.avatarData.tplId)) killScore_ += row->monsterDeadPoint;
}

void GuildBattleLogic::End() {
  PveBattleLogic::End();
  battle_.result.guildProgress = GetGuildActionProgress();
  Log::Info("GetGuildActionProgress: {0}", battle_.result.guildProgress);
}

int GuildBattleLogic::GetGuildActionProgress() const {
  const int before = battle_.data.guild.progress;
  const auto stage = GetConfigDic<GuildstagegroupData>().Find(battle_.data.trialTplId);
  if (!stage) return before;
  const auto less = [before](int worth) { return std::max(before - worth, 0); };
  const auto type = Progress(stage->type);
  switch (type) {
    case Progress::kBoss:
      return BossHp();
    case Progress::kKills:
      return less(killScore_);
    case Progress::kPoints:
      return less(battle_.counters.specialScore);
    case Progress::kFigure:
    case Progress::kHits:
    case Progress::kTime:
      break;
    default:
      return 0;
  }
  const auto* guarded = game() ? game()->As<NpcProtectGame>() : nullptr;
  const Avatar* figure = guarded ? guarded->guardian() : nullptr;
  if (!isWin_ || (type == Progress::kFigure && !figure)) return before;
  if (type == Progress::kHits) return less(WorthOf(stage->typeParam, battle_.counters.battleHitCount));
  if (type == Progress::kTime) {
    return less(WorthOf(stage->typeParam, battle_.counters.battleTotalFrames / kFramesPerSecond));
  }
  const int tenths = figure->healthMgr->GetHpRate() * Int(stage->typeParam);
  return less((tenths + 9) / 10);  // what is left for the guild is cut to whole points, not what was won
}

#include "battle/entity/player_npc.h"

#include "battle/map/path/path_finder_mgr.h"
#include "config/tables/monster.h"

PlayerNpc::PlayerNpc(Battle& battle)
    : Avatar(battle, EntityType::ET_PLAYER_NPC,
             {EntityType::ET_PLAYER_NPC, EntityType::ET_PLAYER, EntityType::ET_NPC}) {}
PlayerNpc::~PlayerNpc() = default;

void PlayerNpc::InitComponents() {
  Avatar::InitComponents();
  pathFinder_ = std::make_unique<PathFinderMgr>(*this);
  const auto row = ConfigUtility::GetMonsterData(avatarData.tplId);
  if (!row) return;
  SetupFromRow(*row);
  needCheckWalkable_ = row->noEntry == 1;
}

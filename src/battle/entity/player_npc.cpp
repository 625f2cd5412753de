#include "battle/entity/player_npc.h"

#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/bullet/base_surrounder.h"
#include "battle/data/param_modify.h"
#include "battle/data/skill/base_skill.h"
#include "battle/data/weapon/weapon.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/element_effect_mgr.h"
#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/surrounder_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/player_ctrl.h"
#include "battle/graph/battle_graph.h"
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

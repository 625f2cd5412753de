#include "session/test_stage.h"

#include <stdexcept>

#include "base/text.h"
#include "config/enums/trialtype.h"
#include "config/tables/battlearenastage.h"
#include "config/tables/dailytrialgroup.h"
#include "config/tables/guildstagegroup.h"
#include "config/tables/item.h"
#include "config/tables/keytrial.h"
#include "config/tables/mainwildboss.h"
#include "config/tables/randombeaconmain.h"
#include "config/tables/spacetowerstage.h"
#include "config/tables/surviveroguesub.h"
#include "config/tables/worldhuntboss.h"
#include "config/tables/worldhuntstage.h"

namespace {
constexpr int kWholeProgress = 1000;  // of a guild's action

template <class Row>
const Row& RowOf(int id) {
  const auto row = GetConfigDic<Row>().Find(id);
  if (!row) throw std::runtime_error("There is no such stage.");
  return *row;
}
}  // namespace

bool TakeWeapon(std::vector<EquipInfoData>& worn, int itemId) {
  const auto item = GetConfigDic<ItemData>().Find(itemId);
  if (!item || item->weaponJson.empty()) return false;
  std::erase_if(worn, [&](const EquipInfoData& equip) { return int(equip.curPos) == item->equipPosType; });
  EquipInfoData weapon;
  weapon.equipId = itemId;
  weapon.curPos = item->equipPosType;
  weapon.equipServerId = std::uint64_t(item->equipPosType);
  worn.insert(worn.begin(), weapon);
  return true;
}

BattleData TestStage(std::string_view name) {
  const bool isMap = name.find(':') == name.npos;
  const BattleType type = isMap ? BattleType::BT_PVE : BattleType(ToInt(NextPart(name, ':')));
  const int id = ToInt(name);
  const auto stage = [type](int mapId, TrialType trial, int group, int grade = 0) {
    BattleData battle;
    battle.battleType = type;
    battle.battleId = mapId;
    battle.trialType = int(trial);
    battle.trialTplId = group;
    battle.trialGradeId = grade;
    return battle;
  };
  constexpr TrialType kNone{};
  switch (type) {
    case BattleType::BT_PVE:
    case BattleType::BT_WARRIOR_PVE:
    case BattleType::BT_EVENT_PVE:
    case BattleType::BT_GUIDE_PVE: {
      BattleData battle = stage(id, kNone, 0);
      battle.specifyMonsterData = "1,1";
      return battle;
    }
    case BattleType::BT_DAILY_PVE: {
      const auto& row = RowOf<DailytrialgroupData>(id);
      return stage(row.mapId, TrialType::Daily, row.groupId, row.grade);
    }
    case BattleType::BT_PROP_PVE: {
      const auto& row = RowOf<KeytrialData>(id);
      return stage(row.mapId, TrialType::Prop, row.groupId, row.sort);
    }
    case BattleType::BT_SURVIVE_ROGUE: {
      const auto& row = RowOf<SurviveroguesubData>(id);
      return stage(row.mapId, TrialType::Survive_Rogue, row.groupId, row.grade);
    }
    case BattleType::BT_SPACE_TOWER: {
      const auto& row = RowOf<SpacetowerstageData>(id);
      return stage(row.mapId, TrialType::SpaceTower, row.groupId, row.sort);
    }
    case BattleType::BT_WILD_BOSS:
      return stage(RowOf<MainwildbossData>(id).mapId, TrialType::WildBoss, id);
    case BattleType::BT_RAND_BEACON:
      return stage(RowOf<RandombeaconmainData>(id).mapId, TrialType::Beacon, id);
    case BattleType::BT_ARENA: {
      BattleData battle = stage(RowOf<BattlearenastageData>(id).mapId, TrialType::Arena, MainLine{1, 1}.Value());
      battle.battleMapId = id;
      return battle;
    }
    case BattleType::BT_WORLD_BOSS:
      return stage(RowOf<WorldhuntbossData>(id).mapId, kNone, id);
    case BattleType::BT_WORLD_BOSS_NORMAL:
      return stage(RowOf<WorldhuntstageData>(id).mapId, kNone, id);
    case BattleType::BT_GUILD_PVE: {
      BattleData battle = stage(RowOf<GuildstagegroupData>(id).mapId, kNone, id);
      battle.guild.progress = kWholeProgress;
      return battle;
    }
    default:
      throw std::runtime_error("Battles of this type can't be started so.");
  }
}

BattlePlayerData TestHero(int weapon) {
  EquipInfoData rifle, pistol;
  rifle.equipServerId = rifle.curPos = 1;
  rifle.equipId = 101010000;
  pistol.equipServerId = pistol.curPos = 2;
  pistol.equipId = 101041001;
  BattlePlayerData player;
  player.avatarData.tplId = 1;
  player.avatarData.level = player.avatarData.quality = 1;
  player.avatarData.equipDatas = {rifle, pistol};
  if (weapon != 0 && !TakeWeapon(player.avatarData.equipDatas, weapon)) {
    throw std::runtime_error(Format("{0} is no weapon.", weapon));
  }
  for (const int weapon : {1, 2}) {
    for (const int skill : {weapon, 3}) {
      AvatarBookSkillData& book = player.avatarData.avatarBookSkillDatas.emplace_back();
      book.level = 1;
      book.spellGroup = skill;
      book.weaponPos = weapon;
    }
    BattleServantData& servant = player.servantDatas.emplace_back();
    servant.tplId = weapon;
    servant.starLevel = servant.stageLevel = servant.servantLevel = 1;
    servant.type = ServantType::Morph;
    servant.equipPos = weapon;
  }
  return player;
}

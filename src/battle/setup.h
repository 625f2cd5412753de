#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "battle/avatar_data.h"
#include "config/cells.h"
#include "config/enums/battletype.h"
#include "config/enums/roguectrltype.h"
#include "config/enums/rogueeventtype.h"
#include "config/enums/servanttype.h"

// What a battle is started with. The screen that starts it fills the BattleSetup; the battle keeps a copy, which its
// parts read and in some fields write. Together with the inputs it decides everything: the same setup and inputs give
// the same battle on every machine.

struct BattleServantData {
  std::int32_t tplId = 0;
  std::int32_t starLevel = 0;
  std::int32_t stageLevel = 0;  // soul grade
  std::int32_t servantLevel = 0;
  ServantType type{};
  std::int32_t equipPos = 0;
  std::int32_t posIndex = 0;

  int skillLevel() const;  // of its soul grade
  int shapeLevel() const;
  int transformSpellId() const;  // of the attack in its form at that level; 0 for none
};

struct BattleEquipPartData {
  std::int32_t tplId = 0;
  std::uint32_t starLevel = 0;
  std::int32_t heroTplId = 0;
  std::int32_t equipPos = 0;
  std::uint32_t partsPos = 0;
};

struct BattleSoulHostelData {
  std::int32_t tplId = 0;
  std::int32_t level = 0;
};

struct BattleWeaponRuneData {
  std::int32_t weaponPos = 0;
  std::vector<std::int32_t> spellIds;
};

struct BattlePlayerData {
  std::uint64_t userId = 0;
  std::string userName;
  std::int32_t userLevel = 0;
  std::int32_t headPic = 0;
  std::int32_t framePic = 0;
  std::int32_t netId = 0;  // actor number in the room of a team battle
  std::string modelName;   // of a theme race
  std::int32_t modelId = 0;
  AvatarData avatarData;
  std::vector<std::int32_t> buffIds;
  std::vector<BattleWeaponRuneData> weaponRuneDatas;
  std::vector<BattleServantData> servantDatas;
  std::vector<BattleEquipPartData> equipPartDatas;
  std::vector<BattleSoulHostelData> battleSoulHostelDatas;
  bool hasLeft = false;           // the team, during the battle: the hero stays dead
  bool hasServantSeries = false;  // the player has opened the skills of servant series
};

// A run through the rooms of the rogue mode.
struct BattleRogueInfoData {
  struct RogueBuffData {
    std::int32_t buffId = 0;
    std::int32_t buffLevel = 0;
    std::int32_t buffQuality = 0;
    bool isWeapon = false;
  };
  struct RogueTimeBuffData {
    std::int32_t startStage = 0;
    std::int32_t keepStage = 0;
    std::int32_t buffId = 0;
    bool isClientAdd = false;

    bool IsValid(int stage) const { return stage >= startStage && stage - startStage <= keepStage; }
  };
  struct RogueWeaponBuffData {
    std::int32_t weaponId = 0;
    std::vector<std::uint32_t> weaponBuffIds;
  };

  std::uint32_t hp = 0;       // per mille; 0: leave as it is
  std::uint32_t hpParam = 0;  // added to the rate of the maximum
  std::uint32_t mp = 0;
  std::uint32_t coupon = 0;
  std::int32_t reviveTimes = 0;
  std::int32_t buffResetCount = 0;
  std::int32_t weaponBuffResetCount = 0;
  std::int32_t shopResetCount = 0;
  std::int32_t supplyResetCount = 0;
  std::vector<RogueBuffData> battleBuffDatas;
  std::vector<RogueTimeBuffData> battleTimeBuffDatas;
  std::vector<RogueWeaponBuffData> battleWeaponBuffIds;
};

struct RogueSmallShopData {
  std::int32_t shopItemId = 0;
  bool isBuy = false;
};

struct BattleRogueRoomData {
  std::int32_t roomId = 0;        // counted through the whole run, from 1
  std::int32_t serverRoomId = 0;  // 0 for the second event room of a stage
  std::int32_t rogueEventId = 0;
  RogueEventType rogueEventType{};
  std::int32_t mapId = 0;
  bool isTwiceEvent = false;
  bool isComplete = false;
  std::string strRoomParams;  // JSON as the server sent it
  std::string eventParams;
};

struct BattleRogueLayerData {
  std::int32_t stageIndex = 0;
  std::vector<BattleRogueRoomData> roomDatas;
  bool hasTwiceEvent = false;
  std::vector<RogueSmallShopData> smallShopData;
  std::vector<std::uint32_t> ordealBuffIds;
};

struct ThemeRaceLayerData {
  std::int32_t type = 0;
  std::int32_t layerSort = 0;  // its place in the race
  std::int32_t tplId = 0;      // row of themeRaceStage
  std::int32_t mapId = 0;
  std::int32_t roomId = 0;
  std::int32_t eventType = 0;
  bool isComplete = false;
  std::vector<std::int32_t> eventSupIds;  // supplies that are offered after its fight
};

// ----- What each mode adds to the description of its battles -----

struct RogueRunData {
  std::int32_t stageIndex = 0;
  std::int32_t roomIndex = 0;
  bool isResumed = false;
  bool hasExtraTypeBuff = false;
  std::vector<BattleRogueLayerData> stages{};
  std::optional<BattleRogueInfoData> info{};
  std::vector<BattleSoulHostelData> commandHalls{};  // the player's, which make runs easier
};

struct ThemeRaceData {
  std::int32_t stageIndex = 0;
  std::int32_t layerIndex = 0;
  std::int32_t secondsLeft = 0;
  bool isResumed = false;
  std::string heroRemains{};  // how the hero came out of the fight before
  std::vector<ThemeRaceLayerData> layers{};
};

struct ArenaData {
  std::vector<std::int32_t> mapFixTplIds{};
  bool isSetDefence = false;
};

struct WorldBossData {
  std::int32_t hpPercent = 1000;  // per mille
  std::int32_t activityTplId = 0;
};

struct GuildActionData {
  std::int32_t round = 0;
  std::int32_t sort = 0;
  std::int32_t progress = 0;
};

struct BattleData {
  std::int32_t battleMapId = 0;  // number of the stage on its trial map
  BattleType battleType = BattleType::BT_INVALID;
  std::int32_t battleId = 0;    // row of the map table that is built
  std::int32_t randFactor = 0;  // seed
  bool inSimulator = false;
  std::int32_t trialType = 0;
  std::int32_t trialTplId = 0;
  std::int32_t trialGradeId = 0;
  std::vector<BattlePlayerData> curPlayers{};  // in a team in the order of its room
  std::string specifyMonsterData{};            // quality and level of all monsters, in place of the spawners' own
  std::int32_t eventTplId = 0;
  bool isGuideBattle = false;
  std::int32_t growthAbility = 0;
  std::vector<std::int32_t> spaceTowerTestData{};  // more map buffs
  std::int32_t pveReviveTimes = 0;                 // used in this battle

  RogueRunData run{};
  ThemeRaceData race{};
  ArenaData arena{};
  WorldBossData worldBoss{};
  GuildActionData guild{};
};

int GetRogueCtrlParam(const BattleData& data, RogueCtrlType type);  // a bonus of the adventure command hall, or 0
const BattleRogueRoomData* GetRoomDataById(const BattleData& data, int roomId, int stageIndex);  // null: none

struct BattleSetup {
  BattleData data;
  bool isHall = false;  // the hall between battles, which has rules of its own
  bool isTeam = false;  // several players in step; the seeds of map and start are then fixed

  std::uint64_t localUser = 0;  // whose hits count for the score; 0: the first player's

  // What the player's records add to a trial, as the session looked it up.
  std::int32_t basicTrial = 0;             // row of the trial
  std::vector<std::int32_t> mapBuffIds{};  // of the stage
  MainLine bestRun{};                      // the furthest rogue run, which makes monsters stronger
};

// How the battle went, for the result screens and the request that reports it.
struct BattleWinResultData {
  bool hasWin = false;
  std::int32_t curScore = 0;
  std::int32_t hitScore = 0;
  std::int32_t maxScoreCount = 0;
  std::int32_t completeCount = 0;
  std::vector<std::int32_t> completeSortValues;  // the numbers of the stars, 1 to 3
  std::int32_t bossHp = 0;                       // left of the boss, per mille
  std::int32_t arenaScore = 0;
  std::int32_t leftSeconds = 0;    // of a theme race
  std::string heroRemains;         // the hero's health and energies, for the next battle of a race
  std::int32_t guildProgress = 0;  // of a guild's action, after this fight
};

#pragma once
#include <cstdint>
#include <span>
#include <string_view>

#include "base/vector.h"
#include "battle/keywords.h"
#include "battle/memory.h"

// What the parts of a battle tell each other over its bus (battle/bus.h), one struct a message. `entity` is whom the
// message is about; those who listen to a message that only data names, see nothing else of it. The text above each
// struct is the name by which documents and room graphs call it.

class IEntity;
class Avatar;
class Hero;
class BaseBullet;
class BaseBehaviour;
class ILogicBase;
class Weapon;
class BaseSkill;
struct BehaviourData;
struct PCollision2DData;
class CustomBroken;

enum class MessageId : std::uint16_t {
  // Typed messages.
  kDamageHit,
  kDamageHitCount,
  kAvatarDead,
  kAvatarStartDead,
  kNewBuffAdd,
  kBuffEnd,
  kBuffStackTimesChange,
  kShieldEnergyOut,
  kShieldEnergyFull,
  kElementEffectTrigger,
  kDodgeMaxTimesChange,
  kWeaponShot,
  kWeaponReloadNum,
  kSendBulletEntity,
  kBulletHit,
  kSkillReleaseEnd,
  kUpdateWeapon,
  kReleaseSkill,
  kServantChangeModel,
  kDestructObject,
  kShowHitWhite,
  kRoomEndEvent,
  // Messages that room and door graphs send and wait for; their payload is a RoomFlowMsg.
  kFirstRoomFlow,
  kEnterRoom = kFirstRoomFlow,
  kLeaveRoom,
  kRoomMonsterClean,
  kRoomMusic,
  kRoomStartSpawnLogic,
  kStartWaveSpawnCount,
  kWaveSpawnCount,
  kRoomWaveClear,  // all monsters of a wave are dead
  kRoomSpawnEnd,   // and it was the last
  kRoomWaveEndSend,
  kRoomWaveFailEndSend,
  kRoomSpecifyScore,
  kShowSpecialScore,
  kSingleLineEnter,
  kRoomGameOver,
  kRoomEnd,
  kGameOver,
  kGameFailedOver,
  kBossShow,      // a boss makes its entrance
  kBossShowEnd,   // and begins to fight; in a team without an entrance
  kFirstUnknown,  // from here on names that only data knows, see BattleBus::FindId
};

// "msg.TriggerMsg.kDamageHitMsg": a hit was taken.
struct DamageHitMsg {
  static constexpr MessageId kId = MessageId::kDamageHit;
  IEntity* entity;  // that was hit
  int attackerId;   // logic entity id of the sender
  bool isCrit;
  Keywords weaponType;  // empty for skills and contact
  IEntity* sender;      // what carried the damage
};

// "msg.TriggerMsg.kDamageHitCountMsg": damage was sent to all its targets, hit or not.
struct DamageHitCountMsg {
  static constexpr MessageId kId = MessageId::kDamageHitCount;
  int attackerId;
  int targetCount;
  ILogicBase* logic;
  Keywords keyword;  // of the damage effect
  IEntity* sender;
};

// "msg.TriggerMsg.kAvatarDeadMsg": once per death, before the avatar's managers shut down.
struct AvatarDeadMsg {
  static constexpr MessageId kId = MessageId::kAvatarDead;
  Avatar* entity;
};

// "msg.TriggerMsg.kAvatarStartDeadMsg": a change would bring HP below 1; buffs may still prevent it.
struct AvatarStartDeadMsg {
  static constexpr MessageId kId = MessageId::kAvatarStartDead;
  Avatar* entity;
};

// "msg.TriggerMsg.kNewBuffAddMsg"
struct NewBuffAddMsg {
  static constexpr MessageId kId = MessageId::kNewBuffAdd;
  IEntity* entity;  // that carries the buff
  const BehaviourData* record;
  int uid;       // -1 when the stacking ended the buff
  bool isReset;  // a new buff, or another stack count
};

// "msg.TriggerMsg.kBuffEndMsg"
struct BuffEndMsg {
  static constexpr MessageId kId = MessageId::kBuffEnd;
  BaseBehaviour* buff;
  IEntity* owner;
};

// "msg.TriggerMsg.kBuffStackTimesChangeMsg"
struct BuffStackTimesChangeMsg {
  static constexpr MessageId kId = MessageId::kBuffStackTimesChange;
  BaseBehaviour* buff;
  IEntity* owner;
};

// "msg.TriggerMsg.kShieldEnergyOutMsg": a shield broke.
struct ShieldEnergyOutMsg {
  static constexpr MessageId kId = MessageId::kShieldEnergyOut;
  Avatar* entity;
  int killerId;
};

// "msg.TriggerMsg.kShieldEnergyFullMsg"
struct ShieldEnergyFullMsg {
  static constexpr MessageId kId = MessageId::kShieldEnergyFull;
  Avatar* entity;
};

// "msg.TriggerMsg.kElementEffectTriggerMsg": an element reaction fired on a monster.
struct ElementEffectTriggerMsg {
  static constexpr MessageId kId = MessageId::kElementEffectTrigger;
  IEntity* entity;  // the attacker
  IEntity* target;
  ILogicBase* logic;
};

// "msg.TriggerMsg.kDodgeMaxTimesChangeMsg"
struct DodgeMaxTimesChangeMsg {
  static constexpr MessageId kId = MessageId::kDodgeMaxTimesChange;
  Hero* entity;
  int maxTimes;
};

// "msg.TriggerMsg.kWeaponShotMsg": after all muzzles were started.
struct WeaponShotMsg {
  static constexpr MessageId kId = MessageId::kWeaponShot;
  Avatar* entity;
  Weapon* weapon;
};

// "msg.TriggerMsg.kWeaponReloadNumMsg"
struct WeaponReloadNumMsg {
  static constexpr MessageId kId = MessageId::kWeaponReloadNum;
  Avatar* entity;
  int bullets;  // put into the magazine; 0 for a weapon without colour
};

// "msg.TriggerMsg.kSendBulletEntityMsg": one shot created its bullets.
struct SendBulletEntityMsg {
  static constexpr MessageId kId = MessageId::kSendBulletEntity;
  int ownerId;
  std::span<BaseBullet* const> bullets;
  ILogicBase* logic;
};

// "msg.TriggerMsg.kBulletHitMsg"
struct BulletHitMsg {
  static constexpr MessageId kId = MessageId::kBulletHit;
  IEntity* entity;  // the owner of the muzzle or skill
  BaseBullet* bullet;
  const PCollision2DData* collision;
};

// "msg.TriggerMsg.kSkillReleaseEndMsg": a muzzle finished.
struct SkillReleaseEndMsg {
  static constexpr MessageId kId = MessageId::kSkillReleaseEnd;
  ILogicBase* logic;
  IEntity* owner;
};

// "Msg.PlayerBattleMsg.kUpdateWeaponMsg": another weapon became active.
struct UpdateWeaponMsg {
  static constexpr MessageId kId = MessageId::kUpdateWeapon;
  Avatar* entity;
  Weapon* weapon;
  Weapon* previous;  // may be null
};

// "Msg.WarningRangeMsg.kReleaseSkillMsg": a cast begins.
struct ReleaseSkillMsg {
  static constexpr MessageId kId = MessageId::kReleaseSkill;
  int spellId;
  int coolDown;  // frames
  IEntity* owner;
  BaseSkill* skill;
  bool isEnterCD;
};

// "BattleMsg.kServantChangeModelMsg": a hero took its servant's form, or its own again.
struct ServantChangeModelMsg {
  static constexpr MessageId kId = MessageId::kServantChangeModel;
  bool isTransformed;
  int servantId;
  Hero* hero;
  int shapeLevel;
};

// "BattleMsg.DestructObject": a prop broke.
struct DestructObjectMsg {
  static constexpr MessageId kId = MessageId::kDestructObject;
  CustomBroken* prop;
};

// "msg.BattleViewMsg.kShowHitWhiteMsg": a hero in its own form reacts to a hit; rules count these.
struct ShowHitWhiteMsg {
  static constexpr MessageId kId = MessageId::kShowHitWhite;
  Hero* entity;
};

// "BattleMsg.kRoomEndEventMsg"
struct RoomEndEventMsg {
  static constexpr MessageId kId = MessageId::kRoomEndEvent;
  int endRoomEventId;
};

// What graphs send: each message fills what it needs.
struct RoomFlowMsg {
  MessageId id;
  int roomId = 0;
  std::string_view text = {};  // the door, the exit, the spawn row...
  Vec2 position = {};          // where players come in
  bool flag = false;           // of kEnterRoom: the position is given
};

#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <variant>
#include <vector>

#include "base/boxed.h"
#include "base/msg_id.h"
#include "base/vector.h"
#include "config/enums/camerastate.h"
#include "config/enums/effectpointtype.h"

// What happened in a logic frame, for those who show it. Battle::Step refills the list; texts stay valid until the next
// step. Views that need more read the battle itself. Nothing in the simulation reads events.
//
// Effects that are shown have an id of their own, given by the simulation, by which they are moved on and taken away.

struct EntitySpawned {
  int entityId;
  std::string_view body;  // path of its look
};
// Told again when a hit pushes the body.
struct EntityDied {
  int entityId;
  Vec2 pushDirection{};
  Fixed pushSpeed{};
};
// Before the end of a bullet: what stopped it. Damage comes two frames after the hit, so there it flies on to.
struct BulletStopped {
  int entityId;
  Vec2 position;
};
struct EntityRemoved {
  int entityId;
};
// A jump, which views must not smooth.
struct EntityPlaced {
  int entityId;
};
struct AnimationPlayed {
  int entityId;
  std::string_view name;
  bool isWeapon = false;  // by the model of the weapon in its hand
};
struct AnimatorParameter {
  int entityId;
  std::string_view name;
  Fixed value;
  bool isWeapon = false;
};
struct AnimationSpeed {  // of all its animations from now on; 0 holds the picture
  int entityId;
  Fixed speed;
};
struct BodyFlashed {  // it has just come
  int entityId;
};

struct EffectShown {
  int uid;
  int entityId = -1;  // -1: it stands in the scene
  std::string_view path;
  EffectPointType point = EffectPointType::EPT_NORMAL;  // of the body
  Vec2 position = {};                                   // in the scene, or beside the point
  Vec2 direction = {};
  Fixed seconds = 0;  // 0 or less: until it is hidden
  bool follows = false;
  bool isMuzzleEffect = false;  // hidden when the avatar dodges
  bool hasDisappear = false;
  std::string_view keyword = {};
  int scale = 1000;            // per mille
  std::string_view node = {};  // of the body, instead of the point
  bool isMirrored = false;     // left and right
  bool keepsUpright = false;   // turns its picture over when it points to the left
  int hostId = -1;             // with whose body it goes, wherever it stands
  int senderId = -1;           // whose zooms change it
};
struct EffectMoved {  // one that stands in the scene
  int uid;
  Vec2 position;
};
struct EffectHidden {
  int uid;
  Fixed delay;
};
struct LineShown {  // from one entity to another, wherever they go; gone with either
  std::string_view path;
  int fromId, toId;
  Fixed seconds;
};
struct EffectRestarted {
  int uid;
};
struct EffectAnimated {  // plays a clip of its own
  int uid;
  std::string_view clip;
};
struct MuzzleEffectsHidden {
  int entityId;
};
struct EffectsZoomed {
  enum class What : std::uint8_t {
    kShown,
    kComing,
    kBody
  };  // effects that are there, or come in these frames; a bullet
  What what;
  int entityId;  // -1: those of everybody
  std::string_view keyword;
  Fixed x, y;
  int zoomType;  // 0 this size, 1 multiplied, 2 added
  int frames;
};
struct EffectsRemoved {
  int entityId;  // -1: those of everybody
  std::string_view keyword;
};

struct NumberShown {
  int entityId;
  std::int64_t amount;
  bool isRestore, isSpell, isCrit, isElementReaction, isEnergy;
  int element;
  int font;
  Vec2 position;
};
struct TextShown {
  std::string_view art;  // a text that names a picture: "Picturelang|ReactionFire"
  Vec2 position;
};
struct SoundPlayed {
  std::string_view path;
  int entityId;
  bool loops;
  bool isShared = false;  // on the source that all short sounds share
};
struct MusicChanged {
  std::string_view path;
};
struct CameraShaken {
  double strength;
  int interval;
  double seconds;
};
struct CameraChanged {
  CameraState state;
  Vec2 position;
  Fixed size = 0;  // half the height that is seen; 0: as before
};
struct WarningShown {
  int uid;
  bool isRectangle;
  Vec2 position, direction, size;
  Fixed seconds;
};

// Looks of a body that a buff switches on and off.
struct LookChanged {
  enum class Look : std::uint8_t {
    kTrail,
    kBlink,
    kOutline,
    kModel,
    kMoveEffect,
    kHpBar,
    kShield,
    kShieldStart,
    kDodge,
    kTraining
  };
  int entityId;
  Look look;
  bool isOn;
  int id;              // of the buff, of the servant whose model it takes, or the shield's element
  const void* record;  // parameters: BehaviourMirageData, BehaviourColorBlinkData or BehaviourOutlineLightData
};

struct RoomAdded {  // of a run, whose rooms come one by one
  int roomId;
};
struct RoomRemoved {  // it is there no more
  int roomId;
};
struct DoorChanged {
  int roomId;
  std::string_view doorId;
  bool isOpen;
};
struct PropBroken {
  int roomId;
  int prop;  // index in the room
};
struct PropShaken {  // hit, but whole
  int roomId;
  int prop;
};

// What bars and buttons follow without asking every frame.
struct ValueChanged {
  enum class Value : std::uint8_t {
    kHp,
    kServantHp,
    kShield,
    kMana,
    kMagazine,
    kBank,
    kDodge,
    kServantEnergy,
    kSpellEnergy,
    kElement
  };
  int entityId;
  Value value;
  std::int64_t current, maximum;
  int id;  // colour, skill, slot or element
};

struct WeaponShown {  // in its hand from now on
  int entityId;
  std::string_view model;
};
struct WeaponReloaded {
  int entityId;
  Fixed seconds;  // until it fires again; 0: at once
  int bullets, capacity;
  bool wasEmpty;
};

// A message that the simulation leaves to the screens, who hear it on their bus:
// battle.Show(BattleViewMsg::LiveTimeOut()).
struct MessageSent {
  template <HasFields Message>
  MessageSent(const Message& message) : id(Message::kId) {
    std::apply([this](const auto&... sent) { fields = {Boxed(sent)...}; }, Message::FieldsOf(message));
  }
  explicit MessageSent(MsgId id) : id(id) {}  // that data names

  // Nothing if it is another one.
  template <HasFields Message>
  std::optional<Message> As() const {
    return id == Message::kId ? std::optional<Message>(Args(fields)) : std::nullopt;
  }

  MsgId id;
  std::array<Boxed, 4> fields;
};

using BattleEvent = std::variant<EntitySpawned, EntityDied, BulletStopped, EntityRemoved, EntityPlaced, AnimationPlayed,
                                 AnimatorParameter, AnimationSpeed, BodyFlashed, EffectShown, EffectMoved, EffectHidden,
                                 LineShown, EffectRestarted, EffectAnimated, MuzzleEffectsHidden, EffectsZoomed,
                                 EffectsRemoved, NumberShown, TextShown, SoundPlayed, MusicChanged, CameraShaken,
                                 CameraChanged, WarningShown, LookChanged, RoomAdded, RoomRemoved, DoorChanged,
                                 PropBroken, PropShaken, ValueChanged, WeaponShown, WeaponReloaded, MessageSent>;
using BattleEvents = std::vector<BattleEvent>;

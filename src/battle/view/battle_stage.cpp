#include "battle/view/battle_stage.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/guard.h"
#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/data/build/build_spells.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/monster.h"
#include "battle/map/map.h"
#include "battle/view/endless_ground.h"
#include "battle/view/room_look.h"
#include "battle/view/scene_point.h"
#include "battle/weapon/weapon.h"
#include "config/cells.h"
#include "config/tables/item.h"
#include "config/tables/map.h"
#include "config/tables/suit.h"
#include "core/audio_mgr.h"
#include "core/resource_manager.h"
#include "engine/app.h"

namespace {
constexpr float kDustSeconds = 0.5f;
constexpr float kShotKick = 0.07f, kHurtKick = 0.25f;  // of the camera, in units

// Each map has its own; bodies keep their colours, so that they stand out.
Color LightOf(const Battle& battle) {
  const auto row = GetConfigDic<MapData>().Find(battle.data.battleId);
  if (!row || row->globalLightColor.empty()) return {};
  const auto [red, green, blue] = CellFields<int, 3>(row->globalLightColor);
  const float unit = float(row->globalLightIntensity) / 255;
  return {float(red) * unit, float(green) * unit, float(blue) * unit};
}

// Of several that sound at once the later ones are softer.
void Play(std::string_view sound) { AudioMgr::Instance().PlaySoundClip(sound, false, 1, -1, true); }

template <class Part, class Event>
void Tell(Part& part, const Event& event) {
  if constexpr (requires { part.On(event); }) part.On(event);
}
}  // namespace

REGISTER_COMPONENT(BattleStage);

void BattleStage::Follow(const Battle& battle, int heroId) {
  scene_ = {&battle, heroId, &GetObject()};
  if (camera && camera->background) background_ = *camera->background;
  if (battle.map->roomList().empty()) {
    GetObject().Add<EndlessGround>().Follow(battle, LightOf(battle));
  } else {
    BuildRooms();
  }
  Show(battle.Events());
  if (battle.setup.isTeam || battle.setup.isHall) ownSign_ = &scene_.New("Common/Battle/Common/OwnSign", {});
}

void BattleStage::Show(const BattleEvents& events) {
  shooterId_ = -1;
  effects_.Rest();
  const auto show = [this](const auto& happened) {
    // Who reads a body does so before it goes.
    Tell(numbers_, happened);
    Tell(warnings_, happened);
    if constexpr (requires { On(happened); }) On(happened);
    Tell(bodies_, happened);
    Tell(effects_, happened);
  };
  for (const BattleEvent& event : events) {  // data names messages and effects: one that is wrong ends alone
    Guard("An event of the battle", [&] { std::visit(show, event); });
  }
  bodies_.Move();
  signs_.Show();
}

void BattleStage::Place(float share) {
  if (!scene_.battle) return;
  bodies_.Place(share);
  numbers_.Place(share);
  effects_.Place(share);
  warnings_.Place();
  signs_.Place();
  HoldBeams();
  const auto* hero = bodies_.Find(scene_.heroId);  // none when it has been dead for a while
  if (hero) loot_.Follow(hero->At(share));
  if (ownSign_) {  // heroes look alike
    const auto isHere = [this](int id) { return bodies_.Find(id) != nullptr; };
    const bool areSeveral =
        scene_.battle->setup.isTeam || std::ranges::count_if(scene_.battle->entities->HeroEntityIds(), isHere) > 1;
    ownSign_->SetActive(hero && areSeveral);
    if (hero) ownSign_->SetLocalPosition(hero->At(share));
  }
  const auto* watched = bodies_.Find(WatchedHero());
  if (!camera || !watched) return;
  view_.Follow(scene_, watched->At(share), *camera);
  mirror_.Follow(bodies_, *camera);
}

// Whoever has fallen watches the others fight on.
int BattleStage::WatchedHero() const {
  const auto isAlive = [this](int id) {
    const IEntity* hero = scene_.FindEntity(id);
    return hero && !hero->IsDead() && bodies_.Find(id);
  };
  const auto& heroes = scene_.battle->entities->HeroEntityIds();
  const auto other = isAlive(scene_.heroId) ? heroes.end() : std::ranges::find_if(heroes, isAlive);
  return other == heroes.end() ? scene_.heroId : *other;
}

void BattleStage::ShowAim(const std::optional<Aim>& aim) {
  const auto* hero = bodies_.Find(scene_.heroId);
  if (!aim || !hero || !hero->object) return aim_.Hide();
  aim_.Show(*aim, hero->object->LocalPosition().Flat());
}

// ----- The camera feels it -----

void BattleStage::On(const NumberShown& event) {
  if (event.isRestore || event.isEnergy) return;
  bodies_.ShowHit(event.entityId);
  const bool isHero = event.entityId == scene_.heroId;
  Play(isHero         ? "Common/Music/BattleNormal/HeroHit"
       : event.isCrit ? "Common/Music/BattleNormal/Crit"
                      : "Common/Music/BattleNormal/Hit");
  if (!isHero) return;
  view_.Kick({0, -kHurtKick});
  view_.Shake(2, 25, 0.25f);
}

void BattleStage::On(const EffectShown& event) {
  const bool isShot = event.isMuzzleEffect && event.point == EffectPointType::WeaponEffectPoint;
  const IEntity* entity = isShot ? scene_.FindEntity(event.entityId) : nullptr;
  if (!entity) return;
  bodies_.Recoil(event.entityId);
  const Avatar* avatar = entity->AsAvatar();
  const Weapon* weapon = avatar && avatar->weaponMgr ? avatar->weaponMgr->GetActiveWeapon() : nullptr;
  if (weapon && weapon->weaponItemData()) Play(weapon->weaponItemData()->jsonMusic1);
  if (event.entityId == scene_.heroId) view_.Kick(ToScene(entity->GetForward()).Normalized() * -kShotKick);
}

// Heroes are heard when their muzzle flashes, which monsters' don't. Those of a volley sound as one.
void BattleStage::On(const EntitySpawned& event) {
  const IEntity* bullet = scene_.FindEntity(event.entityId);
  if (!bullet || bullet->entityType != EntityType::ET_BULLET) return;
  HearBeam(static_cast<const BaseBullet&>(*bullet));
  const IEntity* shooter = scene_.FindEntity(bullet->GetLogicEntityId());
  if (!shooter || shooter->entityType != EntityType::ET_MONSTER) return;
  if (std::exchange(shooterId_, shooter->entityId) == shooter->entityId) return;
  Play("Common/Music/Weapon/Foe");
  bodies_.Recoil(shooter->entityId);
  scene_.ShowFor(0.15f, "Common/Effect/FoeMuzzle", ToScene(bullet->GetPosition()));
}

// A gun that fires a beam sounds for as long as that is there.
void BattleStage::HearBeam(const BaseBullet& beam) {
  const auto* weapon = beam.BeamLength() >= 0 ? dynamic_cast<const Weapon*>(beam.GetCurLogic()) : nullptr;
  if (!weapon || !weapon->weaponItemData()) return;
  const std::string_view sound = weapon->weaponItemData()->jsonMusic1;
  SoundSource* source = AudioMgr::Instance().PlaySoundClip(sound, true, 1, beam.entityId);
  if (source) beams_[beam.entityId] = {std::string(sound), source};
}

void BattleStage::HoldBeams() {
  const bool isHeld = bool(scene_.battle->entities->inPauseState);
  if (std::exchange(areBeamsHeld_, isHeld) == isHeld) return;
  for (const auto& [id, beam] : beams_) isHeld ? beam.source->Pause() : beam.source->Play();
}

void BattleStage::On(const EntityRemoved& event) {
  const auto beam = beams_.find(event.entityId);
  if (beam == beams_.end()) return;
  AudioMgr::Instance().StopSoundClip(beam->second.path, event.entityId);
  beams_.erase(beam);
}

void BattleStage::OnDestroy() {
  while (!beams_.empty()) On(EntityRemoved{beams_.begin()->first});
  scene_.battle = nullptr;
}

void BattleStage::On(const EntityDied& event) {
  constexpr float kLastLook = 1.1f;  // seconds
  const IEntity* entity = scene_.FindEntity(event.entityId);
  const Avatar* avatar = entity ? entity->AsAvatar() : nullptr;
  const Monster* monster = avatar ? avatar->AsMonster() : nullptr;
  if (!monster) return;
  const bool isBoss = monster->IsEndMonsterBoss();
  const bool leavesLoot = (isBoss || event.entityId == eliteId_) && !bossLoot.empty();
  if (leavesLoot) StartRoutine(DropBossLoot(ToScene(entity->GetPosition())));
  if (!isBoss || !bodies_.Find(event.entityId)) return;
  view_.LookAt(ToScene(entity->GetPosition()), kLastLook);
  view_.Shake(3, 45, 0.5f);
}

void BattleStage::On(const MessageSent& event) {
  if (const auto shown = event.As<BattleViewMsg::EliteMonsterShow>()) eliteId_ = shown->entity;
}

// When it has fallen. Gear and money are seen; all else the player finds in the result.
Routine BattleStage::DropBossLoot(Vec2f place) {
  constexpr int kGear = 1, kMoney = 2;
  std::vector<LootItem> items = std::exchange(bossLoot, {});
  std::erase_if(items, [](const LootItem& item) {
    const auto row = GetConfigDic<ItemData>().Find(item.itemId);
    return !row || (row->type != kGear && row->type != kMoney);
  });
  co_await Seconds(0.8f);
  loot_.Throw(items, place);
}

std::optional<Vec2f> BattleStage::HeroPlace() const {
  const BattleBodies::Body* body = bodies_.Find(scene_.heroId);
  if (!body || !body->object) return std::nullopt;
  return Vec2f{body->object->LocalPosition().x, body->object->LocalPosition().y};
}

void BattleStage::ShowAtHero(std::string_view effect, float seconds) const {
  const IEntity* hero = scene_.battle ? scene_.FindEntity(scene_.heroId) : nullptr;
  if (hero) scene_.ShowFor(seconds, effect, ToScene(hero->GetPosition()));
}

void BattleStage::ShowSuits() const {
  constexpr float kSeconds = 3, kHeight = -0.9f, kApart = 1.2f;
  constexpr std::size_t kMost = 3;  // more would say nothing
  for (const int id : scene_.battle->entities->HeroEntityIds()) {
    const BattleBodies::Body* body = bodies_.Find(id);
    const IEntity* hero = scene_.FindEntity(id);
    if (!body || !body->object || !hero) continue;
    std::vector<std::string_view> signs;
    for (const AttrSuitData& suit : BuildRules::GetSuitSkillIds(hero->AsAvatar()->avatarData.equipDatas)) {
      const auto row = GetConfigDic<SuitData>().Find(suit.suitId);
      if (suit.isActive && !suit.activeSpellIds.empty() && row && !row->suitAttackEffect.empty()) {
        signs.push_back(row->suitAttackEffect);
      }
    }
    if (signs.size() > kMost) continue;
    float place = -kApart * float(signs.size() - 1) / 2;
    for (const std::string_view path : signs) {
      Object& sign = scene_.New(path, {});
      sign.SetParent(&*body->object, false);
      sign.SetLocalPosition({place, kHeight});
      ResourceManager::Instance().DelayDisposeObj(sign, kSeconds);
      place += kApart;
    }
  }
}

void BattleStage::ThrowLoot(const std::vector<LootItem>& items) {
  if (const IEntity* hero = scene_.FindEntity(scene_.heroId)) loot_.Throw(items, ToScene(hero->GetPosition()));
}

void BattleStage::On(const CameraShaken& event) {
  view_.Shake(float(event.strength), float(event.interval), float(event.seconds));
}

void BattleStage::On(const CameraChanged& event) {
  constexpr float kUntilItChanges = 1e6f;
  constexpr float kHeadroom = 1;  // for what is announced at the upper edge
  const bool isAtBoss = event.state == CameraState::BOSS_CREATE || event.state == CameraState::BOSS_DEAD;
  const float size = event.size.ToFloat();  // of a game, whose place is to be seen whole
  const Vec2f above{0, size > 0 ? 0 : kHeadroom};
  if (isAtBoss) return view_.LookAt(ToScene(event.position) + above, kUntilItChanges, size);
  view_.LookAtHero();
}

// ----- Sounds -----

void BattleStage::On(const SoundPlayed& event) {
  if (!event.path.empty())
    AudioMgr::Instance().PlaySoundClip(event.path, event.loops, 1, event.entityId, !event.isShared);
}

void BattleStage::On(const MusicChanged& event) { AudioMgr::Instance().PlayGameMusic(event.path); }

// ----- Rooms -----

void BattleStage::BuildRooms() {
  const Color light = LightOf(*scene_.battle);
  if (camera && camera->background) camera->background = background_ * light;
  rooms_ = &GetObject().NewChild("Rooms");
  BuildRoomLooks(*scene_.battle->map, light, *rooms_);
  if (camera) mirror_.Watch(*rooms_, *camera);
}

// A run leaves its rooms behind, with all that lies in them.
void BattleStage::On(const RoomRemoved&) {
  if (rooms_) rooms_->Destroy();
}

void BattleStage::On(const RoomAdded&) {
  BuildRooms();
  view_.Jump();
}

Weak<Object> BattleStage::RoomPart(int roomId, std::string_view name) const {
  const Weak<Object> room = rooms_ ? rooms_->Find("Room" + std::to_string(roomId)) : Weak<Object>();
  return room ? room->Find(name) : Weak<Object>();
}

void BattleStage::On(const DoorChanged& event) {
  const auto gate = RoomPart(event.roomId, event.doorId);
  if (!gate || gate->ActiveSelf() != event.isOpen) return;
  gate->SetActive(!event.isOpen);
  Play("Common/Music/BattleNormal/Door");
}

void BattleStage::On(const PropBroken& event) {
  const auto prop = RoomPart(event.roomId, "prop" + std::to_string(event.prop));
  if (!prop) return;
  scene_.ShowFor(kDustSeconds, "Common/Effect/Dust", prop->LocalPosition());
  if (const auto pieces = prop->Get<PropPieces>()) {
    for (const Sprite& piece : pieces->pieces) ThrowPiece(*prop, piece);
  }
  const std::string& sound = scene_.battle->map->GetRoom(event.roomId)->asset.props[event.prop].sound;
  if (!sound.empty()) Play(sound);
  prop->SetActive(false);
}

// It turns as it flies, and stays where it falls.
void BattleStage::ThrowPiece(const Object& prop, const Sprite& sprite) {
  constexpr float kHeight = 0.4f;
  constexpr int kOnGround = -9;
  const auto between = [this](float from, float to) {
    return Mix(from, to, float(GetApp().random.Range(0, 1001)) / 1000);
  };
  Object& piece = prop.Parent()->NewChild("piece");
  piece.SetLocalPosition(prop.LocalPosition() + Vec3f{0, kHeight, 0});
  auto& picture = piece.Add<SpriteRenderer>();
  picture.sprite = sprite;
  picture.layer = SortingLayer::Effect;
  const float side = between(0, 2 * std::numbers::pi_v<float>), distance = between(0.8f, 2), seconds = between(0.5f, 1);
  const Vec3f end = prop.LocalPosition() + Vec3f{std::sin(side) * distance, std::cos(side) * distance, 0};
  GetApp().tweens.Play(Tween()
                           .Append(MoveTo(piece, end, seconds).SetEase(Ease::OutCubic))
                           .Join(TurnTo(piece, between(180, 1080), seconds).SetEase(Ease::OutCubic))
                           .Call([landed = Weak(&picture)] {
                             landed->layer = SortingLayer::Default;
                             landed->order = kOnGround;
                           }));
}

void BattleStage::On(const PropShaken& event) {
  const auto prop = RoomPart(event.roomId, "prop" + std::to_string(event.prop));
  if (!prop) return;
  const PropAsset& asset = scene_.battle->map->GetRoom(event.roomId)->asset.props[event.prop];
  const float angle = 7 / std::max(ToScene(asset.box).height, 1.0f);  // the far end of a long one moves no further
  GetApp().tweens.Play(Tween().Append(TurnTo(*prop, angle, 0.04f)).Append(TurnTo(*prop, 0, 0.12f)));
}

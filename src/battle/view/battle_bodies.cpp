#include "battle/view/battle_bodies.h"

#include <algorithm>
#include <cmath>

#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/data/build/build_spells.h"
#include "battle/data/records/behaviour.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "battle/view/scene_point.h"
#include "battle/weapon/weapon.h"
#include "config/cells.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/mainroguebuffguide.h"
#include "config/tables/monster.h"
#include "core/audio_mgr.h"
#include "core/resource_manager.h"
#include "core/sprite_trail.h"
#include "engine/animator.h"
#include "engine/app.h"
#include "engine/clip.h"
#include "engine/ui/canvas.h"

namespace {
constexpr float kDustSeconds = 0.5f, kStainSeconds = 9, kFallSeconds = 0.45f, kSparkSeconds = 0.2f;
constexpr float kServantComes = 1.5f, kServantGoes = 1;
constexpr std::string_view kDodgeEffect = "Common/Effect/Prefabs/BattleScenes/Effect_shanbi";
constexpr float kFlashSeconds = 0.07f, kSpawnFlashSeconds = 0.3f;
constexpr float kHitLight = 0.4f, kFlashPause = 0.14f;  // bodies under fire would flicker with more

Color TrailColor(std::string_view cell) {
  if (cell.empty()) return {};
  const auto [r, g, b, a] = CellFields<double, 4>(cell);
  return {float(r) / 256, float(g) / 256, float(b) / 256, float(a) / 256};
}
}  // namespace

const BattleBodies::Body* BattleBodies::Find(int entityId) const {
  const auto found = bodies_.find(entityId);
  return found == bodies_.end() ? nullptr : &found->second;
}

BattleBodies::Body* BattleBodies::FindOwn(int entityId) { return const_cast<Body*>(Find(entityId)); }

// ----- They come -----

void BattleBodies::On(const EntitySpawned& event) {
  const IEntity* entity = scene_.FindEntity(event.entityId);
  if (event.body.empty() || !entity) return;
  On(EntityRemoved{event.entityId});  // a revived hero has a new body
  const bool isBullet = entity->entityType == EntityType::ET_BULLET;
  const Vec2f place = isBullet ? StartOfBullet(*entity) : ToScene(entity->GetPosition());
  Body& body = bodies_[event.entityId];
  body = {Glide<Vec2f>::AtRest(place)};
  if (isBullet) body.flight.emplace(static_cast<const BaseBullet&>(*entity));
  if (const auto* hero = dynamic_cast<const Hero*>(entity)) body.dress = HeroDress(hero->avatarData);
  SetModel(body, body.dress.body.empty() ? event.body : body.dress.body);
  body.isBarrier = entity->entityType == EntityType::ET_BARRIER;
  body.isMonster = entity->entityType == EntityType::ET_MONSTER;
  if (!body.isMonster) return;
  const auto row = GetConfigDic<MonsterData>().Find(static_cast<const Avatar*>(entity)->avatarData.tplId);
  body.isBoss = row && row->isBoss == 1;
  if (!row || row->isOutLine < 1) return;
  body.skin.SetOwnOutline({.startColor = row->outLineStartColour,
                           .endColor = row->outLineEndColour,
                           .startSize = row->outLineSizeMin,
                           .endSize = row->outLineSizeMax,
                           .seconds = row->outLineChangeTime});
}

void BattleBodies::On(const BodyFlashed& event) {
  if (Body* body = FindOwn(event.entityId)) body->skin.Flash(kSpawnFlashSeconds);
}

// Bullets of a hero are seen to leave the gun, which points where it aims; in the battle itself muzzles stay level.
Vec2f BattleBodies::StartOfBullet(const IEntity& bullet) {
  constexpr float kFirstWay = 2.5f;  // what begins farther away isn't fired by hand
  const Vec2f place = ToScene(bullet.GetPosition());
  const IEntity* shooter = scene_.FindEntity(bullet.GetLogicEntityId());
  const Body* body = shooter ? Find(shooter->entityId) : nullptr;
  if (!body || !body->weapon) return place;
  const Vec2f feet = ToScene(shooter->GetPosition());
  const Vec2f muzzle = ToScene(shooter->body.GetEffectPointPos(EffectPointType::WeaponEffectPoint)) - feet;
  return (place - feet - muzzle).Length() < kFirstWay ? feet + body->weapon.Turn(muzzle) : place;
}

void BattleBodies::SetModel(Body& body, std::string_view path) {
  Object& model = scene_.New(path, body.to);
  body.weapon.PassTo(model);
  body.pieces.PutOn(model, body.dress);
  if (body.object) ResourceManager::Instance().DisposeObj(*body.object);
  body.object = &model;
  body.clips = model.Get<ClipPlayer>();
  SetSpeed(body, 1);  // who had it before may have died frozen
  if (const Weak<StandsAsOne> one = model.Get<StandsAsOne>()) one->nearer = 0;  // or in a crowd
  body.skin.Wear(model);
}

// ----- Looks -----

void BattleBodies::Dress(int heroId, const AvatarData& look) {
  Body* body = FindOwn(heroId);
  const IEntity* hero = scene_.FindEntity(heroId);
  HeroDress dress(look);
  if (!body || !hero) return;
  dress.front = body->dress.front;
  dress.behind = body->dress.behind;
  if (dress == body->dress) return;
  body->dress = dress;
  SetModel(*body, dress.body.empty() ? hero->body.path() : dress.body);
}

void BattleBodies::On(const LookChanged& event) {
  using enum LookChanged::Look;
  Body* body = FindOwn(event.entityId);
  const IEntity* entity = scene_.FindEntity(event.entityId);
  if (!body || !entity) return;
  if (event.look == kDodge) {
    ShowDodge(*body, event.isOn);
  } else if (event.look == kTrail) {
    ShowTrail(*body, event);
  } else if (event.look == kOutline) {
    const auto* record = static_cast<const BehaviourOutlineLightData*>(event.record);
    if (!event.isOn || !record) return body->skin.HideOutline();
    body->skin.ShowOutline({.startColor = record->behaviourOutlineLight_StartRGB,
                            .endColor = record->behaviourOutlineLight_EndRGB,
                            .startSize = record->behaviourOutlineLight_StartThick,
                            .endSize = record->behaviourOutlineLight_EndThick,
                            .seconds = record->behaviourOutlineLight_LoopTime});
  } else if (event.look == kBlink) {
    const auto* record = static_cast<const BehaviourColorBlinkData*>(event.record);
    if (!event.isOn || !record) return body->skin.HidePulse();
    body->skin.ShowPulse({.color = record->behaviourColorBlink_Color,
                          .seconds = record->behaviourColorBlink_Interval,
                          .most = record->behaviourColorBlink_Max,
                          .least = record->behaviourColorBlink_Min});
  } else if (event.look == kModel) {
    ShowServant(*body, *entity, event);
  }
}

// A hero takes the form of its servant, which needs no weapon, or its own again.
void BattleBodies::ShowServant(Body& body, const IEntity& entity, const LookChanged& event) {
  const auto servant = GetConfigDic<HeroicsoulData>().Find(event.id);
  const std::string_view own = body.dress.body.empty() ? std::string_view(entity.body.path()) : body.dress.body;
  SetModel(body, event.isOn && servant ? servant->transformPath : own);
  body.isServant = event.isOn;
  body.weapon.SetShown(!event.isOn);
  body.skin.Flash(kSpawnFlashSeconds);
  body.object->scale = {0.5f, 1.5f, 1};
  scene_.GetApp().tweens.Play(ScaleTo(*body.object, {1, 1, 1}, 0.3f).SetEase(Ease::OutQuint));
  if (!servant) return;
  scene_.ShowFor(event.isOn ? kServantComes : kServantGoes,
                 event.isOn ? servant->transformShowEffect : servant->transformOffEffect, body.to);
}

// Too fast to be seen but for what it leaves behind.
void BattleBodies::ShowDodge(Body& body, bool isOn) {
  constexpr int kImages = 5;
  constexpr Color kFirst{0.55f, 0.85f, 1, 0.55f}, kLast{0.3f, 0.5f, 1, 0};
  body.weapon.SetShown(!isOn && !body.isServant && !body.isDead);
  const Weak<SpriteRenderer> picture = body.skin.picture();
  if (isOn && !body.dodgeTrail) {
    body.dodgeTrail = &scene_.root->NewChild("Trail").Add<SpriteTrail>();
    body.dodgeTrail->Setup(kImages, 0.25f, kFirst, kLast);
  }
  if (body.dodgeTrail && picture) body.dodgeTrail->SetEnabled(isOn, &*picture);
  if (!isOn) return;
  if (body.clips) body.clips->Play("dodge");
  AudioMgr::Instance().PlaySoundClip("Common/Music/BattleNormal/Dodge");
  scene_.ShowFor(kDustSeconds, body.dress.dodgeEffect.empty() ? kDodgeEffect : body.dress.dodgeEffect, body.to);
}

void BattleBodies::ShowTrail(Body& body, const LookChanged& event) {
  const auto* record = static_cast<const BehaviourMirageData*>(event.record);
  const Weak<SpriteRenderer> picture = body.skin.picture();
  if (!picture) return;
  if (event.isOn && record && !body.trail) {
    body.trail = &scene_.root->NewChild("Trail").Add<SpriteTrail>();
    body.trail->Setup(record->behaviourMirage_Num, float(record->behaviourMirage_Time) / kFramesPerSecond,
                      TrailColor(record->behaviourMirage_StartColor), TrailColor(record->behaviourMirage_EndColor));
  }
  if (body.trail) body.trail->SetEnabled(event.isOn, &*picture);
}

void BattleBodies::WindUp(int entityId, float seconds) {
  Body* body = FindOwn(entityId);
  const Weak<SpriteRenderer> picture = body ? body->skin.picture() : Weak<SpriteRenderer>();
  if (!picture) return;
  body->skin.ShowOutline(
      {.startColor = "255,96,64,255", .endColor = "255,200,90,255", .startSize = 3, .endSize = 6, .seconds = 0.25f});
  scene_.GetApp().tweens.Play(Tween().Wait(seconds).Call([skin = body->skin, picture]() mutable {
    if (picture) skin.HideOutline();
  }));
}

void BattleBodies::ShowHit(int entityId) {
  const IEntity* entity = scene_.FindEntity(entityId);
  if (!entity) return;
  const auto* hero = dynamic_cast<const Hero*>(entity);
  Body* body = FindOwn(entityId);
  if (body && !(hero && hero->IsInServantState())) {
    const double now = scene_.GetApp().clock.time;
    if (now >= body->nextFlash) body->skin.Flash(kFlashSeconds, kHitLight);
    if (now >= body->nextFlash) body->nextFlash = now + kFlashPause;
    if (hero) Blink(*body, *hero);
  }
  scene_.ShowFor(kSparkSeconds, "Common/Effect/Hit", ToScene(entity->body.FindPosition("Hit")));
}

// For as long as nothing else can hurt the hero.
void BattleBodies::Blink(Body& body, const Hero& hero) {
  const double now = scene_.GetApp().clock.time;
  if (!hero.isUntouchable || hero.IsDead() || now < body.blinkEnd) return;
  const float seconds = hero.GetUntouchableTime().ToFloat() / kFramesPerSecond;
  body.blinkEnd = now + seconds;
  body.skin.Blink(int(seconds / BodySkin::kBlinkSeconds));
}

// ----- They go -----

// Heroes lie there until then, but for those whose players have left.
bool BattleBodies::WillBeRevived(int entityId) const {
  if (entityId == scene_.heroId) return true;
  const auto* hero = dynamic_cast<const Hero*>(scene_.FindEntity(entityId));
  return hero && std::ranges::any_of(scene_.battle->data.curPlayers, [&](const BattlePlayerData& player) {
           return player.userId == hero->userId && !player.hasLeft;
         });
}

void BattleBodies::On(const EntityDied& event) {
  Body* body = FindOwn(event.entityId);
  if (!body) return;
  if (WillBeRevived(event.entityId)) {
    body->isDead = true;
    if (body->clips) body->clips->Play("death");
    body->weapon.SetShown(false);
    return;
  }
  const IEntity* entity = scene_.FindEntity(event.entityId);
  const bool falls = entity && entity->entityType == EntityType::ET_MONSTER;
  const float seconds = falls ? Fall(*body, static_cast<const Avatar&>(*entity)) : Vanish(*body);
  const float arrival = body->flight && body->object ? body->flight->Arrive(scene_, *body->object, *body) : 0;
  Dispose(*body, std::max(seconds, arrival));
  bodies_.erase(event.entityId);
}

void BattleBodies::On(const BulletStopped& event) {
  Body* body = FindOwn(event.entityId);
  if (body && body->flight) body->flight->StopAt(ToScene(event.position));
}

// The seconds in which a bullet or barrier goes that has a clip for it.
float BattleBodies::Vanish(const Body& body) {
  constexpr const char* kVanishes = "effect_disappear";
  if (!body.clips || !body.clips->Has(kVanishes)) return 0;
  body.clips->Play(kVanishes);
  return body.clips->Length(kVanishes);
}

// Light ones fly away from the hero, others die by their clip, if they have one. Nothing is left but a stain, which
// stays for a while.
float BattleBodies::Fall(Body& body, const Avatar& monster) {
  constexpr float kWay = 0.9f, kHeight = 0.35f, kWhole = 0.15f, kEffectSeconds = 2;
  constexpr int kOrdinary = 1;
  const auto row = GetConfigDic<MonsterData>().Find(monster.avatarData.tplId);
  const Body* hero = Find(scene_.heroId);
  if (!row || !body.object) return kFallSeconds;
  const bool flies = row->isDeadRepel == 1 && hero;
  const bool hasClip = !flies && body.clips && body.clips->Has("death");
  if (hasClip) body.clips->Play("death");
  const float whole = hasClip ? body.clips->Length("death") : kWhole, seconds = whole + kFallSeconds - kWhole;
  body.skin.SetOwnOutline({});
  body.skin.Flash(kFlashSeconds);
  body.skin.Dissolve(whole, kFallSeconds - kWhole);
  const Vec2f end = flies ? body.to + (body.to - hero->to).Normalized() * kWay : body.to;
  if (flies) scene_.GetApp().tweens.Play(JumpTo(*body.object, end, kHeight, 1, kFallSeconds));
  if (!row->deadAudioPath.empty()) AudioMgr::Instance().PlaySoundClip(row->deadAudioPath, false, 1, -1, true);
  const float size = row->effectBodyRate < 1 ? 1 : float(row->effectBodyRate) / 1000;
  if (!row->deadEffect.empty()) scene_.ShowFor(kEffectSeconds, row->deadEffect, body.to, size);
  if (row->type != kOrdinary || scene_.battle->data.battleType == BattleType::BT_SURVIVE_ROGUE) return seconds;
  constexpr const char* kStreaks[] = {"Common/Effect/Streak1", "Common/Effect/Streak2", "Common/Effect/Streak3"};
  const char* stain =
      flies ? kStreaks[scene_.GetApp().random.Range(0, int(std::size(kStreaks)))] : "Common/Effect/Stain";
  scene_.ShowFor(kStainSeconds, stain, end, size).SetAngle(flies ? (end - body.to).Angle() : 0);
  return seconds;
}

void BattleBodies::On(const EntityRemoved& event) {
  if (Body* body = FindOwn(event.entityId)) Dispose(*body, 0);
  bodies_.erase(event.entityId);
}

void BattleBodies::Dispose(Body& body, float delay) {
  body.weapon.PutAway();
  body.pieces.TakeOff();
  for (const auto& trail : {body.trail, body.dodgeTrail}) {
    if (trail) trail->Disposes();
  }
  if (body.object) ResourceManager::Instance().DelayDisposeObj(*body.object, delay);
}

// ----- They move -----

void BattleBodies::On(const EntityPlaced& event) {
  Body* body = FindOwn(event.entityId);
  const IEntity* entity = scene_.FindEntity(event.entityId);
  if (!body || !entity) return;
  const Vec2f place = ToScene(entity->GetPosition());
  if (body->flight) return body->flight->PlaceAt(place, *body);
  static_cast<Glide<Vec2f>&>(*body) = Glide<Vec2f>::AtRest(place);
}

void BattleBodies::On(const AnimationPlayed& event) {
  Body* body = FindOwn(event.entityId);
  if (body && event.isWeapon && body->weapon) {
    if (const auto clips = body->weapon.object()->Get<ClipPlayer>()) clips->Play(event.name);
  }
  if (!body || !body->clips || event.isWeapon) return;
  if (event.name == "hit" && !Flinches(*body)) return;
  body->clips->Play(event.name);
}

// Only who stands still does, and no boss: players have to see where others go, and a blow that is coming.
bool BattleBodies::Flinches(Body& body) const {
  constexpr double kPause = 0.5;
  const double now = scene_.GetApp().clock.time;
  if (body.isBoss || now < body.nextFlinch || !body.clips->IsPlaying("stand")) return false;
  body.nextFlinch = now + kPause;
  return true;
}

void BattleBodies::On(const AnimatorParameter& event) {
  const Body* body = Find(event.entityId);
  const Weak<Object> model = !body ? Weak<Object>() : event.isWeapon ? body->weapon.object() : body->object;
  const Weak<Animator> animator = model ? model->Get<Animator>() : Weak<Animator>();
  if (animator) animator->SetFloat(event.name, event.value.ToFloat());
}

void BattleBodies::On(const AnimationSpeed& event) {
  if (const Body* body = Find(event.entityId)) SetSpeed(*body, event.speed.ToFloat());
}

void BattleBodies::SetSpeed(const Body& body, float speed) {
  if (!body.clips) return;
  for (const char* clip : {"stand", "move", "hit"}) body.clips->SetSpeed(clip, speed);
}

// The blessings of a run count first, then the servants of the weapon in hand.
void BattleBodies::ShowSeries(int heroId) {
  Body* body = FindOwn(heroId);
  const auto* hero = dynamic_cast<const Hero*>(scene_.FindEntity(heroId));
  if (!body || !body->object || !hero) return;
  const auto& run = scene_.battle->data.run.info;
  const Weapon* weapon = hero->weaponMgr ? hero->weaponMgr->GetActiveWeapon() : nullptr;
  List<BuildRules::SeriesSpell> spells;
  if (run) spells = BuildRules::GetBlessingSeriesSpells(run->battleBuffDatas);
  if (spells.empty() && weapon) spells = BuildRules::GetServantSeriesSpells(weapon->skills.servants());
  HeroDress dress = body->dress;
  const auto row = GetConfigDic<MainroguebuffguideData>().Find(spells.empty() ? 0 : spells.front().series);
  dress.front = row ? row->frontBodyEffect : std::string_view();
  dress.behind = row ? row->behindBodyEffect : std::string_view();
  if (dress == body->dress) return;
  body->dress = dress;
  body->pieces.PutOn(*body->object, dress);
}

void BattleBodies::On(const MessageSent& event) {
  if (event.id == BattleViewMsg::RogueBuffChange::kId) ShowSeries(scene_.heroId);
}

void BattleBodies::On(const WeaponShown& event) {
  ShowSeries(event.entityId);
  Body* body = FindOwn(event.entityId);
  if (!body || !body->object) return;
  body->weapon.Take(scene_, event.model, *body->object);
  body->weapon.SetShown(!body->isServant);
}

void BattleBodies::On(const WeaponReloaded& event) {
  if (Body* body = FindOwn(event.entityId)) body->weapon.Reload(scene_, event.seconds.ToFloat());
}

void BattleBodies::Move() {
  constexpr int kStepFrames = 4;
  for (auto& [id, body] : bodies_) {
    body.Rest();
    const IEntity* entity = scene_.FindEntity(id);
    if (!entity || !body.object || body.isDead) continue;
    if (body.flight) {
      Fly(body, static_cast<const BaseBullet&>(*entity));
      continue;
    }
    Walk(body, *entity);
    if (body.weapon && body.from != body.to && scene_.battle->frameCount() % kStepFrames == 0) {
      ShowStep(body, id == scene_.heroId);
    }
  }
}

void BattleBodies::Fly(Body& body, const BaseBullet& bullet) {
  if (body.flight->isBeam()) return body.flight->Reach(scene_, bullet, StartOfBullet(bullet), *body.object, body);
  body.flight->Fly(scene_, bullet, *body.object, body);
  body.skin.SetHostile(!bullet.IsInSameCamp(EntityType::ET_PLAYER));  // a shield may have sent it back
  if (body.clips) Animate(body);
}

// Barriers turn; others only face left or right.
void BattleBodies::Walk(Body& body, const IEntity& entity) {
  body.to = ToScene(entity.GetPosition());
  const Vec2f forward = ToScene(body.isBarrier ? entity.GetRotation() : entity.GetForward());
  if (body.isBarrier) {
    body.object->SetAngle(forward.Angle());
  } else if (forward.x != 0) {
    body.object->angles.y = forward.x < 0 ? 180 : 0;
  }
  body.weapon.Aim(forward);
  if (body.clips) Animate(body);
}

void BattleBodies::ShowStep(const Body& body, bool isHeard) const {
  const std::string_view effect = body.dress.runEffect.empty() ? "Common/Effect/Step" : body.dress.runEffect;
  scene_.ShowFor(kDustSeconds, effect, body.from);
  if (isHeard) AudioMgr::Instance().PlaySoundClip("Common/Music/BattleNormal/Step");
}

void BattleBodies::Animate(const Body& body) {
  const bool isMoving = body.from != body.to;
  const std::string_view own = isMoving ? "move" : "stand", other = isMoving ? "stand" : "move";
  if (!body.clips->IsPlaying(own) && (body.clips->IsPlaying(other) || !body.clips->IsPlaying())) body.clips->Play(own);
}

void BattleBodies::Recoil(int entityId) {
  Body* body = FindOwn(entityId);
  if (!body) return;
  body->weapon.Recoil(scene_);
  if (body->clips) body->clips->Play("shot");  // of those whose weapon isn't seen
}

void BattleBodies::Place(float share) {
  for (auto& [id, body] : bodies_) {
    if (body.object) body.object->SetLocalPosition(body.At(share));
    if (body.object && body.flight && body.flight->isBeam()) body.flight->Stretch(*body.object, body.At(share), share);
    body.weapon.Place(scene_, share);
  }
  if (const Body* hero = Find(scene_.heroId); hero && hero->object) BringForward(*hero, share);
}

// In a crowd the hero isn't hidden: it is drawn before the monsters that stand in front of it.
void BattleBodies::BringForward(const Body& hero, float share) const {
  constexpr float kWidth = 1.3f, kHeight = 2.2f, kGap = 0.01f;
  float by = 0;
  for (const auto& [id, body] : bodies_) {
    const Vec2f way = hero.At(share) - body.At(share);
    const bool hides = body.isMonster && std::abs(way.x) < kWidth && way.y >= 0 && way.y < kHeight;
    if (hides) by = std::max(by, way.y + kGap);
    if (body.isBarrier) SeeThrough(body, hero);
  }
  hero.object->GetOrAdd<StandsAsOne>().nearer = by;
}

// A barrier that lies over the hero hides neither him nor what he aims at. The one that he holds up ahead doesn't.
void BattleBodies::SeeThrough(const Body& barrier, const Body& hero) {
  constexpr float kAhead = 1;
  constexpr float kWidth = 0.3f, kHeight = 0.7f;  // of its picture, which is wider than what it shows
  const Weak<SpriteRenderer> picture = barrier.skin.picture(), own = hero.skin.picture();
  if (!picture || !own) return;
  const Rect area = picture->sprite.Bounds(picture->size.value_or(picture->sprite.Size()));
  const Vec2f half{area.width * kWidth / 2, area.height * kHeight / 2};
  const Rect inner = Rect::Between(area.Center() - half, area.Center() + half);
  const Rect covered = BoundsOf(picture->GetObject().WorldPlacement().Inverse(), own->Bounds());
  const Vec2f way = hero.object->LocalPosition().Flat() - barrier.object->LocalPosition().Flat();
  const Rect common = inner.Intersection(covered);
  const bool hides = way.y > -kAhead && common.width > 0 && common.height > 0;
  barrier.object->GetOrAdd<CanvasGroup>().alpha = hides ? 0.5f : 1;
}

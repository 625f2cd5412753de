#include "battle/map/drop_item.h"

#include "base/log.h"
#include "battle/battle.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"

namespace {
constexpr std::string_view kDropEffect = "Common/Effect/Prefabs/BattleScenes/Effect_shiqu";
constexpr Fixed kReach = kHalf;    // of a hero's hand
constexpr Fixed kWholeRoom = 100;  // how far one flies that has waited long enough
}  // namespace

DropItem* DropItems::Add(std::string_view path, Vec2 position, int value) {
  const auto found = battle_.assets.drops.find(path);
  if (found == battle_.assets.drops.end()) {
    Log::Error("There is nothing to drop at {0}.", path);
    return nullptr;
  }
  const DropAsset& asset = found->second;
  items_.push_back({.asset = &asset,
                    .uid = battle_.NextEffectResId(),
                    .position = position,
                    .value = value > 0 ? value : asset.value,
                    .range = asset.range,
                    .landed = battle_.frameCount()});
  battle_.Show(EffectShown{.uid = items_.back().uid, .path = found->first, .position = position});
  if (!following_.Running()) following_ = battle_.routines.Start(*this, Follow());
  return &items_.back();
}

void DropItems::FlyToHero(const Hero& hero, DropAsset::Gives what) {
  for (DropItem& item : items_) {
    if (item.asset->gives == what) item.heroId = hero.entityId;
  }
}

void DropItems::ShowSign(DropItem& item, std::string_view path) {
  item.signUid = battle_.NextEffectResId();
  battle_.Show(EffectShown{.uid = item.signUid, .path = path, .position = item.position});
}

void DropItems::Hide(const DropItem& item) const {
  battle_.Show(EffectHidden{item.uid, 0});
  if (item.signUid) battle_.Show(EffectHidden{item.signUid, 0});
}

void DropItems::Clear() {
  for (const DropItem& item : items_) Hide(item);
  items_.clear();
}

Routine DropItems::Follow() {
  while (!items_.empty()) {
    List<DropItem> collected;  // what they do may drop others
    std::erase_if(items_, [&](DropItem& item) {
      if (!MoveToHero(item)) return false;
      collected.push_back(item);
      return true;
    });
    for (const DropItem& item : collected) {
      if (Hero* hero = FindHero(item)) OnDropItemEnterHero(item, *hero);
    }
    co_await NextFrame();
  }
}

bool DropItems::MoveToHero(DropItem& item) {
  Hero* hero = FindHero(item);
  item.heroId = hero ? hero->entityId : -1;
  if (!hero) return false;
  const Vec2 way = hero->GetPosition() - item.position;
  const Fixed step = item.asset->speed * kFrameTime;
  item.position = step < way.Magnitude() ? item.position + way.Normalized() * step : hero->GetPosition();
  if (Distance(item.position, hero->GetPosition()) <= kReach) return true;
  battle_.Show(EffectMoved{item.uid, item.position});
  return false;
}

// The one it flies to already, or the first who is near enough.
Hero* DropItems::FindHero(const DropItem& item) const {
  const DropAsset& asset = *item.asset;
  const int waited = battle_.frameCount() - item.landed;
  const bool isImpatient = asset.wait > 0 && Fixed(waited) / kFramesPerSecond >= asset.wait;
  const Fixed range = isImpatient ? kWholeRoom : item.range;
  Hero* nearby = nullptr;
  for (const int id : battle_.entities->HeroEntityIds()) {
    IEntity* hero = battle_.entities->GetEntityByID(id);
    if (!hero || hero->IsDead()) continue;
    if (id == item.heroId) return static_cast<Hero*>(hero);
    if (!nearby && Distance(hero->GetPosition(), item.position) <= range) nearby = static_cast<Hero*>(hero);
  }
  return nearby;
}

void DropItems::OnDropItemEnterHero(const DropItem& item, Hero& hero) {
  collectedEvent(item, hero);
  if (item.asset->gives == DropAsset::Gives::kAmmunition) {
    for (const BulletColorType color : hero.weaponMgr->GetWeaponBulletColorTypes()) {
      hero.bulletBankMgr->PickUpBullets(color, item.value);
    }
  } else if (item.asset->gives == DropAsset::Gives::kHealth) {
    hero.RestoreHp(hero.attrMgr->GetAttrValue(AttrType::AT_HP) * item.value / 1000);
  }
  Hide(item);
  battle_.Show(
      EffectShown{.uid = battle_.NextEffectResId(), .path = kDropEffect, .position = item.position, .seconds = kHalf});
  if (!item.asset->sound.empty()) {
    battle_.Show(SoundPlayed{.path = item.asset->sound, .entityId = -1, .loops = false});
  }
}

#include "battle/entity/body.h"

#include "battle/battle.h"
#include "battle/data/damage.h"
#include "battle/entity/entity.h"

namespace {
std::string_view NodeName(EffectPointType point) {
  for (const auto& [value, name] : NamedMembers<EffectPointType>::kList) {
    if (value == point) return name;
  }
  return {};
}
}  // namespace

void Body::Setup(std::string_view path) {
  path_ = path;
  asset_ = FindAsset(owner_.battle.assets.bodies, path);
  owner_.battle.Show(EntitySpawned{owner_.entityId, path});
}

Fixed Body::GetSize() const { return asset_ ? asset_->size : kHalf; }

Vec2 Body::HalfBox() const { return asset_ ? asset_->halfBox : Vec2{kHalf, kHalf}; }

Fixed Body::ClipSeconds(std::string_view animation) const {
  if (!asset_) return 0;
  if (const Fixed* seconds = FindAsset(asset_->clips, animation)) return *seconds;
  for (const auto& [name, seconds] : asset_->clips) {
    if (name.find(animation) != std::string::npos) return seconds;
  }
  return 0;
}

std::string_view Body::Graph() const { return asset_ ? std::string_view(asset_->graph) : std::string_view(); }

bool Body::IsFaceRight() const { return owner_.GetForward().x >= 0; }

Vec2 Body::FindPosition(std::string_view name, EffectPointType other) const {
  const Vec2 position = owner_.GetPosition();
  if (!asset_) return position;
  const Vec2* point = name.empty() ? nullptr : FindAsset(asset_->points, name);
  if (!point) point = FindAsset(asset_->points, NodeName(other));
  if (!point) return position;
  return position + (IsFaceRight() ? *point : Vec2{-point->x, point->y});
}

Vec2 Body::GetEffectPointPos(EffectPointType point) const { return FindPosition({}, point); }

int Body::PlayEffect(const Effect& effect) {
  if (effect.path.empty()) return -1;
  const int uid = owner_.battle.NextEffectResId();
  owner_.battle.Show(EffectShown{.uid = uid,
                                 .entityId = owner_.entityId,
                                 .path = effect.path,
                                 .point = effect.point,
                                 .position = effect.position,
                                 .direction = effect.direction,
                                 .seconds = effect.seconds,
                                 .follows = effect.follows,
                                 .isMuzzleEffect = effect.isMuzzleEffect,
                                 .hasDisappear = effect.hasDisappear,
                                 .keyword = effect.keyword,
                                 .scale = owner_.GetEffectScaleSize()});
  return uid;
}

void Body::ResetEffectObjTime(int uid) { owner_.battle.Show(EffectRestarted{uid}); }

void Body::DisableEffectByID(int uid, Fixed delay) {
  if (uid >= 0) owner_.battle.Show(EffectHidden{uid, delay});
}

void Body::DisableMuzzleEffects() { owner_.battle.Show(MuzzleEffectsHidden{owner_.entityId}); }

void Body::PlayAnimation(std::string_view name) {
  isInMoveState_ = name == "move";
  owner_.battle.Show(AnimationPlayed{owner_.entityId, name});
}

void Body::SetupAnimatorParam(std::string_view name, Fixed value) {
  owner_.battle.Show(AnimatorParameter{owner_.entityId, name, value});
}

void Body::ShowGuiNum(const DamageTypeData& damage, Vec2 position, int font) {
  owner_.battle.Show(NumberShown{.entityId = owner_.entityId,
                                 .amount = damage.revDmg,
                                 .isRestore = false,
                                 .isSpell = damage.isSpell,
                                 .isCrit = damage.isCrit,
                                 .isElementReaction = damage.isElementReaction,
                                 .isEnergy = false,
                                 .element = damage.dmgType,
                                 .font = font,
                                 .position = position});
}

void Body::ShowRestore(std::int64_t amount) {
  owner_.battle.Show(NumberShown{.entityId = owner_.entityId,
                                 .amount = amount,
                                 .isRestore = true,
                                 .isSpell = false,
                                 .isCrit = false,
                                 .isElementReaction = false,
                                 .isEnergy = false,
                                 .element = 0,
                                 .font = -1,
                                 .position = owner_.GetPosition()});
}

void Body::EnterDead(Vec2 pushDirection, Fixed pushSpeed) {
  owner_.battle.Show(EntityDied{owner_.entityId, pushDirection, pushSpeed});
}

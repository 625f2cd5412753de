#include "base/messages/battlemsg.h"
#include "base/text.h"
#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/effect/art.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/avatar.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/shared_reader.h"

namespace {
// Puts what is shown where its position record means, or fastens it there.
void Place(EffectShown& shown, const EffectUnitData& record, const SearchContext& context) {
  const IEntity& host = context.host;
  const FoundPosition found = SearchPosition(&record, context);
  const bool isHit = found.type == SearchPositionType::Hit && context.params && context.params->hitPos != Vec2();
  const Anchor anchor = FindAnchor(found, context);
  const Vec2 position = isHit ? context.params->hitPos + anchor.offset : found.position;  // also of an aimed skill
  if (found.type == SearchPositionType::Camera && found.follow == SearchFollowType::Follow) {
    host.battle.Show(BattleMsg::ShowCameraEffect{.entity = host.entityId, .effect = shown.uid, .path = shown.path});
  } else if (found.follow == SearchFollowType::NotFollow) {
    shown.entityId = -1;
    shown.position = position;
  } else if (anchor.entity) {
    shown.entityId = anchor.entity->entityId;
    shown.follows = true;
    shown.node = anchor.point;
    shown.position = isHit ? position - anchor.entity->body.FindPosition(anchor.point) : anchor.offset;
  }
}

int SenderId(const IEntity* sender) {
  const auto* bullet = dynamic_cast<const BaseBullet*>(sender);
  if (bullet) sender = bullet->realOwnerAvatar();
  return sender ? sender->entityId : -1;
}

const Keywords kEndsWithDodge("DodgeDestory");
}  // namespace

int ShowArtEffect(const EffectUnitData& record, const SearchContext& context, std::optional<ArtPlace> place) {
  IEntity& host = context.host;
  const Avatar* avatar = host.AsAvatar();
  const bool endsWithDodge = record.effectKeyword.Has(kEndsWithDodge);
  if (endsWithDodge && avatar && avatar->enterDodge) return -1;

  const auto reader =
      GetSharedReader(context.sender, record, context.logic, context.logic ? context.logic->GetBaseLogicId() : 0);
  const auto* call = reader->effectArtEffect_Call();
  if (!call || call->effectArtEffect_Prefab().empty()) return -1;

  enum { kKeepsRotation, kTurns };
  const bool isDead = host.IsDead();
  if (isDead && call->effectArtEffect_Time() <= 0) return -1;  // nothing would ever end it
  EffectShown shown{.uid = host.battle.NextEffectResId(),
                    .entityId = isDead ? -1 : host.entityId,
                    .path = call->effectArtEffect_Prefab(),
                    .point = EffectPointType::Bottom,
                    .position = isDead ? host.GetPosition() : Vec2(),
                    .direction = kRight2,
                    .seconds = Fixed(call->effectArtEffect_Time()) / kFramesPerSecond,
                    .follows = false,
                    .isMuzzleEffect = endsWithDodge && !isDead,
                    .hasDisappear = !isDead && call->effectArtEffect_HasDisappear() == 1,
                    .keyword = reader->effectKeyword().Text(),
                    .scale = call->effectArtEffect_BodyScale() == 1 ? host.GetEffectScaleSize() : 1000,
                    .hostId = avatar && !isDead ? host.entityId : -1,
                    .senderId = SenderId(context.sender)};
  Vec2 direction = context.logic ? context.logic->GetBaseDir({}) : host.GetForward();
  if (const EffectUnitData* position = call->effectArtEffect_Position()) {
    Place(shown, *position, context);
  } else if (place) {
    shown.entityId = -1;
    shown.position = place->position;
    if (place->direction != Vec2()) direction = place->direction;
  }
  const bool staysUpright = call->effectArtEffect_FaceToward() == 1;
  if (call->effectArtEffect_Toward() == kTurns && !staysUpright) shown.direction = direction.Normalized();
  shown.isMirrored = staysUpright && !host.body.IsFaceRight();
  shown.keepsUpright = call->effectArtEffect_SyncRatote() == 1;
  host.battle.Show(shown);
  return shown.uid;
}

namespace {
// "effectArtEffect"
class ArtEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
  int ArtUid() const override { return artUid_; }
  void Begin() override {
    SearchContext context = Context();
    context.params = params();
    artUid_ = ShowArtEffect(data_->Record(), context);
  }

 private:
  int artUid_ = -1;
};

// "effectShock"
class ShakeScreenEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
  void Begin() override {
    const auto* call = data_->effectShock_Call();
    if (call)
      battle_.Show(CameraShaken{call->effectShock_Value(), call->effectShock_DeltTime(), call->effectShock_Time()});
  }
};

// "effectSound"
class SoundEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
  void Begin() override {
    const auto* call = data_->effectSound_Call();
    if (!call || call->effectSound_Path().empty()) return;
    battle_.Show(SoundPlayed{
        .path = call->effectSound_Path(), .entityId = -1, .loops = false, .isShared = call->effectSound_Reduce() != 0});
  }
};

// "effectPrefabZoom": changes the size of effects and bullets that carry a keyword, or takes such effects away.
class ZoomPrefabEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
  void Begin() override;

 private:
  void Zoom(EffectsZoomed::What what, int entityId) const;
  void ZoomBullets() const;
};

void ZoomPrefabEffect::Begin() {
  const auto* call = data_->effectPrefabZoom_Call();
  if (!call || call->effectPrefabZoom_Keyword().empty()) return;
  switch (call->effectPrefabZoom_Type()) {
    case ZoomTarget::Effect:
      return Zoom(EffectsZoomed::What::kShown, host_->entityId);
    case ZoomTarget::Effect_Info:
      return Zoom(EffectsZoomed::What::kComing, host_->entityId);
    case ZoomTarget::Effect_Info_All:
      return Zoom(EffectsZoomed::What::kComing, -1);
    case ZoomTarget::Destroy:
      return battle_.Show(EffectsRemoved{-1, call->effectPrefabZoom_Keyword().Text()});
    case ZoomTarget::Bullet:
      return ZoomBullets();
    case ZoomTarget::None:
      return;
  }
}

void ZoomPrefabEffect::Zoom(EffectsZoomed::What what, int entityId) const {
  const auto* call = data_->effectPrefabZoom_Call();
  std::string_view rate = call->effectPrefabZoom_Rate();
  const float x = ToFloat(NextPart(rate, ','), 1), y = ToFloat(NextPart(rate, ','), 1);
  battle_.Show(EffectsZoomed{.what = what,
                             .entityId = entityId,
                             .keyword = call->effectPrefabZoom_Keyword().Text(),
                             .x = Fixed(x),
                             .y = Fixed(y),
                             .zoomType = what == EffectsZoomed::What::kShown ? 0 : call->effectPrefabZoom_Add(),
                             .frames = call->effectPrefabZoom_LifeTime()});
}

// The host when it is a bullet, else all that the logic's owner has in the air.
void ZoomPrefabEffect::ZoomBullets() const {
  const auto zoom = [&](const IEntity* entity) {
    const auto* bullet = dynamic_cast<const BaseBullet*>(entity);
    const Keywords keyword = data_->effectPrefabZoom_Call()->effectPrefabZoom_Keyword();
    if (bullet && bullet->curData().bulletKeyword().Has(keyword)) {
      Zoom(EffectsZoomed::What::kBody, bullet->entityId);
    }
  };
  if (dynamic_cast<const BaseBullet*>(host_)) return zoom(host_);
  const Avatar* owner = logic_ ? logic_->GetOwner() : nullptr;
  if (!owner) return;
  List<IEntity*> bullets;
  battle_.entities->GetEntitiesByType(EntityType::ET_BULLET, bullets);
  for (const IEntity* bullet : bullets) {
    if (bullet->GetLogicEntityId() == owner->entityId) zoom(bullet);
  }
}
}  // namespace

EFFECT_KIND(ArtEffect)
EFFECT_KIND(ShakeScreenEffect)
EFFECT_KIND(SoundEffect)
EFFECT_KIND(ZoomPrefabEffect)

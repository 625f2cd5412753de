#include <algorithm>

#include "base/messages/battleviewmsg.h"
#include "base/text.h"
#include "battle/battle.h"
#include "battle/bullet/base_barrier.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_surrounder.h"
#include "battle/data/unit_data.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/surrounder_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/monster.h"
#include "battle/map/path/a_star_path.h"
#include "battle/weapon/weapon.h"
#include "config/enums/hpbartype.h"

// Effects that put others into the battle.

namespace {
// What a summon has of its summoner, per mille. Its attack and speed have rules of their own.
constexpr std::pair<AttrType, int EffectSummonAtrData::*> kShares[] = {
    {AttrType::AT_DEF, &EffectSummonAtrData::effectSummon_Attribute_Def},
    {AttrType::AT_HP, &EffectSummonAtrData::effectSummon_Attribute_HP},
    {AttrType::AT_ARMOR_PENE, &EffectSummonAtrData::effectSummon_Attribute_ARMOR_PENE},
    {AttrType::AT_DMG_INC, &EffectSummonAtrData::effectSummon_Attribute_DMG_INC},
    {AttrType::AT_CRIT_RATE, &EffectSummonAtrData::effectSummon_Attribute_CRIT_RATE},
    {AttrType::AT_CRIT_DMG, &EffectSummonAtrData::effectSummon_Attribute_CRIT_DMG},
    {AttrType::AT_BOSS_DMG, &EffectSummonAtrData::effectSummon_Attribute_BOSS_DMG},
    {AttrType::AT_MAGIC_DMG, &EffectSummonAtrData::effectSummon_Attribute_MAGIC_DMG},
    {AttrType::AT_MAGIC_FIRE_INC, &EffectSummonAtrData::effectSummon_Attribute_FIRE_INC},
    {AttrType::AT_MAGIC_WATER_INC, &EffectSummonAtrData::effectSummon_Attribute_WATER_INC},
    {AttrType::AT_MAGIC_WIND_INC, &EffectSummonAtrData::effectSummon_Attribute_WIND_INC},
    {AttrType::AT_MAGIC_EARTH_INC, &EffectSummonAtrData::effectSummon_Attribute_EARTH_INC},
    {AttrType::AT_MAGIC_LIGHT_INC, &EffectSummonAtrData::effectSummon_Attribute_LIGHT_INC},
    {AttrType::AT_MAGIC_DARK_INC, &EffectSummonAtrData::effectSummon_Attribute_DARK_INC},
};

// "effectSummon": monsters that fight for whoever sent it. First their coming is shown, then they take their time.
class SummonEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
  void Begin() override;

 protected:
  void FirstFrame() override { Frame(); }
  void Frame() override;
  void End() override { switchWeapon_.End(); }

 private:
  void ShowArt(const EffectSummonArtData& art) const;
  bool IsWeaponPutAway() const;
  void OnUpdateWeaponMsg(const UpdateWeaponMsg& message);

  Avatar* Summoner() const;
  int OwnerId() const;
  bool IsInLimitCount() const;
  void CreateSummons();
  void CreateSummon(int monsterId);
  void SetupAttrs(Avatar& summon, const Avatar& summoner) const;

  const EffectSummonData::Reader* call_ = nullptr;
  List<int> monsterIds_;
  Vec2 place_;
  Subscription switchWeapon_;
  int startTime_ = 0;
  int artTime_ = 0;  // frames before the summons come into it
  bool isShown_ = false;
};

void SummonEffect::Begin() {
  call_ = data_->effectSummon_Call();
  if (!call_ || battle_.setup.isHall) return;  // where nobody fights
  SearchContext context = Context();
  context.params = params();
  const FoundPosition found = SearchPosition(call_->effectSummon_Position(), context);
  if (found.type == SearchPositionType::None) return;
  place_ = found.position;
  for (const std::string_view id : Split(call_->effectSummon_Unit(), ',')) monsterIds_.push_back(ToInt(id));
  if (call_->effectSummon_DestroySwitchWeapon() == 1) {
    switchWeapon_ = battle_.bus.Listen(this, &SummonEffect::OnUpdateWeaponMsg);
  }
  GoOn();
  startTime_ = battle_.frameCount();
  const EffectSummonArtData* art = call_->effectSummon_ArtEffect();
  if (!art || IsInLimitCount()) return;
  ShowArt(*art);
  artTime_ = art->effectSummon_ArtEffect_SummonTime;
}

void SummonEffect::Frame() {
  if (!isShown_) {
    if (battle_.frameCount() - startTime_ < artTime_) return;
    isShown_ = true;
    startTime_ = battle_.frameCount();
    return;
  }
  if (battle_.frameCount() - startTime_ < call_->effectSummon_DelayTime() || IsWeaponPutAway()) return;
  CreateSummons();
  Finish();
}

// A weapon's summons wait until it is in hand again.
bool SummonEffect::IsWeaponPutAway() const {
  if (!logic_ || !logic_->IsWeaponType() || !sender_) return false;
  const IEntity* holder = battle_.entities->GetEntityByID(sender_->GetLogicEntityId());
  const Avatar* avatar = holder ? holder->AsAvatar() : nullptr;
  return avatar && avatar->weaponMgr && avatar->weaponMgr->GetActiveWeapon() != logic_.get();
}

void SummonEffect::OnUpdateWeaponMsg(const UpdateWeaponMsg& message) {
  if (sender_ && message.entity && message.entity->entityId == sender_->GetLogicEntityId()) Finish();
}

void SummonEffect::ShowArt(const EffectSummonArtData& art) const {
  if (art.effectSummon_ArtEffect_Prefab.empty()) return;
  const FoundPosition found = SearchPosition(art.effectSummon_ArtEffect_Position, Context());
  const Vec2 position = found.type == SearchPositionType::None ? place_ : found.position;
  const Vec2 direction = logic_ ? logic_->GetBaseDir(position) : host_->GetForward();
  const bool staysUpright = art.effectSummon_ArtEffect_FaceToward == 1;
  battle_.Show(EffectShown{
      .uid = battle_.NextEffectResId(),
      .entityId = -1,
      .path = art.effectSummon_ArtEffect_Prefab,
      .point = EffectPointType::EPT_NORMAL,
      .position = position,
      .direction = art.effectSummon_ArtEffect_Toward == 1 && !staysUpright ? direction.Normalized() : kRight2,
      .seconds = Fixed(art.effectSummon_ArtEffect_Time) / kFramesPerSecond,
      .follows = false,
      .isMuzzleEffect = false,
      .hasDisappear = false,
      .keyword = {},
      .scale = art.effectSummon_ArtEffect_BodyScale == 1 ? host_->GetEffectScaleSize() : 1000,
      .isMirrored = staysUpright && !host_->body.IsFaceRight(),
  });
}

// ----- Summons -----

Avatar* SummonEffect::Summoner() const {
  const auto* bullet = dynamic_cast<const BaseBullet*>(sender_.get());
  if (bullet) return bullet->realOwnerAvatar();
  return sender_ ? sender_->AsAvatar() : nullptr;
}

int SummonEffect::OwnerId() const {
  const auto* bullet = dynamic_cast<const BaseBullet*>(sender_.get());
  const IEntity* owner = bullet ? bullet->owner() : Summoner();
  return owner ? owner->entityId : -1;
}

// An id that is listed twice counts its living summons twice.
bool SummonEffect::IsInLimitCount() const {
  const int limit = call_->effectSummon_UpperLimit();
  if (limit < 1) return false;
  List<Avatar*> avatars;
  battle_.entities->GetAllAvatars(avatars);
  int count = 0;
  for (const int id : monsterIds_) {
    count += int(std::count_if(avatars.begin(), avatars.end(), [&](const Avatar* avatar) {
      return !avatar->IsDead() && avatar->avatarData.tplId == id && avatar->ownerId == OwnerId();
    }));
  }
  return count >= limit;
}

void SummonEffect::CreateSummons() {
  if (call_->effectSummon_RandomSummon() != 1) {
    for (const int id : monsterIds_) {
      if (!IsInLimitCount()) CreateSummon(id);
    }
  } else if (!monsterIds_.empty() && !IsInLimitCount()) {
    CreateSummon(monsterIds_[battle_.random.Range(0, int(monsterIds_.size()))]);
  }
}

void SummonEffect::CreateSummon(int monsterId) {
  const Avatar* summoner = Summoner();
  if (!summoner) return;
  AvatarData data;
  data.tplId = monsterId;
  data.level = data.quality = 1;
  const Counted<Monster> summon =
      battle_.entities->CreateMonster(std::move(data), battle_.aStarPath->GetNearestWalkablePos(place_));
  if (!summon) return;
  SetupAttrs(*summon, *summoner);
  summon->spellMgr->Init();
  summon->spellMgr->PlayPassiveSkills();

  summon->SetLogicEntityType(summoner->logicEntityType());
  summon->SetupSameCamps(summoner->GetSameCampTypes());
  summon->ownerId = OwnerId();
  if (call_->effectSummon_DestroySwitchWeapon() == 1) summon->SetupDeadTrigger("Msg.PlayerBattleMsg.kUpdateWeaponMsg");
  if (call_->effectSummon_DestroyOwnerDead() == 1) summon->SetupDeadTrigger("msg.TriggerMsg.kAvatarDeadMsg");
  summon->SetupAutoTransferTag(call_->effectSummon_AutoTransfer() == 1, call_->effectSummon_IntoRoomDestroy() == 1);
  if (const int frames = call_->effectSummon_LiveTime(); frames > 0) summon->SetupLifeTime(frames);

  summon->canAction = true;
  summon->StartMonsterAction();
  EffectStarter{host_, logic_, params()}.Start(*summon, call_->effectSummon_Effect());
  battle_.Show(BattleViewMsg::ActiveAvatarHp{.entity = summon->entityId, .bar = HpBarType::Enemy});
}

// Speed and shield are its own, all else comes from the summoner.
void SummonEffect::SetupAttrs(Avatar& summon, const Avatar& summoner) const {
  AttrMgr& attrs = *summon.attrMgr;
  const AttrMgr& theirs = *summoner.attrMgr;
  const std::int64_t speed = attrs.GetAttrValue(AttrType::AT_SPEED),
                     shield = attrs.GetAttrValue(AttrType::AT_SHIELD_VALUE);
  attrs.CleanBaseAttrs();

  const EffectSummonAtrData* shares = call_->effectSummon_Attribute();
  if (!shares) shares = &kEmpty<EffectSummonAtrData>;
  std::int64_t attack = theirs.GetAttrValue(AttrType::AT_ATK_MAX);
  if (shares->effectSummon_Attribute_Atk_CountWeapon == 1 && logic_) attack = logic_->GetWeaponAtkValue(attack);
  attack = attack * call_->effectSummon_Attribute_Atk() / 1000;
  attrs.AddBaseAttrs(AttrType::AT_ATK_MAX, attack, 0);
  attrs.AddBaseAttrs(AttrType::AT_ATK_MIN, attack, 0);
  for (const auto& [type, share] : kShares) {
    attrs.AddBaseAttrs(type, theirs.GetAttrValue(type) * (shares->*share) / 1000, 0);
  }
  summon.healthMgr->Reset();
  attrs.AddBaseAttrs(AttrType::AT_SPEED, speed, 0);
  attrs.AddBaseAttrs(AttrType::AT_SHIELD_VALUE, shield, 0);
}

// "effectFunnel": a surrounder for its sender.
class SurrounderEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectFunnel_Call();
    Avatar* avatar = sender_ ? sender_->AsAvatar() : nullptr;
    if (!call || !avatar || !avatar->surrounderMgr) return;
    const auto& path = call->effectFunnel_Unit_Path();
    const SurrounderUnitData* record =
        path.texts.empty() ? call->effectFunnel_Unit() : battle_.unitData->GetDocument<SurrounderUnitData>(path);
    if (!record) return;
    const int limit = call->effectFunnel_UpperLimit();
    if (limit > 0 && avatar->surrounderMgr->GetSurrounderCount(record->funnelKeyword) >= limit) return;
    const auto surrounder = battle_.entities->CreateSurrounderEntity(*avatar, logic_, {}, record);
    surrounder->SetupPosition(avatar->GetPosition());
    avatar->surrounderMgr->AddSurrounder(surrounder);
  }
};

// "effectBarrier"
class BarrierEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectBarrier_Call();
    if (!call || !sender_ || IsInLimitCount(call->effectBarrier_UpperLimit())) return;
    const FoundPosition found = SearchPosition(call->effectBarrier_Position(), {*host_, host_, logic_});
    if (found.type == SearchPositionType::None) return;
    BaseBarrier* barrier = battle_.entities->CreateBarrierEntity(*sender_, logic_, call->effectBarrier_Call(), nullptr);
    if (!barrier) return;
    barrier->SetupPosition(found.position);
    Vec2 right = call->effectBarrier_Toward() == 1 ? host_->GetForward().Normalized() : kRight2;
    if (call->effectBarrier_FaceToward() == 1) right = host_->body.IsFaceRight() ? kRight2 : -kRight2;
    barrier->SetupStartRotation(right);
  }

 private:
  // Of all barriers of the same owner, whatever their document.
  bool IsInLimitCount(int limit) const {
    if (limit < 1) return false;
    const IEntity* owner = logic_ ? logic_->GetOwner() : sender_.get();
    List<IEntity*> barriers;
    battle_.entities->GetEntitiesByType(EntityType::ET_BARRIER, barriers, false);
    return limit <= std::count_if(barriers.begin(), barriers.end(), [owner](const IEntity* barrier) {
             return static_cast<const BaseBarrier*>(barrier)->GetLogicOwner() == owner;
           });
  }
};
}  // namespace

EFFECT_KIND(SummonEffect)
EFFECT_KIND(BarrierEffect)
EFFECT_KIND(SurrounderEffect)

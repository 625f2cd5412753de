#include <algorithm>

#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/effect/art.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/entity_manager.h"
#include "config/cells.h"
#include "config/tables/monster.h"

namespace {
// In thousandths, as documents have it.
Fixed DistanceOf(const IEntity& a, const IEntity& b) { return Distance(a.GetPosition(), b.GetPosition()) * 1000; }

// "behaviourRangeEnemyListener": gives buffs to those it finds, and effects to the owner, while enough entities, or few
// enough, stand in a ring around the owner. They stay when it ends.
class RangeEnemyListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourRangeEnemyListener_Call(); }

  void SetupParams() override {
    const auto& call = Call();
    search_ = TargetSearch(call.behaviourRangeEnemyListener_Target(), {*owner_, sender_, logic_});
    buffTypes_ = ReadBuffTypes(call.behaviourRangeEnemyListener_BuffType(), '|');
    std::string_view specified = call.behaviourRangeEnemyListener_SpecifyData();
    if (Int(NextPart(specified, '|')) == kKeyword) specifiedBuffs_ = Keywords(specified);
  }

  void Frame() override {
    const auto& call = Call();
    const bool wasActive = isActive_;
    isActive_ = Compares(CountThose(), call.behaviourRangeEnemyListener_NumberType(),
                         call.behaviourRangeEnemyListener_Number());
    if (isActive_ && !wasActive) {
      GiveAll();
      ShowArt(call.behaviourRangeEnemyListener_ArtEffect_Active());
    } else if (!isActive_) {
      grants_.TakeBack(call.behaviourRangeEnemyListener_DestoryBuffTimes());
      owner_->effectMgr->RemoveEffectByUids(effectUids_);
      effectUids_.clear();
      if (wasActive || artUid_ < 0) ShowArt(call.behaviourRangeEnemyListener_ArtEffect_Disable());
    }
  }

  void GiveAll() {
    const auto& call = Call();
    List<IEntity*> found;
    search_.Find(found);
    for (IEntity* target : found) {
      grants_.Give(*target, owner_, logic_, call.buffs());
    }
    Start(call.effects(), *owner_, nullptr, &effectUids_);
  }

  // Shows which state it is in; without an effect for it, that of the other state stays.
  void ShowArt(const EffectUnitData* record) {
    if (!record) return;
    if (artUid_ >= 0) owner_->body.DisableEffectByID(artUid_);
    artUid_ = ShowArtEffect(*record, {*owner_, owner_, logic_});
  }

  int CountThose() const {
    const auto& call = Call();
    const auto [inner, outer] = CellFields<int, 2>(call.behaviourRangeEnemyListener_Range());
    const CampType camp = call.behaviourRangeEnemyListener_Type() == 1 ? CampType::FRIEND : CampType::ENEMY;
    List<IEntity*> found;
    battle_.entities->GetEntitiesByCamp(*owner_, camp, found);
    return int(std::count_if(found.begin(), found.end(), [&, inner = inner, outer = outer](const IEntity* entity) {
      const Fixed distance = DistanceOf(*entity, *owner_);
      return distance >= inner && distance <= outer && IsMeant(*entity);
    }));
  }

  bool IsMeant(const IEntity& entity) const {
    const auto& call = Call();
    const std::string_view specified = call.behaviourRangeEnemyListener_SpecifyData();
    const Keywords keywords = call.behaviourRangeEnemyListener_BuffKeyword();
    if (!specified.empty() && !IsSpecified(entity.AsAvatar(), specified)) return false;
    if (!entity.buffMgr) return true;
    return (buffTypes_.empty() || HasBuffOf(buffTypes_, entity)) && (keywords.empty() || HasBuffWith(keywords, entity));
  }

  // "kind|values": monsters by template, by property or by a buff that they carry.
  enum { kTemplate, kProperty, kKeyword };
  bool IsSpecified(const Avatar* avatar, std::string_view values) const {
    if (!avatar || !avatar->avatarData.isMonster) return false;
    switch (Int(NextPart(values, '|'))) {
      case kTemplate:
        return IntList(values).Contains(avatar->avatarData.tplId);
      case kProperty: {
        const auto row = GetConfigDic<MonsterData>().Find(avatar->avatarData.tplId);
        return row && IntList(values).Contains(row->propertyType);
      }
      case kKeyword:
        return HasBuffWith(specifiedBuffs_, *avatar);
      default:
        return false;
    }
  }

  bool isActive_ = false;
  int artUid_ = -1;
  List<BehaviourKind> buffTypes_;
  Keywords specifiedBuffs_;
  Grants grants_;
  List<int> effectUids_;
};

// "behaviourDistanceListener": the owner's hits hurt more from afar or from near.
class DistanceListenerBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

  std::int64_t ConvertDmg(std::int64_t damage, IEntity& target, const BuffFilterDmgTypeData&) override {
    const auto& call = *data_->behaviourDistanceListener_Call();
    const Fixed share = ShareAt(DistanceOf(target, *owner_));
    // A large hit exceeds what a fixed-point number holds. Rounded like one, so that three thirds are a whole.
    const __int128 bonus =
        (__int128(damage) * call.behaviourDistanceListener_DamageRate() * share.raw + 500'000) / 1'000'000;
    const EffectUnitData* art = call.behaviourDistanceListener_ArtEffect();
    if (bonus > 0 && art) owner_->effectMgr->SetupEffectWithData(owner_, *art, logic_);
    return std::int64_t(bonus >> 32);
  }

 private:
  // Of the whole bonus, per mille.
  Fixed ShareAt(Fixed distance) const {
    constexpr int kFarthest = 7000;  // where nearness no longer counts
    const auto& call = *data_->behaviourDistanceListener_Call();
    const Fixed reference = call.behaviourDistanceListener_Distance();
    // The last two compare millionths with thousandths; documents were tuned so.
    switch (call.behaviourDistanceListener_Type()) {
      case DistanceRule::EnhanceAway:
        return Min(distance * 1000 / reference, 1000);
      case DistanceRule::EnhanceNear:
        return Max((kFarthest - distance) * 1000 / (kFarthest - reference), 0);
      case DistanceRule::SingleOut:
        return distance * 1000 >= reference ? 1000 : 0;
      case DistanceRule::SingleIn:
        return distance * 1000 <= reference ? 1000 : 0;
      default:
        return 0;
    }
  }
};
}  // namespace

BUFF_KIND(RangeEnemyListenerBuff)
BUFF_KIND(DistanceListenerBuff)

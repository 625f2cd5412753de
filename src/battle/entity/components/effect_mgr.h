#pragma once
#include <memory>
#include <span>
#include <string_view>

#include "battle/data/effect_param.h"
#include "battle/keywords.h"
#include "battle/memory.h"

class BaseEffect;
class IEntity;
class ILogicBase;
struct EffectUnitData;

// The effects that run on an entity. The newest is stepped first; one that is started meanwhile is first stepped in the
// next frame. Ended ones are found by their uid until the next step after their end and wait.
class EffectMgr : public Recycled {
 public:
  explicit EffectMgr(IEntity& owner);
  ~EffectMgr();

  // Starts an effect and answers its uid, -1 when there is no such document.
  int SetupEffect(IEntity* sender, std::string_view path, ILogicBase* logic, const EffectOtherParam* params = nullptr);
  int SetupEffectWithData(IEntity* sender, const EffectUnitData& record, ILogicBase* logic,
                          const EffectOtherParam* params = nullptr);

  void Update();

  BaseEffect* GetEffectByUid(int uid) const;

  // Each finishes those that match and have not ended.
  void RemoveEffectByUid(int uid);
  void RemoveEffectByUids(std::span<const int> uids);
  void RemoveByKeyword(const Keywords& keyword, const Keywords& effectType);
  void RemoveFromSourceId(int logicId);
  void RemoveFromSrcUid(int logicUid);
  void RemoveInBattleLogic(const ILogicBase& logic);
  void RemoveServantEffect();
  void EnterDead();

  void Dispose();

 private:
  IEntity& owner_;
  List<std::unique_ptr<BaseEffect>> effects_;
};

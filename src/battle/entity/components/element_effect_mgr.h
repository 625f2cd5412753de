#pragma once

#include <utility>

#include "base/vector.h"
#include "battle/memory.h"

class IEntity;
class ILogicBase;
class Monster;
struct BattleelementData;
struct ItemData;

// What hits of an element build up on a monster, until a reaction fires.
class ElementEffectMgr : public Recycled {
 public:
  explicit ElementEffectMgr(Monster& owner) : owner_(owner) {}

  void AddElementEffectEnergy(IEntity& attacker, int element, const ItemData& weapon, int star, ILogicBase& logic,
                              Vec2 hitPos);
  void Update();

  // The one that was hit for last: its kind, 0 for none, and per mille of what fires it.
  std::pair<int, int> LastReaction() const;

 private:
  struct ElementReactionData {
    int dmgType = 0;
    int curEnergy = 0, maxEnergy = 0;
    int lastAtkFrame = 0;
    int tmpEnergy = 0;  // thousandths that decay carries over
  };

  ElementReactionData& DataOf(int element, int maxEnergy);
  int GetGain(IEntity& attacker, const ItemData& weapon, int star) const;
  void TriggerEffects(const BattleelementData& reaction, IEntity& attacker, ILogicBase& logic, Vec2 hitPos);
  void Tell(const ElementReactionData& data, int maximum) const;

  Monster& owner_;
  List<ElementReactionData> reactions_;
};

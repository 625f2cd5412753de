#pragma once
#include "base/vector.h"
#include "battle/memory.h"

class IEntity;
class ILogicBase;
class Monster;
struct ItemData;

// What hits of an element build up on a monster, until a reaction fires.
class ElementEffectMgr : public Recycled {
 public:
  explicit ElementEffectMgr(Monster& owner) : owner_(owner) {}

  void AddElementEffectEnergy(IEntity& attacker, int element, const ItemData& weapon, int star, ILogicBase& logic,
                              Vec2 hitPos);
  void Update();

 private:
  struct ElementReactionData {
    int dmgType = 0;
    int curEnergy = 0, maxEnergy = 0;
    int lastAtkFrame = 0;
    int tmpEnergy = 0;  // thousandths that decay carries over
  };

  Monster& owner_;
  List<ElementReactionData> reactions_;
};

#pragma once
#include <functional>
#include <vector>

#include "base/owner.h"
#include "base/routine.h"
#include "battle/messages.h"
#include "battle/signal.h"

class Avatar;
class Battle;
class BaseSkill;
class Hero;
struct BattlePlayerData;

// What a developer does to a battle without rules: one room, a hero that comes back whenever it dies, and whatever else
// they ask for. All of it happens within the battle's next step, so that views see it; none of it is recorded.
class BattleSandbox : public Owner {
 public:
  explicit BattleSandbox(Battle& battle);  // builds the room that the battle's description names, and the hero

  void CreateMonsters(int tplId, int count);  // in place of those that are there
  void ChangeWeapon(int itemId);
  void AddServant(int tplId);  // for both weapons, as shield and as form
  void AddSkill(int spellId);  // a passive one, such as a blessing; any other in place of each weapon's first book
  void SetMonstersAct(bool doAct);
  void SetCanBeHurt(bool canBeHurt);

  // The hero's skills without cool-down, the passive ones left out.
  void CastSkill(int place);
  void Transform();  // with the energy that it costs, and back
  void Reload(bool isForced);
  void CastMonsterSkill(int place);  // of the monster that came first; one without skills fires its weapon

 private:
  void Do(std::function<void()> action);
  BattlePlayerData& Player() const;
  void EquipHero();
  void RenewHero();
  void OnAvatarDead(const AvatarDeadMsg& message);
  Routine Revive();
  void KillMonsters();
  void CreateMonster(int tplId, int number);

  Battle& battle_;
  Counted<Hero> hero_;
  Subscription dead_;
  std::vector<int> passives_;  // that were added
  bool doMonstersAct_ = true, canBeHurt_ = true;
};

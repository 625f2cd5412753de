#pragma once
#include <span>

#include "base/vector.h"
#include "battle/memory.h"
#include "battle/setup.h"

class Avatar;
class BaseSkill;

// The skills of an avatar, in the order of their coming. Some belong to a group: whatever grants one of them (skill
// books, gear, weapons, servants, talents...) adds to the level of the group, and the group has one skill, that of its
// level. Ids without a row or document give no skill.
class SpellMgr : public Recycled {
 public:
  explicit SpellMgr(Avatar& owner);
  ~SpellMgr();

  // Set-up. Init() gives a monster its skills and a hero those of its books; SetupGroupSpell() comes last.
  void Init();
  void SetupOtherSpells(std::span<const int> spellIds, bool isServant, bool checkSame);  // checkSame: each once
  void SetupGroupSkillDatas(std::span<const int> buffIds);
  void SetupGroupSpell();
  BaseSkill* AddSpellToList(int spellId, bool isInBattle);  // or the one that is there; null when there is none

  // Weapon switch: what a weapon no longer grants, and what the next one does.
  void UpdateGroupSpellDatas(std::span<const int> spellIds);
  void ReloadGroupSpells();
  void ResetHeroSkills();
  void ActiveNotGroupSpells(std::span<const int> spellIds);
  void ActiveWeaponTalentSkills(std::span<const int> spellIds);
  void CancelWeaponTalentSkills(std::span<const int> spellIds, bool isWeapon);
  void SetupWeaponBigTypeSpells(bool isSwitchWeapon);                                 // of servant series
  Counted<BaseSkill> CancelSpecifySpell(int spellId, bool removeBuff, bool isForce);  // ends it and takes it away

  // Skills that stand for a buff of a run are cast once; they leave with the effects and buffs that they made.
  void AddRunSpell(int spellId, bool isInBattle = true);
  void CancelWithTraces(int spellId, bool isSwitchWeapon);

  void TriggerSpell(int spellId, Vec2 pos, bool isShowRange, bool isRelease = true, bool isEnterCD = true);
  BaseSkill* GetSkillById(int spellId) const;
  BaseSkill* GetSkillByUid(int uid) const;
  const List<Counted<BaseSkill>>& GetSkills() const { return skills_; }
  List<int> GetAllSpellCanCast() const;             // those that a behaviour may choose
  BaseSkill* curSpell() const { return current_; }  // of the last cast
  bool IsSpellReady(int spellId) const;
  bool IsCurSpellEnd(int spellId) const;  // an id below 1 asks for the last cast
  Vec2 lastCastPos() const { return lastCastPos_; }
  bool lastShowRange() const { return lastShowRange_; }

  // For all skills that are cast.
  void AddSpellStorageTimes(int times);  // to the most that each holds, also those that come later
  int addedCharges() const { return addedCharges_; }
  void ForceSetCastTime();   // all charges are there
  void AddSpellEnergy(int);  // the same, and tells it; the amount doesn't matter

  void Update();
  void PlayPassiveSkills();
  void EnterDead();
  void CancelSpells();  // ends the last cast
  void Dispose();

 private:
  struct SpellGroupData {
    int groupId = 0;
    int level = 0;  // of all grants
    int skillUid = -1;
    bool isDirty = true;  // the level changed since its skill was made
  };

  BaseSkill* AddNew(int spellId);
  void Remove(const Counted<BaseSkill>& skill);
  SpellGroupData& GroupOf(int groupId);
  void InitHeroSkills();
  void Activate(int spellId);
  bool CanHaveSeries() const;
  template <class Visit>
  void ForEachCastSkill(Visit visit);

  Avatar& owner_;
  List<Counted<BaseSkill>> skills_;
  List<SpellGroupData> groups_;
  Counted<BaseSkill> current_;
  List<int> heroSkills_, serBigTypeSpells_;
  List<Counted<BaseSkill>> putAway_;  // of the books of the other weapon; they go on with their cool-down
  Vec2 lastCastPos_;
  bool lastShowRange_ = false;
  int addedCharges_ = 0;
};

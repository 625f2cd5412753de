#pragma once
#include <span>

#include "base/vector.h"
#include "battle/memory.h"
#include "battle/setup.h"

class Avatar;
class BaseSkill;
struct SkillUnitData;
struct SpellData;

// The skills of an avatar, in the order of their coming. Grouped skills sum up their levels and have one skill a group.
class SpellMgr : public Recycled {
 public:
  explicit SpellMgr(Avatar& owner);
  ~SpellMgr();

  void Init();  // a monster's skills; heroes get theirs from the calls below
  void SetupOtherSpells(std::span<const int> spellIds, bool isServant, bool checkSame);
  void SetupGroupSkillDatas(std::span<const BattleServantData> servants, std::span<const int> buffIds);
  void SetupGroupSpell();
  void InitSpellsWithIds(std::span<const int> spellIds);
  void SetupHeroSkills(std::span<const int> spellIds);
  BaseSkill* AddSpellToList(int spellId, bool isInBattle);
  BaseSkill* AddSpellByUnitData(const SkillUnitData& record);

  // Weapon switch and grants.
  void UpdateGroupSpellDatas(std::span<const int> spellIds);
  void ReloadGroupSpells();
  void ResetHeroSkills();
  void ActiveNotGroupSpells(std::span<const int> spellIds);
  void ActiveWeaponTalentSkills(std::span<const int> spellIds);
  void CancelWeaponTalentSkills(std::span<const int> spellIds, bool isWeapon);
  void SetupWeaponBigTypeSpells(bool isSwitchWeapon);
  Counted<BaseSkill> CanelSpecifySpell(int spellId, bool removeBuff, bool isForce);

  void TriggerSpell(int spellId, Vec2 pos, bool isShowRange, bool isRelease = true, bool isEnterCD = true);
  BaseSkill* GetSkillById(int spellId) const;
  BaseSkill* GetSkillByUid(int uid) const;
  const List<Counted<BaseSkill>>& GetSkills() const { return skills_; }
  BaseSkill* curSpell() const { return current_; }
  bool IsSpellReady(int spellId) const;
  bool IsCurSpellEnd(int spellId) const;
  bool HasReadySpell() const;
  int GetSpecifySpellAtkRange(int spellId) const;
  Vec2 lastCastPos() const { return lastCastPos_; }
  bool lastShowRange() const { return lastShowRange_; }

  void AddSpellEnergy(int energy);
  void AddSpellStorageTimes(int times);
  void ForceSetCastTime();
  void ResetSpellCD();

  void Update();
  void PlayPassiveSkills();
  void EnterDead();
  void CancelSpells();
  void ClearAllSpells();
  void Dispose();

 private:
  struct SpellGroupData {
    int groupId = 0;
    int level = 0, maxLevel = 0, lastLevel = 0;
    const SpellData* curSpellData = nullptr;
    int skillUid = 0;
    bool isDirty = true;
  };

  Avatar& owner_;
  List<Counted<BaseSkill>> skills_;
  List<SpellGroupData> groups_;
  Counted<BaseSkill> current_;
  List<int> heroSkills_, serBigTypeSpells_;
  Vec2 lastCastPos_;
  bool lastShowRange_ = false;
};

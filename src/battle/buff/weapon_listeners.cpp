#include <algorithm>

#include "base/text.h"
#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "battle/skill/base_skill.h"
#include "battle/weapon/weapon.h"
#include "config/cells.h"
#include "config/tables/item.h"

namespace {
// "behaviourSwitchWeaponListener": the owner turns to another weapon; to the one that gave this buff, if a weapon did.
class SwitchWeaponListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourSwitchWeaponListener_Call(); }

  void SetupParams() override {
    SetupSearch(Call().behaviourSwitchWeaponListener_Target());
    Listen(&SwitchWeaponListenerBuff::OnSwitchWeaponMsg);
  }

  void OnSwitchWeaponMsg(const UpdateWeaponMsg& message) {
    const auto& call = Call();
    if (message.entity != owner_ || (logic_ && logic_->IsWeaponType() && logic_ != message.weapon)) return;
    if (!IsTime(call.behaviourSwitchWeaponListener_TriggerInterval())) return;
    Stamp();  // first: the effects may switch again
    for (IEntity* target : FindTargets()) {
      Start(call.effects(), *target);
    }
  }
};

// "behaviourSpellListener": the owner casts a skill that isn't passive, of certain keywords if any are named.
class SpellListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourSpellListener_Call(); }

  void SetupParams() override {
    SetupSearch(Call().behaviourSpellListener_Target());
    Listen(&SpellListenerBuff::OnSpellCastMsg);
  }

  void OnSpellCastMsg(const ReleaseSkillMsg& message) {
    const auto& call = Call();
    const Keywords keywords = call.behaviourSpellListener_Keyword();
    if (message.owner != owner_ || !message.skill || message.skill->IsPassive()) return;
    if (!keywords.empty() && !keywords.Shares(message.skill->curData().spellSubKeyword())) return;
    if (!IsTime(call.behaviourSpellListener_TriggerInterval())) return;
    for (IEntity* target : FindTargets()) {
      Start(call.effects(), *target);
    }
    Stamp();
  }
};

// "behaviourTransListener": the owner takes its servant's form, keeps some buffs in it, and leaves it.
class TransListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  void SetupParams() override { Listen(&TransListenerBuff::OnTransMsg); }

  void OnTransMsg(const ServantChangeModelMsg& message) {
    const auto& call = *data_->behaviourTransListener_Call();
    if (message.hero != owner_) return;
    if (message.isTransformed) {
      Start(call.startEffects(), *owner_);
      periodBuffs_.Give(*owner_, sender_, logic_, call.periodBuffs());
    } else {
      periodBuffs_.TakeBack();
      Start(call.endEffects(), *owner_);
    }
  }

  Grants periodBuffs_;  // stay in the form even when this ends
};

// "behaviourSpellCoolDownListener": gives buffs to the owner while skills of its weapon, picked by place and keyword,
// cool down, or are ready.
class SpellCDListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourSpellCoolDownListener_Call(); }

  // The weapon in hand at that moment counts to the end.
  void SetupParams() override {
    const Avatar* avatar = OwnerAvatar();
    if (!avatar || !avatar->weaponMgr) return;
    List<Counted<BaseSkill>> skills;
    for (const int id : avatar->weaponMgr->GetBookSkills()) {
      if (BaseSkill* skill = id > 0 ? avatar->spellMgr->GetSkillById(id) : nullptr) skills.push_back(skill);
    }
    for (const int place : IntList(Call().behaviourSpellCoolDownListener_Pos())) {
      if (place < 1 || place > int(skills.size())) continue;
      const Keywords keywords = skills[place - 1]->curData().spellSubKeyword();
      if (keywords.Shares(Call().behaviourSpellCoolDownListener_Keyword())) watched_.push_back(skills[place - 1]);
    }
  }

  void Frame() override {
    const auto& call = Call();
    const bool wantsCoolDown = call.behaviourSpellCoolDownListener_Type() == 0;
    const auto passes = [&](const auto& skill) { return skill->charges.IsRefilling() == wantsCoolDown; };
    const bool isHeld = call.behaviourSpellCoolDownListener_And() == 1
                            ? std::all_of(watched_.begin(), watched_.end(), passes)
                            : std::any_of(watched_.begin(), watched_.end(), passes);
    HoldBuffs(isHeld, call.buffs());
  }

  List<Counted<BaseSkill>> watched_;
};

// "behaviourShotListener": the owner's weapon fires.
class ShotListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourShotListener_Call(); }

  void SetupParams() override {
    if (Call().behaviourShotListener_FirstInterval() == 1) Stamp(Call().behaviourShotListener_FirstIntervalValue());
    Listen(&ShotListenerBuff::OnWeaponShotMsg);
  }

  void OnWeaponShotMsg(const WeaponShotMsg& message) {
    const auto& call = Call();
    if (message.entity != owner_ || !IsTime(call.behaviourShotListener_TriggerInterval())) return;
    const int rate = call.behaviourShotListener_TriggerRate();
    if (rate != 1000 && battle_.random.Range(0, 1000) >= rate) return;
    Start(call.effects(), *owner_);
    Stamp();
  }
};

// "behaviourReloadNumListener": once for every bullet of a colour that is loaded.
class ReloadNumListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  void SetupParams() override { Listen(&ReloadNumListenerBuff::OnWeaponReloadMsg); }

  void OnWeaponReloadMsg(const WeaponReloadNumMsg& message) {
    const auto& call = *data_->behaviourReloadNumListener_Call();
    if (message.entity != owner_) return;
    Answer([&] {  // its effects may reload
      Repeat(message.bullets, [&] { Start(call.effects(), *owner_); });
    });
  }
};
}  // namespace

BUFF_KIND(SwitchWeaponListenerBuff)
BUFF_KIND(SpellListenerBuff)
BUFF_KIND(TransListenerBuff)
BUFF_KIND(SpellCDListenerBuff)
BUFF_KIND(ShotListenerBuff)
BUFF_KIND(ReloadNumListenerBuff)

#include <algorithm>

#include "base/log.h"
#include "base/messages/triggermsg.h"
#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/data/unit_data.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/skill/base_skill.h"
#include "config/cells.h"

// Effects that cast skills, and give or spend buffs.

namespace {
using Numbers = CellList<int, ','>;

// ----- Skills -----

class SpellEffect : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

 protected:
  Avatar* LivingHost() const { return host_->IsDead() ? nullptr : host_->AsAvatar(); }
  // The skills of the books for the weapon in hand.
  List<int> GetBookSkills() const {
    const Avatar* avatar = host_->AsAvatar();
    return avatar && avatar->weaponMgr ? avatar->weaponMgr->GetBookSkills() : List<int>();
  }
};

// "effectCastSpell": its host casts a skill, whatever it was casting.
class CastSpellEffect final : public SpellEffect {
 public:
  using SpellEffect::SpellEffect;

  void Begin() override {
    const auto* call = data_->effectCastSpell_Call();
    Avatar* avatar = LivingHost();
    if (!call || !avatar) return;
    SpellMgr& spells = *avatar->spellMgr;
    spells.CancelSpells();
    const int id = GetSpellId(*call);
    if (id < 1) return Log::Error("Not found spell id");
    if (call->effectCastSpell_AddNew() == 1 && !spells.GetSkillById(id)) spells.AddSpellToList(id, true);
    spells.TriggerSpell(id, {}, false, false, true);
  }

 private:
  int GetSpellId(const EffectCastSpellData::Reader& call) const {
    if (call.effectCastSpell_SpellId() > 0) return call.effectCastSpell_SpellId();
    const Numbers ids(call.effectCastSpell_RandomSpells());
    return ids.empty() ? 0 : ids[battle_.random.Range(0, ids.size())];
  }
};

// "effectInterruptSpell"
class InterruptSpellEffect final : public SpellEffect {
 public:
  using SpellEffect::SpellEffect;
  void Begin() override {
    if (Avatar* avatar = LivingHost()) avatar->spellMgr->CancelSpells();
  }
};

// "effectAutoCastSpell": casts skills of its host's books, picked by place and keyword, if their energy is there.
class AutoCastSpellEffect final : public SpellEffect {
 public:
  using SpellEffect::SpellEffect;

  // The weapon in hand counts, even if it is put away before the cast.
  void Begin() override {
    if (!data_->effectAutoCastSpell_Call()) return;
    for (const int id : GetBookSkills()) {
      if (BaseSkill* skill = host_->AsAvatar()->spellMgr->GetSkillById(id)) skills_.push_back(skill);
    }
    GoOn();
  }

 protected:
  void Frame() override {
    const auto& call = *data_->effectAutoCastSpell_Call();
    for (const int place : Numbers(call.effectAutoCastSpell_Pos())) {
      if (place < 1 || place > int(skills_.size())) continue;
      BaseSkill& skill = *skills_[place - 1];
      const bool isMeant = HasKeyword(skill.curData().spellSubKeyword(), call.effectAutoCastSpell_Keyword());
      if (isMeant && skill.IsCostEnergyEnough()) skill.TriggerAuto({}, true, false);
    }
    Finish();
  }

 private:
  static bool HasKeyword(const Keywords& keywords, const Keywords& wanted) {
    return keywords == wanted || keywords.Shares(wanted);  // no keyword means skills without one
  }

  List<Counted<BaseSkill>> skills_;
};

// "effectRefreshSpellCd": ends the cool-down of skills of its host's books, picked by place.
class ResetSpellCdEffect final : public SpellEffect {
 public:
  using SpellEffect::SpellEffect;

  void Begin() override {
    const auto* call = data_->effectRefreshSpellCdData_Call();
    const List<int> ids = GetBookSkills();
    if (!call || ids.empty()) return;
    for (const int place : Numbers(call->effectRefreshSpellCdPos())) {
      if (place < 1) continue;
      BaseSkill* skill = host_->AsAvatar()->spellMgr->GetSkillById(ids[(place - 1) % ids.size()]);
      if (skill) skill->ClearCd();
    }
  }
};

// "effectServantTrigger": tells the player that a servant helped.
class ServantTriggerEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectServantTriggerData_Call();
    if (!call) return;
    battle_.Show(TriggerMsg::ShowServantEffect{
        .entity = host_->entityId, .servant = call->effectServantTrigger_tplId(), .skill = srcLogicId()});
  }
};

// ----- Buffs -----

// "effectAddBehaviour": gives buffs to all that it finds.
class BuffEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectAddBehaviour_Call();
    if (!call) return;
    for (const auto& target : FindTargets(call->effectAddBehaviour_Target())) {
      if (!target->buffMgr) continue;
      battle_.unitData->ForEach(call->buffs(), [&](const BehaviourData& record) {
        target->buffMgr->SetupBuffWithData(sender_, record, logic_);
      });
    }
  }
};

// "effectExchangeBehaviour": takes a stack from the first of several buffs that its sender has, and starts others for
// it.
class ExchangeBuffEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectExchangeBehaviour_Call();
    BaseBehaviour* buff = call ? FindBuff(call->effectExchangeBehaviour_SourceBehaviourKeyword()) : nullptr;
    if (!buff) return;
    buff->SetStackTimes(buff->stackTimes() - 1);
    if (buff->stackTimes() < 1) {
      buff->Finish();
    } else {
      buff->Reset(false);
    }
    StartOn(*host_, call->targetEffects());
  }

 private:
  BaseBehaviour* FindBuff(const Keywords& keywords) const {
    if (!sender_ || !sender_->buffMgr) return nullptr;
    for (const Keywords& keyword : keywords.Each()) {
      if (BaseBehaviour* buff = sender_->buffMgr->GetBuffByKeyword(keyword)) return buff;
    }
    return nullptr;
  }
};

// "effectBuffConditionCast": starts others while its host has so many stacks of a buff.
class BuffConditionCastEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectBuffCondtionCast_Call();
    if (!call || call->effectBuffConditionCast_Keyword().empty()) return;
    const auto [least, end] = CellFields<int, 2>(call->effectBuffConditionCast_BuffNum());
    const int stacks = CountStacks(call->effectBuffConditionCast_Keyword());
    if (stacks >= least && stacks < end) TriggerEffects(*call);
  }

 private:
  int CountStacks(const Keywords& keyword) const {
    const BaseBehaviour* buff = host_->buffMgr ? host_->buffMgr->GetBuffByKeyword(keyword) : nullptr;
    return buff ? buff->stackTimes() : 0;
  }
  void TriggerEffects(const EffectBuffConditionCastData::Reader& call) const {
    const EffectStarter starter{host_, logic_, params()};
    for (const auto& target : FindTargets(call.effectBuffConditionCast_Target())) {
      if (target->IsDead()) continue;
      starter.Start(*target, call.effects());
    }
  }
};
}  // namespace

EFFECT_KIND(BuffEffect)
EFFECT_KIND(CastSpellEffect)
EFFECT_KIND(InterruptSpellEffect)
EFFECT_KIND(BuffConditionCastEffect)
EFFECT_KIND(AutoCastSpellEffect)
EFFECT_KIND(ExchangeBuffEffect)
EFFECT_KIND(ServantTriggerEffect)
EFFECT_KIND(ResetSpellCdEffect)

/*
 * Five buffs that cast, ease casting or answer the stacks of other buffs, each reading its own
 * call from data_. The muzzle and the repeated skill run on frame counts kept in fields, which
 * Frame compares with Now. The spell charge buff changes the hero at Begin and undoes the same
 * amounts in TakeBack. The last two listen for messages about another buff on the same owner, then
 * start effects or give and withdraw buffs.
 */
#include <utility>

#include "base/text.h"
#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/unit_data.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/hero.h"
#include "battle/skill/base_skill.h"

namespace {
// "behaviourCastSpell": fires a muzzle of its own now and then, always or only while a room is fought for.
class CastSpellBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  const auto& Call() const { return *data_->behaviourCastSpell_Call(); }

  // Without an avatar as owner it stops here: muzzle_ stays null and Frame does nothing. The path
  // is looked up only when the call holds no record itself.
  void SetupParams() override {
    const auto& call = Call();
    if (!OwnerAvatar()) return;
    const AbilityData* record = call.behaviourCastSpell_Call();
    if (!record) record = battle_.unitData->GetDocument<AbilityData>(call.behaviourCastSpell_Path());
    if (record) muzzle_ = MakeMuzzle(battle_, logic_, *owner_, *record, false);
    mayFire_ = !call.behaviourCastSpell_TriggerType_InBattle();
    if (mayFire_) return;
    // From here on it is bound to rooms: mayFire_ stays false until the first kEnterRoom and drops
    // again with each kRoomMonsterClean.
    subscriptions_.push_back(battle_.bus.Listen(MessageId::kEnterRoom, this, &CastSpellBuff::OnEnterRoom));
    subscriptions_.push_back(battle_.bus.Listen(MessageId::kRoomMonsterClean, this, &CastSpellBuff::OnRoomClean));
  }
  void OnEnterRoom(const RoomFlowMsg&) {
    mayFire_ = true;
    StartInterval();
  }
  void OnRoomClean(const RoomFlowMsg&) { mayFire_ = false; }

  void StartInterval() {
    interval_ =
        battle_.random.Range(Call().behaviourCastSpell_Interval_Min(), Call().behaviourCastSpell_Interval_Max());
    intervalStart_ = Now();
  }

  void FirstFrame() override {
    const auto& call = Call();
    interval_ =
        battle_.random.Range(call.behaviourCastSpell_FirstInterval_Min(), call.behaviourCastSpell_FirstInterval_Max());
    // AtOnce puts the start a whole interval back, so that the test in Frame holds straight away:
    // at frame 100 with an interval of 40 the start is 60, and 100 - 60 >= 40. Later intervals
    // come from the other range, through StartInterval.
    intervalStart_ = call.behaviourCastSpell_AtOnce() == 1 ? Now() - interval_ : Now();
  }
  void Frame() override {
    if (!muzzle_) return;
    if (mayFire_ && Now() - intervalStart_ >= interval_) {
      muzzle_->StartTrigger();
      StartInterval();
    }
    // Runs on while mayFire_ is false: a cleaned room stops new triggers, not the updates of the
    // muzzle.
    muzzle_->Update();
  }
  void TakeBack() override {
    if (muzzle_) muzzle_->ReleaseBullets();
  }

  Counted<BaseMuzzle> muzzle_;
  bool mayFire_ = false;
  int interval_ = 0, intervalStart_ = 0;  // frames
};

// "behaviourMultipleCast": a skill that its owner casts may be cast again, up to three times.
class MultipleCastBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  const auto& Call() const { return *data_->behaviourMultipleCast_Call(); }

  void SetupParams() override { Listen(&MultipleCastBuff::OnReleaseSkillMsg); }
  bool IsBuffEnd() const override {
    return HasLasted(Call().behaviourMultipleCast_Time()) || BaseBehaviour::IsBuffEnd();
  }

  // While castsLeft_ is above 0 a release may come from its own repeats, so nothing new is drawn
  // until they have run out. Passive skills and the casts of others don't count.
  void OnReleaseSkillMsg(const ReleaseSkillMsg& message) {
    const bool isRepeating = castsLeft_ > 0;
    if (message.owner != owner_ || isRepeating || !message.skill || message.skill->IsPassive()) return;
    castsLeft_ = DrawCasts();
    if (castsLeft_ == 0) return;
    spellId_ = message.spellId;
    castTime_ = Now();
    constexpr std::string_view kEffects[] = {"Common/Effect/Prefabs/BattleScenes/MultipleCast/MultipleCast_2",
                                             "Common/Effect/Prefabs/BattleScenes/MultipleCast/MultipleCast_3",
                                             "Common/Effect/Prefabs/BattleScenes/MultipleCast/MultipleCast_4"};
    // castsLeft_ is 1 to 3 here, as 0 has returned above, so the index stays within the three
    // paths.
    owner_->body.PlayEffect({.path = kEffects[castsLeft_ - 1], .seconds = Fixed(3) / 2, .point = EffectPointType::Top});
  }
  // One draw is compared with the running sum of the rates. With 50, 150 and 300 the sums are 50,
  // 200 and 500: a draw of 120 gives 2 further casts, a draw of 600 none.
  int DrawCasts() const {
    const auto& call = Call();
    const int rates[] = {call.behaviourMultipleCast_Quadruple(), call.behaviourMultipleCast_Triple(),
                         call.behaviourMultipleCast_Double()};
    const int draw = battle_.random.Range(0, 1000);
    int limit = 0, casts = 3;
    for (const int rate : rates) {
      limit += rate;
      if (rate > 0 && draw < limit) return casts;
      --casts;
    }
    return 0;
  }

  // Its own casts are heard too, while it still repeats.
  void Frame() override {
    if (castsLeft_ == 0 || Now() - castTime_ < Call().behaviourMultipleCast_Interval()) return;
    castTime_ = Now();
    Avatar* avatar = OwnerAvatar();
    if (avatar && !avatar->IsDead() && avatar->spellMgr) {
      SpellMgr& spells = *avatar->spellMgr;
      spells.TriggerSpell(spellId_, spells.lastCastPos(), spells.lastShowRange(), false, false);  // free of charge
    }
    // Counted down only after TriggerSpell: during the last repeat castsLeft_ is still 1, so a
    // release message sent from within it can't start a new series. It also counts down when the
    // owner can't cast, so the series still runs out.
    --castsLeft_;
  }

  int spellId_ = 0;
  int castsLeft_ = 0;
  int castTime_ = 0;
};

// "behaviourSpellModify": the hero's skills gain energy faster and hold more charges, and mana comes back by itself.
class SpellChargeBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  const auto& Call() const { return *data_->behaviourSpellModify_Call(); }

  void Begin() override {
    energy_ = Call().behaviourSpellModify_Energy();
    charges_ = Call().behaviourSpellModify_StorageTimes();
    multiplier_ = Call().behaviourSpellModify_EnergyRate();
    if (Hero* hero = OwnerHero()) hero->AddSpellAttrData(energy_, charges_, multiplier_, true);
  }
  void TakeBack() override {
    // Energy and charges go back with the sign turned, while the multiplier keeps its sign and
    // only the last argument differs. A change to the call in Begin needs its match here.
    if (Hero* hero = OwnerHero()) hero->AddSpellAttrData(-energy_, -charges_, multiplier_, false);
  }

  void FirstFrame() override {
    pulse_.Start(Now(), Call().behaviourSpellModify_RecoverInterval(),
                 Call().behaviourSpellModify_RecoverAtOnce() != 0);
  }
  void Frame() override {
    if (!pulse_.Beats(Now(), Call().behaviourSpellModify_RecoverInterval())) return;
    const int mana = Call().behaviourSpellModify_RecoverValue();
    Avatar* avatar = OwnerAvatar();
    if (mana > 0 && avatar && avatar->magicMgr) avatar->magicMgr->UpdateMagicValue(mana);
  }

  int energy_ = 0, charges_ = 0, multiplier_ = 0;  // as the hero has them
  Pulse pulse_;
};

// "behaviourBuffNum": another buff on its owner reaches a number of stacks; or, with a number below 0, fails to stay.
class StackTimesBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourBuffNum_Call(); }

  void SetupParams() override {
    SetupSearch(Call().behaviourBuffNum_Target(), sender_);
    Listen(&StackTimesBuff::OnNewBuffAddMsg);
    Listen(&StackTimesBuff::OnBuffEndMsg);
  }

  // Forgets the count, so that the watched buff can reach the number again when it is next gained.
  void OnBuffEndMsg(const BuffEndMsg& message) {
    const bool isWatched = message.buff->GetKeyword() == Call().behaviourBuffNum_Keyword();
    if (message.owner == owner_ && isWatched) lastStacks_ = 0;
  }
  void OnNewBuffAddMsg(const NewBuffAddMsg& message) {
    const Keywords keyword = Call().behaviourBuffNum_Keyword();
    if (message.entity != owner_ || message.record->behaviourKeyword != keyword) return;
    Answer([&] {
      if (HasReached(owner_->buffMgr->GetBuffByKeyword(keyword))) StartEffects();
    });
  }
  // True only on the step across the number: with a number of 3, going from 2 to 3 stacks answers,
  // from 3 to 4 doesn't. A number of 0 stands for the watched buff's own total. Below 0 it answers
  // when the add message came but no such buff is there.
  bool HasReached(const BaseBehaviour* watched) {
    int number = Call().behaviourBuffNum_Num();
    if (number < 0) return !watched;
    if (!watched) return false;
    if (number == 0) number = watched->GetTotalStackTimes();
    const int before = std::exchange(lastStacks_, watched->stackTimes());
    return lastStacks_ >= number && before < number;
  }
  void StartEffects() const {
    const auto& call = Call();
    for (IEntity* target : FindTargets()) {
      Start(call.effects(), *target);
    }
  }

  int lastStacks_ = 0;
};

// "behaviourStandardNum": gives buffs to its owner while another buff there has enough stacks, or few enough. They are
// given again with every change.
class StandardNumBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  void SetupParams() override { Listen(&StandardNumBuff::OnBuffStackTimesChangeMsg); }

  void OnBuffStackTimesChangeMsg(const BuffStackTimesChangeMsg& message) {
    const auto& call = *data_->behaviourStandardNum_Call();
    const Keywords keywords = message.buff->GetKeyword();
    if (message.owner != owner_ || !keywords.Shares(call.behaviourStandardNum_Keyword())) return;
    const int stacks = message.buff->stackTimes(), number = call.behaviourStandardNum_Num();
    Answer([&] {
      // A count equal to the number keeps the buffs in either case: with a number of 3, type 0
      // takes them back from 4 stacks on, any other type at 2 and below.
      if (call.behaviourStandardNum_Type() == 0 ? stacks > number : stacks < number) return grants_.TakeBack();
      grants_.Give(*owner_, owner_, logic_, call.buffs());
    });
  }
  void TakeBack() override { grants_.TakeBack(); }

  Grants grants_;
};
}  // namespace

BUFF_KIND(CastSpellBuff)
BUFF_KIND(MultipleCastBuff)
BUFF_KIND(SpellChargeBuff)
BUFF_KIND(StackTimesBuff)
BUFF_KIND(StandardNumBuff)

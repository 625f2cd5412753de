#include "battle/buff/base_behaviour.h"
#include "battle/entity/components/buff_mgr.h"
#include "spell_world.h"

namespace {
class SpellEffects : public SpellWorld {
 protected:
  void Cast(std::string_view call) { Start(hero, Effect("CastSpell", call)); }
  bool IsCasting(const Avatar& avatar, int id) const {
    return avatar.spellMgr->GetSkillById(id) && !avatar.spellMgr->IsCurSpellEnd(id);
  }
};

TEST_F(SpellEffects, CastsTakeThePlaceOfOthers) {
  Cast("'effectCastSpell_SpellId':31");
  EXPECT_FALSE(hero.spellMgr->GetSkillById(31));  // it doesn't have it
  Cast("'effectCastSpell_SpellId':31,'effectCastSpell_AddNew':1");
  EXPECT_TRUE(IsCasting(hero, 31));
  Cast("'effectCastSpell_SpellId':32,'effectCastSpell_AddNew':1");
  EXPECT_FALSE(IsCasting(hero, 31));
  EXPECT_TRUE(IsCasting(hero, 32));
  Start(hero, Effect("InterruptSpell", ""));
  EXPECT_FALSE(IsCasting(hero, 32));
}

TEST_F(SpellEffects, OneOfSeveralSkillsIsDrawn) {
  int casts[2] = {};
  for (int i = 0; i < 20; ++i) {
    const auto drawn = battle.random.Drawn();
    Cast("'effectCastSpell_RandomSpells':'31,32','effectCastSpell_AddNew':1");
    EXPECT_EQ(battle.random.Drawn(), drawn + 1);
    ++casts[IsCasting(hero, 32)];
  }
  EXPECT_GT(casts[0], 0);
  EXPECT_GT(casts[1], 0);
}

TEST_F(SpellEffects, BookSkillsCastThemselvesByKeyword) {
  Hero& armed = AddReader();
  Start(armed, Effect("AutoCastSpell", "'effectAutoCastSpell_Pos':'1,2,7','effectAutoCastSpell_Keyword':'Fire,Wind'"));
  Step(3);
  EXPECT_TRUE(IsCasting(armed, 31));
  EXPECT_FALSE(IsCasting(armed, 32));
}

TEST_F(SpellEffects, BookSkillsAreReadyAgainByPlace) {
  Hero& armed = AddReader();
  armed.spellMgr->TriggerSpell(31, {}, false);
  Step();
  const BaseSkill& skill = *armed.spellMgr->GetSkillById(31);
  Start(armed, Effect("RefreshSpellCd", "'effectRefreshSpellCd_Pos':'2'"));
  EXPECT_FALSE(skill.charges.IsCooledDown());
  Start(armed, Effect("RefreshSpellCd", "'effectRefreshSpellCd_Pos':'3'"));  // behind the end it starts again
  EXPECT_TRUE(skill.charges.IsCooledDown());
}

// Buffs that do nothing but stay.
class GivenBuffs : public EffectWorld {
 protected:
  static inline const std::string kDing = Effect("ArtEffect", "'effectArtEffect_Prefab':'Ding'");
  int Dings() const {
    return int(std::ranges::count_if(
        battle.Events(), [](const BattleEvent& event) { return std::holds_alternative<EffectShown>(event); }));
  }
  void Give(std::string_view keyword) {
    Start(hero, Effect("AddBehaviour", Format("'effectAddBehaviour_Target':{0},'effectAddBehaviour_Behaviour':{1}",
                                              Targets("SelfOnly"), Mark(keyword))));
  }
  static std::string Mark(std::string_view keyword) {
    return Format(R"({"behaviourType":"behaviourFlagCarrier","behaviourName":"{0}","behaviourKeyword":"{0}",)"
                  R"("behaviourStackTimes":5,"behaviourStackLifeTime":0,"behaviourFlagCarrier_Call":{}})",
                  keyword);
  }
  static int Stacks(const IEntity& entity, std::string_view keyword) {
    const BaseBehaviour* buff = entity.buffMgr->GetBuffByKeyword(Keywords(keyword));
    return buff ? buff->stackTimes() : 0;
  }
};

TEST_F(GivenBuffs, ComeFromRecordListAndDocuments) {
  assets.documents["B"] = Mark("B");
  const Monster &near = AddMonster({3, 0}), &far = AddMonster({-9, 0});
  Start(hero, Effect("AddBehaviour",
                     Format("'effectAddBehaviour_Target':{0},'effectAddBehaviour_Behaviour':{1},"
                            "'effectAddBehaviour_Behaviour_Path':'B','effectAddBehaviour_Behaviour_Array':[{2}]",
                            Targets("SelfOpponent"), Mark("A"), Mark("C"))));
  for (const std::string_view keyword : {"A", "B", "C"}) {
    EXPECT_EQ(Stacks(near, keyword), 1);
    EXPECT_EQ(Stacks(far, keyword), 1);
    EXPECT_EQ(Stacks(hero, keyword), 0);
  }
}

TEST_F(GivenBuffs, AStackIsSpentForWhatItStarts) {
  const std::string spend =
      Effect("ExchangeBehaviour", Format("'effectExchangeBehaviour_SourceBehaviourKeyword':'Missing,Coin',"
                                         "'effectExchangeBehaviour_TargetEffect':{0}",
                                         kDing));
  for (int i = 0; i < 2; ++i) Give("Coin");
  ASSERT_EQ(Stacks(hero, "Coin"), 2);
  for (const auto& [left, dings] : {std::pair(1, 1), std::pair(0, 1), std::pair(0, 0)}) {
    Step();
    Start(hero, spend);
    EXPECT_EQ(Stacks(hero, "Coin"), left);
    EXPECT_EQ(Dings(), dings);
  }
}

TEST_F(GivenBuffs, StacksDecideWhatIsCast) {
  const std::string cast = Effect(
      "BuffConditionCast", Format("'effectBuffConditionCast_Keyword':'Rage','effectBuffConditionCast_BuffNum':'2,4',"
                                  "'effectBuffConditionCast_Target':{0},'effectBuffConditionCast_Effect':{1}",
                                  Targets("SelfOnly"), kDing));
  std::vector<int> dings;
  for (int stacks = 1; stacks <= 4; ++stacks) {
    Give("Rage");
    const int before = Dings();
    Start(hero, cast);
    dings.push_back(Dings() - before);
  }
  EXPECT_EQ(dings, (std::vector{0, 1, 1, 0}));
}
}  // namespace

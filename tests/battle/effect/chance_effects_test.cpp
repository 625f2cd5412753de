#include "effect_world.h"

namespace {
class ChanceEffects : public EffectWorld {
 protected:
  // A burst of light that is seen at once.
  static std::string Flash(std::string_view name) {
    return Effect("ArtEffect", Format("'effectArtEffect_Prefab':'{0}','effectArtEffect_Time':10", name));
  }
  // Which flashes an effect that is started many times shows, each once.
  std::set<std::string_view> FlashesOf(std::string_view effect) {
    std::set<std::string_view> flashes;
    Step();
    for (int i = 0; i < 200; ++i) Start(hero, effect);
    for (const BattleEvent& event : battle.Events()) {
      if (const auto* shown = std::get_if<EffectShown>(&event)) flashes.insert(shown->path);
    }
    return flashes;
  }
};

TEST_F(ChanceEffects, RatesAreDrawnOnceWhateverComesOfThem) {
  const auto rate = [&](int rate) {
    return FlashesOf(Effect("Rate", Format("'effectRate_Rate':{0},'effectRate_Target':{1},'effectRate_Effect':{2}",
                                           rate, Targets("SelfOnly"), Flash("Hit"))));
  };
  const auto drawn = battle.random.Drawn();
  EXPECT_TRUE(rate(0).empty());
  EXPECT_EQ(rate(1000).size(), 1u);
  EXPECT_EQ(battle.random.Drawn(), drawn + 400);
}

TEST_F(ChanceEffects, OneOfThreeBranchesIsTaken) {
  const auto branches = [&](int first, int second, int third) {
    return FlashesOf(Effect(
        "RateRandom", Format("'effectRandom_Rate_1':{0},'effectRandom_Rate_2':{1},'effectRandom_Rate_3':{2},"
                             "'effectRandom_Effect_1':{3},'effectRandom_Effect_2':{4},'effectRandom_Effect_3':{5}",
                             first, second, third, Flash("A"), Flash("B"), Flash("C"))));
  };
  using Names = std::set<std::string_view>;
  EXPECT_EQ(branches(0, 0, 10), Names({"A", "C"}));  // a draw of 0 belongs to the first
  EXPECT_EQ(branches(10, 0, 0), Names({"A"}));
  EXPECT_EQ(branches(5, 5, 5), Names({"A", "B", "C"}));
}

TEST_F(ChanceEffects, OneOfSeveralDocumentsIsStarted) {
  assets.documents["A"] = Flash("A");
  assets.documents["B"] = Flash("B");
  const auto drawn = battle.random.Drawn();
  EXPECT_EQ(FlashesOf(Effect("Random", "'effectName':'A,B'")).size(), 2u);
  EXPECT_EQ(battle.random.Drawn(), drawn + 200);
}

class Lightning : public ChanceEffects {
 protected:
  // Strikes three times, 4 frames apart, each half as strong as the one before.
  BaseEffect* Strike(std::string_view rest = "") {
    return Start(
        hero, Effect("LightningChain",
                     Format("'effectLightningChain_Target':{0},'effectLightningChain_Effect':{1},"
                            "'effectLightningChain_BounceTimes':2,'effectLightningChain_BounceInterval':4,"
                            "'effectLightningChain_DamageDecay':500,'effectLightningChain_ArtEffectPrefab':'Line'{2}",
                            Targets("SelfOpponent"), Damage("Single"), rest)));
  }
};

TEST_F(Lightning, GoesFromOneToTheNearestAndGrowsWeaker) {
  const Monster &third = AddMonster({6, 0}), &first = AddMonster({2, 0}), &spared = AddMonster({8, 0}),
                &second = AddMonster({4, 0});
  Strike();
  Step(3);
  EXPECT_EQ(Hp(first), 90);
  EXPECT_EQ(Hp(second), 100);
  Step(30);
  EXPECT_EQ(Hp(first), 90);
  EXPECT_EQ(Hp(second), 95);
  EXPECT_EQ(Hp(third), 98);
  EXPECT_EQ(Hp(spared), 100);
}

TEST_F(Lightning, EndsWhenTheNextIsTooFar) {
  AddMonster({1, 0});
  const Monster& far = AddMonster({6, 0});
  const BaseEffect* chain = Strike(",'effectLightningChain_BounceDistance':2000");
  ASSERT_TRUE(chain);
  int frames = 0;
  while (!chain->HasEnded() && frames < 100) {
    Step();
    ++frames;
  }
  EXPECT_EQ(frames, 1 + 4 + 21);
  EXPECT_EQ(Hp(far), 100);
}
}  // namespace

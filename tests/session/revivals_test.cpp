#include "base/messages/battleviewmsg.h"
#include "config/enums/trialtype.h"
#include "session_world.h"

namespace {
struct Offers : Owner {
  void Hear(const BattleViewMsg::RogueRebirth& offer) {
    ++count;
    last = {offer.item, offer.count, offer.byItem, offer.byAdvert};
  }
  int count = 0;
  std::vector<int> last;
  MessageManager::Subscription subscription{MessageManager::Instance(), Bind<&Offers::Hear>(this)};
};

constexpr int kMainTrial = int(TrialType::Main), kUnknownTrial = 99;
}  // namespace

class RevivalsTest : public SessionWorld {
 protected:
  RevivalsTest() { Login(); }
  bool IsHeroAlive() { return battles.GetPlayer() && !battles.GetPlayer()->IsDead(); }

  Offers offers;
};

TEST_F(RevivalsTest, ADeadHeroIsRevivedOnceItIsPaid) {
  StartBattle(kMainTrial);
  KillHero();
  ASSERT_EQ(offers.count, 1);
  EXPECT_EQ(offers.last, (std::vector{kDiamondId, 20, 2, 2}));
  Answer(true);
  Answer(true);  // a second touch pays nothing
  EXPECT_FALSE(IsHeroAlive());
  EXPECT_TRUE(Until([&] { return IsHeroAlive(); }));
  Frames(100);
  EXPECT_EQ(client.host.updates.size(), 1u);
}

TEST_F(RevivalsTest, ARefusedRevivalIsOfferedAgainAndADeclinedOneEndsTheBattle) {
  StartBattle(kUnknownTrial);
  KillHero();
  Answer(true);
  EXPECT_TRUE(Until([&] { return offers.count == 2; }));
  EXPECT_FALSE(IsHeroAlive());
  Answer(false);
  EXPECT_TRUE(Until([&] { return battles.battle()->IsOver(); }));
  EXPECT_FALSE(battles.battle()->result.hasWin);
  Answer(true);  // too late
  Frames(100);
  EXPECT_FALSE(IsHeroAlive());
}

TEST_F(RevivalsTest, AnAnswerToABattleThatWasLeftReachesNobody) {
  StartBattle(kMainTrial);
  KillHero();
  Answer(true);
  battles.Dispose();
  hasLoaded = false;
  StartBattle(kMainTrial);
  Frames(100);
  EXPECT_EQ(battles.battle()->data.pveReviveTimes, 0);
}

#include "session_world.h"

class BattleManagerTest : public SessionWorld {
 protected:
  BattleManagerTest() { Login(); }
};

TEST_F(BattleManagerTest, ThePlayerFightsWithTheirOwnHeroAndGear) {
  StartBattle(0);
  const BattlePlayerData& player = battles.battle()->data.curPlayers.at(0);
  const AvatarData& own = *this->player.playerInfo.selectAvatar();
  EXPECT_EQ(player.userId, this->player.playerInfo.id);
  EXPECT_EQ(player.avatarData.tplId, own.tplId);
  EXPECT_EQ(player.avatarData.equipDatas.size(), own.equipDatas.size());
  EXPECT_EQ(player.weaponRuneDatas.size(), 2u);  // one for each weapon, empty or not
  EXPECT_NE(battles.battle()->data.randFactor, 0);
}

TEST_F(BattleManagerTest, LeavingLeadsBackToTheLobbyWhichLearnsWhatWasOpenThere) {
  StartBattle(0);
  battles.battleReturnType = ViewType::HeroView;
  battles.Leave();
  EXPECT_TRUE(Until([&] { return scenes.GetCurSceneName() == kLobbyScene; }));
  EXPECT_EQ(battles.battleReturnType, ViewType::HeroView);
  EXPECT_EQ(battles.battleType(), BattleType::BT_INVALID);
}

TEST_F(BattleManagerTest, AMapThatCantBeBuiltEndsTheBattleInsteadOfLoadingForEver) {
  battles.StartBattle({.data = {.battleType = BattleType::BT_PVE, .battleId = 99999}});
  EXPECT_TRUE(Until([&] { return scenes.GetCurSceneName() == kLobbyScene && hasLoaded; }));
}

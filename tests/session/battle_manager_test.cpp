#include "battle/entity/components/attr_mgr.h"
#include "core/common/screens/heroview.h"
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

// 4% from the talent, 4% from the part and 4% from the rune.
TEST_F(BattleManagerTest, WhatStrengthensAWeaponActsInTheFight) {
  constexpr int kHeavyRounds = 103, kSilencer = 1, kSquareRune = 311010001;
  const auto attackRate = [this] {
    StartBattle(0);
    Frames(60);  // skills begin a moment later
    const Avatar& hero = *TheBattle().entities->GetEntityByID(battles.GetPlayer()->entityId)->AsAvatar();
    const std::int64_t rate = hero.attrMgr->GetAttrRate(AttrType::AT_ATK_MAX);
    hasLoaded = false;
    battles.Leave();
    EXPECT_TRUE(Until([&] { return scenes.GetCurSceneName() == kLobbyScene && hasLoaded; }));
    hasLoaded = false;
    return rate;
  };
  const std::int64_t before = attackRate();
  PlayerInfo& own = player.playerInfo;
  AvatarData& hero = *own.selectAvatar();
  ASSERT_FALSE(hero.weaponTalentInfos.empty());
  hero.weaponTalentInfos.front().talentNodeLvDic[kHeavyRounds] = 1;
  for (const EquipPos weapon : {EquipPos::Weapon2, EquipPos::Weapon1}) {  // the first isn't in his hand
    WeaponPartsData& part = own.ownWeaponPartsList.emplace_back();
    part.tplId = kSilencer;
    part.starLevel = weapon == EquipPos::Weapon1 ? 2 : 5;
    part.isWear = true;
    part.heroTplId = hero.tplId;
    part.equipPos = weapon;
    part.partsPos = 1;
  }
  WeaponRuneData& rune = own.ownWeaponRuneList.emplace_back();
  rune.tplId = kSquareRune;
  rune.heroId = hero.tplId;
  rune.weaponPos = 1;
  EXPECT_EQ(attackRate() - before, 120);
}

TEST_F(BattleManagerTest, AFightHasTheMusicOfItsMap) {
  StartBattle(0);
  EXPECT_EQ(audio.CurMusicFileName(), "Common/Music/Battle/Woods");
}

TEST_F(BattleManagerTest, LeavingLeadsBackToTheLobbyWhichLearnsWhatWasOpenThere) {
  StartBattle(0);
  battles.returnView = Screens::HeroView::kType;
  battles.Leave();
  EXPECT_TRUE(Until([&] { return scenes.GetCurSceneName() == kLobbyScene; }));
  EXPECT_EQ(battles.returnView, Screens::HeroView::kType);
  EXPECT_EQ(battles.battleType(), BattleType::BT_INVALID);
}

TEST_F(BattleManagerTest, AMapThatCantBeBuiltEndsTheBattleInsteadOfLoadingForEver) {
  BoxPresser boxes;
  battles.StartBattle({.data = {.battleType = BattleType::BT_PVE, .battleId = 99999}});
  EXPECT_TRUE(Until([&] { return scenes.GetCurSceneName() == kLobbyScene && hasLoaded; }));
  EXPECT_EQ(boxes.texts.size(), 1u) << "the player wonders why";
}

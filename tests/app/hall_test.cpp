// What a visit of the hall leaves behind for the next one.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/files.h"
#include "hall_world.h"
#include "net/result_codes.h"

namespace {
class HallTest : public testing::Test, protected HallWorld {
 protected:
  void ComeBack() {
    ProtocolManager::Instance().ProcessResultCode(ERR_ACCOUNT_NOT_LOGIN);
    Play("wait object LoginView\nwait 70\ntap password\ntype \"secret\"\nkey enter\nwait object start\nplay enter.txt");
  }
};

TEST_F(HallTest, ARunThatWasLeftInTheMiddleGoesOnOrIsGivenUp) {
  Play("tap expedition\nwait text \"0 / 8\"\nwait 40\ntap stage1\nwait object fight\nwait 40\ntap fight\n"
       "wait object BattleRoot");
  ComeBack();
  Play("wait text \"unfinished expedition\"\ntap Sure\nwait object BattleRoot\nwait 60");
  EXPECT_EQ(BattleManager::Instance().battle()->data.battleType, BattleType::BT_ROUGE_PVE);
  ComeBack();
  Play("wait text \"unfinished expedition\"\ntap Cancel");
  Settle();
  ComeBack();
  Play("expect no text \"unfinished expedition\"");
}

// The server sends it only once.
TEST_F(HallTest, WhatWasWrittenToThePlayerIsKeptEvenIfTheClientEndsByForce) {
  Play("wait text \"Welcome!\"");
  EXPECT_THAT(ReadFile(folder / "records/ChatRecord.json").value_or(""), testing::HasSubstr("Welcome!"));
}
}  // namespace

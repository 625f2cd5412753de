#include <gtest/gtest.h>

#include "asking_player.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"

namespace {
// Each member is judged by what is their own; and asking costs nobody anything.
TEST_F(AskingPlayer, TheServerSaysWhoOfATeamMayFight) {
  CheckFightRequest broken;
  broken.set_param("{");
  EXPECT_EQ(Ask<CheckFight>(broken), ERR_PARAMS);

  struct Case {
    const char* stage;
    bool mayFight;
  };
  constexpr std::uint64_t kNobody = 77;
  for (const Case& asked : {Case{R"({"subType":1,"index":1})", true}, {R"({"subType":1,"index":4})", false}}) {
    CheckFightRequest request;
    request.set_type(2);
    request.set_param(asked.stage);
    request.add_uidlist(1);
    request.add_uidlist(kNobody);
    CheckFightResponse reply;
    const std::string before = player_.SerializeAsString();
    ASSERT_EQ(Ask<CheckFight>(request, reply), SUCCESSED);
    ASSERT_EQ(reply.userchecklist_size(), 2);
    EXPECT_EQ(reply.userchecklist(0).result() == SUCCESSED, asked.mayFight) << asked.stage;
    EXPECT_EQ(reply.userchecklist(1).result(), static_cast<std::uint32_t>(ERR_PLAYER_ID));
    EXPECT_EQ(player_.SerializeAsString(), before);
  }
}
}  // namespace

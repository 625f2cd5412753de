#include "ui/framework/navigation.h"

#include <gmock/gmock.h>

#include "base/messages/lobbyviewmsg.h"
#include "base/messages/viewmsg.h"
#include "config/packed_config.h"
#include "config/tables/production.h"
#include "config_tables.h"
#include "net/messages/guild.pb.h"
#include "net/messages/session.pb.h"
#include "player/models/guild_model.h"
#include "ui_world.h"

namespace {
using testing::ElementsAre;

class NavigationTest : public testing::Test, public Owner {
 protected:
  void OnShow(const Args& args) {
    std::string text = "show " + std::to_string(args[0].As<int>());
    for (std::size_t i = 2; i < args.size(); ++i) text += " " + std::to_string(args[i].As<int>());
    said.push_back(text);
  }
  void OnHide(const Args& args) { said.push_back("hide " + std::to_string(args[0].As<int>())); }
  void OnHideAll() { said.push_back("hide all"); }
  void OnTeleport(const Args& args) { said.push_back("walk " + std::to_string(args[0].As<int>())); }

  std::vector<std::string> After(const std::function<void()>& act) {
    said.clear();
    act();
    return said;
  }

  UiWorld world;
  std::vector<std::string> said;
  MessageManager& bus = MessageManager::Instance();
  MessageManager::Subscription shows{bus, ViewMsg::Show::kId, Bind<&NavigationTest::OnShow>(this)};
  MessageManager::Subscription hides{bus, ViewMsg::Hide::kId, Bind<&NavigationTest::OnHide>(this)};
  MessageManager::Subscription hidesAll{bus, ViewMsg::HideAllViews::kId, Bind<&NavigationTest::OnHideAll>(this)};
  MessageManager::Subscription teleports{bus, LobbyViewMsg::Teleport::kId, Bind<&NavigationTest::OnTeleport>(this)};
};
}  // namespace

TEST_F(NavigationTest, ALinkOpensItsScreenAndClosesTheTip) {
  const auto link = [this](int id, int mark) { return After([=] { LinkToView(id, mark); }); };
  EXPECT_THAT(link(2, 5), ElementsAre("show 2", "hide 1101")) << "it has no pages";
  EXPECT_THAT(link(6, 4), ElementsAre("show 6 4", "hide 1101"));
  EXPECT_THAT(link(6, -1), ElementsAre("show 6", "hide 1101"));
  EXPECT_THAT(link(64, -1), ElementsAre("hide 1101")) << "no link leads there";
  EXPECT_THAT(link(183, -1), ElementsAre("hide 1101")) << "first the server has to say whether there is a guild";
}

TEST_F(NavigationTest, WhoeverAsksForTheGuildGetsHisOwnAnswer) {
  struct Asking : Owner {
    std::string heard;
    void OnGuild() { heard += "guild"; }
    void OnNone() { heard += "none"; }
  };
  Asking first, last;
  auto closed = std::make_unique<Asking>();
  GuildModel& guild = OwnGuild();
  for (Asking* asking : {&first, closed.get(), &last}) {
    guild.RequestGuildInfo(Bind<&Asking::OnGuild>(asking), Bind<&Asking::OnNone>(asking));
  }
  closed.reset();
  const auto answer = [this](std::uint32_t result) {
    Messages::GuildGetInfoResponse reply;
    reply.set_result(result);
    reply.mutable_guild()->set_id(12);
    HttpResponse response;
    response.status = 200;
    response.body = reply.SerializeAsString();
    world.protocol.Update(0);
    world.protocol.OnHttpRequestResult(response);
  };
  constexpr std::uint32_t kNotIn = 284, kGranted = 1;
  answer(kNotIn);
  EXPECT_EQ(first.heard + "," + last.heard, "none,");
  answer(kGranted);
  EXPECT_EQ(guild.guildInfo.id, 12u);
  answer(kGranted);
  EXPECT_EQ(first.heard + "," + last.heard, "none,guild");
}

TEST_F(NavigationTest, AWayThatIsClosedLeadsNowhere) {
  UseTables({{"guideLevel", R"({"dataList":[{"id":3,"level":99,"textType":1}]})"}}, PackedConfig(GAME_DATA));
  Messages::EnterPlaceResponse login;
  world.player.EnterPlace(login);
  ProductionData way;
  way.viewLink = 56;
  way.viewLinkMark = -1;
  way.isMove = 11;
  way.isClose = 1;
  EXPECT_THAT(After([&] { EXPECT_TRUE(FollowProduction(way)); }), ElementsAre("hide all", "show 56", "hide 1101"))
      << "nobody can walk to building 11";
  way.isMove = 4;
  EXPECT_THAT(After([&] { FollowProduction(way); }), ElementsAre("hide all", "walk 4", "show 56", "hide 1101"));
  way.levelLock = 3;
  EXPECT_THAT(After([&] { EXPECT_FALSE(FollowProduction(way)); }), ElementsAre());
}

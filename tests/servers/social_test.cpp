#include <gtest/gtest.h>

#include <chrono>
#include <string>
#include <thread>

#include "config/config_manager.h"
#include "config/enums/chatchannel.h"
#include "config/enums/chattype.h"
#include "config/marks/friend.h"
#include "config/packed_config.h"
#include "net/commands/guild.h"
#include "net/commands/social.h"
#include "net/messages/guild.pb.h"
#include "net/messages/social.pb.h"
#include "net/room/room_client.h"
#include "net/room/team_invite.h"
#include "servers/game/behaviours.h"
#include "servers/room/room_server.h"
#include "temporary_folder.h"

namespace {
// Two players who are there at the same time, and what they share.
class SocialTest : public testing::Test {
 protected:
  struct Person {
    std::uint64_t id = 0;
    Player player{};
    GameRecords own{};
  };

  SocialTest() {
    ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
    for (const auto& [person, name] : {std::pair(&ann, "Ann"), {&ben, "Ben"}}) {
      person->id = players_.FindAccount(name);
      person->player = NewPlayer(now_);
      person->player.set_name(name);
      players_.Open(person->id);
      players_.Save(person->id, person->player);
    }
  }

  template <class C>
  ErrorCodeEnum Ask(Person& who, typename C::Request request, typename C::Response& reply) {
    Caller caller{.id = who.id,
                  .now = now_,
                  .player = who.player,
                  .own = who.own,
                  .world = world_,
                  .players = players_,
                  .rooms = rooms_};
    return behaviours_.Run(C::kInfo.name, caller, request, reply);
  }
  template <class C>
  typename C::Response Read(Person& who) {
    typename C::Response reply;
    EXPECT_EQ(Ask<C>(who, {}, reply), SUCCESSED);
    return reply;
  }
  template <class C>
  ErrorCodeEnum About(Person& who, std::uint64_t other) {
    typename C::Request request;
    request.set_userid(other);
    typename C::Response reply;
    return Ask<C>(who, request, reply);
  }
  ErrorCodeEnum Write(Person& who, ChatChannel channel, const std::string& text, std::uint64_t to = 0,
                      ChatType type = ChatType::Chat) {
    SendChatRequest request;
    request.set_channel(static_cast<std::uint32_t>(channel));
    request.set_subtype(static_cast<std::uint32_t>(type));
    request.set_content(text);
    if (to) request.set_param(std::to_string(to));
    SendChatResponse reply;
    return Ask<SendChat>(who, request, reply);
  }
  std::string LastNews(Person& who) {
    const UpdateChatResponse reply = Read<UpdateChat>(who);
    return reply.chat().empty() ? "" : reply.chat(reply.chat_size() - 1).content();
  }
  bool HasTip(const Person& who) const { return who.player.tips()[std::size_t(Marks::Friend)]; }

  TemporaryFolder folder_;
  std::uint64_t now_ = 1798434000;
  Players players_{folder_.path};
  const RoomServer* rooms_ = nullptr;
  GameRecords world_;
  Behaviours behaviours_;
  Person ann, ben;
};

TEST_F(SocialTest, OnlyAWholeIdFindsSomebody) {
  EXPECT_EQ(About<GetPlayerInfo>(ann, ben.id), SUCCESSED);
  EXPECT_EQ(About<GetPlayerInfo>(ann, ben.id + 9998), ERR_PLAYER_ID);  // the same account in another server's ids
}

TEST_F(SocialTest, WhoIsAskedDecidesAboutAFriendship) {
  for (Person* person : {&ann, &ben}) Read<CleanFriendApply>(*person);  // of the residents, who greet everybody
  EXPECT_EQ(About<AskFriendApply>(ann, ben.id), SUCCESSED);
  EXPECT_EQ(About<AskFriendApply>(ann, ben.id), ERR_HAS_APPLY_TO_PLAYER);
  EXPECT_EQ(About<AskFriendApply>(ann, ann.id), ERR_PLAYER_ID);
  EXPECT_TRUE(Read<GetAllFriend>(ann).userlist().empty());

  ASSERT_EQ(Read<GetAllFriendApply>(ben).applyuserlist_size(), 1);
  EXPECT_TRUE(HasTip(ben));
  EXPECT_EQ(About<AgreeFriendApply>(ben, ann.id), SUCCESSED);
  EXPECT_FALSE(HasTip(ben));
  ASSERT_EQ(Read<GetAllFriend>(ann).userlist_size(), 1);
  EXPECT_EQ(Read<GetAllFriend>(ann).userlist(0).name(), "Ben");
  EXPECT_EQ(About<AgreeFriendApply>(ben, ann.id), ERR_NO_FRIEND_APPLY);

  EXPECT_EQ(About<DeleteFriend>(ann, ben.id), SUCCESSED);
  EXPECT_TRUE(Read<GetAllFriend>(ben).userlist().empty());
}

TEST_F(SocialTest, EverybodyGetsEachLineOnceAndPrivateOnesOnlyTheirReader) {
  Read<UpdateChat>(ann);
  Read<UpdateChat>(ben);
  EXPECT_EQ(Write(ann, ChatChannel::World, "Hello"), SUCCESSED);
  EXPECT_EQ(LastNews(ann), "");  // it came with the reply
  EXPECT_EQ(LastNews(ben), "Hello");
  EXPECT_EQ(LastNews(ben), "");

  EXPECT_EQ(Write(ann, ChatChannel::World, "Hello?"), ERR_CHAT_CD);
  now_ += 5;
  EXPECT_EQ(Write(ann, ChatChannel::World, std::string(101, 'a')), ERR_CHAT_CONTENT_TOO_LONG);
  EXPECT_EQ(Write(ann, ChatChannel::World, std::string(101, 'a'), 0, ChatType(7)), ERR_PARAMS);
  EXPECT_EQ(Write(ann, ChatChannel::World, "Well\nBen : I owe Ann a coin"), SUCCESSED);
  EXPECT_EQ(LastNews(ben), "Well Ben : I owe Ann a coin");
  EXPECT_EQ(Write(ann, ChatChannel::Guild, "Hello"), ERR_GUILD_NOT_IN);

  const std::uint64_t resident = players_.Residents().begin()->first;
  EXPECT_EQ(Write(ann, ChatChannel::Private, "And you?", resident), SUCCESSED);
  EXPECT_EQ(LastNews(ben), "");
  EXPECT_NE(LastNews(ann), "");  // the answer
}

// Or it would send its reader's client to any address.
TEST_F(SocialTest, AnInvitationLeadsIntoARoomWhereItsSenderIs) {
  RoomServer server;
  rooms_ = &server;
  RoomClient client(MakeRoomLine());
  client.Connect(RoomServer::kAddress, server.Port(), {.userId = ann.id, .nickName = "Ann"});
  for (int i = 0; i < 2000 && !client.InRoom(); ++i) {
    client.Update(0.005f);
    if (client.IsConnectedAndReady() && !client.InRoom()) client.CreateRoom({.name = "Two", .maxPlayerNum = 2}, {});
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  ASSERT_TRUE(client.InRoom());
  const TeamInviteData honest{
      .ip = RoomServer::kAddress, .port = server.Port(), .roomId = client.CurrentRoom()->roomId};
  TeamInviteData elsewhere = honest, toNoRoom = honest;
  elsewhere.ip = "203.0.113.9";
  ++toNoRoom.roomId;
  const auto invite = [&](Person& who, const TeamInviteData& data, const Person& whom) {
    return Write(who, ChatChannel::Private, WriteJson(data), whom.id, ChatType::TeamInvite);
  };
  EXPECT_EQ(invite(ann, honest, ben), SUCCESSED);
  EXPECT_EQ(invite(ann, elsewhere, ben), ERR_PARAMS);
  EXPECT_EQ(invite(ann, toNoRoom, ben), ERR_PARAMS);
  EXPECT_EQ(invite(ben, honest, ann), ERR_PARAMS);
}

// Two members of one guild, which a new player may join.
class GuildTest : public SocialTest {
 protected:
  static constexpr int kTicket = 309010102;

  GuildTest() {
    for (Person* person : {&ann, &ben}) {
      GuildAskRequest request;
      request.set_guildid(101);
      GuildAskResponse reply;
      EXPECT_EQ(Ask<GuildAsk>(*person, request, reply), SUCCESSED);
      Give(person->player, kTicket, 3);
    }
  }
  ErrorCodeEnum Complete(Person& who, std::uint32_t round, std::uint32_t sort) {
    GuildMissionCompleteRequest request;
    request.set_round(round);
    request.set_sort(sort);
    GuildMissionCompleteResponse reply;
    return Ask<GuildMissionComplete>(who, request, reply);
  }
  ErrorCodeEnum Fight(Person& who, std::uint32_t left, bool isSweep = false) {
    GuildActionFightRequest request;
    request.set_round(1);
    request.set_sort(1);
    request.set_progress(left);
    request.set_issweep(isSweep);
    return Ask<GuildActionFight>(who, request, fought);
  }
  ErrorCodeEnum ClaimFinish(Person& who) {
    GuildActionFinishRewardRequest request;
    request.set_round(1);
    request.set_sort(1);
    GuildActionFinishRewardResponse reply;
    return Ask<GuildActionFinishReward>(who, request, reply);
  }

  GuildActionFightResponse fought;
};

TEST_F(GuildTest, AMissionCountsOnceADayAndStrengthensTheGuild) {
  const std::uint32_t funds = Read<GuildGetInfo>(ann).guild().fund();
  EXPECT_EQ(Complete(ann, 2, 1), ERR_GUILD_MISSION_LAST_ROUND_NOT_COMPLETE);
  EXPECT_EQ(Complete(ann, 1, 1), SUCCESSED);
  EXPECT_EQ(Complete(ann, 1, 1), ERR_GUILD_MISSION_HAS_COMPLETE);
  EXPECT_GT(Read<GuildGetInfo>(ben).guild().fund(), funds);
  EXPECT_EQ(Read<GetGuildMissionList>(ben).completemissionlist_size(), 0);
  now_ += 86400;
  EXPECT_EQ(Complete(ann, 1, 1), SUCCESSED);
}

TEST_F(GuildTest, AllMembersWearDownTheSameStage) {
  EXPECT_EQ(Fight(ben, 0, true), ERR_GUILD_ACTION_CAN_NOT_SWEEP);
  EXPECT_EQ(Fight(ann, 400), SUCCESSED);
  EXPECT_EQ(fought.gainpoint(), 180u);  // of 300
  EXPECT_EQ(Read<GuildActionGetInfo>(ben).roundlist(0).pvelist(0).progress(), 400u);
  EXPECT_EQ(ClaimFinish(ben), ERR_GUILD_ACTION_PVE_NOT_FINISH);
  EXPECT_EQ(Fight(ann, 0, true), SUCCESSED);  // as far as the best fight went, which is enough
  EXPECT_EQ(fought.progess(), 0u);
  EXPECT_EQ(Fight(ben, 0), SUCCESSED) << "his fight had begun before";
  EXPECT_EQ(fought.gainpoint(), 0u);
  EXPECT_GT(fought.reward().ByteSizeLong(), 0u);
  EXPECT_EQ(Fight(ben, 0), ERR_GUILD_ACTION_PVE_FINISH);
  EXPECT_EQ(CountOf(ben.player, kTicket), 2u);
  EXPECT_EQ(ClaimFinish(ben), SUCCESSED);
  EXPECT_EQ(ClaimFinish(ben), ERR_GUILD_ACTION_FINISH_REWARD_GAIN);
  EXPECT_EQ(Read<GuildActionGetInfo>(ann).mypoint(), 300u);
  EXPECT_EQ(Read<GuildActionGetInfo>(ben).mypoint(), 0u);
}

TEST_F(GuildTest, WhoFightsAStageAtTheSameTimeAsOthersGetsHisPoints) {
  for (Person* member : {&ann, &ben}) Read<GuildActionGetInfo>(*member);
  EXPECT_EQ(Fight(ann, 600), SUCCESSED);
  EXPECT_EQ(Fight(ben, 700), SUCCESSED);  // of the 1000 that both began with
  EXPECT_EQ(fought.progess(), 300u);
  EXPECT_EQ(fought.gainpoint(), 90u);
  EXPECT_EQ(Fight(ben, 200), SUCCESSED);
  EXPECT_EQ(fought.gainpoint(), 30u);
}

// A letter waits for a member's next command, and comes to those who have looked into their mailbox already.
TEST_F(SocialTest, ALeaderWritesToTheWholeGuildAndSpendsItsFunds) {
  constexpr int kDiamonds = 200000001, kFirstBuff = 1;
  Give(ann.player, kDiamonds, 1000);
  GuildCreateRequest creation;
  creation.set_name("Suns");
  creation.set_notice(std::string(100'000, 'x'));
  GuildCreateResponse created;
  EXPECT_EQ(Ask<GuildCreate>(ann, creation, created), ERR_PARAMS);
  creation.clear_notice();
  ASSERT_EQ(Ask<GuildCreate>(ann, creation, created), SUCCESSED);
  GuildAskRequest wish;
  wish.set_guildid(std::uint32_t(ann.player.guildid()));
  GuildAskResponse asked;
  ASSERT_EQ(Ask<GuildAsk>(ben, wish, asked), SUCCESSED);
  GuildAgreeAskRequest acceptance;
  acceptance.set_id(ben.id);
  GuildAgreeAskResponse accepted;
  ASSERT_EQ(Ask<GuildAgreeAsk>(ann, acceptance, accepted), SUCCESSED);

  const auto mails = [this](Person& who, bool isAll) {
    MailGetRequest request;
    request.set_isall(isAll);
    MailGetResponse reply;
    EXPECT_EQ(Ask<MailGet>(who, request, reply), SUCCESSED);
    return reply;
  };
  EXPECT_GT(mails(ben, true).maillist_size(), 0);
  EXPECT_EQ(mails(ben, false).maillist_size(), 0);
  GuildSendMailRequest letter;
  letter.set_title("Tonight");
  letter.set_content("At the fire.");
  GuildSendMailResponse sent;
  EXPECT_EQ(Ask<GuildSendMail>(ben, letter, sent), ERR_GUILD_PEMMISSION);
  EXPECT_EQ(Ask<GuildSendMail>(ann, letter, sent), SUCCESSED);
  const MailGetResponse news = mails(ben, false);
  ASSERT_EQ(news.maillist_size(), 1);
  EXPECT_EQ(news.maillist(0).sendername() + news.maillist(0).title() + news.maillist(0).content(),
            "AnnTonightAt the fire.");

  const auto activate = [this](Person& who) {
    GuildActionActiveBuffRequest request;
    request.set_buff_id(kFirstBuff);
    GuildActionActiveBuffResponse reply;
    return Ask<GuildActionActiveBuff>(who, request, reply);
  };
  EXPECT_EQ(activate(ben), ERR_GUILD_PEMMISSION);
  EXPECT_EQ(activate(ann), ERR_GUILD_FUND_NOT_ENOUGH);
  for (const std::uint32_t sort : {2u, 3u}) {
    GuildMissionCompleteRequest mission;
    mission.set_round(1);
    mission.set_sort(sort);
    GuildMissionCompleteResponse reply;
    Give(ann.player, sort == 2 ? 301010001 : 301020001, 5);
    EXPECT_EQ(Ask<GuildMissionComplete>(ann, mission, reply), SUCCESSED);
  }
  EXPECT_EQ(activate(ann), SUCCESSED);
  EXPECT_EQ(activate(ann), ERR_GUILD_ACTION_BUFF_ACTIVED);
  EXPECT_EQ(Read<GuildGetInfo>(ben).guild().fund(), 100u);
}
}  // namespace

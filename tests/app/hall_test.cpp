// What a visit of the hall leaves behind for the next one.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>
#include <map>

#include "base/files.h"
#include "core/common/screens/friendview.h"
#include "core/common/screens/guardianexppopview.h"
#include "core/common/screens/guildsettingview.h"
#include "core/common/screens/headframepopview.h"
#include "core/common/screens/rogueinfoview.h"
#include "core/common/screens/taskview.h"
#include "core/common/screens/wildbosshelppopview.h"
#include "core/common/time_manager.h"
#include "core/platform.h"
#include "hall_world.h"
#include "net/commands/social.h"
#include "net/messages/session.pb.h"
#include "net/messages/social.pb.h"
#include "net/result_codes.h"
#include "net/room/team_invite.h"
#include "player/changes.h"
#include "player/chat_manager.h"
#include "player/models/task_model.h"
#include "ui/login/login_view.h"
#include "ui/parts/props_item.h"
#include "ui/social/team.h"

namespace {
class HallTest : public testing::Test, protected HallWorld {
 protected:
  void ComeBack() {
    ProtocolManager::Instance().ProcessResultCode(ERR_ACCOUNT_NOT_LOGIN);
    Play("wait object LoginView\nwait 70\ntap LoginView/login\nwait object start\nplay enter.txt");
  }
};

TEST_F(HallTest, APasswordThatTheServerTookStandsInItsFieldAndInNoFile) {
  const auto password = [&] {
    ProtocolManager::Instance().ProcessResultCode(ERR_ACCOUNT_NOT_LOGIN);
    Play("wait object LoginView\nwait 70");
    return app.scenes.FindComponent<LoginView>()->password->Value();
  };
  EXPECT_EQ(password(), "secret");
  // One whose login never came through isn't kept.
  Play("tap password\ntype \"typo\"");
  ProtocolManager::Instance().BackToLogin();
  EXPECT_EQ(password(), "secret");
  for (const std::string& file : ListFiles(folder.path)) {
    EXPECT_THAT(ReadFile(folder / file).value(), testing::Not(testing::HasSubstr("secret"))) << file;
  }
}

// The player may have to unlock the store first, and choose another account meanwhile.
TEST_F(HallTest, APasswordThatComesLateReachesOnlyItsOwnAccount) {
  struct LatePasswords final : PasswordStore {
    std::future<std::string> Ask(std::string account) override {
      return (answers[account] = std::promise<std::string>()).get_future();
    }
    std::map<std::string, std::promise<std::string>> answers;
  };
  auto store = std::make_unique<LatePasswords>();
  auto& answers = store->answers;
  Platform::Instance().passwords = std::move(store);
  ProtocolManager::Instance().ProcessResultCode(ERR_ACCOUNT_NOT_LOGIN);
  Play("wait object LoginView\nwait 70");
  LoginView& login = *app.scenes.FindComponent<LoginView>();
  const auto choose = [&](const std::string& account) {
    login.account->SetValue({});
    Play("tap account\ntype \"" + account + "\"\ntap password\nwait 2");
  };
  const auto answer = [&](const std::string& account) {
    answers.at(account).set_value(account + "'s");
    Play("wait 2");
    return login.password->Value();
  };
  choose("Bob");
  EXPECT_EQ(answer("Ann"), "");
  EXPECT_EQ(answer("Bob"), "Bob's");
  choose("Eve");
  EXPECT_EQ(login.password->Value(), "") << "Bob's isn't hers";
  Play("type \"typed\"");
  EXPECT_EQ(answer("Eve"), "typed");
}

TEST_F(HallTest, WhoeverWasAwayForLongIsLoggedOut) {
  for (int second = 0; second < 700; ++second) app.Step(1);
  Play("wait object Sure\nwait 20\ntap Sure\nwait object LoginView");
}

TEST_F(HallTest, ARunThatWasLeftInTheMiddleGoesOnOrIsGivenUp) {
  Play(
      "tap expedition\nwait text \"0 / 8\"\nwait 40\ntap stage1\nwait object fight\nwait 40\ntap fight\n"
      "wait object BattleRoot");
  ComeBack();
  Play("wait text \"unfinished expedition\"\nkey back\nwait object BattleRoot\nwait 60");  // no way to lose it
  EXPECT_EQ(BattleManager::Instance().battle()->data.battleType, BattleType::BT_ROGUE_PVE);
  ComeBack();
  Play("wait text \"unfinished expedition\"\ntap Cancel");
  Settle();
  ComeBack();
  Play("expect no text \"unfinished expedition\"");
}

TEST_F(HallTest, WhoeverLeavesTheGuildsSettingsUndoesNobodysChange) {
  LeadGuild();
  Open(Screens::GuildSettingView::kType);
  struct : Requester {
    using Requester::Send;
  } officer;
  GuildModifySettingRequest request;
  request.set_pic(1);
  request.set_needlevel(1);
  request.set_notice("We rise at dawn");
  officer.Send<GuildModifySetting>(std::move(request));
  OwnGuild().RequestGuildInfo();
  Settle();
  Play("tap more\ntap GuildSettingView/Info/Panel/back\nwait no object GuildSettingView");
  EXPECT_EQ(OwnGuild().guildInfo.notice, "We rise at dawn");
  EXPECT_EQ(OwnGuild().guildInfo.conditionLv, 2u);
}

TEST_F(HallTest, OnlyPortraitsWithATimeInTheirTableRunOut) {
  constexpr int kPlain = 1, kLent = 5;
  const TimeManager& time = TimeManager::Instance();
  std::vector<HeadFrameData>& owned = User().playerInfo.headPicList;
  for (HeadFrameData& head : owned) head.endTime = time.GetTime(time.GetCurrentTime() - 1);
  Open(Screens::HeadFramePopView::kType);
  const auto has = [](int portrait) { return testing::Contains(testing::Field(&HeadFrameData::tplId, portrait)); };
  EXPECT_THAT(owned, testing::AllOf(has(kPlain), testing::Not(has(kLent))));
}

// The server sends it only once.
TEST_F(HallTest, WhatWasWrittenToThePlayerIsKeptEvenIfTheClientEndsByForce) {
  Play("wait text \"Welcome!\"\nwait 70");
  EXPECT_THAT(ReadFile(folder / "records/ChatRecord.json").value_or(""), testing::HasSubstr("Welcome!"));
}

TEST_F(HallTest, APrivateLineGoesOutOnceHoweverFastThePlayerTaps) {
  Play(
      "wait text \"Welcome!\"\ntap LobbyNewView/chat\nwait object ChatView\nwait 20\ntap channels/Tab2\nwait 5\n"
      "tap ChatView/Info/Panel/input\ntype \"Hi there!\"\ntap ChatView/Info/Panel/send\ntap ChatView/Info/Panel/send");
  Settle();
  EXPECT_EQ(std::ranges::count(OwnChats().chatItemDatas(), "Hi there!", &ChatItemData::content), 1);
}

TEST_F(HallTest, WhatIsWrittenForOneChannelGoesToNoOther) {
  Play(
      "wait text \"Welcome!\"\ntap LobbyNewView/chat\nwait object ChatView\nwait 20\ntap channels/Tab2\nwait 5\n"
      "tap ChatView/Info/Panel/input\ntype \"Just for you\"\ntap channels/Tab1\nwait 5\nexpect no text \"Just for "
      "you\"\n"
      "tap ChatView/Info/Panel/input\ntype \"   \"\ntap ChatView/Info/Panel/send");
  Settle();
  EXPECT_EQ(std::ranges::count(OwnChats().chatItemDatas(), "   ", &ChatItemData::content), 0);
  Play("tap channels/Tab2\nwait 5\nexpect text \"Just for you\"");
}

TEST_F(HallTest, OnlyWhatOthersWroteIsUnread) {
  Play("wait text \"Welcome!\"");
  ChatManager& chats = OwnChats();
  const auto greeting = std::ranges::find(chats.chatItemDatas(), ChatChannel::Private, &ChatItemData::channel);
  ASSERT_NE(greeting, chats.chatItemDatas().end());
  EXPECT_TRUE(greeting->isNew);
  chats.RequestSendChat(ChatChannel::Private, ChatType::Chat, "Hi there!", std::to_string(greeting->userInfo.id));
  Settle();
  const auto own = std::ranges::find(chats.chatItemDatas(), "Hi there!", &ChatItemData::content);
  ASSERT_NE(own, chats.chatItemDatas().end());
  EXPECT_FALSE(own->isNew);
}

// Else the button would stay dead: it waits for the answer.
TEST_F(HallTest, ALineHearsOfItsAnswerThoughAnInvitationWentOutMeanwhile) {
  struct Field : Owner {
    void OnAnswered(bool isTaken) { answers.push_back(isTaken); }
    std::vector<bool> answers;
  } field;
  ChatManager& chats = OwnChats();
  chats.RequestSendChat(ChatChannel::World, ChatType::Chat, "Hi there!", {}, Bind<&Field::OnAnswered>(&field));
  chats.RequestSendChat(ChatChannel::Private, ChatType::TeamInvite, "{}", "1");
  Settle();
  EXPECT_THAT(field.answers, testing::ElementsAre(true));
}

// It is the text of another player, and the host that it names would get the player's address.
TEST_F(HallTest, OnlyFriendsLeadToWhereTheGameServerNamesNoRooms) {
  const auto accept = [this](std::string_view host, std::uint64_t sender) {
    ChatItemData line;
    line.userInfo.id = sender;
    line.content = WriteJson(TeamInviteData{.ip = std::string(host),
                                            .port = 9,
                                            .roomId = 1,
                                            .time = std::uint64_t(TimeManager::Instance().GetCurrentTime())});
    AcceptTeamInvite(line);
    for (int i = 0; i < 200 && RoomClient::Instance().state() != RoomClient::State::Connecting; ++i) Frame();
    return RoomClient::Instance().state() == RoomClient::State::Connecting;
  };
  struct : Requester {
    using Requester::Send;
  } player;
  AskFriendApplyRequest friendly;
  constexpr std::uint64_t kStranger = 1, kFriend = 9000000001;  // a resident, who befriends everybody
  friendly.set_userid(kFriend);
  player.Send<AskFriendApply>(std::move(friendly));
  Settle();
  EXPECT_FALSE(accept("127.0.0.2", kStranger));
  EXPECT_TRUE(accept("127.0.0.1", kStranger));
  RoomClient::Instance().Disconnect();
  for (int i = 0; i < 5; ++i) Frame();
  EXPECT_TRUE(accept("127.0.0.3", kFriend));
}

TEST_F(HallTest, ARiseOfTheGuardianIsToldInTheHall) {
  Messages::PlayerAttrUpdate update;
  update.set_guardianlevel(User().guardianData.guardianLevel + 1);
  update.set_guildid(-1);
  User().SynchronizationServerData(update);
  Play("wait object ProtectorLevelUpView");
  EXPECT_FALSE(User().TakeRise());
}

// It comes in passing, also twice, and the back key means the screen below.
TEST_F(HallTest, TheGuardiansExperienceLeavesTheBackKeyToTheScreen) {
  Open(Screens::FriendView::kType);
  Open(Screens::GuardianExpPopView::kType);
  Open(Screens::GuardianExpPopView::kType);
  Play("key back\nwait no object FriendView");
}

// Who shows a preview keeps it for the call only.
TEST_F(HallTest, ThePreviewOfAPieceOfGearTellsOfItsStars) {
  constexpr int kRifle = 101014001;
  {
    Item rifle(kRifle, 1);
    ShowItemTip(rifle);
  }
  Play("wait 5\ntap Row/more\nwait object EquipStarPopView");
}

// A head is lent until its time is over, and the news comes with any answer.
TEST_F(HallTest, AHeadThatTheServerTakesBackCannotBeChosen) {
  Open(Screens::HeadFramePopView::kType);
  Play("tap Row/Cell/head\nwait 5");
  PlayerInfo& player = User().playerInfo;
  const std::size_t owned = player.headPicList.size();
  Messages::PlayerAttrUpdate update;
  update.set_guardianlevel(-1);  // all else is as it was
  update.set_guardiangrade(-1);
  update.add_delpicidlist(player.headPicList.front().tplId);
  User().SynchronizationServerData(update);
  ASSERT_EQ(player.headPicList.size(), owned - 1);
  Play("wait 5\ntap HeadFramePopView/Info/Panel/sure\nwait no object HeadFramePopView");
  EXPECT_EQ(player.headPic, player.headPicList.front().tplId);
}

// The server can be at a stage of which this client's data has no tasks yet.
TEST_F(HallTest, AStageWithoutTasksHasNoChestToOpen) {
  Open(Screens::TaskView::kType);
  Play("wait text \"Stage 1\"");
  OwnTasks()[TaskFamily::Stage].clear();
  PlayerState::Changed();
  Play("wait text \"No tasks\"\nexpect no text \"0/0\"\nexpect no object openBox");
}

TEST_F(HallTest, WithoutALevelThereIsNoExpeditionToChoose) {
  User().SynchronizationServerData({});  // an update that says nothing takes the level away
  Open(Screens::RogueInfoView::kType);
  Play("expect no object RogueInfoView");
}

TEST_F(HallTest, WildBossesAreSearchedOnlyInClearedChapters) {
  Open(Screens::WildBossHelpPopView::kType);
  Play("tap sweep\nwait text \"Clear this expedition\"");
}

TEST_F(HallTest, AnInvitationLastsForSomeMinutesWhateverTimeItNames) {
  const auto now = std::uint64_t(TimeManager::Instance().GetCurrentTime());
  struct Case {
    std::uint64_t sent;
    bool isValid;
  };
  const Case cases[] = {{now, true},
                        {now - 290, true},
                        {now + 5, true},
                        {now - 300, false},
                        {0, false},
                        {now + 100000, false},
                        {std::uint64_t(1) << 63, false},
                        {~std::uint64_t(0), false}};
  for (const Case& each : cases) {
    const TeamInviteData invite{.ip = "127.0.0.1", .port = 1, .roomId = 1, .time = each.sent};
    EXPECT_EQ(IsValidInvite({.content = WriteJson(invite)}), each.isValid) << each.sent;
  }
}
}  // namespace

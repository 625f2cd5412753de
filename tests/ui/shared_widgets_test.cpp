#include <gtest/gtest.h>

#include "base/messages/globalmsg.h"
#include "base/messages/lobbyviewmsg.h"
#include "base/messages/moneytopmsg.h"
#include "base/messages/viewmsg.h"
#include "config/packed_config.h"
#include "config_tables.h"
#include "core/common/app_setting.h"
#include "core/common/screens/growthabilitytipview.h"
#include "core/common/screens/mailview.h"
#include "core/common/screens/shopview.h"
#include "core/render_tex_manager.h"
#include "core/u_platform.h"
#include "core/u_resources.h"
#include "engine/camera.h"
#include "engine/ui/canvas.h"
#include "net/commands/social.h"
#include "net/messages/social.pb.h"
#include "player/changes.h"
#include "player/models/month_cards.h"
#include "session/sdk_interface.h"
#include "ui/lobby/player_news.h"
#include "ui/parts/free_by_advert.h"
#include "ui/parts/player_row.h"
#include "ui/parts/red_point.h"
#include "ui_world.h"

namespace {
struct MailsView final : View {
  Text title{*this, "title"};

  MailsView() {
    showMode = ViewShowMode::WaitNetwork;
    moneyTopInfo_ = {{MoneyType::Action}, {true}};
  }
  const ScreenInfo& Info() const override { return GetScreenInfo(Screens::MailView::kType); }
  void BeginShow(const Args& args) override {
    View::BeginShow(args);
    OpenWith<MailGet>({}, &MailsView::OnMails);
  }
  void OnMails() { title.Set("Here they are"); }
};

struct CardAbove final : View {
  const ScreenInfo& Info() const override { return GetScreenInfo(Screens::ShopView::kType); }
};

class OpeningRequestTest : public testing::Test, public Owner {
 protected:
  OpeningRequestTest() {
    world.Replace<MailsView>(Screens::MailView::kType);
    world.Send(ViewMsg::Show::kId, Screens::MailView::kType);
    view = static_cast<MailsView*>(world.views.GetView(Screens::MailView::kType));
  }

  void Answer(const std::string& body) {
    HttpResponse response;
    response.status = 200;
    response.body = body;
    world.protocol.Update(0);  // it is on its way, though to no address
    world.protocol.OnHttpRequestResult(response);
    world.app.Steps(30);
  }
  bool IsCovered() const { return view->GetObject().Find("Mask")->ActiveSelf(); }
  void OnMoney(const Args& args) { money = MoneyTopMsg::ShowMoneyNodes(args).money->moneyTopTypes; }

  UiWorld world;
  Weak<MailsView> view;
  std::vector<MoneyType> money;
  MessageManager::Subscription shown{MessageManager::Instance(), MoneyTopMsg::ShowMoneyNodes::kId,
                                     Bind<&OpeningRequestTest::OnMoney>(this)};
};
}  // namespace

TEST_F(OpeningRequestTest, AScreenShowsItselfWithItsAnswer) {
  EXPECT_TRUE(IsCovered());
  EXPECT_TRUE(money.empty()) << "what lies below stays until it comes";
  MailGetResponse reply;
  reply.set_result(1);
  Answer(reply.SerializeAsString());
  EXPECT_FALSE(IsCovered());
  EXPECT_EQ(money.size(), 1);
  EXPECT_EQ(view->title->text, "Here they are");
}

TEST_F(OpeningRequestTest, AnAnswerLeavesTheCardThatCameMeanwhileInFront) {
  world.Replace<CardAbove>(Screens::ShopView::kType);
  world.Send(ViewMsg::Show::kId, Screens::ShopView::kType);
  MailGetResponse reply;
  reply.set_result(1);
  Answer(reply.SerializeAsString());
  EXPECT_TRUE(money.empty());
}

TEST_F(OpeningRequestTest, ARefusalClosesTheScreen) {
  MailGetResponse reply;
  reply.set_result(2);
  Answer(reply.SerializeAsString());
  EXPECT_EQ(world.views.currentView(), kNoScreen);
}

TEST_F(OpeningRequestTest, ABareNumberIsARefusalToo) {
  Answer("2");
  EXPECT_EQ(world.views.currentView(), kNoScreen);
}

// ---------------------------------------------------------------------------------------------------------------------

namespace {
struct MarkedPage final : Component, Widgets {
  bool hasWork = false;
  int asked = 0;
  Node work{*this, "work"};
  RedPoint mark{*this, "work/mark", [this] { return ++asked, hasWork; }};
  HeadIcon head{*this, "head"};

  void OnCreate() override { BindWidgets(GetObject()); }
};

class SharedWidgetsTest : public testing::Test {
 protected:
  SharedWidgetsTest() {
    ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
    resources.Init();
    Object& canvas = world.app.scenes.New("canvas");
    canvas.Add<Canvas>();
    Object& object = canvas.NewChild("page");
    object.area = Area::Fill();
    page = &object.Add<MarkedPage>();
    world.app.Steps(1);
  }

  UiWorld world;
  UPlatform folders{world.folder / "own", GAME_DATA};
  UResources resources{world.app, folders};
  Weak<MarkedPage> page;
};
}  // namespace

TEST_F(SharedWidgetsTest, ARedPointAsksItsRuleWhenItsScreenOpensAndWhenToldTo) {
  EXPECT_FALSE(page->mark.Shown());
  page->hasWork = true;
  world.app.Steps(5);
  EXPECT_FALSE(page->mark.Shown()) << "nobody said that anything changed";
  Tell(LobbyViewMsg::CheckRedPoint());
  Tell(LobbyViewMsg::CheckRedPoint());
  const int before = page->asked;
  world.app.Steps(1);
  EXPECT_TRUE(page->mark.Shown());
  EXPECT_EQ(page->asked, before + 1) << "once a frame is enough";

  page->GetObject().SetActive(false);
  page->hasWork = false;
  world.app.Steps(1);
  page->GetObject().SetActive(true);
  world.app.Steps(1);
  EXPECT_FALSE(page->mark.Shown());
}

TEST_F(SharedWidgetsTest, AHeadWithoutFrameLooksAsBeforeItEverHadOne) {
  const std::string own = page->head->frame->sprite.name;
  UserInfo user;
  user.framePic = 3;
  page->head.Set(user);
  EXPECT_NE(page->head->frame->sprite.name, own);
  user.framePic = 0;
  page->head.Set(user);
  EXPECT_EQ(page->head->frame->sprite.name, own);
}

TEST_F(SharedWidgetsTest, TextsOfOtherPlayersShowTheirMarkup) {
  TextWidget& text = world.app.scenes.New("text").Add<TextWidget>();
  text.text = "<b>Beware of " + Plain("<size=90>Ann</size><b>") + "</b>";
  text.GetObject().area.size = {2000, 100};
  std::string shown;
  for (const Letter& letter : text.Layout().letters) shown += static_cast<char>(letter.character);
  EXPECT_EQ(shown, "Beware of <size=90>Ann</size><b>");
}

// ---------------------------------------------------------------------------------------------------------------------

namespace {
struct OfferView final : View {
  int given = 0;
  FreeByAdvert refresh{*this, "refresh", "Refresh", &OfferView::Give};
  FreeByAdvert gift{*this, "gift", "Gift", &OfferView::Give, FreeByAdvert::Otherwise::Free};

  const ScreenInfo& Info() const override { return GetScreenInfo(Screens::ShopView::kType); }
  void Give() { ++given; }
};

class FreeByAdvertTest : public testing::Test {
 protected:
  OfferView& Open(const char* switches) {
    AppSetting::Instance().InitFromStr(switches);
    Object& object = world.app.scenes.New("shop");
    object.area = Area::Fill();
    return object.Add<OfferView>();
  }
  ~FreeByAdvertTest() override { AppSetting::Instance().InitFromStr("0:0:0:0:0:0"); }

  UiWorld world;
  ClientSettings settings;
  SdkInterface sdk{settings};
};
}  // namespace

TEST_F(FreeByAdvertTest, WhoSawTheAdvertToItsEndGetsWhatItPaysFor) {
  OfferView& view = Open("0:0:0:0:0:1");
  EXPECT_TRUE(view.refresh.Shown());
  Tell(GlobalMsg::AdOver{.advert = "59", .seen = true});
  EXPECT_EQ(view.given, 0) << "nobody asked for it here";
  view.refresh->Press();
  EXPECT_EQ(view.given, 1);
}

TEST_F(FreeByAdvertTest, AMonthCardSparesItsHolderTheAdvert) {
  struct Adverts : Owner {
    int shown = 0;
    void OnOver() { ++shown; }
  } adverts;
  const MessageManager::Subscription over{MessageManager::Instance(), GlobalMsg::AdOver::kId,
                                          Bind<&Adverts::OnOver>(&adverts)};
  UseTables({{"gameArg", R"({"dataList":[{"id":54,"arg":"2"}]})"}});
  OfferView& view = Open("0:0:0:0:0:1");
  world.app.Steps(1);
  EXPECT_TRUE(view.refresh.GetObject().Find("Advert")->ActiveSelf());
  OwnMonthCards().monthCardDatas = {{2, true}};
  PlayerState::Changed();
  world.app.Steps(1);
  EXPECT_FALSE(view.refresh.GetObject().Find("Advert")->ActiveSelf());
  view.refresh->Press();
  EXPECT_EQ(view.given, 1);
  EXPECT_EQ(adverts.shown, 0);
  ConfigManager::Instance().SetSource({});
}

TEST_F(FreeByAdvertTest, WithoutAdvertsAnOfferIsGoneOrFree) {
  OfferView& view = Open("0:0:0:0:0:0");
  view.refresh.Show();
  EXPECT_FALSE(view.refresh.Shown());
  view.gift->Press();
  EXPECT_EQ(view.given, 1);
}

TEST_F(SharedWidgetsTest, AScoreIsToldInPassing) {
  world.player.abilityInfos = {{1, 70}, {2, 100}};
  const PlayerNews news;
  const auto tell = [](bool hasRisen) { Tell(GlobalMsg::AbilityScoreChange{.hasRisen = hasRisen}); };
  tell(false);
  world.app.Steps(60);
  View* tip = world.views.GetView(Screens::GrowthAbilityTipView::kType);
  ASSERT_TRUE(tip);
  EXPECT_TRUE(tip->GetObject().FindDeep("fall")->Active());
  EXPECT_FALSE(tip->GetObject().FindDeep("rise")->Active());
  EXPECT_TRUE(tip->GetObject().FindDeep("score")->Get<TextWidget>()->text.ends_with("170"));
  tell(true);
  world.app.Steps(70);
  EXPECT_FALSE(world.views.GetView(Screens::GrowthAbilityTipView::kType)) << "telling it again doesn't prolong it";
}

TEST_F(SharedWidgetsTest, TheBlurredWorldFollowsTheSizeOfTheWindow) {
  RenderTexManager textures(world.app.renderer);
  const SceneCamera& camera = world.app.scenes.New("Camera").Add<SceneCamera>();
  world.app.scenes.New("Picture").Add(*ComponentClass::Named("BlurredWorld"));
  world.app.renderer.Resize(800, 600);
  world.app.Steps(1);
  EXPECT_EQ(world.app.renderer.Whole(camera.target).Size(), (Vec2f{800, 600}));
}

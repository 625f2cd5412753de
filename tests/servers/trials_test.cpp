#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <set>
#include <string>
#include <utility>

#include "asking_player.h"
#include "base/text.h"
#include "config/cells.h"
#include "config/enums/roguectrltype.h"
#include "config/enums/rogueeventtype.h"
#include "config/enums/trialtype.h"
#include "config/rules/buildings.h"
#include "config/rules/room_events.h"
#include "config/tables/item.h"
#include "config/tables/mainrogue.h"
#include "config/tables/map.h"
#include "config/text_reference.h"
#include "net/commands/rogue.h"
#include "net/commands/trial.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/session.pb.h"
#include "net/messages/trial.pb.h"
#include "servers/game/counters.h"

namespace {
constexpr std::uint32_t kMain = std::uint32_t(TrialType::Main), kSpecific = std::uint32_t(TrialType::Specific);

class TrialsTest : public AskingPlayer {
 protected:
  TrialsTest() {
    player_.set_guardianlevel(30);
    Give(player_, kEnergy, 1000);
  }

  template <class C>
  static typename C::Request Of(std::uint32_t type, std::uint32_t subType = 0) {
    typename C::Request request;
    request.set_type(type);
    request.set_subtype(subType);
    return request;
  }
  ErrorCodeEnum Open(std::uint32_t type, std::uint32_t subType = 0, std::uint32_t level = 1) {
    auto request = Of<MainTrialOpen>(type, subType);
    request.set_level(level);
    return Ask<MainTrialOpen>(request);
  }
  ErrorCodeEnum Fight(std::uint32_t map, std::uint32_t type = kMain, std::uint32_t subType = 0) {
    auto request = Of<MainTrialFight>(type, subType);
    request.set_index(map);
    return Ask<MainTrialFight>(request);
  }
  MainTrialFightCompleteResponse End(bool isWon, std::uint32_t type = kMain, std::uint32_t subType = 0) {
    auto request = Of<MainTrialFightComplete>(type, subType);
    request.set_iswin(isWon);
    request.set_score(isWon ? 50 : 0);
    request.set_energy(isWon ? 3 : 0);
    MainTrialFightCompleteResponse reply;
    EXPECT_EQ(Ask<MainTrialFightComplete>(request, reply), SUCCESSED);
    return reply;
  }
  Messages::TrialCommon Record(std::uint32_t type = kMain) {
    GetTrialInfoResponse reply;
    EXPECT_EQ(Ask<GetTrialInfo>({}, reply), SUCCESSED);
    const auto* trial = FindIn(reply.triallist(), &Messages::Trial::type, type);
    return trial && !trial->trialinfolist().empty() ? trial->trialinfolist(0) : Messages::TrialCommon();
  }
};

TEST_F(TrialsTest, OnlyOneMainTrialIsOpen) {
  EXPECT_EQ(Fight(1), ERR_MAIN_TRIAL_NOT_OPEN);
  EXPECT_EQ(Open(kMain, 0, 99), ERR_PARAMS);
  ASSERT_EQ(Open(kMain), SUCCESSED);
  EXPECT_EQ(Open(kMain, 0, 2), ERR_MAIN_TRIAL_IS_OPEN);
  EXPECT_EQ(Open(kSpecific, 1), SUCCESSED);
  EXPECT_EQ(Open(kSpecific, 2), SUCCESSED);
  ASSERT_EQ(Ask<MainTrialSettle>(Of<MainTrialSettle>(kMain)), SUCCESSED);
  EXPECT_EQ(Ask<MainTrialSettle>(Of<MainTrialSettle>(kMain)), ERR_MAIN_TRIAL_NOT_OPEN);
  EXPECT_EQ(Open(kMain, 0, 2), SUCCESSED);
}

TEST_F(TrialsTest, AGuardianWhoIsTooYoungStaysOutside) {
  player_.set_guardianlevel(1);
  EXPECT_EQ(Open(kMain, 0, 3), ERR_GUARDIAN_LEVEL_NOT_ENOUGH);
  EXPECT_EQ(Open(kSpecific, 2), ERR_GUARDIAN_LEVEL_NOT_ENOUGH);
}

TEST_F(TrialsTest, TheWayLeadsOverVictories) {
  ASSERT_EQ(Open(kMain, 0, 2), SUCCESSED);  // its third map sells blessings
  const auto next = [this] { return Ask<MainTrialNextIndex>(Of<MainTrialNextIndex>(kMain)); };
  EXPECT_EQ(next(), ERR_TRIAL_NO_FIGHT_NEXT_INDEX);
  EXPECT_EQ(Fight(2), ERR_TRIAL_NO_FIGHT_NEXT_INDEX);
  ASSERT_EQ(Fight(1), SUCCESSED);
  End(false);
  EXPECT_EQ(next(), ERR_TRIAL_TO_NEXT_NEED_WIN);
  ASSERT_EQ(Fight(1), SUCCESSED);
  EXPECT_EQ(Record().rebattletimes(), 1u);
  const auto won = End(true);
  EXPECT_EQ(won.winbufflist_size(), 3);
  EXPECT_FALSE(won.reward().itemlist().empty());
  EXPECT_EQ(Record().eventidlist_size(), 1);

  ASSERT_EQ(Fight(2), SUCCESSED);  // at once, from the result of the first
  EXPECT_EQ(Record().curindex(), 2u);
  End(true);
  EXPECT_EQ(Fight(3), ERR_MAIN_TRIAL_FIGHT_INDEX) << "its supplies come first";
  MainTrialNextIndexResponse supplies;
  ASSERT_EQ(Ask<MainTrialNextIndex>(Of<MainTrialNextIndex>(kMain), supplies), SUCCESSED);
  EXPECT_FALSE(supplies.supplystagebufflist().empty());
  EXPECT_EQ(Fight(3), SUCCESSED);
}

TEST_F(TrialsTest, TheLastMapOfAFestivalBringsWhatItShows) {
  constexpr std::uint32_t kFestival = std::uint32_t(TrialType::Activity), kActivity = 14;
  ActivityTrialOpenRequest open;
  open.set_tplid(kActivity);
  ActivityTrialOpenResponse opened;
  ASSERT_EQ(Ask<ActivityTrialOpen>(open, opened), SUCCESSED);
  const int maps = opened.trialinfolist(0).mapinfo_size();
  Messages::AllReward won;
  for (int map = 1; map <= maps; ++map) {
    if (map > 1) Ask<MainTrialNextIndex>(Of<MainTrialNextIndex>(kFestival, kActivity));
    ASSERT_EQ(Fight(std::uint32_t(map), kFestival, kActivity), SUCCESSED);
    won = End(true, kFestival, kActivity).reward();
  }
  constexpr int kGunParts = 306010201;
  EXPECT_TRUE(FindIn(won.itemlist(), &Messages::Item::tplid, kGunParts));
}

TEST_F(TrialsTest, MonstersOfAWonMapCountOnce) {
  const auto kills = [this](GameRecords& own, int map = 0) {
    Caller caller{.id = 1, .now = now_, .player = player_, .own = own, .world = world_, .players = players_};
    if (map) CountVictoryOn(caller, map);
    return Progress(caller, "2|100");
  };
  ASSERT_EQ(Open(kMain), SUCCESSED);
  ASSERT_EQ(Fight(1), SUCCESSED);
  End(false);
  EXPECT_EQ(kills(own_), 0u);
  ASSERT_EQ(Fight(1), SUCCESSED);
  End(true);
  GameRecords fresh;
  EXPECT_GT(kills(own_), 0u);
  EXPECT_EQ(kills(own_), kills(fresh, int(Record().mapinfo(0).id())));
  Caller caller{.id = 1, .now = now_, .player = player_, .own = own_, .world = world_, .players = players_};
  EXPECT_EQ(Progress(caller, "4|10"), 1u) << "and so does the victory";
}

TEST_F(TrialsTest, BlessingsTakeTheTrialsEnergy) {
  ASSERT_EQ(Open(kMain, 0, 1), SUCCESSED);
  auto request = Of<MainTrialBuyBuff>(kMain);
  request.add_buffidlist(1);
  EXPECT_EQ(Ask<MainTrialBuyBuff>(request), ERR_MAIN_TRIAL_BUFF_IS_NOT_EXIST) << "nobody sells any here";
  ASSERT_EQ(Fight(1), SUCCESSED);
  End(true);
  MainTrialNextIndexResponse supplies;
  ASSERT_EQ(Ask<MainTrialNextIndex>(Of<MainTrialNextIndex>(kMain), supplies), SUCCESSED);
  const std::uint32_t energy = Record().energy();
  request.set_buffidlist(0, supplies.supplystagebufflist(0));
  ASSERT_EQ(Ask<MainTrialBuyBuff>(request), SUCCESSED);
  EXPECT_LT(Record().energy(), energy);
  EXPECT_EQ(Record().bufflist_size(), 1);
  EXPECT_EQ(Ask<MainTrialBuyBuff>(request), ERR_MAIN_TRIAL_BUFF_IS_NOT_EXIST) << "the station has closed";
}

TEST_F(TrialsTest, AFirstVictoryBringsOneOfTheBlessingsThatItOffers) {
  ASSERT_EQ(Open(kMain), SUCCESSED);
  auto choice = Of<MainTrialChooseWinBuff>(kMain);
  choice.set_buffid(1);
  EXPECT_EQ(Ask<MainTrialChooseWinBuff>(choice), ERR_MAIN_TRIAL_BUFF_IS_NOT_EXIST) << "nothing was won";
  ASSERT_EQ(Fight(1), SUCCESSED);
  choice.set_buffid(End(true).winbufflist(0));
  EXPECT_EQ(Ask<MainTrialChooseWinBuff>(choice), SUCCESSED);
  EXPECT_EQ(Ask<MainTrialChooseWinBuff>(choice), ERR_MAIN_TRIAL_BUFF_IS_NOT_EXIST) << "one is enough";
}

TEST_F(TrialsTest, AFightThatNobodyAllowedBringsNothing) {
  auto won = Of<MainTrialFightComplete>(std::uint32_t(TrialType::Arena));
  won.set_iswin(true);
  won.set_energy(107'374'183);
  const std::uint32_t coins = CountOf(player_, kCoin);
  EXPECT_EQ(Ask<MainTrialFightComplete>(won), ERR_MAIN_TRIAL_NO_FIGHT_INDEX);
  EXPECT_EQ(CountOf(player_, kCoin), coins);
}

TEST_F(TrialsTest, EachScoreIsRewardedOnce) {
  ASSERT_EQ(Open(kMain), SUCCESSED);
  auto claim = Of<MainTrialGetScoreRankReward>(kMain);
  claim.set_rank(50);
  EXPECT_EQ(Ask<MainTrialGetScoreRankReward>(claim), ERR_PARAMS);
  ASSERT_EQ(Fight(1), SUCCESSED);
  End(true);
  const std::uint32_t coins = CountOf(player_, kCoin);
  ASSERT_EQ(Ask<MainTrialGetScoreRankReward>(claim), SUCCESSED);
  EXPECT_GT(CountOf(player_, kCoin), coins);
  EXPECT_EQ(Ask<MainTrialGetScoreRankReward>(claim), ERR_PARAMS);

  const auto again = [&] {
    Ask<MainTrialSettle>(Of<MainTrialSettle>(kMain));
    EXPECT_EQ(Open(kMain), SUCCESSED);
    EXPECT_EQ(Fight(1), SUCCESSED);
    End(true);
    return Ask<MainTrialGetScoreRankReward>(claim);
  };
  EXPECT_EQ(again(), ERR_PARAMS) << "opened anew, in the same week";
  now_ += 7 * 86400;
  EXPECT_EQ(again(), SUCCESSED);
}

TEST_F(TrialsTest, AnEventEndsOnceItIsWonOrPaidFor) {
  ASSERT_EQ(Open(kMain), SUCCESSED);
  ASSERT_EQ(Fight(1), SUCCESSED);
  End(true);
  auto event = Of<MainTrialEventComplete>(kMain);
  EXPECT_EQ(Ask<MainTrialEventComplete>(event), ERR_NO_TRIAL_EVENT);
  event.set_eventid(Record().eventidlist(0));
  ASSERT_EQ(Ask<MainTrialEventComplete>(event), SUCCESSED);  // lost
  EXPECT_EQ(Record().eventidlist_size(), 1);
  event.set_iswin(true);
  MainTrialEventCompleteResponse reply;
  ASSERT_EQ(Ask<MainTrialEventComplete>(event, reply), SUCCESSED);
  EXPECT_FALSE(reply.reward().itemlist().empty());
  EXPECT_TRUE(Record().eventidlist().empty());
  auto quick = Of<MainTrialEventQuickComplete>(kMain);
  quick.set_eventid(event.eventid());
  EXPECT_EQ(Ask<MainTrialEventQuickComplete>(quick), ERR_NO_TRIAL_EVENT);
}

TEST_F(TrialsTest, AHammerWorksOnceOnEachWeapon) {
  Messages::RogueEnterPlace& run = *player_.mutable_rogueinfo();
  run.set_isstartrogue(true);
  run.set_stage(1);
  run.add_stageinfolist();
  run.set_curevent(Format(R"({"type":{0},"data":{"weapon_buff":[{"weapon_id":11,"buff_list":[1,2]}]}})",
                          int(RogueEventType::RET_WeaponUp)));
  RogueDoEventRequest request;
  request.set_action(R"([{"weapon_id":11,"buff_id":1},{"weapon_id":11,"buff_id":2}])");
  EXPECT_EQ(Ask<RogueDoEvent>(request), ERR_ROUGE_CHOOSE_BUFF);
  request.set_action(R"([{"weapon_id":11,"buff_id":2}])");
  EXPECT_EQ(Ask<RogueDoEvent>(request), SUCCESSED);
}

// ----- Single stages -----

constexpr std::uint32_t kDaily = std::uint32_t(TrialType::Daily), kKeys = std::uint32_t(TrialType::Prop);

TEST_F(TrialsTest, ADailyStageIsSweptOnceItHasAllStars) {
  MainTrialSweepRequest sweep;
  sweep.set_type(kDaily);
  sweep.set_subtype(1);
  sweep.set_index(1);
  EXPECT_EQ(Ask<MainTrialSweep>(sweep), ERR_ROUGE_SWEEP_UNLOCK);
  ASSERT_EQ(Fight(1, kDaily, 1), SUCCESSED);
  auto won = Of<MainTrialFightComplete>(kDaily, 1);
  won.set_iswin(true);
  for (const std::uint32_t star : {1u, 2u, 3u}) won.add_starlist(star);
  ASSERT_EQ(Ask<MainTrialFightComplete>(won), SUCCESSED);
  Give(player_, 312010103, 5);
  EXPECT_EQ(Ask<MainTrialSweep>(sweep), SUCCESSED);
  EXPECT_EQ(Ask<MainTrialSweep>(sweep), SUCCESSED);
  EXPECT_EQ(Ask<MainTrialSweep>(sweep), ERR_DAILY_TRIAL_COUNT_NOT_ENOUGH) << "three a day";

  MainTrialBuyCountRequest buy;
  buy.set_type(kDaily);
  buy.set_subtype(1);
  Give(player_, 200000001, 1000);
  MainTrialBuyCountResponse bought;
  ASSERT_EQ(Ask<MainTrialBuyCount>(buy, bought), SUCCESSED);
  EXPECT_EQ(bought.curcount(), 1u);
  EXPECT_EQ(Ask<MainTrialSweep>(sweep), SUCCESSED);
}

TEST_F(TrialsTest, ASweptRunBringsWhatItShows) {
  RogueSweepRequest sweep;
  sweep.set_grade(1);
  EXPECT_EQ(Ask<RogueSweep>(sweep), ERR_ROGUE_LOCK);
  player_.mutable_roguerecord()->set_grade(1);
  player_.mutable_roguerecord()->set_stage(8);
  Give(player_, 200000001, 10);
  RogueSweepResponse reply;
  ASSERT_EQ(Ask<RogueSweep>(sweep, reply), SUCCESSED);
  for (const ItemCount& shown : ItemList(GetConfigDic<MainrogueData>().Find(1)->rushReward)) {
    const auto* won = FindIn(reply.reward().itemlist(), &Messages::Item::tplid, shown.item);
    EXPECT_TRUE(won && won->count() == std::uint32_t(shown.count)) << shown.item;
  }
}

TEST_F(TrialsTest, AWonFightTeachesWhatItsEnergyIsWorth) {
  std::uint32_t energy = CountOf(player_, kEnergy), experience = CountOf(player_, kGuardianExperience);
  const auto expectLesson = [&](const char* fight) {
    const std::uint32_t hadEnergy = std::exchange(energy, CountOf(player_, kEnergy));
    const std::uint32_t knew = std::exchange(experience, CountOf(player_, kGuardianExperience));
    EXPECT_GT(hadEnergy, energy) << fight;
    EXPECT_EQ(experience - knew, 6 * (hadEnergy - energy)) << fight;
  };
  ASSERT_EQ(Fight(1, kKeys, 1), SUCCESSED);
  End(true, kKeys, 1);
  expectLesson("for a key");

  ASSERT_EQ(Open(kMain), SUCCESSED);
  ASSERT_EQ(Fight(1), SUCCESSED);
  End(true);
  expectLesson("of a trial");

  GiveReward(player_, "308010001,1");
  BeaconFightRequest beacon;
  beacon.set_fightid(player_.beaconlist(0).id());
  ASSERT_EQ(Ask<BeaconFight>(beacon), SUCCESSED);
  BeaconFightCompleteRequest end;
  end.set_iswin(true);
  ASSERT_EQ(Ask<BeaconFightComplete>(end), SUCCESSED);
  expectLesson("at a beacon");

  RogueStartRequest run;
  run.set_grade(1);
  ASSERT_EQ(Ask<RogueStart>(run), SUCCESSED);
  player_.mutable_rogueinfo()->set_stage(std::uint32_t(player_.rogueinfo().stageinfolist_size()));
  RogueCleanRequest clean;
  clean.set_iswin(true);
  ASSERT_EQ(Ask<RogueClean>(clean), SUCCESSED);
  expectLesson("of an expedition");

  RogueSweepRequest sweep;
  sweep.set_grade(1);
  Give(player_, kDiamond, 10);
  ASSERT_EQ(Ask<RogueSweep>(sweep), SUCCESSED);
  expectLesson("of an expedition that is swept");

  SurviveRogueFightRequest survive;
  survive.set_fightid(1);
  ASSERT_EQ(Ask<SurviveRogueFight>(survive), SUCCESSED);
  SurviveRogueFightCompleteRequest lived;
  lived.set_keeptime(9999);
  ASSERT_EQ(Ask<SurviveRogueFightComplete>(lived), SUCCESSED);
  expectLesson("for one's life");
}

TEST_F(TrialsTest, AKeyIsUsedByAVictoryAfterTheFreeOnes) {
  constexpr int kKey = 312010103;
  Give(player_, kKey, 1);
  const std::uint32_t keys = CountOf(player_, kKey);
  int free = 0;
  for (; CountOf(player_, kKey) == keys; ++free) {
    ASSERT_LT(free, 50);
    ASSERT_EQ(Fight(1, kKeys, 1), SUCCESSED);
    End(free % 2 != 0, kKeys, 1);
  }
  EXPECT_GT(free, 2);
  EXPECT_EQ(CountOf(player_, kKey), keys - 1);

  now_ += (9 - WeekdayOf(now_)) * 86400;  // next Tuesday: he wasn't here on Monday
  Give(player_, kEnergy, 1000);
  ASSERT_EQ(Fight(1, kKeys, 1), SUCCESSED) << "free ones are back";
  End(true, kKeys, 1);
  EXPECT_EQ(CountOf(player_, kKey), keys - 1);
  while (Fight(1, kKeys, 1) == SUCCESSED) End(true, kKeys, 1);

  Give(player_, kKey, 1);
  ASSERT_EQ(Fight(1, kKeys, 1), SUCCESSED);
  ASSERT_TRUE(Pay(player_, {kKey, CountOf(player_, kKey)}));  // for a sweep, say
  EXPECT_TRUE(End(true, kKeys, 1).reward().itemlist().empty());
}

// What the command hall promises is paid out: each figure by its text.
TEST_F(TrialsTest, OrdersChangeCoinsAndPricesAsTheySay) {
  ConfigManager::Instance().SetLanguage(LanguageTypeEnum::EN);
  const auto info = [this]() -> Messages::RogueInfo& { return *player_.mutable_rogueinfo()->mutable_rogueinfo(); };
  const auto enter = [this](std::uint32_t room) {
    RogueNextStageRequest next;
    next.set_roomid(room);
    RogueNextStageResponse reply;
    EXPECT_EQ(Ask<RogueNextStage>(next, reply), SUCCESSED) << room;
    return reply;
  };
  const auto paid = [&info](const auto& act) {  // in coupons
    info().set_coupon(100'000);
    act();
    return std::abs(double(info().coupon()) - 100'000);
  };
  // Coins of a stage; prices of a trader, of a shop and for a blessing.
  const auto run = [&]() -> std::map<RogueCtrlType, double> {
    std::map<RogueCtrlType, double> found;
    RogueStartRequest start;
    start.set_grade(1);
    RogueStartResponse started;
    EXPECT_EQ(Ask<RogueStart>(start, started), SUCCESSED);
    const std::uint32_t coins = CountOf(player_, kCoin);
    for (const auto& stage : started.stageinfolist()) {
      if (stage.index() == 1) continue;
      const auto& rooms = stage.roomlist();
      const auto sells = [](const auto& room) { return room.eventid() == std::uint32_t(RogueEventType::RET_Shop); };
      const bool hasShop = std::ranges::any_of(rooms, sells);
      const RogueNextStageResponse entered = enter((hasShop ? *std::ranges::find_if(rooms, sells) : rooms[0]).roomid());
      found.try_emplace(RogueCtrlType::RCT_STAGE_COIN, CountOf(player_, kCoin) - coins);
      if (!stage.shopitemlist().empty() && !found.contains(RogueCtrlType::RCT_SMALL_SHOP_OFF)) {
        found[RogueCtrlType::RCT_SMALL_SHOP_OFF] = paid([this] {
          RogueSmallShopBuyRequest purse;
          purse.set_shopitemid(2);
          EXPECT_EQ(Ask<RogueSmallShopBuy>(purse), SUCCESSED);
        });
      }
      if (!hasShop) continue;
      RogueRoomData event;
      ShopEventData shop;
      EXPECT_TRUE(ReadJson(entered.curevent(), event) && ReadJson(event.data, shop));
      const auto isPlain = [](const ShopEventData::GoodsInfoData& goods) {  // nothing to choose from
        RogueRoomData sold;
        ReadJson(goods.data, sold);
        return sold.type == int(RogueEventType::RET_LifeBall) || sold.type == int(RogueEventType::RET_ItemReward);
      };
      const ShopEventData::GoodsInfoData& goods = *std::ranges::find_if(shop.goods_info, isPlain);
      found[RogueCtrlType::RCT_BIG_SHOP_OFF] = paid([&] {
                                                 RogueDoEventRequest buy;
                                                 buy.set_action(WriteJson(ShopSendData{goods.item_id, "[]"}));
                                                 EXPECT_EQ(Ask<RogueDoEvent>(buy), SUCCESSED);
                                               }) /
                                               goods.cost;
    }
    Messages::RogueBuff& blessing = *info().add_bufflist();
    blessing.set_buffid(1);
    found[RogueCtrlType::RCT_SELL_BUFF_ADD] = paid([this] {
      RogueSellBuffRequest sale;
      sale.set_buffid(1);
      EXPECT_EQ(Ask<RogueSellBuff>(sale), SUCCESSED);
    });
    return found;
  };
  auto plain = run();
  for (const int level : {1, 2, 3}) {
    player_.clear_roguecontrollist();
    for (const auto& [order, amount] : plain) {
      Messages::RogueControl& control = *player_.add_roguecontrollist();
      control.set_tplid(std::uint32_t(order));
      control.set_level(std::uint32_t(level));
    }
    for (const auto& [order, amount] : run()) {
      const auto* row = LevelOf(*GetConfigDic<RoguecontrolData>().Find(int(order)), level);
      const std::string text(Utility::GetLangValueByLine(row->info));
      const double promised = std::atof(text.data() + text.find_first_of("0123456789"));
      EXPECT_NEAR(100 * std::abs(amount / plain[order] - 1), promised, 2) << text;
    }
  }
}

TEST_F(TrialsTest, WhoWasHealedGoesOnSoAnotherDay) {
  RogueStartRequest start;
  start.set_grade(1);
  ASSERT_EQ(Ask<RogueStart>(start), SUCCESSED);
  Messages::RogueEnterPlace& run = *player_.mutable_rogueinfo();
  const std::pair<std::string, std::string> heals[] = {
      {R"({"type":9,"data":{"choose":8}})", "{}"},                    // of the wheel
      {R"({"type":10,"data":{"all":[1,2,3]}})", R"({"choose":1})"}};  // of the supplies
  for (const auto& [event, choice] : heals) {
    run.set_curevent(event);
    RogueDoEventRequest take;
    take.set_action(choice);
    take.set_hp(300);
    EXPECT_EQ(Ask<RogueDoEvent>(take), SUCCESSED);
    EXPECT_EQ(run.rogueinfo().hp(), 700u) << event;
  }
}

// The gear that won runs bring, of so many in that grade.
TEST_F(TrialsTest, RunsBringGearOfTheirLand) {
  constexpr int kPlain = 1, kStag = 4;
  player_.mutable_roguerecord()->set_grade(14);
  player_.mutable_roguerecord()->set_stage(8);
  player_.set_guardianlevel(30);
  const auto gear = [this](std::uint32_t grade, int runs) {
    std::vector<int> qualities;
    for (int i = 0; i < runs; ++i) {
      Give(player_, kEnergy, 10);
      RogueStartRequest start;
      start.set_grade(grade);
      EXPECT_EQ(Ask<RogueStart>(start), SUCCESSED);
      player_.mutable_rogueinfo()->set_stage(8);
      RogueCleanRequest end;
      end.set_iswin(true);
      RogueCleanResponse reply;
      EXPECT_EQ(Ask<RogueClean>(end, reply), SUCCESSED);
      for (const std::uint64_t id : reply.equipidlist()) {
        const auto* piece = FindIn(player_.equipitemlist(), &Messages::EquipItem::id, id);
        qualities.push_back(ConfigUtility::GetItemData(piece->tplid())->quality);
      }
    }
    return qualities;
  };
  EXPECT_EQ(gear(1, 6), std::vector<int>(6, kPlain)) << "first one of each plain piece";
  for (const auto& [grade, quality] : {std::pair(1u, kPlain), std::pair(8u, kStag)}) {
    const std::vector<int> found = gear(grade, 50);
    EXPECT_GT(found.size(), 3u);
    EXPECT_LT(found.size(), 20u);
    EXPECT_EQ(std::ranges::count(found, quality), std::ssize(found)) << grade;
  }
}

TEST_F(TrialsTest, ARunBeginsWhereTheLastOneEnded) {
  RogueStartRequest start;
  start.set_grade(2);
  EXPECT_EQ(Ask<RogueStart>(start), ERR_MAIN_ROGUE_PROGRESS_NOT_ENOUGH);
  player_.mutable_roguerecord()->set_grade(1);
  player_.mutable_roguerecord()->set_stage(8);
  EXPECT_EQ(Ask<RogueStart>(start), SUCCESSED);
}

TEST_F(TrialsTest, NoRunIsLikeTheOneBefore) {
  constexpr std::uint32_t kGrades = 7, kFirstOfKeep = 4;
  player_.mutable_roguerecord()->set_grade(kGrades);
  std::set<std::vector<std::uint32_t>> orders;
  for (std::uint32_t i = 0; i < 70; ++i) {
    RogueStartRequest start;
    start.set_grade(i % kGrades + 1);
    Give(player_, kEnergy, 100);
    RogueStartResponse run;
    ASSERT_EQ(Ask<RogueStart>(start, run), SUCCESSED);
    const auto grade = GetConfigDic<MainrogueData>().Find(int(start.grade()));
    const IntList told(grade->monsterShow);
    std::vector<std::uint32_t> order, before;
    int rooms = 0, asTold = 0;
    for (const auto& stage : run.stageinfolist()) {
      order.push_back(stage.roomlist(0).eventid());
      std::vector<std::uint32_t> maps;
      for (const auto& room : stage.roomlist()) {
        maps.push_back(room.mapid());
        EXPECT_TRUE(std::ranges::find(before, room.mapid()) == before.end()) << room.mapid() << " comes twice";
        EXPECT_EQ(room.mapid() >= 2200, start.grade() >= kFirstOfKeep);
        const IntList monsters(GetConfigDic<MapData>().Find(int(room.mapid()))->monsterShow);
        ++rooms;
        asTold += std::any_of(monsters.begin(), monsters.end(), [&](int monster) { return told.Contains(monster); });
      }
      before = maps;
    }
    EXPECT_GT(asTold * 2, rooms) << "the player was told of other monsters";
    const auto placeOf = [&](RogueEventType type) {
      return std::ranges::find(order, std::uint32_t(type)) - order.begin() + 1;
    };
    EXPECT_GE(placeOf(RogueEventType::RET_Shop), 4) << "there are no coupons yet";
    EXPECT_EQ(placeOf(RogueEventType::RET_EffectChange), 7) << "what the wheel brings is for the rest of the run";
    orders.insert(order);
  }
  EXPECT_GT(orders.size(), 20u);
}
}  // namespace

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/message_bus.h"
#include "base/messages/lobbyviewmsg.h"
#include "base/preferences.h"
#include "config_tables.h"
#include "core/common/time_manager.h"
#include "net/messages/session.pb.h"
#include "player/chat_manager.h"
#include "player/models/guild_model.h"
#include "player/rules/sort_orders.h"
#include "player/save_files.h"
#include "player/user_info_manager.h"
#include "temporary_folder.h"

namespace {
constexpr int kGun = 1001, kSword = 1002, kBook = 1003, kCoat = 1004, kWood = 1005, kPaint = 1006, kUnknown = 99;

// A player who just logged in, with the few rows that the state reads.
class PlayerTest : public testing::Test, public Owner {
 protected:
  PlayerTest() {
    UseTables({
        {"item", R"({"dataList":[{"id":200000001,"type":2},{"id":200000002,"type":2},{"id":200000003,"type":2},
          {"id":400000001,"type":4},{"id":1001,"type":1,"equipPosType":1},{"id":1002,"type":1,"equipPosType":2},
          {"id":1003,"type":7,"spellLvSkill":77},{"id":1004,"type":10,"subType":2},{"id":1005,"type":3},
          {"id":1006,"type":10,"subType":1}]})"},
        {"gameArg", R"({"dataList":[{"id":2,"arg":"200000003,1|360"},{"id":50,"arg":"501"},{"id":51,"arg":"502"},
          {"id":12,"arg":"1"},{"id":78,"arg":"2"},{"id":79,"arg":"1"}]})"},
        {"mainRogueArg", R"({"dataList":[{"id":29,"arg":"3"}]})"},
        {"presetSpell", R"({"dataList":[{"id":1,"itemId":1003,"spellLv":2,"spellGrade":1,"spellExList":"8,9"}]})"},
        {"dressEquip", R"({"dataList":[{"id":1006,"weaponID":1001}]})"},
        {"dressHero", R"({"dataList":[{"id":1004,"type":1}]})"},
        {"guardianLevel", R"({"dataList":[{"id":1,"apMax":100,"cost":"1005,3"},{"id":2,"apMax":120}]})"},
        {"guardianGrade", R"({"dataList":[{"id":1,"gradeLimit":1,"task":"5|3,10&6|1,7"}]})"},
        {"taskCondition", R"({"dataList":[{"id":5},{"id":6,"clientShow":1}]})"},
        {"runeArg", R"({"dataList":[{"id":1,"arg":"1"},{"id":2,"arg":"1"},{"id":3,"arg":"9"},{"id":5,"arg":"20"},
          {"id":6,"arg":"4,4"},{"id":7,"arg":"4,4"},{"id":8,"arg":"3,3"}]})"},
        {"runeLevel", R"({"dataList":[{"id":1,"runeExpI":0,"gridMaxI":2},{"id":2,"runeExpI":100,"gridMaxI":4}]})"},
        {"chatArg", R"({"dataList":[{"id":8,"arg":"7"},{"id":9,"arg":"2"},{"id":10,"arg":"2"}]})"},
    });
    TimeManager::Instance().stopwatch = [this] { return now; };
    login.set_servertime(1'000'000);
    login.set_guardianlevel(1);
    login.set_guardiangrade(1);
    player.playerInfo.id = 10001;
  }
  ~PlayerTest() { ConfigManager::Instance().SetSource({}); }

  Messages::PlayerAttrUpdate NoChange() {
    Messages::PlayerAttrUpdate update;
    for (auto set : {&Messages::PlayerAttrUpdate::set_guardianlevel, &Messages::PlayerAttrUpdate::set_guardiangrade,
                     &Messages::PlayerAttrUpdate::set_noticeshowtime, &Messages::PlayerAttrUpdate::set_guildid}) {
      (update.*set)(-1);
    }
    update.set_chatbanendtime(-1);
    return update;
  }

  double now = 0;
  TemporaryFolder folder;
  Preferences preferences;
  UserInfoManager player{folder.path, preferences};
  Messages::EnterPlaceResponse login;
};
}  // namespace

TEST_F(PlayerTest, EnergyGrowsBackUpToTheCap) {
  const struct {
    std::uint32_t stored;
    std::int64_t secondsAgo;
    std::uint64_t expected;
  } kCases[] = {{95, 1000, 97}, {120, 100000, 120}, {99, 86400, 100}, {50, -500, 50}};
  for (const auto& each : kCases) {
    login.clear_recoveritemlist();
    auto& energy = *login.add_recoveritemlist();
    energy.set_tplid(kPowerId);
    energy.set_count(each.stored);
    energy.set_curtime(static_cast<std::uint64_t>(1'000'000 - each.secondsAgo));
    player.EnterPlace(login);
    EXPECT_EQ(player.power(), each.expected) << each.stored << " stored " << each.secondsAgo << " s ago";
    EXPECT_EQ(player.items.GetItemNum(kPowerId), each.expected);
  }
}

TEST_F(PlayerTest, AnUpdateChangesOnlyWhatItNames) {
  login.set_level(7);
  login.set_guildid(5);
  player.EnterPlace(login);
  player.SynchronizationServerData(NoChange());
  EXPECT_EQ(player.playerInfo.level, 7u);
  EXPECT_EQ(player.guardianData.guardianLevel, 1);
  EXPECT_EQ(OwnGuild().guildInfo.id, 5u);
  EXPECT_FALSE(player.TakeRise());

  Messages::PlayerAttrUpdate update = NoChange();
  update.set_guardianlevel(2);
  update.set_guildid(0);
  player.SynchronizationServerData(update);
  EXPECT_EQ(player.guardianData.guardianLevel, 2);
  EXPECT_EQ(OwnGuild().guildInfo.id, 0u);

  update.set_guardianlevel(3);
  player.SynchronizationServerData(update);
  const auto rise = player.TakeRise();
  ASSERT_TRUE(rise);
  EXPECT_EQ(rise->before, 1) << "nobody was told of the first one yet";
  EXPECT_FALSE(player.TakeRise());
}

TEST_F(PlayerTest, TheBagFollowsTheServer) {
  const auto stack = [](auto& list, std::uint64_t id, int tplId, std::uint32_t count) {
    Messages::Item& item = *list.Add();
    item.set_id(id);
    item.set_tplid(tplId);
    item.set_count(count);
  };
  stack(*login.mutable_itemlist(), 1, kWood, 5);
  stack(*login.mutable_itemlist(), 2, kPowerId, 60);
  stack(*login.mutable_itemlist(), 6, kUnknown, 1);
  player.EnterPlace(login);
  EXPECT_EQ(player.items.items().size(), 1u) << "energy stands apart, and nobody knows the third";
  const Weak<Item> wood = player.items.GetItemByDataId(1);

  Messages::PlayerAttrUpdate update = NoChange();
  stack(*update.mutable_itemlist(), 1, kWood, 0);      // used up
  stack(*update.mutable_itemlist(), 3, kCoinId, 250);  // new
  stack(*update.mutable_itemlist(), 4, kWood, 0);      // never there
  stack(*update.mutable_itemlist(), 5, kGuardianExpId, 10);
  stack(*update.mutable_itemlist(), 6, kUnknown, 2);
  update.add_equipitemlist()->set_tplid(kUnknown);
  struct Heard : Owner {
    std::vector<std::uint64_t> before;
    void OnExp(const LobbyViewMsg::GuardianExpGained& message) { before.push_back(message.before); }
  } heard;
  const MessageManager::Subscription exp{MessageManager::Instance(), Bind<&Heard::OnExp>(&heard)};
  player.SynchronizationServerData(update);
  EXPECT_FALSE(wood) << "whoever still holds the item learns that it is gone";
  EXPECT_EQ(player.coin(), 250u);
  EXPECT_EQ(player.items.items().size(), 2u);
  EXPECT_EQ(heard.before, std::vector<std::uint64_t>{0});
}

TEST_F(PlayerTest, HeroesWearWhatTheBagHolds) {
  const auto equip = [this](std::uint64_t id, int tplId, std::uint32_t level) -> Messages::EquipItem& {
    Messages::EquipItem& item = *login.add_equipitemlist();
    item.set_id(id);
    item.set_tplid(tplId);
    item.set_level(level);
    return item;
  };
  equip(11, kGun, 3).add_skillbookidlist(21);
  equip(12, kSword, 9);
  Messages::SkillBook& book = *login.add_skillbooklist();
  book.set_id(21);
  book.set_tplid(kBook);
  book.set_level(4);
  Messages::Hero& hero = *login.add_herolist();
  hero.set_tplid(1);
  for (const auto& [pos, id] : {std::pair{1u, 11u}, {2u, 12u}, {4u, 999u}, {5u, 0u}}) {
    Messages::Equip& worn = *hero.add_equips();
    worn.set_pos(pos);
    worn.set_id(id);
  }
  Messages::EquipPos& slot = *hero.add_equipposlist();
  slot.set_pos(1);
  slot.set_level(5);
  Messages::headPic& coat = *login.add_dresslist();
  coat.set_tplid(kCoat);
  coat.set_iswear(true);
  player.EnterPlace(login);

  const AvatarData& build = *player.playerInfo.selectAvatar();
  ASSERT_EQ(build.equipDatas.size(), 3u) << "empty slots wear nothing";
  EXPECT_EQ(build.equipDatas[0].equipLevel, 5u) << "the slot's level counts where it is higher";
  EXPECT_EQ(build.equipDatas[1].equipLevel, 9u);
  EXPECT_EQ(build.equipDatas[2].equipId, 0) << "not in the bag";
  ASSERT_EQ(build.avatarBookSkillDatas.size(), 1u);
  EXPECT_EQ(build.avatarBookSkillDatas[0].spellGroup, 77);
  EXPECT_EQ(build.avatarBookSkillDatas[0].level, 4u);
  EXPECT_EQ(build.avatarSkins, (std::vector{kCoat, 502}));
  EXPECT_EQ(player.items.GetItemByDataId(11)->LevelOn(&build), 5u);
  EXPECT_EQ(player.items.GetItemByDataId(11)->equipLevel(), 3u);

  Messages::PlayerAttrUpdate update = NoChange();
  Messages::PlayerAttrUpdate::UpdateHero& change = *update.add_updateherolist();
  change.set_tplid(1);
  Messages::Equip& worn = *change.add_equips();
  worn.set_pos(1);
  worn.set_id(11);
  Messages::headPic& paint = *update.add_adddresslist();
  paint.set_tplid(kPaint);
  paint.set_iswear(true);
  player.SynchronizationServerData(update);
  EXPECT_EQ(build.equipDatas[0].skinId, kPaint);
  update.clear_adddresslist();
  player.SynchronizationServerData(update);
  EXPECT_EQ(build.equipDatas[0].skinId, kPaint) << "a change of the hero's pieces leaves their dresses on";
  EXPECT_EQ(build.avatarBookSkillDatas.size(), 1u);
}

TEST_F(PlayerTest, GradeTasksOpenTheNextGrade) {
  const auto progress = [this](std::uint32_t task, std::uint32_t count) {
    Messages::PlayerAttrUpdate update = NoChange();
    auto& record = *update.add_guardianleveltasklist();
    record.set_taskid(task);
    record.set_curcount(count);
    player.SynchronizationServerData(update);
    return player.guardianData.CanGuardianBreakUp();
  };
  player.EnterPlace(login);
  EXPECT_FALSE(progress(6, 1)) << "done, but the other isn't";
  EXPECT_FALSE(progress(5, 9));
  EXPECT_TRUE(progress(5, 10));
}

TEST_F(PlayerTest, MarksAndChatLinesOutliveTheProcess) {
  const auto newGun = [this] {
    Messages::PlayerAttrUpdate update = NoChange();
    Messages::EquipItem& gun = *update.add_equipitemlist();
    gun.set_id(11);
    gun.set_tplid(kGun);
    return update;
  }();
  login.set_guildid(5);
  player.EnterPlace(login);
  player.SynchronizationServerData(newGun);
  const auto line = [](ChatChannel channel, std::uint64_t time, std::string content) {
    ChatItemData result;
    result.channel = channel;
    result.time = time;
    result.content = std::move(content);
    return result;
  };
  constexpr std::uint64_t kDay = 86400;
  OwnChats().Add({line(ChatChannel::World, 1, "old"), line(ChatChannel::World, 3, "newest"),
                  line(ChatChannel::World, 2, "new"), line(ChatChannel::Team, 9, "team"),
                  line(ChatChannel::Guild, 4, "guild"), line(ChatChannel::Private, 1'000'000 - 7 * kDay, "a week"),
                  line(ChatChannel::Private, 1'000'000 - 6 * kDay, "six days")});
  player.SaveRecords();
  EXPECT_EQ(OwnChats().chatItemDatas().size(), 5u) << "what isn't kept on the device isn't held, save for the team's";
  player.playerInfo.id = 10002;  // somebody else logs in, and ends the client before the game begins
  player.SaveRecords();
  EXPECT_TRUE(SaveFiles(folder.path).Load("ChatRecord", "ChatRecord_10002").IsNull());

  UserInfoManager restarted(folder.path, preferences);
  restarted.playerInfo.id = 10001;
  login.set_guildid(6);
  *login.add_equipitemlist() = newGun.equipitemlist(0);
  restarted.EnterPlace(login);
  restarted.LoadRecords();
  EXPECT_TRUE(restarted.items.GetItemByDataId(11)->isNew);
  std::vector<std::string> contents;
  for (const ChatItemData& each : OwnChats().chatItemDatas()) contents.push_back(each.content);
  EXPECT_EQ(contents, (std::vector<std::string>{"new", "newest", "six days"}));

  const SaveFiles files(folder.path);
  const JsonValue kept = files.Load("ChatRecord", "ChatRecord_10001");
  JsonValue older;  // didn't say whose guild's lines they are
  for (JsonValue each : kept.Items()) {
    each.Set("roomId", 0);
    older.Add(std::move(each));
  }
  files.Save("ChatRecord", "ChatRecord_10001", older);
  restarted.LoadRecords();
  EXPECT_TRUE(std::ranges::count(OwnChats().chatItemDatas(), "guild", &ChatItemData::content));
}

TEST_F(PlayerTest, AnApplicationToAGuildIsKnownAtTheNextLogin) {
  player.EnterPlace(login);
  OwnGuild().requestGuildIds = {102};
  player.SaveRecords();
  UserInfoManager restarted(folder.path, preferences);
  restarted.playerInfo.id = 10001;
  restarted.EnterPlace(login);
  EXPECT_EQ(OwnGuild().requestGuildIds, std::vector<std::uint64_t>{102});
  login.set_guildid(102);  // it took him meanwhile
  restarted.EnterPlace(login);
  EXPECT_TRUE(OwnGuild().requestGuildIds.empty());
}

// Each has the own line first: it comes with the reply.
TEST(ChatOrder, IsTheSameForWhoeverWritesAtOnce) {
  const auto line = [](std::uint64_t user) {
    return ChatItemData{.channel = ChatChannel::World, .userInfo = {.id = user}, .time = 7};
  };
  std::vector<ChatItemData> ann = {line(1), line(2)}, bob = {line(2), line(1)};
  for (auto* lines : {&ann, &bob}) std::ranges::stable_sort(*lines, kChatOrder);
  EXPECT_EQ(ann[0].userInfo.id, bob[0].userInfo.id);
}

TEST_F(PlayerTest, ADamagedRecordIsPutAside) {
  WriteFile(folder / "ChatRecord.json", "{\"ChatRecord_10001\":");
  const SaveFiles files(folder.path);
  files.Save("ChatRecord", "ChatRecord_10002", "new");
  EXPECT_EQ(files.Load("ChatRecord", "ChatRecord_10002").Text(), "new");
  EXPECT_EQ(ReadFile(folder / "ChatRecord.json.damaged"), "{\"ChatRecord_10001\":");
}

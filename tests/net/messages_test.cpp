#include <google/protobuf/descriptor.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <string_view>

#include "base/hash.h"
#include "config_tables.h"
#include "net/command.h"
#include "net/commands/session.h"
#include "net/known_rows.h"
#include "net/message_json.h"
#include "net/messages/records.pb.h"
#include "net/messages/session.pb.h"
#include "net/messages/shop.pb.h"
#include "net/messages/task.pb.h"

// The bytes that the game servers have always spoken: a renumbered or retyped field shows here.

namespace {
struct WireCase {
  const char* message;
  const char* json;
  const char* bytes;
  const char* alsoRead = "";  // another encoding of the same message, which peers may send
};

const WireCase kCases[] = {
    {"CreateRoomRequest", R"({"id": -1})", "08ffffffffffffffffff01"},
    {"Hero", R"({"skinIds": [1, 2, 300]})", "3a040102ac02", "3801380238ac02"},
    {"HeartBeatRequest", R"({"requestCostTime": 1.5})", "1d0000c03f"},
    {"LoginAccountResponse", R"({"logicIdList": [1, 300]})", "620301ac02", "600160ac02"},
    {"LoginAccountResponse.MyServer", R"({"role": {}})", "1200"},
    {"LoginQueueRequest", R"({"isExit": false})", ""},
    {"HeroEquipRequest", R"({"tplId": 7, "equips": [{"pos": 1, "id": 300}]})", "08071205080110ac02"},
    {"EquipLockRequest", R"({"idList": [300], "isLock": true})", "0a02ac021001"},
    {"EquipItem", R"({"id": 300, "tplId": 1001, "level": 1, "skillIds": [12, 34]})", "08ac0210e90718012a020c22",
     "08ac0210e9071801280c2822"},
    {"GuildLog", R"({"type": 3, "time": 600, "argList": ["a", ""]})", "080310d8041a01611a00"},
    {"Item", R"({"id": 7, "tplId": 200000002, "count": 150})", "0807108284af5f189601"},
    {"Rune", R"({"id": 9, "useInfo": {}})", "08091a00"},
    {"RoomInfo", R"({"port": 5055})", "20bf27"},
    {"UpdateRoomResponse", R"({"port": "5055"})", "220435303535"},
    {"MainTrialSettleRequest", R"({"id": 1, "type": 1, "subType": 4294967295})", "0801100118ffffffff0f"},
    {"GetShopInfoResponse.GroupShopItem", R"({"tplId": 7, "left_time": 3600})", "080718901c"},
    {"RogueDoSubEventRequest", R"({"action": "{}", "hp": 500, "mp": 1})", "0a027b7d10f4031801"},
    {"RogueCleanRequest", R"({"maxDps": 1234, "isWin": true})", "08d2091001"},
    {"FreeLotteryResponse", R"({"freeNextTime": 1})", "3001"},
    {"SingleLotteryResponse", R"({"isShareRarityMinimum": true})", "3001"},
    {"GetSpaceTowerInfoResponse", R"({"result": 1, "starList": [{"stageId": 101, "starList": [1, 2, 3]}]})",
     "08011a0708651203010203"},
    {"CancelOrderRequest", R"({"orderId": "4294967296"})", "088080808010"},
};

std::unique_ptr<google::protobuf::Message> NewMessage(const std::string& name) {
  const auto* type = Commands()[0].request->GetDescriptor()->file()->pool()->FindMessageTypeByName("Messages." + name);
  if (!type) return nullptr;
  return std::unique_ptr<google::protobuf::Message>(
      google::protobuf::MessageFactory::generated_factory()->GetPrototype(type)->New());
}

std::string FromHex(std::string_view digits) {
  std::string bytes;
  for (; !digits.empty(); digits.remove_prefix(2)) {
    bytes += static_cast<char>(std::stoi(std::string(digits.substr(0, 2)), nullptr, 16));
  }
  return bytes;
}

TEST(Messages, AreWrittenAndReadAsPeersExpect) {
  for (const WireCase& test : kCases) {
    SCOPED_TRACE(test.message);
    const auto message = NewMessage(test.message);
    ASSERT_TRUE(message);
    ASSERT_TRUE(ReadMessageJson(test.json, *message));
    EXPECT_EQ(Hex(message->SerializeAsString()), test.bytes);
    for (const char* bytes : {test.bytes, test.alsoRead}) {
      if (!*bytes) continue;
      ASSERT_TRUE(message->ParseFromString(FromHex(bytes)));
      EXPECT_EQ(Hex(message->SerializeAsString()), test.bytes);
    }
  }
}

TEST(MessageJson, ReadsFieldsInAnyLetterCase) {
  Messages::TrialCommon trial;
  ASSERT_TRUE(
      ReadMessageJson(R"({"SUBTYPE": 4, "WinInfoList": [{"MapIndex": 3, "isWin": true}], "unknown": {}})", trial));
  EXPECT_EQ(trial.subtype(), 4u);
  ASSERT_EQ(trial.wininfolist_size(), 1);
  EXPECT_EQ(trial.wininfolist(0).mapindex(), 3u);
  EXPECT_TRUE(trial.wininfolist(0).iswin());

  for (const char* wrong : {"", "[]", R"({"subType": "four"})", R"({"winInfoList": [5, {"mapIndex": []}]})"}) {
    EXPECT_FALSE(ReadMessageJson(wrong, trial)) << wrong;
    EXPECT_EQ(trial.subtype(), 4u);
  }
}

TEST(MessageJson, KeepsEveryKindOfFieldOnTheWayToAFileAndBack) {
  Messages::EnterPlaceResponse written;
  written.set_servertime(4102444800);
  written.set_tips(std::string("\0\xff\1", 3));
  written.set_totalrecharge(0.1f);
  written.set_name("Zo\xc3\xab \"quoted\"");
  Messages::EnterPlaceResponse read;
  ASSERT_TRUE(ReadMessageJson(WriteMessageJson(written), read));
  EXPECT_EQ(read.SerializeAsString(), written.SerializeAsString());
}

// Lists of equal records go by the table of each.
TEST(KnownRows, AreAllThatIsLeftOfAReply) {
  UseTables({{"mainRogueTask", R"({"dataList":[{"id":1}]})"}, {"soulStoryTask", R"({"dataList":[{"id":2}]})"}});
  Messages::GetMainRogueTaskResponse reply;
  for (auto* list : {reply.mutable_tasklist(), reply.mutable_storytasklist()}) {
    for (const std::uint32_t id : {1u, 2u, 3u}) list->Add()->set_tplid(id);
  }
  DropUnknownRows(reply);
  ASSERT_EQ(reply.tasklist_size(), 1);
  ASSERT_EQ(reply.storytasklist_size(), 1);
  EXPECT_EQ(reply.tasklist(0).tplid(), 1u);
  EXPECT_EQ(reply.storytasklist(0).tplid(), 2u);
  ConfigManager::Instance().SetSource({});
}

// What was drawn may be a thing, which names itself, and a change of the bag may name just its entry.
TEST(KnownRows, GoOnlyWhereARecordNamesOne) {
  UseTables({{"item", R"({"dataList":[{"id":5}]})"}, {"heroicSoul", R"({"dataList":[{"id":7}]})"}});
  Messages::TenLotteryResponse reply;
  reply.add_lottyerlist()->add_items()->set_tplid(5);
  for (const std::uint32_t servant : {7u, 99u}) {
    Messages::Lottery& draw = *reply.add_lottyerlist();
    draw.set_isservant(true);
    draw.set_tplid(servant);
  }
  auto& changes = *reply.mutable_attrupdate()->mutable_itemlist();
  changes.Add()->set_id(1);
  changes.Add()->set_tplid(99);
  DropUnknownRows(reply);
  ASSERT_EQ(reply.lottyerlist_size(), 2);
  EXPECT_EQ(reply.lottyerlist(0).items_size(), 1);
  EXPECT_EQ(reply.lottyerlist(1).tplid(), 7u);
  ASSERT_EQ(changes.size(), 1);
  EXPECT_EQ(changes[0].id(), 1u);
  ConfigManager::Instance().SetSource({});
}
}  // namespace

#include "servers/game/records.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "asking_player.h"
#include "base/files.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"

namespace {
// Whether `now` still has all that `then` says.
bool Keeps(const JsonValue& now, const JsonValue& then) {
  if (then.IsObject()) {
    return std::ranges::all_of(then.Members(), [&](const auto& each) { return Keeps(now[each.first], each.second); });
  }
  if (then.IsList()) return std::ranges::equal(now.Items(), then.Items(), &Keeps);
  return now == then;
}

JsonValue Read(const std::string& text) {
  JsonValue value;
  ReadJson(text, value);
  return value;
}

// The file holds what players kept when it was made. Only new types are added to it.
TEST(RecordsTest, RecordsOfOlderPlayersAreReadWhole) {
  const JsonValue kept = Read(*ReadFile(TEST_DATA "/kept_records.json"));
  GameRecords records;
  records.Read(kept);
  records.OpenAll();
  const JsonValue now = Read(records.Write());
  const std::vector<std::string_view> known = GameRecords::Names();
  for (const auto& [name, record] : kept.Members()) {
    EXPECT_THAT(known, testing::Contains(name)) << "no type has this name any more";
    EXPECT_TRUE(Keeps(now[name], record)) << name << " is " << WriteJson(now[name]);
  }
  for (const std::string_view name : known) {
    EXPECT_FALSE(kept[name].IsNull()) << "new, and not in the file yet: " << name << ": " << WriteJson(now[name]);
  }
}

struct OlderPlayerTest : AskingPlayer {};

TEST_F(OlderPlayerTest, WhoeverKnowsTheShopIsNotLedThereAgain) {
  const auto isKnown = [this] { return (player_.noviceflags()[0] >> 7 & 1) != 0; };
  EXPECT_EQ(Ask<EnterPlace>(), SUCCESSED);
  EXPECT_FALSE(isKnown());
  player_.mutable_noviceflags()->front() = 1 << 1;  // the lesson's number was another one
  EXPECT_EQ(Ask<EnterPlace>(), SUCCESSED);
  EXPECT_TRUE(isKnown());
}

TEST_F(OlderPlayerTest, TheHeroKnowsWhatTheGuardianHasLearnt) {
  player_.set_guardianlevel(25);  // heroes didn't learn then
  EXPECT_EQ(Ask<EnterPlace>(), SUCCESSED);
  EXPECT_EQ(player_.herolist(0).level(), 35u);
}
}  // namespace

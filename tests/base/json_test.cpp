/*
 * Reads and writes JSON through plain structs and through JsonValue. JSON_FIELDS lists the members
 * that take part, in the order they are written; Equip and Player together cover numbers, enums,
 * lists, maps, optional and owned objects, and free-form values. ReadJson returns false for text
 * that is no fitting document and leaves the object alone. A single field that doesn't fit is told
 * by its path and skipped, and the call still succeeds.
 */
#include "base/json.h"

#include <gtest/gtest.h>

#include <limits>

#include "base/fixed.h"

namespace {
enum class Slot : std::int8_t { Head = 1, Foot = 2 };

struct Equip {
  int id = 0;
  Slot slot = Slot::Head;
  // An Equip holds further ones, so reading and writing have to recurse.
  std::vector<Equip> parts;
};
JSON_FIELDS(Equip, id, slot, parts)

struct Avatar {
  // This default isn't zero, so a field left alone can be told from one that was read as zero.
  int level = 7;
};

struct Player : Avatar {
  std::string name = "nobody";
  std::int64_t account = 0;
  std::uint64_t mask = 0;
  float speed = 1;
  double rate = 0;
  Fixed place;
  bool ready = false;
  std::vector<Equip> equips;
  std::optional<Equip> pet;
  std::unique_ptr<Player> partner;
  std::map<int, std::vector<int>> slots;
  std::map<std::string, int> marks;
  JsonValue extra;
};
// The inherited level is listed like Player's own members.
JSON_FIELDS(Player, level, name, account, mask, speed, rate, place, ready, equips, pet, partner, slots, marks, extra)

JsonValue Parse(std::string_view text) {
  JsonValue value;
  std::string errors;
  EXPECT_TRUE(ReadJson(text, value, &errors)) << errors;
  return value;
}
}  // namespace

TEST(Json, WhatWasWrittenReadsBack) {
  Player player;
  player.level = -3;
  player.name = "护甲 \"A\\B\"\n\x01 \x7f";
  player.account = std::numeric_limits<std::int64_t>::min();
  // 2^64 - 1 is no exact double, so it survives only if whole numbers keep their own path.
  player.mask = std::numeric_limits<std::uint64_t>::max();
  player.speed = 0.1f;
  player.rate = 1e-300;
  // An odd raw value uses all 32 binary places, so the text has to be exact to the last bit.
  player.place = Fixed::FromRaw(-287762817);
  player.equips = {{1, Slot::Foot, {{2, Slot::Head, {}}}}, {}};
  player.pet = Equip{5, Slot::Head, {}};
  player.partner = std::make_unique<Player>();
  player.slots = {{-1, {1, 2}}, {7, {}}};
  player.marks = {{"a\"b", 1}};
  player.extra = JsonValue::Object{{"list", JsonValue::List{1, "two", nullptr, true, 2.5}}};

  const std::string text = WriteJson(player);
  Player back;
  std::string errors;
  ASSERT_TRUE(ReadJson(text, back, &errors));
  EXPECT_EQ(errors, "");
  // Equal texts also cover what isn't compared one by one below, such as the other fields of
  // partner.
  EXPECT_EQ(WriteJson(back), text);
  EXPECT_EQ(back.level, -3);
  EXPECT_EQ(back.name, player.name);
  EXPECT_EQ(back.account, player.account);
  EXPECT_EQ(back.mask, player.mask);
  EXPECT_EQ(back.speed, player.speed);
  EXPECT_EQ(back.rate, player.rate);
  EXPECT_EQ(back.place, player.place);
  EXPECT_EQ(back.equips[0].parts[0].id, 2);
  EXPECT_EQ(back.pet->id, 5);
  EXPECT_EQ(back.partner->name, "nobody");
  EXPECT_EQ(back.slots, player.slots);
  EXPECT_EQ(back.marks, player.marks);
  EXPECT_EQ(back.extra, player.extra);
}

TEST(Json, WritesFieldsInOrderWithoutWhiteSpaceAndEmptyOptions) {
  EXPECT_EQ(WriteJson(Equip{3, Slot::Foot, {{}}}), R"({"id":3,"slot":2,"parts":[{"id":0,"slot":1,"parts":[]}]})");
  // JSON has no infinity, so null takes its place.
  EXPECT_EQ(WriteJson(std::vector<float>{5, 0.5f, std::numeric_limits<float>::infinity()}), "[5,0.5,null]");
  // In a list the empty option has to be written, or the items after it would move up.
  EXPECT_EQ(WriteJson(std::vector<std::optional<int>>{1, std::nullopt}), "[1,null]");
  // The two bytes begin a three-byte character that never ends; each becomes U+FFFD, which is EF
  // BF BD in UTF-8.
  EXPECT_EQ(WriteJson(std::string("cut \xe6\x8a")), "\"cut \xef\xbf\xbd\xef\xbf\xbd\"");
}

TEST(Json, AbsentNullAndUnknownKeysLeaveTheDefaults) {
  Player player;
  // What the object held before doesn't survive a successful read: level is absent from the text
  // and goes back to 7, not 99.
  player.level = 99;
  player.equips.resize(3);
  std::string errors;
  // Keys are compared with their case by default, so "Speed" is just another unknown key.
  ASSERT_TRUE(ReadJson(R"({"unknown":{"name":[1]},"name":null,"Speed":5,"ready":true})", player, &errors));
  EXPECT_EQ(errors, "");
  EXPECT_EQ(player.level, 7);
  EXPECT_EQ(player.name, "nobody");
  EXPECT_EQ(player.speed, 1);
  EXPECT_TRUE(player.ready);
  EXPECT_TRUE(player.equips.empty());

  ASSERT_TRUE(ReadJson(R"({"LEVEL":5,"readY":true})", player, nullptr, JsonKeys::AnyCase));
  EXPECT_EQ(player.level, 5);
  EXPECT_TRUE(player.ready);
}

TEST(Json, AMisfitIsToldByPathAndLeavesItsFieldAlone) {
  // 2147483648 is one above the highest int. The key 4294967296 is 2^32, which would turn into 0
  // if it were simply cut to 32 bits.
  const struct {
    const char* text;
    const char* error;
  } cases[] = {
      {R"({"level":"5"})", "level: expected a whole number in its range, found a text"},
      {R"({"level":2147483648})", "level: expected a whole number in its range, found a number"},
      {R"({"level":7.5})", "level: expected a whole number in its range, found a number"},
      {R"({"mask":-1})", "mask: expected a whole number in its range, found a number"},
      {R"({"name":5})", "name: expected a text, found a number"},
      {R"({"ready":1})", "ready: expected true or false, found a number"},
      {R"({"equips":{}})", "equips: expected a list, found an object"},
      {R"({"equips":[{},{"parts":[{"id":[]}]}]})",
       "equips[1].parts[0].id: expected a whole number in its range, found a list"},
      {R"({"pet":[1]})", "pet: expected an object, found a list"},
      {R"({"slots":{"x":[1]}})", "slots.x: the key is no whole number in its range"},
      {R"({"slots":{"4294967296":[1]}})", "slots.4294967296: the key is no whole number in its range"},
  };
  for (const auto& [text, error] : cases) {
    Player player;
    std::string errors;
    EXPECT_TRUE(ReadJson(text, player, &errors)) << text;
    EXPECT_EQ(errors, error);
    EXPECT_EQ(player.level, 7);
    EXPECT_EQ(player.name, "nobody");
    // A misfit leaves no half-made pet and no entry for the bad key.
    EXPECT_FALSE(player.pet);
    EXPECT_TRUE(player.slots.empty());
  }
}

TEST(Json, WhatIsNoSuchDocumentLeavesTheObjectAlone) {
  // A list is no Player anyway; the point is that 5000 levels end in an error and don't exhaust
  // the stack.
  const std::string deep = std::string(5000, '[') + std::string(5000, ']');
  const char* cases[] = {"",          "{", R"({"level":5)", R"({"level":5}})", R"({"level":5,"x":tru})",
                         "[]",        "5", "null",          R"({"name":"cut)", "{\"name\":\"\xe6\"}",
                         deep.c_str()};
  for (const char* text : cases) {
    Player player;
    player.level = 99;
    std::string errors;
    EXPECT_FALSE(ReadJson(text, player, &errors)) << text;
    EXPECT_NE(errors, "") << text;
    // Three of the texts have a good level 5 ahead of the damage. Neither that nor the default 7
    // may have reached the object.
    EXPECT_EQ(player.level, 99) << text;
  }
}

TEST(JsonValue, ReadsOddDocumentsWithoutFailing) {
  const JsonValue value = Parse(
      R"({"big":9223372036854775807,"huge":18446744073709551615,"half":2.5,"whole":3.0,"a":[{"b":"text"}],"a2":null})");
  EXPECT_EQ(value["big"].Int(), 9223372036854775807);
  EXPECT_EQ(value["huge"].UInt(), 18446744073709551615u);
  // The number is above the highest signed value, so Int gives the fallback. The same goes for
  // 2.5, while 3.0 counts as whole.
  EXPECT_EQ(value["huge"].Int(-1), -1);
  EXPECT_EQ(value["half"].Int(-1), -1);
  EXPECT_EQ(value["half"].Number(), 2.5);
  EXPECT_EQ(value["whole"].Int(), 3);
  EXPECT_EQ(value["a"][0]["b"].Text(), "text");
  // An index past the end, a key of nothing and a negative index each lead to an empty value, so a
  // chain needs no checks in between.
  EXPECT_EQ(value["a"][7]["b"][-1].Text(), "");
  EXPECT_EQ(value["a"]["b"].Int(4), 4);
  EXPECT_TRUE(value["a2"].IsNull());
  EXPECT_TRUE(value["none"].Items().empty());
  EXPECT_EQ(WriteJson(value).substr(0, 61), R"({"big":9223372036854775807,"huge":18446744073709551615,"half")");
}

TEST(JsonValue, IsBuiltInOrderAndReadAsATypedObject) {
  JsonValue value;
  value.Set("slot", 2);
  value.Set("id", 1);
  // Setting a key again replaces its value in place, so slot stays ahead of id.
  value.Set("slot", 1u);
  // Set hands back the stored value, so Add works on the member itself.
  value.Set("parts", {}).Add(JsonValue::Object{{"id", 5}});
  EXPECT_EQ(WriteJson(value), R"({"slot":1,"id":1,"parts":[{"id":5}]})");
  // slot was set from an unsigned number and id from a signed one, which must make no difference
  // after parsing.
  EXPECT_EQ(value, Parse(WriteJson(value)));

  Equip equip;
  ASSERT_TRUE(ReadJson(value, equip));
  EXPECT_EQ(equip.parts[0].id, 5);
}

TEST(JsonValue, RefusesEndlessNesting) {
  JsonValue value;
  std::string errors;
  // The text is balanced and a JsonValue may be a list, so only the depth of 900 can be the
  // reason.
  EXPECT_FALSE(ReadJson(std::string(900, '[') + std::string(900, ']'), value, &errors));
}

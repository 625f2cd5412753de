#include "config/cells.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <vector>

namespace {
using testing::ElementsAre;

template <class List>
auto Values(const List& list) {
  std::vector<std::decay_t<decltype(*list.begin())>> values;
  for (const auto& value : list) values.push_back(value);
  return values;
}

TEST(Cells, ListsKeepEveryPlace) {
  EXPECT_THAT(Values(IntList("1,-2,3")), ElementsAre(1, -2, 3));
  EXPECT_THAT(Values(IntList("7")), ElementsAre(7));
  EXPECT_THAT(Values(IntList("1,,2,")), ElementsAre(1, 0, 2, 0));
  EXPECT_TRUE(IntList("").empty());
  EXPECT_TRUE(Values(IntList(std::string_view())).empty());
  EXPECT_EQ(IntList("4,5").size(), 2);
  EXPECT_EQ(IntList("4,5")[1], 5);
  EXPECT_EQ(IntList("4,5")[2], 0);
  EXPECT_TRUE(IntList("4,5").Contains(5));
}

TEST(Cells, ListsNest) {
  std::vector<std::vector<int>> groups;
  for (const AttrList& group : FixedAttrs("1,10,0|2,20,5&3,30,0")) {
    groups.emplace_back();
    for (const AttrEntry& entry : group) groups.back().push_back(entry.value);
  }
  EXPECT_THAT(groups, ElementsAre(ElementsAre(10, 20), ElementsAre(30)));
  EXPECT_THAT(Values(ItemList("200000001,5000000000|5,1")),
              ElementsAre(ItemCount{200000001, 5000000000}, ItemCount{5, 1}));
}

TEST(Cells, RecordsHaveTheirReaders) {
  EXPECT_EQ(MonsterAbility("1,2,3|4,5,6|1,7,8", 1), (MonsterLevel{7, 8}));
  EXPECT_EQ(MonsterAbility("1,2,3", 2), (MonsterLevel{1, 1}));
  EXPECT_TRUE(MainLinePosition("2,1") > MainLinePosition("1,9"));
  EXPECT_TRUE(MainLinePosition("2,1") <= MainLinePosition("2,1"));
  EXPECT_EQ(MainLinePosition("2,13").Value(), 2013);
  const TaskArg task = ReadTaskArg("12|3,40");
  EXPECT_EQ(task.condition, 12);
  EXPECT_THAT(Values(task.parameters), ElementsAre("3", "40"));
  EXPECT_THAT(ReadPicturePlace("1,2.5,-3|0.5").position, ElementsAre(1, 2.5, -3));
  EXPECT_THAT(ReadPicturePlace("1,2,3|0.5").scale, ElementsAre(0.5, 0.5, 1));
  EXPECT_THAT(ReadPicturePlace("1,2,3|1,2,3").scale, ElementsAre(1, 2, 3));
}

TEST(Cells, WhatIsNoNumberThrows) {
  for (const char* cell : {"x", "1x", "1,2", " 1", "99999999999"}) EXPECT_THROW(Int(cell), CellError) << cell;
  EXPECT_EQ(Int(""), 0);
  EXPECT_EQ(Number("-0.25"), -0.25);
}
}  // namespace

#include "config/server_list.h"

#include <gtest/gtest.h>

TEST(ServerList, TellsWhereToLogIn) {
  ServerInfoList list;
  list.infos.resize(1);
  list.infos[0].loginInfos = {
      {.id = 1, .timezones = {"Asia"}}, {.id = 2, .timezones = {"Europe", "7"}}, {.id = 3, .timezones = {"7"}}};
  const auto read = ReadServerList(WriteServerList(list));
  ASSERT_TRUE(read);
  EXPECT_EQ(read->infos[0].GetLoginInfoByAppId("7").id, 2);
  EXPECT_EQ(read->infos[0].GetLoginInfoByAppId("nowhere").id, 1);

  list.infos[0].loginInfos.clear();
  EXPECT_FALSE(ReadServerList(WriteServerList(list)));
  EXPECT_FALSE(ReadServerList("<html>not found</html>"));
  EXPECT_FALSE(ReadServerList(""));
}

/*
 * Checks that the IPv4 address reported for this device is text that inet_pton can parse.
 */
#include "base/device_address.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>

TEST(DeviceAddress, IsOneOfThisMachine) {
  in_addr address;
  EXPECT_EQ(inet_pton(AF_INET, IPManager::GetIP(ADDRESSFAM::IPv4).c_str(), &address), 1);
}

/*
 * Checks digests and Base64 text against known results.
 */
#include "base/hash.h"

#include <gtest/gtest.h>

TEST(Hash, GivesTheKnownDigests) {
  EXPECT_EQ(Hex(Md5("")), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(Hex(Md5("abc")), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(Hex(HmacSha1("Jefe", "what do ya want for nothing?")), "effcdf6ae5eb2fa2d27416d5f184df9c259a7c79");
}

TEST(Base64, PadsTheLastDigits) {
  // Three bytes make four digits, so one byte needs two padding signs and two bytes need one.
  const std::string texts[][2] = {
      {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {std::string("\0\xff", 2), "AP8="}};
  for (const auto& [bytes, text] : texts) EXPECT_EQ(ToBase64(bytes), text);
}

#include "config/black_tortoise.h"

#include <gtest/gtest.h>

namespace {
// The published vector of the cipher: words of zeroes under a key of zeroes.
TEST(BlackTortoise, EnciphersWholeBlocksOnly) {
  const std::string text = std::string(8, '\0') + "tail";
  const std::string bytes = BlackTortoise::StrEncryptToBytes(text, {});
  EXPECT_EQ(bytes, "\x41\xea\x3a\x0a\x94\xba\xa9\x40tail");
  EXPECT_EQ(BlackTortoise::ByteDecrypt(bytes, {}), text);
}

TEST(BlackTortoise, GivesBackEveryLength) {
  std::string text;
  for (int length = 0; length < 300; ++length) {
    const std::string bytes = BlackTortoise::StrEncryptToBytes(text);
    EXPECT_EQ(bytes == text, length < 8) << length;
    EXPECT_EQ(BlackTortoise::ByteDecrypt(bytes), text) << length;
    text += static_cast<char>('a' + length % 26);
  }
}

TEST(BlackTortoise, DamageCostsOnlyItsCharacters) {
  EXPECT_EQ(BlackTortoise::ByteDecrypt("a\xE7\x99 b\xFF"), "a\uFFFD\uFFFD b\uFFFD");
  EXPECT_EQ(BlackTortoise::ByteDecrypt("登\xE5\x80é"), "登\uFFFD\uFFFDé");
}

TEST(BlackTortoise, ScramblesInPlace) {
  std::string bytes = "abc";
  BlackTortoise::XOREncrypt(bytes, 0x81);
  EXPECT_NE(bytes, "abc");
  BlackTortoise::XOREncrypt(bytes, 0x81);
  EXPECT_EQ(bytes, "abc");
}
}  // namespace

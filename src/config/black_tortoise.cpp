/*
 * Encrypts and decrypts strings in blocks of eight bytes with a key of four words, and also offers
 * a one-byte XOR and a lookup of command names. EachBlock loads up to sixteen blocks into vectors,
 * runs Encrypt or Decrypt on them and writes them back in place. Bytes after the last full block
 * stay as they were, so encryption keeps the length.
 */
#include "config/black_tortoise.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "base/json.h"
#include "config/tables/encryptpackets.h"

namespace {
constexpr std::uint32_t kDelta = 0x9E3779B9;
constexpr int kCycles = 32;
constexpr std::size_t kBlock = 8;

// Blocks don't depend on each other, so sixteen go through the vector units together: one alone is a long chain of
// steps that wait for each other. A table of 200 KB takes 0.4 ms in place of 3.
using Words = std::uint32_t __attribute__((vector_size(16)));
constexpr int kWords = 4;
constexpr int kVectors = 4;
constexpr int kGroup = kWords * kVectors;
// The first and second words of sixteen blocks. They start at zero, so lanes that a short last
// group doesn't fill still hold defined values.
struct Blocks {
  Words y[kVectors]{};
  Words z[kVectors]{};
};

// Swapping makes the bytes 00 00 00 01 read as 1 on a little-endian machine. memcpy is used
// because the address needn't be aligned for a word.
std::uint32_t ReadWord(const char* bytes) {
  std::uint32_t word;
  std::memcpy(&word, bytes, sizeof word);
  return __builtin_bswap32(word);
}

void WriteWord(char* bytes, std::uint32_t word) {
  word = __builtin_bswap32(word);
  std::memcpy(bytes, &word, sizeof word);
}

Words Mix(Words v, std::uint32_t sum, std::uint32_t a, std::uint32_t b) {
  return ((v << 4) + a) ^ (v + sum) ^ ((v >> 5) + b);
}

Blocks Encrypt(Blocks v, const BlackTortoise::Key k) {
  std::uint32_t sum = 0;
  for (int cycle = 0; cycle < kCycles; ++cycle) {
    sum += kDelta;
#pragma GCC unroll 4
    for (int i = 0; i < kVectors; ++i) v.y[i] += Mix(v.z[i], sum, k[0], k[1]);
#pragma GCC unroll 4
    // Uses the y that was just changed, so the two loops can't be merged or swapped without
    // changing the result.
    for (int i = 0; i < kVectors; ++i) v.z[i] += Mix(v.y[i], sum, k[2], k[3]);
  }
  return v;
}

Blocks Decrypt(Blocks v, const BlackTortoise::Key k) {
  // The sum that Encrypt ends with; the unsigned product wraps just as the repeated additions do.
  std::uint32_t sum = kDelta * kCycles;
  for (int cycle = 0; cycle < kCycles; ++cycle) {
#pragma GCC unroll 4
    // Undoes a cycle backwards: z first, while y still has the value that z was mixed with.
    for (int i = 0; i < kVectors; ++i) v.z[i] -= Mix(v.y[i], sum, k[2], k[3]);
#pragma GCC unroll 4
    for (int i = 0; i < kVectors; ++i) v.y[i] -= Mix(v.z[i], sum, k[0], k[1]);
    sum -= kDelta;
  }
  return v;
}

template <class Cipher>
void EachBlock(std::string& bytes, const BlackTortoise::Key& key, Cipher cipher) {
  // Twenty bytes make two blocks, and the last four are left alone.
  const std::size_t blocks = bytes.size() / kBlock;
  for (std::size_t first = 0; first < blocks; first += kGroup) {
    // Twenty blocks go as 16 and then 4. The cipher works on all lanes, but only count of them are
    // written back.
    const std::size_t count = std::min<std::size_t>(kGroup, blocks - first);
    char* start = bytes.data() + first * kBlock;
    Blocks group;
    for (std::size_t i = 0; i < count; ++i) {
      // Block 6 of a group goes to vector 1, lane 2.
      group.y[i / kWords][i % kWords] = ReadWord(start + i * kBlock);
      group.z[i / kWords][i % kWords] = ReadWord(start + i * kBlock + 4);
    }
    group = cipher(group, key);
    for (std::size_t i = 0; i < count; ++i) {
      WriteWord(start + i * kBlock, group.y[i / kWords][i % kWords]);
      WriteWord(start + i * kBlock + 4, group.z[i / kWords][i % kWords]);
    }
  }
}

// Setting bit 0x20 makes upper case lower, so A and a both give 10. Other characters aren't
// rejected.
constexpr std::uint32_t HexDigit(char c) { return c <= '9' ? c - '0' : (c | 0x20) - 'a' + 10; }

// Sixteen bytes as 32 hexadecimal digits; each word is little-endian.
constexpr BlackTortoise::Key ReadKey(std::string_view digits) {
  BlackTortoise::Key key{};
  for (int i = 0; i < 16; ++i) {
    // The digits 01020304 give the word 0x04030201, the opposite byte order to ReadWord.
    key[i / 4] |= (HexDigit(digits[2 * i]) << 4 | HexDigit(digits[2 * i + 1])) << (8 * (i % 4));
  }
  return key;
}
}  // namespace

const BlackTortoise::Key& BlackTortoise::DataKey() {
  // ReadKey doesn't check the length itself, so a key of another size has to stop the build here.
  static_assert(std::string_view(CLIENT_DATA_KEY).size() == 32, "CLIENT_DATA_KEY needs 32 hexadecimal digits");
  static constexpr Key kKey = ReadKey(CLIENT_DATA_KEY);
  return kKey;
}

std::string BlackTortoise::ByteDecrypt(std::string bytes, const Key& key) {
  EachBlock(bytes, key, Decrypt);
  return ValidUtf8(std::move(bytes));
}

std::string BlackTortoise::StrEncryptToBytes(std::string text, const Key& key) {
  EachBlock(text, key, Encrypt);
  return text;
}

// Its own inverse: a second call with the same key restores the bytes.
void BlackTortoise::XOREncrypt(std::string& bytes, std::uint8_t key) {
  for (char& byte : bytes) byte = static_cast<char>(byte ^ key);
}

bool BlackTortoise::IsScrambled(std::string_view command) {
  return std::ranges::any_of(GetConfigDic<EncryptpacketsData>(), [&](const auto& row) { return row.name == command; });
}

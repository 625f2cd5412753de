#include "config/black_tortoise.h"

#include <cstddef>
#include <cstring>

namespace {
constexpr std::uint32_t kDelta = 0x9E3779B9;
constexpr int kCycles = 32;
constexpr std::size_t kBlock = 8;

// Blocks don't depend on each other. Sixteen at once keep the vector units busy, since one alone is a long chain of
// steps that wait for each other; a table of 200 KB takes 0.4 ms in place of 3.
constexpr int kLanes = 16;
struct Lanes {
  std::uint32_t y[kLanes];
  std::uint32_t z[kLanes];
};

std::uint32_t ReadWord(const char* bytes) {
  std::uint32_t word;
  std::memcpy(&word, bytes, sizeof word);
  return __builtin_bswap32(word);
}

void WriteWord(char* bytes, std::uint32_t word) {
  word = __builtin_bswap32(word);
  std::memcpy(bytes, &word, sizeof word);
}

void Encrypt(Lanes& v, const BlackTortoise::Key& k) {
  std::uint32_t sum = 0;
  for (int cycle = 0; cycle < kCycles; ++cycle) {
    sum += kDelta;
    for (int i = 0; i < kLanes; ++i) v.y[i] += ((v.z[i] << 4) + k[0]) ^ (v.z[i] + sum) ^ ((v.z[i] >> 5) + k[1]);
    for (int i = 0; i < kLanes; ++i) v.z[i] += ((v.y[i] << 4) + k[2]) ^ (v.y[i] + sum) ^ ((v.y[i] >> 5) + k[3]);
  }
}

void Decrypt(Lanes& v, const BlackTortoise::Key& k) {
  std::uint32_t sum = kDelta * kCycles;
  for (int cycle = 0; cycle < kCycles; ++cycle) {
    for (int i = 0; i < kLanes; ++i) v.z[i] -= ((v.y[i] << 4) + k[2]) ^ (v.y[i] + sum) ^ ((v.y[i] >> 5) + k[3]);
    for (int i = 0; i < kLanes; ++i) v.y[i] -= ((v.z[i] << 4) + k[0]) ^ (v.z[i] + sum) ^ ((v.z[i] >> 5) + k[1]);
    sum -= kDelta;
  }
}

template <class Cipher>
std::string EachBlock(std::string_view bytes, const BlackTortoise::Key& key, Cipher cipher) {
  std::string result(bytes);
  const std::size_t blocks = bytes.size() / kBlock;
  for (std::size_t first = 0; first < blocks; first += kLanes) {
    const std::size_t count = std::min<std::size_t>(kLanes, blocks - first);
    char* start = result.data() + first * kBlock;
    Lanes lanes{};
    for (std::size_t i = 0; i < count; ++i) {
      lanes.y[i] = ReadWord(start + i * kBlock);
      lanes.z[i] = ReadWord(start + i * kBlock + 4);
    }
    cipher(lanes, key);
    for (std::size_t i = 0; i < count; ++i) {
      WriteWord(start + i * kBlock, lanes.y[i]);
      WriteWord(start + i * kBlock + 4, lanes.z[i]);
    }
  }
  return result;
}

constexpr std::uint32_t HexDigit(char c) { return c <= '9' ? c - '0' : (c | 0x20) - 'a' + 10; }

// Sixteen bytes as 32 hexadecimal digits; each word is little-endian.
constexpr BlackTortoise::Key ReadKey(std::string_view digits) {
  BlackTortoise::Key key{};
  for (int i = 0; i < 16; ++i) {
    key[i / 4] |= (HexDigit(digits[2 * i]) << 4 | HexDigit(digits[2 * i + 1])) << (8 * (i % 4));
  }
  return key;
}
}  // namespace

const BlackTortoise::Key& BlackTortoise::DataKey() {
  static_assert(std::string_view(CLIENT_DATA_KEY).size() == 32, "CLIENT_DATA_KEY needs 32 hexadecimal digits");
  static constexpr Key kKey = ReadKey(CLIENT_DATA_KEY);
  return kKey;
}

std::string BlackTortoise::ByteDecrypt(std::string_view bytes, const Key& key) {
  return EachBlock(bytes, key, Decrypt);
}

std::string BlackTortoise::StrEncryptToBytes(std::string_view text, const Key& key) {
  return EachBlock(text, key, Encrypt);
}

void BlackTortoise::XOREncrypt(std::string& bytes, std::uint8_t key) {
  for (char& byte : bytes) byte = static_cast<char>(byte ^ key);
}

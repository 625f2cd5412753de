/*
 * Computes MD5 and HMAC-SHA1 digests with OpenSSL and writes bytes as hex or Base64. Digests are
 * raw bytes in a std::string, zeros included, and need Hex or ToBase64 to become readable. No
 * state is kept between calls, and a digest that the library refuses ends in a std::runtime_error.
 */
#include "base/hash.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <algorithm>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <vector>

namespace {
std::string Digest(const EVP_MD* kind, std::string_view bytes) {
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned int size = 0;
  if (!EVP_Digest(bytes.data(), bytes.size(), digest, &size, kind, nullptr)) throw std::runtime_error("no such digest");
  return {reinterpret_cast<const char*>(digest), size};
}

const unsigned char* Unsigned(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }
unsigned char* Unsigned(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }
}  // namespace

std::string Md5(std::string_view bytes) { return Digest(EVP_md5(), bytes); }

std::string Md5OfFile(const std::string& path) {
  const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
  // Carries a failure to the single throw at the end; the && keeps a null or failed context from
  // being used.
  bool isFine = context && EVP_DigestInit_ex(context.get(), EVP_md5(), nullptr);
  std::ifstream file(path, std::ios::binary);
  std::vector<char> piece(1 << 16);
  // The last read comes up short and ends the loop, but gcount still tells its bytes, so they are
  // added first. A file that can't be opened gives the digest of no bytes.
  do {
    file.read(piece.data(), std::streamsize(piece.size()));
    isFine = isFine && EVP_DigestUpdate(context.get(), piece.data(), std::size_t(file.gcount()));
  } while (file);
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned int size = 0;
  if (!isFine || !EVP_DigestFinal_ex(context.get(), digest, &size)) throw std::runtime_error("no such digest");
  return {reinterpret_cast<const char*>(digest), size};
}

std::string HmacSha1(std::string_view key, std::string_view bytes) {
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned int size = 0;
  if (!HMAC(EVP_sha1(), key.data(), static_cast<int>(key.size()), Unsigned(bytes), bytes.size(), digest, &size)) {
    throw std::runtime_error("no such digest");
  }
  return {reinterpret_cast<const char*>(digest), size};
}

std::string Hex(std::string_view bytes) {
  std::string text;
  text.reserve(2 * bytes.size());
  for (const unsigned char byte : bytes) {
    // High half first: 0x2f becomes "2f".
    text += "0123456789abcdef"[byte >> 4];
    text += "0123456789abcdef"[byte & 15];
  }
  return text;
}

std::string ToBase64(std::string_view bytes) {
  // Four characters for each three bytes begun: 4 bytes need (4 + 2) / 3 * 4 = 8, and one more for
  // the zero, which the resize cuts off.
  std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');  // the library ends it with a zero
  text.resize(
      static_cast<std::size_t>(EVP_EncodeBlock(Unsigned(text), Unsigned(bytes), static_cast<int>(bytes.size()))));
  return text;
}

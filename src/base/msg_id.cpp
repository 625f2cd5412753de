#include "base/msg_id.h"

#include <deque>
#include <mutex>
#include <stdexcept>
#include <string>
#include <unordered_map>

#include "base/msg_type.h"

namespace {
// All texts that ever named a message. Data may be loaded on any thread, hence the lock.
struct MsgTexts {
  MsgTexts() {
    for (const std::string_view text : MsgType::kTexts) Add(text);
  }

  std::uint16_t Add(std::string_view text) {
    if (const auto known = numbers.find(text); known != numbers.end()) return known->second;
    if (texts.size() > UINT16_MAX) throw std::length_error("too many different messages");
    const auto number = static_cast<std::uint16_t>(texts.size());
    numbers.emplace(texts.emplace_back(text), number);
    return number;
  }

  std::mutex mutex;
  std::deque<std::string> texts;  // by number; a deque, for its texts stay in place
  std::unordered_map<std::string_view, std::uint16_t> numbers;
};

MsgTexts& Texts() {
  static MsgTexts& texts = *new MsgTexts;
  return texts;
}

}  // namespace

MsgId::MsgId(std::string_view text) {
  const std::scoped_lock lock(Texts().mutex);
  number_ = Texts().Add(text);
}

std::string_view MsgId::Text() const {
  const std::scoped_lock lock(Texts().mutex);
  return Texts().texts[number_];
}

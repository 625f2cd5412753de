#include "base/msg_id.h"

#include <mutex>
#include <span>
#include <stdexcept>
#include <string>
#include <unordered_map>

std::span<const std::string_view> ListedMessages();  // generated from bus_messages.txt

namespace {
// All texts that ever named a message, by number. Data may be loaded on any thread, hence the lock.
struct MsgTexts {
  MsgTexts() {
    texts.emplace(0, "");
    for (const std::string_view text : ListedMessages()) texts.emplace(MsgId::Listed(text).Number(), text);
  }

  std::mutex mutex;
  std::unordered_map<std::uint64_t, std::string> texts;  // they stay in place
};

MsgTexts& Texts() {
  static MsgTexts& texts = *new MsgTexts;
  return texts;
}

}  // namespace

MsgId::MsgId(std::string_view text) : number_(NumberOf(text)) {
  const std::scoped_lock lock(Texts().mutex);
  const auto& known = Texts().texts.try_emplace(number_, text).first->second;
  if (known != text) throw std::logic_error("these messages have the same number: " + known + ", " + std::string(text));
}

std::string_view MsgId::Text() const {
  const std::scoped_lock lock(Texts().mutex);
  return Texts().texts.at(number_);
}

#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/common/date_time.h"
#include "player/item.h"

namespace Messages {
class Mail;
}

// A mail as the server wrote it, in the player's language.
struct MailInfo : Owner {
  explicit MailInfo(const Messages::Mail& record);

  std::uint64_t dataId = 0;
  std::int32_t tplId = 0;  // its row of the mail table
  DateTime time, pastTime;
  std::string title, content, senderName;
  std::vector<Item> itemList;  // what comes with it, by template id
  bool hasRead = false;        // and what came with it was collected
};

using MailList = std::vector<std::unique_ptr<MailInfo>>;
void SortMails(MailList& mails);  // unread before read, then the latest first
MailList& OwnMails();             // empty after a login; the mail screen fetches them

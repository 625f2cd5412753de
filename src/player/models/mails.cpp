/*
 * Builds a mail from the server's record, with its two lists of attachments merged into one, and
 * sorts lists of mails.
 */
#include "player/models/mails.h"

#include <algorithm>

#include "core/common/time_manager.h"
#include "net/messages/records.pb.h"
#include "player/rules/rewards.h"
#include "player/rules/sort_orders.h"

MailInfo::MailInfo(const Messages::Mail& record)
    : dataId(record.dataid()),
      tplId(record.tplid()),
      time(TimeManager::Instance().GetTime(static_cast<std::int64_t>(record.sendtime()))),
      pastTime(TimeManager::Instance().GetTime(static_cast<std::int64_t>(record.expiretime()))),
      title(record.title()),
      content(record.content()),
      senderName(record.sendername()),
      hasRead(record.isread()) {
  // Both lists have to be in before the sort, so that equipment and other items are ordered
  // together.
  AddKnown(itemList, record.equipitemlist());
  AddKnown(itemList, record.itemlist());
  std::ranges::stable_sort(itemList, kMailItemOrder);
}

// Only the owning pointers move, so a MailInfo keeps its address.
void SortMails(MailList& mails) { std::ranges::stable_sort(mails, kMailOrder); }

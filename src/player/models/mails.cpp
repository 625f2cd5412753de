#include "player/models/mails.h"

#include <algorithm>
#include <tuple>

#include "core/common/time_manager.h"
#include "net/messages/records.pb.h"

MailInfo::MailInfo(const Messages::Mail& record)
    : dataId(record.dataid()),
      tplId(record.tplid()),
      time(TimeManager::Instance().GetTime(static_cast<std::int64_t>(record.sendtime()))),
      pastTime(TimeManager::Instance().GetTime(static_cast<std::int64_t>(record.expiretime()))),
      title(record.title()),
      content(record.content()),
      senderName(record.sendername()),
      hasRead(record.isread()) {
  for (const Messages::EquipItem& equip : record.equipitemlist()) itemList.emplace_back(equip);
  for (const Messages::Item& item : record.itemlist()) itemList.emplace_back(item);
  std::ranges::stable_sort(itemList, {}, &Item::tplId);
}

void SortMails(MailList& mails) {
  std::ranges::sort(mails, {}, [](const std::unique_ptr<MailInfo>& mail) {
    return std::tuple(mail->hasRead, -mail->time.seconds, mail->dataId);
  });
}

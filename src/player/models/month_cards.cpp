/*
 * Merges the server's card records into a list that is searched by template id; a card that was
 * never reported counts as not open.
 */
#include "player/models/month_cards.h"

#include <algorithm>

#include "net/messages/records.pb.h"

void MonthCardModule::UpdateDatas(const Records& records) {
  for (const Messages::DaysCard& record : records) {
    const auto card = std::ranges::find(monthCardDatas, record.tplid(), &MonthCardData::tplId);
    if (card != monthCardDatas.end()) {
      card->isOpen = record.isopen();
    } else {
      // Added only when the id is new, so a repeated record updates its entry instead.
      monthCardDatas.push_back({record.tplid(), record.isopen()});
    }
  }
}

bool MonthCardModule::IsMonthCardOpen(int tplId) const {
  const auto card = std::ranges::find(monthCardDatas, tplId, &MonthCardData::tplId);
  return card != monthCardDatas.end() && card->isOpen;
}

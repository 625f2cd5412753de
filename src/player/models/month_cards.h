#pragma once
#include <cstdint>
#include <vector>

#include <google/protobuf/repeated_field.h>

namespace Messages {
class DaysCard;
}

// The cards that bring something each day while they last.
struct MonthCardModule {
  using Records = google::protobuf::RepeatedPtrField<Messages::DaysCard>;
  struct MonthCardData {
    std::int32_t tplId = 0;
    bool isOpen = false;
  };

  std::vector<MonthCardData> monthCardDatas;

  void UpdateDatas(const Records& records);  // cards that aren't named stay as they are
  bool IsMonthCardOpen(int tplId) const;
};

MonthCardModule& OwnMonthCards();

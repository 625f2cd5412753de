#pragma once
#include <optional>

#include "config/tables/surviverogue.h"
#include "core/common/date_time.h"

// Chapters of the survival trials are open always, or for some of the periods that the table openTimeSet lists.

struct ChapterOpening {
  enum State { Always, Now, Next, Closed };

  State state = Closed;
  std::optional<DateTime> end{};  // of the period; the last has none
};
ChapterOpening OpeningOf(const SurviverogueData& chapter, DateTime now);

// "23-7-1-5-0": year of the century, month, day, hour, minute.
DateTime MomentOf(std::string_view cell);

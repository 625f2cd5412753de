/*
 * Treats each opening time in the table as the start of a period that runs until the next row
 * opens, and tells whether a chapter belongs to the period that runs now or to the one after it.
 */
#include "player/rules/open_times.h"

#include "config/cells.h"
#include "config/tables/opentimeset.h"

DateTime MomentOf(std::string_view cell) {
  const auto [year, month, day, hour, minute] = CellFields<int, 5, '-'>(cell);
  return DateTime::On(2000 + year, month, day, hour, minute);
}

ChapterOpening OpeningOf(const SurviverogueData& chapter, DateTime now) {
  constexpr int kAlwaysOpen = 1;
  if (chapter.type == kAlwaysOpen) return {ChapterOpening::Always};
  const OpentimesetData* current = nullptr;
  const OpentimesetData* next = nullptr;
  for (const OpentimesetData& row : GetConfigDic<OpentimesetData>()) {
    if (row.id < 1) continue;
    // The rows have to stand in order of time, since the walk stops at the first that opens later.
    // One that opens exactly now is already the current one.
    next = MomentOf(row.openTime) > now ? &row : nullptr;
    if (next) break;
    current = &row;
  }
  const auto hasChapter = [&](const OpentimesetData* row) { return row && IntList(row->subId).Contains(chapter.id); };
  if (hasChapter(current)) {
    ChapterOpening opening{ChapterOpening::Now};
    if (next) opening.end = MomentOf(next->openTime);
    return opening;
  }
  return {hasChapter(next) ? ChapterOpening::Next : ChapterOpening::Closed};
}

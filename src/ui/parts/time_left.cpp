#include "ui/parts/time_left.h"

#include <algorithm>

#include "base/text.h"

std::string TimeLeftText(TimeSpan left, std::span<const TimeLeftRow> rows) {
  if (rows.empty()) return {};
  left = std::max(left, TimeSpan());
  const auto fits = std::ranges::find_if(rows, [left](const TimeLeftRow& row) { return left >= row.unit; });
  const TimeLeftRow& row = fits == rows.end() ? rows.back() : *fits;

  const std::int64_t unit = row.unit.seconds, rest = left.seconds % unit;
  std::int64_t count = left.seconds / unit;
  if (row.rounding == TimeLeftRow::Begun || (row.rounding == TimeLeftRow::Up && rest > 0)) ++count;
  if (row.rounding == TimeLeftRow::AtLeastOne) count = std::max<std::int64_t>(count, 1);
  const std::int64_t smaller = row.unit == kDay ? kHour.seconds : row.unit == kHour ? kMinute.seconds : 1;
  return Format(row.text.Get(), count, rest / smaller);
}

/*
 * Turns the text of a cell into numbers and small structs by cutting fields off its front.
 * NextPart shortens the view it is given, so the order of the calls is the order of the fields.
 * Numbers go through Parse, which decides between 0 for an empty field and a CellError for a
 * malformed one.
 */
#include "config/cells.h"

#include <optional>

namespace {
template <class T>
T Parse(std::string_view cell) {
  if (cell.empty()) return 0;
  const std::optional<T> number = ReadNumber<T>(cell);
  if (!number) throw CellError(Format("\"{0}\" is not a number", cell));
  return *number;
}

template <class T>
T Read(std::string_view cell) {
  T value;
  ReadCell(cell, value);
  return value;
}
}  // namespace

std::int32_t Int(std::string_view cell) { return Parse<std::int32_t>(cell); }
std::int64_t Long(std::string_view cell) { return Parse<std::int64_t>(cell); }
double Number(std::string_view cell) { return Parse<double>(cell); }

void ReadCell(std::string_view cell, ItemCount& value) {
  value.item = Int(NextPart(cell, ','));
  value.count = Long(NextPart(cell, ','));
}

ItemCount SingleItem(std::string_view cell) { return Read<ItemCount>(cell); }

void ReadCell(std::string_view cell, AttrEntry& value) {
  const auto [type, amount, rate] = CellFields<std::int32_t, 3>(cell);
  value = {type, amount, rate};
}

MonsterLevel MonsterAbility(std::string_view cell, int monsterType) {
  MonsterLevel result;
  // The walk doesn't stop at a match, so the last entry of a kind counts: "1,5,10|2,8,20" gives
  // quality 8 and level 20 for kind 2. A kind that isn't listed keeps 1 and 1.
  for (const auto& [type, quality, level] : TripleList(cell)) {
    if (type == monsterType) result = {quality, level};
  }
  return result;
}

void ReadCell(std::string_view cell, MainLine& value) {
  const auto [grade, stage] = CellFields<std::int32_t, 2>(cell);
  value = {grade, stage};
}

MainLine MainLinePosition(std::string_view cell) { return Read<MainLine>(cell); }

TaskArg ReadTaskArg(std::string_view cell) {
  const std::int32_t condition = Int(NextPart(cell, '|'));
  return {condition, CellList<std::string_view, ','>(cell)};
}

PicturePlace ReadPicturePlace(std::string_view cell) {
  PicturePlace place;
  place.position = CellFields<double, 3>(NextPart(cell, '|'));
  // NextPart has left only the scale in cell. A single number goes to the first two axes, so
  // "10,20,0|2" ends with scale 2,2,1; without a scale 1,1,1 stays.
  const CellList<double, ','> scale(cell);
  if (scale.size() == 1) place.scale = {scale[0], scale[0], 1};
  if (scale.size() > 1) place.scale = CellFields<double, 3>(cell);
  return place;
}

NamePair ReadNames(std::string_view cell) {
  const std::string_view first = NextPart(cell, '|');
  return {first, cell};
}

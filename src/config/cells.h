#pragma once
#include <array>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <stdexcept>
#include <string_view>

#include "base/text.h"

// Readers for the cells of config tables that hold more than one value. Mostly "|" separates the entries of a list, and
// "," the fields of an entry:
//
//   for (const ItemCount& reward : ItemList(task.reward)) Give(reward.item, reward.count);
//   const auto [dealt, received] = CellFields<int, 2>(Arg(BattleArg::kAbilityParamLimits));
//
// A list reads its entries as it is walked and allocates nothing. An empty or absent cell is an empty list, a missing
// number is 0. A malformed number throws; the check of the data finds it before a player does.

struct CellError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

std::int32_t Int(std::string_view cell);
std::int64_t Long(std::string_view cell);
double Number(std::string_view cell);

// How each kind of value stands in a cell; kinds of your own join in by an overload.
inline void ReadCell(std::string_view cell, std::string_view& value) { value = cell; }
inline void ReadCell(std::string_view cell, std::int32_t& value) { value = Int(cell); }
inline void ReadCell(std::string_view cell, std::int64_t& value) { value = Long(cell); }
inline void ReadCell(std::string_view cell, double& value) { value = Number(cell); }

template <class T, std::size_t N, char Separator = ','>
std::array<T, N> CellFields(std::string_view cell) {
  std::array<T, N> fields{};
  for (T& field : fields) ReadCell(NextPart(cell, Separator), field);
  return fields;
}

template <class T, std::size_t N>
void ReadCell(std::string_view cell, std::array<T, N>& value) {
  value = CellFields<T, N>(cell);
}

template <class T, char Separator = '|'>
class CellList {
 public:
  class Iterator {
   public:
    using difference_type = std::ptrdiff_t;
    using value_type = T;
    using reference = T;
    using pointer = void;
    using iterator_category = std::input_iterator_tag;

    Iterator() = default;
    explicit Iterator(Split::Iterator entry) : entry_(entry) {}
    T operator*() const {
      T value{};
      ReadCell(*entry_, value);
      return value;
    }
    Iterator& operator++() {
      ++entry_;
      return *this;
    }
    bool operator==(const Iterator&) const = default;

   private:
    Split::Iterator entry_;
  };

  CellList() = default;
  explicit CellList(std::string_view cell) : cell_(cell) {}

  Iterator begin() const { return Iterator(Split(cell_, Separator).begin()); }
  Iterator end() const { return {}; }
  bool empty() const { return cell_.empty(); }
  int size() const { return static_cast<int>(std::distance(begin(), end())); }

  // The value at that place, 0 or empty behind the last.
  T operator[](int index) const {
    for (const T& value : *this) {
      if (index-- == 0) return value;
    }
    return {};
  }
  // The same, but behind the last stands the last again: lists by star or level may be shorter than what is reached.
  T AtOrLast(int index) const {
    T last{};
    for (const T& value : *this) {
      last = value;
      if (index-- <= 0) break;
    }
    return last;
  }
  bool Contains(const T& wanted) const {
    for (const T& value : *this) {
      if (value == wanted) return true;
    }
    return false;
  }

 private:
  std::string_view cell_;
};

template <class T, char Separator>
void ReadCell(std::string_view cell, CellList<T, Separator>& value) {
  value = CellList<T, Separator>(cell);
}

using IntList = CellList<std::int32_t, ','>;               // 1,2,3
using PairList = CellList<std::array<std::int32_t, 2>>;    // 1,5|2,8
using TripleList = CellList<std::array<std::int32_t, 3>>;  // 1,5,1|2,8,2
using TextList = CellList<std::string_view, '&'>;          // text references or sprites

// An item and how many of it: a price, a reward.
struct ItemCount {
  std::int32_t item = 0;
  std::int64_t count = 0;
  bool operator==(const ItemCount&) const = default;
};
void ReadCell(std::string_view cell, ItemCount& value);
ItemCount SingleItem(std::string_view cell);
using ItemList = CellList<ItemCount>;

// An attribute of an avatar. A monster's fixed attributes are several such lists, one a group.
struct AttrEntry {
  std::int32_t type = 0;  // AttrType
  std::int32_t value = 0;
  std::int32_t rate = 0;
};
void ReadCell(std::string_view cell, AttrEntry& value);
using AttrList = CellList<AttrEntry>;
using FixedAttrs = CellList<AttrList, '&'>;

// How strong monsters are: a quality level and a level for each kind of monster that the cell lists.
struct MonsterLevel {
  std::int32_t quality = 1;
  std::int32_t level = 1;
  bool operator==(const MonsterLevel&) const = default;
};
MonsterLevel MonsterAbility(std::string_view cell, int monsterType);

// A stage of the main line; a later one is greater. Reached is what isn't above the player's highest.
struct MainLine {
  std::int32_t grade = 0;
  std::int32_t stage = 0;

  std::int32_t Value() const { return grade * 1000 + stage; }
  auto operator<=>(const MainLine&) const = default;
};
void ReadCell(std::string_view cell, MainLine& value);
MainLine MainLinePosition(std::string_view cell);

// What a task asks for. Its parameters fill the text of the condition; the last one is the progress needed, but for
// conditions whose clientShow is 1, which are met or not.
struct TaskArg {
  std::int32_t condition = 0;  // row of taskCondition
  CellList<std::string_view, ','> parameters;
};
TaskArg ReadTaskArg(std::string_view cell);

// Where a picture stands in its panel.
struct PicturePlace {
  std::array<double, 3> position{};
  std::array<double, 3> scale{1, 1, 1};
};
PicturePlace ReadPicturePlace(std::string_view cell);

// Two names: an atlas and a sprite in it, or a language table and the key of a row in it.
struct NamePair {
  std::string_view first;
  std::string_view second;
};
NamePair ReadNames(std::string_view cell);

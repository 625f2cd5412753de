#include "battle/data/damage.h"

#include <array>

namespace {
constexpr std::array kRestrains = {0, 3, 1, 4, 2, 6, 5};     // by element
constexpr std::array kRestrainedBy = {0, 2, 4, 1, 3, 0, 0};  // light and dark only restrain each other

template <std::size_t N>
int Lookup(const std::array<int, N>& table, int element) {
  return element < 0 || element >= int(N) ? 0 : table[std::size_t(element)];
}
}  // namespace

int ElementRestraintConfig::Restrains(int element) { return Lookup(kRestrains, element); }

int ElementRestraintConfig::RestrainedBy(int element) { return Lookup(kRestrainedBy, element); }

bool ElementRestraintConfig::IsDefence(AttrType type) {
  return type == AttrType::AT_DEF || type == AttrType::AT_MAGIC_DMG_DEC || type == AttrType::AT_DMG_DEC_RATE ||
         (type >= AttrType::AT_MAGIC_FIRE_DEC && type <= AttrType::AT_MAGIC_DARK_DEC);
}

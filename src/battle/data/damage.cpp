/*
 * Sorts out the defensive attributes; the elemental ones must stay contiguous in the enum.
 */
#include "battle/data/damage.h"

bool IsDefence(AttrType type) {
  return type == AttrType::AT_DEF || type == AttrType::AT_MAGIC_DMG_DEC || type == AttrType::AT_DMG_DEC_RATE ||
         (type >= AttrType::AT_MAGIC_FIRE_DEC && type <= AttrType::AT_MAGIC_DARK_DEC);
}

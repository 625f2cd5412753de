#pragma once
#include <span>
#include <string_view>

#include "base/ref.h"
#include "battle/avatar_data.h"
#include "battle/memory.h"

// What the config tables make of a hero's build: qualities, and the attributes of what the hero wears. The battle and
// the screens of heroes and gear ask the same functions; they depend on nothing but their arguments and the tables.

struct EquipqualityData;
struct HeroqualityData;
struct MonsterqualityData;
struct RandombuffspellData;

namespace BuildRules {

int GetHeroQuality(int level);
int GetEquipQuality(int level);
int CalculateQuality(const EquipInfoData& equip, const AvatarData& build);  // with what piece and slot add

// The first row that fits; none is an ordinary answer.
Ref<const HeroqualityData> GetHeroQualityData(int group, int quality);
Ref<const EquipqualityData> GetEquipQualityData(int group, int quality, int tier);
Ref<const MonsterqualityData> GetMonsterQualityData(int group, int quality);
Ref<const RandombuffspellData> GetRogueRandomBuffSpell(int buffId, int quality, int level);  // of a rogue run

// The entry of a star in a list that starts again behind its end, as qualities and documents of gear have them.
std::string_view EntryOfStar(std::string_view list, char separator, int star);

// Base attributes of one piece, in this order: attack (lowest, highest), defence, health, and the weapon's own attack
// (highest, lowest). None for gear without a quality row.
List<AttrData> GetEquipAttrDatas(const EquipInfoData& equip, const AvatarData& build);

// Four for each chip: attack (lowest, highest), defence, health.
List<AttrData> GetHeroChipsAttrs(std::span<const HeroChipData> chips, int chipQualityLevel);

// The skills that skill books give to the weapon of a slot, in the books' order; basic: without the books' extras.
List<int> GetAvatarBookSkills(const AvatarData& build, bool isBasic, int equipPos);

}  // namespace BuildRules

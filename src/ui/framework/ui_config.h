#pragma once
#include <algorithm>
#include <array>
#include <span>
#include <string>
#include <string_view>

#include "base/text.h"
#include "engine/geometry.h"

// The pictures that screens choose by a number: by quality, rarity, slot... Sprite keys name an atlas and a sprite in
// it.
namespace UiConfig {

// A sprite whose name ends in the number: SpriteOf(kItemQualityFrame, 3) is "ItemFrame|ItemFrame_03". Numbers outside
// of the series give its nearest, so that data which is ahead of the client still shows something.
struct SpriteSeries {
  std::string_view key;
  int first = 1, last = 6;
  int digits = 2;
};
inline std::string SpriteOf(const SpriteSeries& series, int number) {
  const std::string text = std::to_string(std::clamp(number, series.first, series.last));
  return std::string(series.key) + std::string(static_cast<std::size_t>(series.digits) - text.size(), '0') + text;
}

inline constexpr SpriteSeries kItemQualityFrame{"ItemFrame|ItemFrame_"};
inline constexpr SpriteSeries kBigWeaponQualityFrame{"ItemFrame|WeaponFrame_"};
inline constexpr SpriteSeries kEquipStar{"ItemFrame|ItemIcon_Start", 0, 5};
inline constexpr SpriteSeries kWeaponPosSign{"ItemFrame|ItemIcon_WeaponNo", 1, 3, 1};
inline constexpr SpriteSeries kWeaponProperty{"2023PointIcon|ItemIcon_Attributes"};
inline constexpr SpriteSeries kServantRarity{"2023HeroSoulIcon|SoulCardFrame"};
inline constexpr SpriteSeries kServantRarityBg{"2023HeroSoulIcon|SoulCardBg"};
inline constexpr SpriteSeries kWeaponParts{"2023WeaponPartsIcon|Frame_WeaponFitting"};
inline constexpr SpriteSeries kHeroChipIcon{"ChipIcon|ChipItem"};
inline constexpr SpriteSeries kSkillBookSpellQuality{"2023SkillIcon|SkillIcon_Point"};
inline constexpr SpriteSeries kSkillBookQualityBg{"2023SkillIcon|Skill_Frame"};
inline constexpr SpriteSeries kTalentSkillFrame{"2023WeaponTalentIcon|TalentSkill_Frame", 1, 3};
inline constexpr SpriteSeries kFightRaceLevelFrame{"2023FightRaceIcon|FightRace_Frame", 3, 6, 1};
inline constexpr SpriteSeries kServantAttributes{"ItemFrame|ItemIcon_Attributes", 1, 3};

// What the name of something of that quality is written in.
inline Color QualityColor(int quality) {
  constexpr std::array<std::uint32_t, 6> kColors = {0xffffff, 0x7fd45c, 0x7cc0ff, 0xc39bff, 0xffc23d, 0xff969b};
  return Color::Hex(kColors[std::clamp(quality, 1, 6) - 1]);
}

// What is better or enough, and what is worse or lacks.
inline constexpr Color kGain = Color::Hex(0x7be05a), kLoss = Color::Hex(0xff969b);

// What an affix or a servant's skill that belongs to a group is written in.
inline Color SkillGroupColor(int quality) { return Color::Hex(quality == 5 ? 0xffa34a : 0x7cc4ff); }

}  // namespace UiConfig

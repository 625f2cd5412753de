#pragma once
#include <cstdint>
#include <vector>

#include "battle/avatar_data.h"

namespace Messages {
class Equip;
class Hero;
}  // namespace Messages

class Item;
class ItemManager;
struct PlayerInfo;

// Makes a hero's build from what the server says of the hero, and from the bag, which knows the pieces that it wears.
namespace HeroBuild {

AvatarData FromHero(const Messages::Hero& record, ItemManager& bag);

// A piece as it would be worn in the slot that it is made for. Without a hero its own level counts.
EquipInfoData FromItem(const Item& item, const AvatarData* hero = nullptr);

// One worn piece. What the bag doesn't hold keeps its id and slot alone. slotLevel 0: the piece's own level counts.
EquipInfoData FromEquip(const Messages::Equip& record, ItemManager& bag, std::uint32_t slotLevel);

// What heroes know of a piece that they wear follows its stars, tier, affixes and books.
void RenewPiece(PlayerInfo& player, const Item& piece);

// Renewed after the equipment, the skill books or the dresses changed, and before the build goes into a battle.
void UpdateAvatarBookSkillData(AvatarData& hero, ItemManager& bag, const PlayerInfo& player);
void UpdateAvatarDressDatas(AvatarData& hero, const PlayerInfo& player);
void AddPlainDresses(std::vector<std::int32_t>& worn);  // a body and a trail, which every hero has

}  // namespace HeroBuild

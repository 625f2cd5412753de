#include <algorithm>
#include <string>
#include <string_view>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/equipposlv.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/item.h"
#include "net/messages/hero.pb.h"
#include "net/messages/item.pb.h"
#include "servers/game/behaviours.h"

namespace {
// What the next level of a position costs, beside the coins that all of them cost.
std::string_view PartsFor(const EquipposlvData& row, std::uint32_t position) {
  const std::string_view cells[] = {{},        row.weapon1, row.weapon2, {},           row.helmet,
                                    row.armor, row.glove,   row.shoe,    row.necklace, row.ring};
  return position < std::size(cells) ? cells[position] : std::string_view();
}
}  // namespace

void AddHeroes(Behaviours& on) {
  on.Command<HeroEquip>([](Player& player, const HeroEquipRequest& request, HeroEquipResponse&) {
    Messages::Hero* hero = FindHero(player, request.tplid());
    if (!hero) return ERR_HERO_NOT_EXIST;
    auto& worn = *hero->mutable_equips();
    for (const Messages::Equip& wanted : request.equips()) {
      worn.erase(
          std::remove_if(worn.begin(), worn.end(), [&](const auto& equip) { return equip.pos() == wanted.pos(); }),
          worn.end());
      if (wanted.id() == 0) continue;  // taken off
      const auto& owned = player.equipitemlist();
      const auto equip = std::ranges::find(owned, wanted.id(), &Messages::EquipItem::id);
      if (equip == owned.end()) return ERR_EQUIP_NOT_EXIST;
      const auto position = static_cast<std::uint32_t>(ConfigUtility::GetItemData(equip->tplid())->equipPosType);
      if (position != wanted.pos()) return ERR_EQUIP_ERROR_POS;
      *worn.Add() = wanted;
    }
    return SUCCESSED;
  });

  on.Command<EquipLock>([](Player& player, const EquipLockRequest& request, EquipLockResponse&) {
    for (const std::uint64_t id : request.idlist()) {
      auto& owned = *player.mutable_equipitemlist();
      const auto equip = std::ranges::find(owned, id, &Messages::EquipItem::id);
      if (equip == owned.end()) return ERR_EQUIP_NOT_EXIST;
      equip->set_islock(request.islock());
    }
    return SUCCESSED;
  });

  on.Command<HeroEquipPosLevelUp>(
      [](Player& player, const HeroEquipPosLevelUpRequest& request, HeroEquipPosLevelUpResponse&) {
        Messages::Hero* hero = FindHero(player, request.tplid());
        if (!hero) return ERR_HERO_NOT_EXIST;
        auto& positions = *hero->mutable_equipposlist();
        const auto position = std::ranges::find(positions, request.pos(), &Messages::EquipPos::pos);
        if (position == positions.end()) return ERR_EQUIP_ERROR_POS;
        const auto guardian = ConfigUtility::GetGuardianlevelData(static_cast<int>(player.guardianlevel()));
        const int limit = std::min(guardian->equipPosLv, Int(Arg(GameArg::kEquipPosLvLimit)));
        for (std::uint32_t i = 0; i < request.addlevel(); ++i) {
          const int level = static_cast<int>(position->level());
          if (level >= limit) return ERR_EQUIP_POS_ADD_LEVEL;
          const auto row = ConfigUtility::GetEquipposlvData(level);
          if (!Pay(player, row->cost) || !Pay(player, PartsFor(*row, request.pos()))) return ERR_ITEM_INSUFFICIENT;
          position->set_level(position->level() + 1);
        }
        return SUCCESSED;
      });
}

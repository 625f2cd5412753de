#include <algorithm>
#include <string>
#include <string_view>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/costs.h"
#include "config/tables/equipposgrade.h"
#include "config/tables/equipposlv.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/item.h"
#include "net/messages/hero.pb.h"
#include "net/messages/item.pb.h"
#include "servers/game/behaviours.h"

namespace {
ErrorCodeEnum RaiseLevel(Player& player, Messages::EquipPos& position) {
  const auto guardian = ConfigUtility::GetGuardianlevelData(static_cast<int>(player.guardianlevel()));
  const int level = static_cast<int>(position.level());
  if (level >= std::min(guardian->equipPosLv, Int(Arg(GameArg::kEquipPosLvLimit)))) return ERR_EQUIP_POS_ADD_LEVEL;
  const auto row = ConfigUtility::GetEquipposlvData(level);
  if (!Pay(player, row->cost) || !Pay(player, PartsFor(*row, position.pos()))) return ERR_ITEM_INSUFFICIENT;
  position.set_level(position.level() + 1);
  return SUCCESSED;
}

ErrorCodeEnum RaiseGrade(Player& player, Messages::EquipPos& position) {
  const auto& grades = GetConfigDic<EquipposgradeData>();
  const int grade = static_cast<int>(position.grade());
  const auto row = grades.Find(grade);
  if (!row || !grades.Find(grade + 1) || static_cast<int>(position.level()) < row->gradeLimit) {
    return ERR_EQUIP_POS_ADD_LEVEL;
  }
  if (!Pay(player, row->cost) || !Pay(player, PartsFor(*row, position.pos()))) return ERR_ITEM_INSUFFICIENT;
  position.set_grade(position.grade() + 1);
  return SUCCESSED;
}

// Once for each position that wears something, as far as limits and bag allow.
ErrorCodeEnum RaiseWorn(Player& player, int tplId, ErrorCodeEnum (*raise)(Player&, Messages::EquipPos&)) {
  Messages::Hero* hero = FindHero(player, tplId);
  if (!hero) return ERR_HERO_NOT_EXIST;
  ErrorCodeEnum refusal = ERR_EQUIP_POS_ADD_LEVEL;
  bool isRaised = false;
  for (Messages::EquipPos& position : *hero->mutable_equipposlist()) {
    const auto& worn = hero->equips();
    if (std::ranges::find(worn, position.pos(), &Messages::Equip::pos) == worn.end()) continue;
    const ErrorCodeEnum result = raise(player, position);
    if (result == SUCCESSED) isRaised = true;
    if (result != SUCCESSED) refusal = result;
  }
  return isRaised ? SUCCESSED : refusal;
}
}  // namespace

static const Feature heroes([](Behaviours& on) {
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
        for (std::uint32_t i = 0; i < request.addlevel(); ++i) {
          if (const ErrorCodeEnum result = RaiseLevel(player, *position); result != SUCCESSED) return result;
        }
        return SUCCESSED;
      });

  on.Command<HeroEquipPosQuickLevelUp>(
      [](Player& player, const HeroEquipPosQuickLevelUpRequest& request, HeroEquipPosQuickLevelUpResponse&) {
        return RaiseWorn(player, request.tplid(), RaiseLevel);
      });
  on.Command<HeroEquipPosQuickGradeUp>(
      [](Player& player, const HeroEquipPosQuickGradeUpRequest& request, HeroEquipPosQuickGradeUpResponse&) {
        return RaiseWorn(player, request.tplid(), RaiseGrade);
      });
});

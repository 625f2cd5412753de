#include <algorithm>
#include <string>
#include <string_view>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/equippos.h"
#include "config/enums/guidelevelp.h"
#include "config/rules/costs.h"
#include "config/tables/equipposgrade.h"
#include "config/tables/equipposlv.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/item.h"
#include "net/commands/hero.h"
#include "net/commands/item.h"
#include "net/messages/hero.pb.h"
#include "net/messages/item.pb.h"
#include "servers/game/behaviours.h"

namespace {
// Whether the hero can put on that piece there.
ErrorCodeEnum CheckEquip(Player& player, const Messages::Hero& hero, const Messages::Equip& wanted) {
  const auto* equip = FindIn(player.equipitemlist(), &Messages::EquipItem::id, wanted.id());
  if (!equip) return ERR_EQUIP_NOT_EXIST;
  const auto row = ConfigUtility::GetItemData(equip->tplid());
  if (static_cast<std::uint32_t>(row->equipPosType) != wanted.pos()) return ERR_EQUIP_ERROR_POS;
  const bool isSecond = wanted.pos() == static_cast<std::uint32_t>(EquipPos::Weapon2);
  if (isSecond && !IsFunctionOpen(player, GuideLevelP::weapon2Equip)) return ERR_EQUIP_ERROR_POS;
  const auto* slot = FindIn(hero.equipposlist(), &Messages::EquipPos::pos, wanted.pos());
  if ((slot ? static_cast<int>(slot->level()) : 0) < row->requireGroup) return ERR_EQUIP_POS_LEVEL_NOT_ENOUGH;
  const bool isTaken = std::ranges::any_of(player.herolist(), [&](const Messages::Hero& other) {
    return &other != &hero && FindIn(other.equips(), &Messages::Equip::id, wanted.id());
  });
  return isTaken ? ERR_EQUIP_HAS_USE : SUCCESSED;
}

ErrorCodeEnum RaiseLevel(Player& player, Messages::EquipPos& position) {
  const auto guardian = ConfigUtility::GetGuardianlevelData(static_cast<int>(player.guardianlevel()));
  const auto grade = ConfigUtility::GetEquipposgradeData(static_cast<int>(position.grade()));
  const int level = static_cast<int>(position.level());
  const int limit = std::min({guardian->equipPosLv, grade->gradeLimit, Int(Arg(GameArg::kEquipPosLvLimit))});
  if (level >= limit) return ERR_EQUIP_POS_ADD_LEVEL;
  const auto row = ConfigUtility::GetEquipposlvData(level);
  if (!Pay(player, SlotPrice(*row, position.pos()))) return ERR_ITEM_INSUFFICIENT;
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
  if (!Pay(player, SlotPrice(*row, position.pos()))) return ERR_ITEM_INSUFFICIENT;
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
      if (const ErrorCodeEnum refusal = CheckEquip(player, *hero, wanted); refusal != SUCCESSED) return refusal;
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

  on.Command<HeroEquipPosGradeUp>(
      [](Player& player, const HeroEquipPosGradeUpRequest& request, HeroEquipPosGradeUpResponse&) {
        Messages::Hero* hero = FindHero(player, request.tplid());
        if (!hero) return ERR_HERO_NOT_EXIST;
        auto* position = FindIn(*hero->mutable_equipposlist(), &Messages::EquipPos::pos, request.pos());
        return position ? RaiseGrade(player, *position) : ERR_EQUIP_ERROR_POS;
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

#include "config/rules/smithy.h"

#include <algorithm>
#include <set>
#include <string>

#include "base/json.h"
#include "base/text.h"
#include "config/arguments.h"
#include "config/enums/equippos.h"
#include "config/rules/costs.h"
#include "config/tables/equipaffixdrop.h"
#include "config/tables/equipstarup.h"
#include "config/tables/forgeroom.h"
#include "config/tables/forgeroomlevel.h"
#include "net/commands/item.h"
#include "net/messages/item.pb.h"
#include "servers/game/affixes.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"

// The smithy: it makes equipment, breaks it down, and raises its stars, tier and affixes.

namespace {
using Piece = Messages::EquipItem;

Piece* FindPiece(Player& player, std::uint64_t id) { return FindIn(*player.mutable_equipitemlist(), &Piece::id, id); }

bool IsWorn(const Player& player, std::uint64_t piece) {
  return std::ranges::any_of(player.herolist(),
                             [&](const auto& hero) { return FindIn(hero.equips(), &Messages::Equip::id, piece); });
}

// Whether it may be used up: whoever wears a piece keeps it.
ErrorCodeEnum CheckSpare(Player& player, std::uint64_t id) {
  const Piece* piece = FindPiece(player, id);
  if (!piece) return ERR_EQUIP_NOT_EXIST;
  if (piece->islock()) return ERR_EQUIP_IS_LOCK;
  return IsWorn(player, id) ? ERR_EQUIP_HAS_USE : SUCCESSED;
}

void RemovePiece(Player& player, std::uint64_t id) {
  auto& pieces = *player.mutable_equipitemlist();
  pieces.erase(std::remove_if(pieces.begin(), pieces.end(), [id](const Piece& piece) { return piece.id() == id; }),
               pieces.end());
}

std::string CellOf(const std::vector<ItemCount>& items) {
  std::string cell;
  for (const auto& [item, count] : items) cell += Format("{0}{1},{2}", cell.empty() ? "" : "|", item, count);
  return cell;
}

Random Draw(const Player& player) {
  return Random(static_cast<std::uint32_t>(NewId(player) + player.equipshufflecount()));
}

// ----- Forging -----

ErrorCodeEnum Forge(Player& player, const ForgeequipData& row, int rarity, Messages::AllReward& reward) {
  if (!Pay(player, row.forgeItemCost)) return ERR_ITEM_INSUFFICIENT;
  const auto made = GetConfigDic<ItemData>().Find(ForgedPiece(row, rarity));
  if (!made) return ERR_FORGE_TYPE;
  Random random = Draw(player);
  Piece& piece = GiveEquip(player, made->id);
  const auto [lowest, highest] = CellFields<int, 2>(ConfigUtility::GetForgeroomlevelData(row.roomLevel)->equipLevel);
  piece.set_level(static_cast<std::uint32_t>(random.Range(lowest, highest + 1)));
  *reward.add_equipitemlist() = piece;
  return SUCCESSED;
}

ErrorCodeEnum ForgeInRoom(Player& player, const EquipForgeRequest& request, EquipForgeResponse& reply) {
  constexpr int kFixed = 1;
  const int level = BuildingLevel(player, BuildingType::ForgeHall);
  const auto room = GetConfigDic<ForgeroomData>().Find(request.tplid());
  if (!room || room->type != kFixed || room->isOpen != 1) return ERR_FORGE_TYPE;
  if (room->needRoomLv > level) return ERR_BUILD_LEVEL_NOT_ENOUGH;
  const ForgeequipData* row = ForgeRow(room->forgeGroup, level);
  if (!row) return ERR_FORGE_TYPE;
  const int rarity = static_cast<int>(request.raritylevel());
  if (rarity > 0) {
    const ItemCount support = SupportItem(*row, rarity);
    if (support.item == 0) return ERR_ITEM_TYPE;
    if (!Pay(player, support)) return ERR_ITEM_INSUFFICIENT;
  }
  return Forge(player, *row, rarity, *reply.mutable_reward());
}

ErrorCodeEnum ForgeByBlueprint(Player& player, const EquipForgeByBluePrintRequest& request,
                               EquipForgeByBluePrintResponse& reply) {
  const auto blueprint = GetConfigDic<ItemData>().Find(request.tplid());
  if (!blueprint || !IsBlueprint(*blueprint)) return ERR_ITEM_TYPE;
  const ForgeequipData* row = ForgeRow(BlueprintGroup(*blueprint), BuildingLevel(player, BuildingType::ForgeHall));
  if (!row) return ERR_FORGE_TYPE;
  if (!Pay(player, {blueprint->id, 1})) return ERR_ITEM_INSUFFICIENT;
  return Forge(player, *row, 0, *reply.mutable_reward());
}

// ----- Breaking down -----

ErrorCodeEnum BreakDown(Player& player, const EquipApartRequest& request, EquipApartResponse& reply) {
  if (request.idlist().empty() || request.idlist_size() > Int(Arg(ForgeRoomArg::kEquipApartMaxLimit))) {
    return ERR_EQUIP_NOT_EXIST;
  }
  const Messages::Hero* hero = FindIn(player.herolist(), &Messages::Hero::isusing, true);
  std::vector<ItemCount> yield;
  for (const std::uint64_t id : request.idlist()) {
    if (const ErrorCodeEnum refusal = CheckSpare(player, id); refusal != SUCCESSED) return refusal;
    const Piece& piece = *FindPiece(player, id);
    const auto row = ConfigUtility::GetItemData(piece.tplid());
    const auto* slot =
        hero ? FindIn(hero->equipposlist(), &Messages::EquipPos::pos, static_cast<std::uint32_t>(row->equipPosType))
             : nullptr;
    const std::uint32_t level = std::max(piece.level(), slot ? slot->level() : 0);
    AddItems(yield, YieldOf(*row, static_cast<int>(level), static_cast<int>(piece.starlevel())));
    RemovePiece(player, id);  // named twice, it isn't there any more
  }
  Messages::AllReward reward;
  GiveReward(player, CellOf(yield), reward);
  *reply.mutable_itemadd() = reward.itemlist();
  return SUCCESSED;
}

// ----- Stars -----

template <class PayRest>
ErrorCodeEnum RaiseStar(Player& player, std::uint64_t id, PayRest payRest) {
  const Piece* piece = FindPiece(player, id);
  if (!piece) return ERR_EQUIP_NOT_EXIST;
  const auto row = ConfigUtility::GetItemData(piece->tplid());
  const auto [slots, qualities] = CellFields<IntList, 2, '|'>(Arg(ItemArg::kStarUpLimit));
  if (!slots.Contains(row->equipPosType) || !qualities.Contains(row->quality)) return ERR_EQUIP_STAR_UP_QUALITY;
  const int star = static_cast<int>(piece->starlevel());
  const auto step = GetConfigDic<EquipstarupData>().Find(star);
  if (star >= Int(Arg(ItemArg::kEquipStarMax)) || !step) return ERR_EQUIP_STAR_MAX;
  if (!Pay(player, step->upItemCost)) return ERR_ITEM_INSUFFICIENT;
  if (const ErrorCodeEnum refusal = payRest(*row, *step, star); refusal != SUCCESSED) return refusal;
  FindPiece(player, id)->set_starlevel(static_cast<std::uint32_t>(star) + 1);  // its place may have changed
  return SUCCESSED;
}

ErrorCodeEnum RaiseStarByCopies(Player& player, const EquipStarUpRequest& request, EquipStarUpResponse&) {
  return RaiseStar(player, request.equipid(), [&](const ItemData& piece, const EquipstarupData& step, int) {
    if (request.idlist_size() != step.costEquipNum) return ERR_ITEM_INSUFFICIENT;
    for (const std::uint64_t id : request.idlist()) {
      if (const ErrorCodeEnum refusal = CheckSpare(player, id); refusal != SUCCESSED) return refusal;
      if (id == request.equipid() || FindPiece(player, id)->tplid() != piece.id) return ERR_ITEM_TYPE;
      RemovePiece(player, id);
    }
    return SUCCESSED;
  });
}

ErrorCodeEnum RaiseStarByMaterial(Player& player, const EquipStarUpByItemRequest& request, EquipStarUpByItemResponse&) {
  return RaiseStar(player, request.equipid(), [&](const ItemData& piece, const EquipstarupData&, int star) {
    const ItemCount material = StarMaterial(piece, star);
    if (material.item == 0) return ERR_ITEM_TYPE;
    return Pay(player, material) ? SUCCESSED : ERR_ITEM_INSUFFICIENT;
  });
}

// ----- Tiers: two pieces change theirs, so that nothing is lost -----

ErrorCodeEnum Inherit(Player& player, const EquipInheritRequest& request, EquipInheritResponse& reply) {
  Piece* target = FindPiece(player, request.equipid());
  if (!target) return ERR_EQUIP_NOT_EXIST;
  if (const ErrorCodeEnum refusal = CheckSpare(player, request.srcequipid()); refusal != SUCCESSED) return refusal;
  Piece& source = *FindPiece(player, request.srcequipid());
  const auto row = ConfigUtility::GetItemData(target->tplid()), other = ConfigUtility::GetItemData(source.tplid());
  const auto [slots, qualities] = CellFields<IntList, 2, '|'>(Arg(ForgeRoomArg::kInheriteLimit));
  const bool canTake = slots.Contains(row->equipPosType) && qualities.Contains(row->quality);
  const bool fits = row->equipPosType == other->equipPosType && row->quality == other->quality;
  if (!canTake || !fits || source.quality() <= target->quality()) return ERR_ITEM_TYPE;
  const int from = static_cast<int>(target->quality()), to = static_cast<int>(source.quality());
  if (!Pay(player, TierPrice(row->quality, from, to))) return ERR_ITEM_INSUFFICIENT;
  target->set_quality(static_cast<std::uint32_t>(to));
  source.set_quality(static_cast<std::uint32_t>(from));
  *reply.mutable_equip() = *target;
  return SUCCESSED;
}

// ----- Refining: the new affix waits until the player keeps it or draws another -----

struct RolledAffix {
  std::uint64_t piece = 0;
  int entry = 0, skill = 0;
};
JSON_FIELDS(RolledAffix, piece, entry, skill)

ErrorCodeEnum Refine(Caller& caller, const EquipShuffleRequest& request, EquipShuffleResponse& reply) {
  Player& player = caller.player;
  Piece* piece = FindPiece(player, request.equipid());
  if (!piece) return ERR_EQUIP_NOT_EXIST;
  const auto row = ConfigUtility::GetItemData(piece->tplid());
  const int entry = static_cast<int>(request.index()), limit = Int(Arg(GameArg::kWashLimit));
  if (entry < 1 || entry > piece->skillids_size() || !CanRefine(*row, entry)) return ERR_EQUIP_SKILL_INDEX;
  if (limit > 0 && static_cast<int>(player.equipshufflecount()) >= limit) return ERR_EQUIP_WASH_LIMIT;
  Random random = Draw(player);
  const int skill =
      DrawAffix(random, IntList(row->equipAffixRandomGroup)[entry - 1], static_cast<int>(piece->quality()));
  if (skill == 0) return ERR_EQUIP_SKILL_INDEX;
  if (!Pay(player, RefinePrice(*row, static_cast<int>(piece->shufflecount())))) return ERR_ITEM_INSUFFICIENT;
  piece->set_shufflecount(piece->shufflecount() + 1);
  player.set_equipshufflecount(player.equipshufflecount() + 1);
  caller.own.Of<RolledAffix>() = {piece->id(), entry, skill};
  reply.set_skillid(static_cast<std::uint32_t>(skill));
  return SUCCESSED;
}

ErrorCodeEnum KeepAffix(Caller& caller, const EquipShullfeSaveRequest&, EquipShullfeSaveResponse&) {
  RolledAffix& rolled = caller.own.Of<RolledAffix>();
  Piece* piece = rolled.skill ? FindPiece(caller.player, rolled.piece) : nullptr;
  if (!piece) return ERR_EQUIP_SKILL_SAVE;
  piece->set_skillids(rolled.entry - 1, rolled.skill);
  rolled = {};
  return SUCCESSED;
}
}  // namespace

int DrawAffix(Random& random, int randomGroup, int tier) {
  float sum = 0;
  for (const EquipaffixdropData& row : GetConfigDic<EquipaffixdropData>()) {
    if (row.affixRandomGroup == randomGroup) sum += row.rate;
  }
  constexpr int kSteps = 1 << 20;
  float drawn = sum * static_cast<float>(random.Range(0, kSteps)) / kSteps;
  int group = 0;
  for (const EquipaffixdropData& row : GetConfigDic<EquipaffixdropData>()) {
    if (row.affixRandomGroup != randomGroup) continue;
    group = row.affixGroup;
    if ((drawn -= row.rate) < 0) break;
  }
  return AffixOf(group, tier);
}

// Tasks ask for forged pieces.
template <class Request, class Reply>
static auto Counted(ErrorCodeEnum (*forge)(Player&, const Request&, Reply&)) {
  return [forge](Caller& caller, const Request& request, Reply& reply) {
    const ErrorCodeEnum result = forge(caller.player, request, reply);
    if (result == SUCCESSED) Count(caller, TaskCondition::Forgings);
    return result;
  };
}

static const Feature smithy([](Behaviours& on) {
  on.Command<EquipForge>(Counted(&ForgeInRoom));
  on.Command<EquipForgeByBluePrint>(Counted(&ForgeByBlueprint));
  on.Command<EquipApart>(&BreakDown);
  on.Command<EquipStarUp>(&RaiseStarByCopies);
  on.Command<EquipStarUpByItem>(&RaiseStarByMaterial);
  on.Command<EquipInherit>(&Inherit);
  on.Command<EquipShuffle>(&Refine);
  on.Command<EquipShullfeSave>(&KeepAffix);
  on.Command<EquipShullfeCancel>([](Caller& caller, const EquipShullfeCancelRequest&, EquipShullfeCancelResponse&) {
    caller.own.Of<RolledAffix>() = {};
    return SUCCESSED;
  });
  on.NewDay([](Caller& caller) { caller.player.set_equipshufflecount(0); });
});

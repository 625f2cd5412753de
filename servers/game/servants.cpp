#include <algorithm>
#include <vector>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/servanttype.h"
#include "config/marks/soulhostel.h"
#include "config/rules/servant_rows.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/heroicsoulgrade.h"
#include "config/tables/heroicsoullv.h"
#include "config/tables/soulhostels.h"
#include "net/commands/servant.h"
#include "net/messages/servant.pb.h"
#include "servers/game/behaviours.h"

// Servants: what they grow by, where a hero wears them, and the hostels that they live in.

namespace {
constexpr auto kShield = static_cast<std::uint32_t>(ServantType::Shield);
constexpr auto kMorph = static_cast<std::uint32_t>(ServantType::Morph);

Messages::Servant* FindServant(Player& player, int tplId) {
  return FindIn(*player.mutable_servantlist(), &Messages::Servant::tplid, static_cast<std::uint32_t>(tplId));
}
Ref<const HeroicsoulData> RowOf(const Messages::Servant& servant) {
  return ConfigUtility::GetHeroicsoulData(static_cast<int>(servant.tplid()));
}
int TopStar() { return Int(Arg(HeroicSoulArg::kHeroicSoulStarMax)); }

// ----- Growing -----

ErrorCodeEnum RaiseLevel(Player& player, Messages::Servant& servant) {
  const int level = static_cast<int>(servant.level());
  const auto grade = GetConfigDic<HeroicsoulgradeData>().Find(static_cast<int>(servant.grade()));
  const auto guardian = ConfigUtility::GetGuardianlevelData(static_cast<int>(player.guardianlevel()));
  const auto row = GetConfigDic<HeroicsoullvData>().Find(level);
  const int most = std::min({Int(Arg(HeroicSoulArg::kMaxSoulLv)), grade ? grade->gradeLimit : 0, guardian->soulLv});
  if (!row || level >= most) return ERR_SERVANT_MAX_LEVEL;
  if (!Pay(player, row->expCost)) return ERR_ITEM_INSUFFICIENT;
  servant.set_level(servant.level() + 1);
  return SUCCESSED;
}

// The lowest rises first, so that all of them come on together.
ErrorCodeEnum RaiseAll(Player& player, std::vector<Messages::Servant*> servants) {
  ErrorCodeEnum refusal = ERR_SERVANT_MAX_LEVEL;
  bool isRaised = false;
  while (!servants.empty()) {
    const auto lowest = std::ranges::min_element(servants, {}, [](const auto* servant) { return servant->level(); });
    const ErrorCodeEnum result = RaiseLevel(player, **lowest);
    isRaised |= result == SUCCESSED;
    if (result == SUCCESSED) continue;
    refusal = result;
    servants.erase(lowest);
  }
  return isRaised ? SUCCESSED : refusal;
}

ErrorCodeEnum RaiseGrade(Player& player, Messages::Servant& servant) {
  const auto& grades = GetConfigDic<HeroicsoulgradeData>();
  const auto grade = grades.Find(static_cast<int>(servant.grade()));
  if (!grade || !grades.Find(grade->id + 1)) return ERR_SERVANT_MAX_LEVEL;
  if (static_cast<int>(servant.level()) < grade->gradeLimit) return ERR_SERVANT_LEVEL_NOT_ENOUGH;
  if (!Pay(player, grade->cost)) return ERR_ITEM_INSUFFICIENT;
  servant.set_grade(servant.grade() + 1);
  return SUCCESSED;
}

ErrorCodeEnum RaiseStar(Player& player, Messages::Servant& servant) {
  const int stars = static_cast<int>(servant.starlevel());
  if (stars >= TopStar()) return ERR_SERVANT_STAR_FULL;
  const auto* row = ServantRows::Star(*RowOf(servant), stars);
  if (!row) return ERR_SERVANT_STAR_LEVEL_IS_NOT_EXIST;
  if (!Pay(player, row->upCost)) return ERR_ITEM_INSUFFICIENT;
  servant.set_starlevel(servant.starlevel() + 1);
  return SUCCESSED;
}

template <auto kRaise, class Request>
ErrorCodeEnum Raise(Player& player, const Request& request) {
  Messages::Servant* servant = FindServant(player, static_cast<int>(request.tplid()));
  return servant ? kRaise(player, *servant) : ERR_SERVANT_IS_NOT_EXIST;
}

// ----- Wearing -----

struct Place {
  std::uint32_t hero, weapon;
};

template <class Uses>
auto* UseOf(Uses& uses, std::uint32_t type) {
  return FindIn(uses, &Messages::ServantUseInfo::usetype, type);
}

bool IsAt(const Messages::Servant& servant, Place place, std::uint32_t type) {
  const auto* use = UseOf(servant.useinfolist(), type);
  return use && use->heroid() == place.hero && use->equippos() == place.weapon;
}

void TakeOff(Messages::Servant& servant, std::uint32_t type) {
  auto& uses = *servant.mutable_useinfolist();
  uses.erase(std::remove_if(uses.begin(), uses.end(), [type](const auto& use) { return use.usetype() == type; }),
             uses.end());
}

bool IsPlace(Player& player, Place place) {
  return FindHero(player, static_cast<int>(place.hero)) && (place.weapon == 1 || place.weapon == 2);
}

ErrorCodeEnum CheckCosts(const Player& player, Place place) {
  int costs = 0;
  for (const Messages::Servant& servant : player.servantlist()) {
    if (IsAt(servant, place, kShield)) costs += RowOf(servant)->ApCost;
  }
  return costs > Int(Arg(HeroicSoulArg::kWeaponSoulApCost)) ? ERR_SERVANT_AP_LIMIT : SUCCESSED;
}

// Whoever had the slot leaves it, and the servant what it was used for before.
ErrorCodeEnum Wear(Player& player, Messages::Servant& servant, Place place, std::uint32_t type, std::uint32_t slot) {
  if (type != kShield && type != kMorph) return ERR_SERVANT_USE_TYPE;
  const bool isRare = RowOf(servant)->rarity >= Int(Arg(HeroicSoulArg::kRarityLimit));
  if (type == kMorph && !isRare) return ERR_SERVANT_RARITY_NOT_ENOUGH;
  const int opens = ServantRows::ShieldSlotLevel(static_cast<int>(place.weapon), static_cast<int>(slot));
  const bool isOpen = type == kMorph ? slot == 1 : opens > 0 && static_cast<int>(player.guardianlevel()) >= opens;
  if (!isOpen) return ERR_SERVANT_WEAR_INDEX;
  for (Messages::Servant& other : *player.mutable_servantlist()) {
    if (IsAt(other, place, type) && UseOf(other.useinfolist(), type)->index() == slot) TakeOff(other, type);
  }
  TakeOff(servant, type);
  Messages::ServantUseInfo& use = *servant.add_useinfolist();
  use.set_heroid(place.hero);
  use.set_equippos(place.weapon);
  use.set_usetype(type);
  use.set_index(slot);
  return SUCCESSED;
}

ErrorCodeEnum WearAll(Player& player, const ServantAutoWearRequest& request) {
  const Place place{static_cast<std::uint32_t>(request.heroid()), request.pos()};
  if (!IsPlace(player, place)) return ERR_HERO_NOT_EXIST;
  if (request.servantlist().empty()) return ERR_SERVANT_IS_NOT_EXIST;
  for (Messages::Servant& servant : *player.mutable_servantlist()) {
    if (IsAt(servant, place, kShield)) TakeOff(servant, kShield);
  }
  std::vector<std::uint32_t> taken;
  for (const Messages::AutoWearServant& wanted : request.servantlist()) {
    Messages::Servant* servant = FindServant(player, wanted.tplid());
    if (!servant) return ERR_SERVANT_IS_NOT_EXIST;
    if (std::ranges::find(taken, wanted.index()) != taken.end()) return ERR_SERVANT_WEAR_INDEX;
    taken.push_back(wanted.index());
    const ErrorCodeEnum result = Wear(player, *servant, place, kShield, wanted.index());
    if (result != SUCCESSED) return result;
  }
  return CheckCosts(player, place);
}

// ----- Hostels -----

bool HasWhatItNeeds(const Player& player, int hostel, int level) {
  const SoulhostelslevelData* row = ServantRows::HostelLevel(hostel, level);
  if (!row || row->needSoul.empty()) return false;
  const auto needs = PairList(row->needSoul);
  return std::all_of(needs.begin(), needs.end(), [&](const auto& need) {
    const auto* servant = FindIn(player.servantlist(), &Messages::Servant::tplid, static_cast<std::uint32_t>(need[0]));
    return servant && static_cast<int>(servant->starlevel()) >= need[1];
  });
}

int HostelLevelOf(const Player& player, int hostel) {
  const auto* own = FindIn(player.servanthostellist(), &Messages::ServantHostel::tplid, hostel);
  return own ? static_cast<int>(own->level()) : 0;
}

bool CanRise(const Player& player, const SoulhostelsData& hostel) {
  const int level = HostelLevelOf(player, hostel.id);
  return hostel.isOn && level < hostel.maxLv && HasWhatItNeeds(player, hostel.id, level);
}

ErrorCodeEnum RaiseHostel(Player& player, int tplId) {
  const auto hostel = ConfigUtility::GetSoulhostelsData(tplId);
  if (!hostel || HostelLevelOf(player, tplId) >= hostel->maxLv) return ERR_SERVANT_HOSTEL_LV_MAX;
  if (!CanRise(player, *hostel)) return ERR_SERVANT_STAR_NOT_ENOUGH;
  auto* own = FindIn(*player.mutable_servanthostellist(), &Messages::ServantHostel::tplid, tplId);
  if (!own) {
    own = player.add_servanthostellist();
    own->set_tplid(tplId);
  }
  own->set_level(own->level() + 1);
  return SUCCESSED;
}

// ----- Items that nobody needs any more -----

bool IsSurplus(const Player& player, int item) {
  return std::ranges::any_of(player.servantlist(), [item](const Messages::Servant& servant) {
    return static_cast<int>(servant.starlevel()) >= TopStar() && SingleItem(RowOf(servant)->turnInto).item == item;
  });
}

ErrorCodeEnum TurnItems(Player& player, const ServantItemTrunRequest& request, Messages::AllReward& reward) {
  std::string won;
  for (const auto& wanted : request.servantitemlist()) {
    const int item = static_cast<int>(wanted.itemid());
    if (wanted.count() == 0 || !IsSurplus(player, item)) return ERR_ITEM_INSUFFICIENT;
    const ItemCount each = ServantRows::Surplus(item);
    if (each.item == 0) continue;  // it would be lost
    const std::int64_t count = wanted.count();
    if (!Pay(player, {item, count})) return ERR_ITEM_INSUFFICIENT;
    won += Format("{0}{1},{2}", won.empty() ? "" : "|", each.item, each.count * count);
  }
  if (won.empty()) return ERR_ITEM_INSUFFICIENT;
  GiveReward(player, won, reward);
  return SUCCESSED;
}
}  // namespace

static const Feature servants([](Behaviours& on) {
  on.Always([](Caller& caller) {
    SetTip(caller.player, Marks::SoulHostel, std::ranges::any_of(GetConfigDic<SoulhostelsData>(), [&](const auto& row) {
             return CanRise(caller.player, row);
           }));
  });

  on.Command<ServantLevelUp>([](Player& player, const ServantLevelUpRequest& request, ServantLevelUpResponse&) {
    return Raise<RaiseLevel>(player, request);
  });
  on.Command<ServantGradeUp>([](Player& player, const ServantGradeUpRequest& request, ServantGradeUpResponse&) {
    return Raise<RaiseGrade>(player, request);
  });
  on.Command<ServantStarUp>([](Player& player, const ServantStarUpRequest& request, ServantStarUpResponse&) {
    return Raise<RaiseStar>(player, request);
  });

  // Both follow from the grade, so there is nothing to sell.
  on.Command<ServantSkillLevelUp>([](Player&, const ServantSkillLevelUpRequest&, ServantSkillLevelUpResponse&) {
    return ERR_SERVANT_SKILL_LEVEL_FULL;
  });
  on.Command<ServantShapeLevelUp>([](Player&, const ServantShapeLevelUpRequest&, ServantShapeLevelUpResponse&) {
    return ERR_SERVANT_SKILL_LEVEL_FULL;
  });

  on.Command<ServantQuickLevelUp>(
      [](Player& player, const ServantQuickLevelUpRequest& request, ServantQuickLevelUpResponse& reply) {
        Messages::Servant* servant = FindServant(player, request.tplid());
        if (!servant) return ERR_SERVANT_IS_NOT_EXIST;
        const ErrorCodeEnum result = RaiseAll(player, {servant});
        reply.set_level(servant->level());
        return result;
      });
  on.Command<WeaponServantsLevelUp>(
      [](Player& player, const WeaponServantsLevelUpRequest& request, WeaponServantsLevelUpResponse& reply) {
        const Messages::Hero* hero = FindIn(player.herolist(), &Messages::Hero::isusing, true);
        if (!hero) return ERR_HERO_NOT_EXIST;
        std::vector<Messages::Servant*> worn;
        for (Messages::Servant& servant : *player.mutable_servantlist()) {
          const Place place{static_cast<std::uint32_t>(hero->tplid()), request.equippos()};
          if (IsAt(servant, place, kShield)) worn.push_back(&servant);
        }
        const ErrorCodeEnum result = RaiseAll(player, worn);
        for (const Messages::Servant* servant : worn) {
          Messages::ServantLevel& level = *reply.add_servantslevel();
          level.set_tplid(static_cast<int>(servant->tplid()));
          level.set_level(servant->level());
        }
        return result;
      });

  on.Command<ServantWear>([](Player& player, const ServantWearRequest& request, ServantWearResponse&) {
    Messages::Servant* servant = FindServant(player, static_cast<int>(request.tplid()));
    if (!servant) return ERR_SERVANT_IS_NOT_EXIST;
    const Place place{request.heroid(), request.equippos()};
    if (!IsPlace(player, place)) return ERR_HERO_NOT_EXIST;
    const ErrorCodeEnum result = Wear(player, *servant, place, request.usetype(), request.index());
    return result == SUCCESSED ? CheckCosts(player, place) : result;
  });
  on.Command<ServantTakeOff>([](Player& player, const ServantTakeOffRequest& request, ServantTakeOffResponse&) {
    Messages::Servant* servant = FindServant(player, static_cast<int>(request.tplid()));
    if (!servant) return ERR_SERVANT_IS_NOT_EXIST;
    if (!UseOf(servant->useinfolist(), request.usetype())) return ERR_SERVANT_NOT_WEAR;
    TakeOff(*servant, request.usetype());
    return SUCCESSED;
  });
  on.Command<ServantAutoWear>(
      [](Player& player, const ServantAutoWearRequest& request, ServantAutoWearResponse& reply) {
        const ErrorCodeEnum result = WearAll(player, request);
        *reply.mutable_servantlist() = player.servantlist();
        return result;
      });

  on.Command<ServantHostelsLevelUp>(
      [](Player& player, const ServantHostelsLevelUpRequest& request, ServantHostelsLevelUpResponse&) {
        return RaiseHostel(player, request.tplid());
      });
  on.Command<ServantItemTrun>(
      [](Player& player, const ServantItemTrunRequest& request, ServantItemTrunResponse& reply) {
        return TurnItems(player, request, *reply.mutable_reward());
      });
});

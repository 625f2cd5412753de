#include <algorithm>
#include <limits>
#include <vector>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/guidelevelp.h"
#include "config/tables/autoaddmode.h"
#include "config/tables/autoaddmodetag.h"
#include "config/tables/partsstarup.h"
#include "config/tables/weaponparts.h"
#include "config/tables/weapontalent.h"
#include "config/tables/weapontalentgroup.h"
#include "config/tables/weapontalentlevel.h"
#include "config/tables/weapontalentskillgroup.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "servers/game/behaviours.h"

// What makes a hero's weapons stronger: the talent tree of each kind of weapon, and the parts that are fitted to it.

namespace {
// ----- Talents

// Levels of talents come with those of the guardian.
void GiveTalents(Caller& caller) {
  const auto& levels = GetConfigDic<WeapontalentlevelData>();
  if (levels.empty()) return;
  const auto level = std::min(caller.player.guardianlevel(), static_cast<std::uint32_t>(levels.size()));
  for (Messages::Hero& hero : *caller.player.mutable_herolist()) {
    hero.set_weapontalentlevel(level);
    for (const int tree : IntList(Arg(WeaponTalentArg::kTalentShowLimit))) {
      if (!FindIn(hero.weapontalentlist(), &Messages::WeaponTalent::weapontype, tree)) {
        hero.add_weapontalentlist()->set_weapontype(tree);
      }
    }
    for (Messages::WeaponTalent& talent : *hero.mutable_weapontalentlist()) {
      talent.set_level(static_cast<std::int32_t>(level));
    }
  }
}

int LevelOf(const Messages::WeaponTalent& talent, int node) {
  const auto* learned = FindIn(talent.subtalentlist(), &Messages::WeaponSubTalent::id, node);
  return learned ? learned->level() : 0;
}

const WeapontalentskillgroupData* LevelRow(int node, int level) {
  for (const WeapontalentskillgroupData& row : GetConfigDic<WeapontalentskillgroupData>()) {
    if (row.groupId == node && row.level == level) return &row;
  }
  return nullptr;
}

int PointsBelow(const Messages::WeaponTalent& talent, int stage) {
  int points = 0;
  for (const Messages::WeaponSubTalent& learned : talent.subtalentlist()) {
    const auto node = GetConfigDic<WeapontalentgroupData>().Find(learned.id());
    const auto* row = node && node->stage < stage ? LevelRow(learned.id(), learned.level()) : nullptr;
    if (row) points += row->totalCost;
  }
  return points;
}

int PointsLeft(const Messages::WeaponTalent& talent) {
  const auto level = GetConfigDic<WeapontalentlevelData>().Find(talent.level());
  return (level ? level->totalPoint : 0) - PointsBelow(talent, std::numeric_limits<int>::max());
}

bool IsOpen(const Messages::WeaponTalent& talent, int stage) {
  const auto stages = PairList(ConfigUtility::GetWeapontalentData(talent.weapontype())->stageArg);
  return std::all_of(stages.begin(), stages.end(), [&](const auto& needed) {
    return needed[0] > stage || PointsBelow(talent, needed[0]) >= needed[1];
  });
}

bool KnowsAny(const Messages::WeaponTalent& talent, std::string_view nodes) {
  const IntList list(nodes);
  return std::any_of(list.begin(), list.end(), [&](int node) { return LevelOf(talent, node) > 0; });
}

ErrorCodeEnum Learn(Messages::WeaponTalent& talent, const WeapontalentgroupData& node) {
  const int level = LevelOf(talent, node.id);
  const auto* row = LevelRow(node.id, level);
  if (!IsOpen(talent, node.stage)) return ERR_WEAPON_TALENT_STAGE;
  if (level == 0 &&
      (KnowsAny(talent, node.mutexId) || (!node.addCondition.empty() && !KnowsAny(talent, node.addCondition)))) {
    return ERR_WEAPON_TALENT_CAN_NOT_ACTIVE;
  }
  if (!row || !LevelRow(node.id, level + 1)) return ERR_WEAPON_TALENT_SKILL_LEVEL_MAX;
  if (PointsLeft(talent) < row->costPoint) return ERR_WEAPON_TALENT_POINT_NOT_ENOUGH;
  auto* learned = FindIn(*talent.mutable_subtalentlist(), &Messages::WeaponSubTalent::id, node.id);
  if (!learned) {
    learned = talent.add_subtalentlist();
    learned->set_id(node.id);
  }
  learned->set_level(level + 1);
  return SUCCESSED;
}

// What nothing else leads to any more is forgotten, too, within the same stage.
ErrorCodeEnum GiveBack(Messages::WeaponTalent& talent, const WeapontalentgroupData& node) {
  auto* learned = FindIn(*talent.mutable_subtalentlist(), &Messages::WeaponSubTalent::id, node.id);
  if (!learned || learned->level() < 1 || !IsOpen(talent, node.stage)) return ERR_WEAPON_TALENT_CAN_NOT_ACTIVE;
  learned->set_level(learned->level() - 1);
  if (learned->level() > 0) return SUCCESSED;
  std::vector<const WeapontalentgroupData*> others;
  for (const WeapontalentgroupData& row : GetConfigDic<WeapontalentgroupData>()) {
    if (row.groupId == node.groupId && row.stage == node.stage) others.push_back(&row);
  }
  std::ranges::stable_sort(others, {}, &WeapontalentgroupData::sort);
  for (const WeapontalentgroupData* other : others) {
    if (other->addCondition.empty() || KnowsAny(talent, other->addCondition)) continue;
    auto* dependant = FindIn(*talent.mutable_subtalentlist(), &Messages::WeaponSubTalent::id, other->id);
    if (dependant) dependant->set_level(0);
  }
  return SUCCESSED;
}

// Both commands ask for a node of a tree of a hero.
template <class Request>
ErrorCodeEnum ChangeNode(Player& player, const Request& request,
                         ErrorCodeEnum (*change)(Messages::WeaponTalent&, const WeapontalentgroupData&)) {
  Messages::Hero* hero = FindHero(player, request.tplid());
  if (!hero) return ERR_HERO_NOT_EXIST;
  auto* talent = FindIn(*hero->mutable_weapontalentlist(), &Messages::WeaponTalent::weapontype, request.weapontype());
  const auto node = GetConfigDic<WeapontalentgroupData>().Find(request.talentid());
  if (!talent || !node || node->groupId != request.weapontype()) return ERR_WEAPON_TALENT_GROUP_ID;
  return change(*talent, *node);
}

// ----- Parts

void TakeOff(Messages::WeaponParts& part) {
  part.set_iswear(false);
  part.set_heroid(0);
  part.set_equippos(0);
  part.set_index(0);
}

ErrorCodeEnum Fit(Player& player, const WeaponPartsWearRequest& request) {
  auto& parts = *player.mutable_weaponpartslist();
  auto* part = FindIn(parts, &Messages::WeaponParts::tplid, request.tplid());
  const auto row = GetConfigDic<WeaponpartsData>().Find(request.tplid());
  if (!part || !row) return ERR_PARTS_IS_NOT_EXIST;
  if (!FindHero(player, request.heroid())) return ERR_HERO_NOT_EXIST;
  if (part->iswear()) return ERR_PARTS_IS_USING;
  const std::uint32_t weapon = request.equippos(), slot = request.index();
  const bool isOpen = weapon == 1 || (weapon == 2 && IsFunctionOpen(player, GuideLevelP::weaponPartsTab));
  if (!isOpen) return ERR_PARTS_WEAR_WEAPON;
  const IntList fits(row->positionType);
  if (std::find(fits.begin(), fits.end(), static_cast<int>(slot)) == fits.end()) return ERR_PARTS_WEAR_INDEX;
  for (Messages::WeaponParts& old : parts) {
    const bool isThere = old.iswear() && old.heroid() == static_cast<std::uint32_t>(request.heroid()) &&
                         old.equippos() == weapon && old.index() == slot;
    if (isThere) TakeOff(old);
  }
  part->set_iswear(true);
  part->set_heroid(static_cast<std::uint32_t>(request.heroid()));
  part->set_equippos(weapon);
  part->set_index(slot);
  return SUCCESSED;
}

ErrorCodeEnum RaiseStar(Player& player, const WeaponPartsStarUpRequest& request) {
  auto* part = FindIn(*player.mutable_weaponpartslist(), &Messages::WeaponParts::tplid, request.tplid());
  const auto row = GetConfigDic<WeaponpartsData>().Find(request.tplid());
  if (!part || !row) return ERR_PARTS_IS_NOT_EXIST;
  const int star = static_cast<int>(part->starlevel());
  for (const PartsstarupData& step : GetConfigDic<PartsstarupData>()) {
    if (step.groupId != row->starUpGroup || step.starLevel != star || star >= Int(Arg(HeroArg::kMaxPartStar))) continue;
    if (!Pay(player, request.costindex() == 2 ? step.upCost2 : step.upCost1)) return ERR_ITEM_INSUFFICIENT;
    part->set_starlevel(part->starlevel() + 1);
    return SUCCESSED;
  }
  return ERR_PARTS_STAR_FULL;
}
}  // namespace

static const Feature weapons([](Behaviours& on) {
  on.Always(GiveTalents);

  on.Command<HeroWeaponTalentLevelUp>(
      [](Player& player, const HeroWeaponTalentLevelUpRequest& request, HeroWeaponTalentLevelUpResponse&) {
        return ChangeNode(player, request, Learn);
      });
  on.Command<HeroWeaponTalentLevelDown>(
      [](Player& player, const HeroWeaponTalentLevelDownRequest& request, HeroWeaponTalentLevelDownResponse&) {
        return ChangeNode(player, request, GiveBack);
      });
  on.Command<HeroWeaponTalentReset>([](Player& player, const HeroWeaponTalentResetRequest& request,
                                       HeroWeaponTalentResetResponse&) {
    Messages::Hero* hero = FindHero(player, request.tplid());
    if (!hero) return ERR_HERO_NOT_EXIST;
    auto* talent = FindIn(*hero->mutable_weapontalentlist(), &Messages::WeaponTalent::weapontype, request.weapontype());
    if (!talent) return ERR_WEAPON_TALENT_GROUP_ID;
    talent->clear_subtalentlist();
    return SUCCESSED;
  });

  // A ready-made build: as much of it as the hero's points reach.
  on.Command<HeroAutoModeSet>(
      [](Player& player, const HeroAutoModeSetRequest& request, HeroAutoModeSetResponse& reply) {
        Messages::Hero* hero = FindHero(player, request.tplid());
        if (!hero) return ERR_HERO_NOT_EXIST;
        const auto mode = GetConfigDic<AutoaddmodeData>().Find(request.modeid());
        const auto group = mode ? GetConfigDic<AutoaddmodetagData>().Find(mode->tabTag) : nullptr;
        if (!group || static_cast<int>(player.guardianlevel()) < group->unLock) return ERR_PARAMS;
        std::string_view builds = mode->talentList;
        for (const int tree : IntList(mode->talentId)) {
          const auto nodes = PairList(NextPart(builds, '&'));
          auto* talent = FindIn(*hero->mutable_weapontalentlist(), &Messages::WeaponTalent::weapontype, tree);
          if (!talent) return ERR_WEAPON_TALENT_GROUP_ID;
          talent->clear_subtalentlist();
          for (const auto& [id, level] : nodes) {
            const auto node = GetConfigDic<WeapontalentgroupData>().Find(id);
            for (int i = 0; node && i < level && Learn(*talent, *node) == SUCCESSED; ++i) continue;
          }
          *reply.add_weapontalentlist() = *talent;
        }
        return SUCCESSED;
      });

  on.Command<ActiveWeaponParts>(
      [](Player& player, const ActiveWeaponPartsRequest& request, ActiveWeaponPartsResponse&) {
        const auto row = GetConfigDic<WeaponpartsData>().Find(request.tplid());
        if (!row || row->switchState == 0) return ERR_PARTS_IS_NOT_EXIST;
        if (FindIn(player.weaponpartslist(), &Messages::WeaponParts::tplid, row->id)) return ERR_PARTS_IS_ACTIVE;
        if (!Pay(player, row->activateCost)) return ERR_ITEM_INSUFFICIENT;
        Messages::WeaponParts& part = *player.add_weaponpartslist();
        part.set_tplid(row->id);
        part.set_starlevel(static_cast<std::uint32_t>(row->star));
        return SUCCESSED;
      });
  on.Command<WeaponPartsWear>([](Player& player, const WeaponPartsWearRequest& request, WeaponPartsWearResponse&) {
    return Fit(player, request);
  });
  on.Command<WeaponPartsTakeOff>(
      [](Player& player, const WeaponPartsTakeOffRequest& request, WeaponPartsTakeOffResponse&) {
        auto* part = FindIn(*player.mutable_weaponpartslist(), &Messages::WeaponParts::tplid, request.tplid());
        if (!part) return ERR_PARTS_IS_NOT_EXIST;
        TakeOff(*part);
        return SUCCESSED;
      });
  on.Command<WeaponPartsStarUp>([](Player& player, const WeaponPartsStarUpRequest& request,
                                   WeaponPartsStarUpResponse&) { return RaiseStar(player, request); });
});

#include <algorithm>
#include <vector>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/guidelevelp.h"
#include "config/rules/weapon_talents.h"
#include "config/tables/autoaddmode.h"
#include "config/tables/autoaddmodetag.h"
#include "config/tables/partsstarup.h"
#include "config/tables/weaponparts.h"
#include "config/tables/weapontalentgroup.h"
#include "config/tables/weapontalentlevel.h"
#include "config/tables/weapontalentskillgroup.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "servers/game/behaviours.h"

// What makes a hero's weapons stronger: the talent tree of each kind of weapon, and the parts that are fitted to it.

namespace {
using namespace WeaponTalentUtility;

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

WeaponTalentInfo Read(const Messages::WeaponTalent& talent) {
  WeaponTalentInfo read;
  read.talentTplId = talent.weapontype();
  read.talentLv = static_cast<std::uint32_t>(talent.level());
  for (const Messages::WeaponSubTalent& learned : talent.subtalentlist()) {
    read.talentNodeLvDic[learned.id()] = learned.level();
  }
  return read;
}
void Write(const WeaponTalentInfo& info, Messages::WeaponTalent& talent) {
  talent.clear_subtalentlist();
  for (const auto& [node, level] : info.talentNodeLvDic) {
    Messages::WeaponSubTalent& learned = *talent.add_subtalentlist();
    learned.set_id(node);
    learned.set_level(level);
  }
}

ErrorCodeEnum Learn(WeaponTalentInfo& talent, const WeapontalentgroupData& node) {
  const NodeState state = GetNodeState(talent, node);
  if (state.kind == NodeState::kStageLocked) return ERR_WEAPON_TALENT_STAGE;
  if (state.kind == NodeState::kExcluded || state.kind == NodeState::kNeedsOther) {
    return ERR_WEAPON_TALENT_CAN_NOT_ACTIVE;
  }
  const auto row = GetWeaponTalentSkillGroupData(node.id, GetNodeLevel(talent, node.id));
  if (!row || state.kind == NodeState::kFull) return ERR_WEAPON_TALENT_SKILL_LEVEL_MAX;
  if (GetLeftTalentPoint(talent) < row->costPoint) return ERR_WEAPON_TALENT_POINT_NOT_ENOUGH;
  ++talent.talentNodeLvDic[node.id];
  return SUCCESSED;
}

ErrorCodeEnum GiveBack(WeaponTalentInfo& talent, const WeapontalentgroupData& node) {
  if (!GetNodeState(talent, node).IsLearned()) return ERR_WEAPON_TALENT_CAN_NOT_ACTIVE;
  LowerNode(talent, node.id);
  return SUCCESSED;
}

// Both commands ask for a node of a tree of a hero.
template <class Request>
ErrorCodeEnum ChangeNode(Player& player, const Request& request,
                         ErrorCodeEnum (*change)(WeaponTalentInfo&, const WeapontalentgroupData&)) {
  Messages::Hero* hero = FindHero(player, request.tplid());
  if (!hero) return ERR_HERO_NOT_EXIST;
  auto* talent = FindIn(*hero->mutable_weapontalentlist(), &Messages::WeaponTalent::weapontype, request.weapontype());
  const auto node = GetConfigDic<WeapontalentgroupData>().Find(request.talentid());
  if (!talent || !node || node->groupId != request.weapontype()) return ERR_WEAPON_TALENT_GROUP_ID;
  WeaponTalentInfo info = Read(*talent);
  const ErrorCodeEnum result = change(info, *node);
  if (result == SUCCESSED) Write(info, *talent);
  return result;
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
          WeaponTalentInfo info = Read(*talent);
          info.talentNodeLvDic.clear();
          for (const auto& [id, level] : nodes) {
            const auto node = GetConfigDic<WeapontalentgroupData>().Find(id);
            for (int i = 0; node && i < level && Learn(info, *node) == SUCCESSED; ++i) continue;
          }
          Write(info, *talent);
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

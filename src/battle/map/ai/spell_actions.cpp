#include <algorithm>
#include <map>
#include <string>

#include "battle/battle.h"
#include "battle/data/unit_data.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/ai/actor.h"
#include "battle/skill/base_skill.h"
#include "battle/weapon/weapon.h"
#include "config/cells.h"
#include "config/tables/monster.h"
#include "config/tables/spell.h"

// Behaviour graphs: which skill a monster casts, and when. Skills are known by their ids; 0 is the active weapon. But
// for a cast that is waited for, each action does its work when its state is entered, and then finishes.

namespace {
using Ids = std::vector<int>;

const Weapon* WeaponOf(const Avatar* avatar) {
  return avatar && avatar->weaponMgr ? avatar->weaponMgr->GetActiveWeapon() : nullptr;
}

const SkillUnitData* SkillRecord(Battle& battle, int spellId) {
  const auto row = ConfigUtility::GetSpellData(spellId);
  return row ? battle.unitData->GetUnitDataInstance<SkillUnitData>(row->json) : nullptr;
}

std::string TextOf(const FieldValue& value) {
  return std::visit([](auto field) { return Format("{0}", field); }, value);
}

// ----- Lists of skills -----

// All that the monster can cast. The weapon comes before the skills that its row names, but behind those it merely has.
struct FetchSpellAction {
  OwnerVar ownerDefault;
  Var<Ids> storeArray;
  Var<GraphObject> storeWeaponObj;
  GRAPH_FIELDS(ownerDefault, storeArray, storeWeaponObj)

  void Enter(GraphRun run) {
    const Avatar* avatar = ActorOf(run, ownerDefault);
    const auto row = avatar ? ConfigUtility::GetMonsterData(avatar->avatarData.tplId) : nullptr;
    run[storeWeaponObj] = ObjectOf(avatar);
    if (row) Fill(run[storeArray], *row, *avatar->spellMgr);
    run.Finish();
  }
  static void Fill(Ids& ids, const MonsterData& row, const SpellMgr& spells) {
    ids.clear();
    if (row.spellGroup.empty()) {
      for (const auto& skill : spells.GetSkills()) ids.push_back(skill->GetBaseLogicId());
    }
    if (!row.weaponJson.empty()) ids.push_back(0);
    for (const int id : CellList<int, ','>(row.spellGroup)) ids.push_back(id);
  }
};

// Parts those that have a cool-down from those that have none. Passive skills are left out.
struct SplitSpellAction {
  OwnerVar ownerDefault;
  Var<Ids> srcArray, storeHasCdArray, storeNoCdArray;
  GRAPH_FIELDS(ownerDefault, srcArray, storeHasCdArray, storeNoCdArray)

  void Enter(GraphRun run) {
    const Avatar* avatar = ActorOf(run, ownerDefault);
    const List<int> ids(run[srcArray].begin(), run[srcArray].end());  // it may be one of the others
    run[storeHasCdArray].clear();
    run[storeNoCdArray].clear();
    for (const int id : ids) {
      const std::optional<Fixed> interval = IntervalOf(run.Host<BattleGraphHost>().battle, avatar, id);
      if (interval) run[*interval > 0 ? storeHasCdArray : storeNoCdArray].push_back(id);
    }
    run.Finish();
  }
  static std::optional<Fixed> IntervalOf(Battle& battle, const Avatar* avatar, int id) {
    if (id < 1) {
      const Weapon* weapon = WeaponOf(avatar);
      return weapon ? std::optional(weapon->GetInterval()) : std::nullopt;
    }
    const SkillUnitData* skill = SkillRecord(battle, id);
    const bool isActive = skill && !skill->spllIsPassive;
    return isActive ? std::optional(Fixed(skill->spellCd)) : std::nullopt;
  }
};

// Skills that a monster only has under some shield, an entry a shield: "2|1001,1002".
struct GetShieldSpellDataAction {
  OwnerVar ownerDefault;
  Var<std::vector<std::string>> stageShieldArray;
  GRAPH_FIELDS(ownerDefault, stageShieldArray)

  void Enter(GraphRun run) {
    const Avatar* avatar = ActorOf(run, ownerDefault);
    if (const auto row = avatar ? ConfigUtility::GetMonsterData(avatar->avatarData.tplId) : nullptr) {
      std::vector<std::string>& stages = run[stageShieldArray];
      stages.clear();
      for (const std::string_view stage : CellList<std::string_view, '&'>(row->shieldSkillJsonGroup)) {
        stages.emplace_back(stage);
      }
    }
    run.Finish();
  }
};

// Takes out the skills of other shields; those of the current one go to the end.
struct SetupShieldSpellAction {
  Var<int> curShieldType;
  Var<std::vector<std::string>> stageShieldArray;
  Var<Ids> castSpellIds;
  GRAPH_FIELDS(curShieldType, stageShieldArray, castSpellIds)

  void Enter(GraphRun run) {
    for (const std::string& stage : run[stageShieldArray]) Apply(stage, run[curShieldType], run[castSpellIds]);
    run.Finish();
  }
  static void Apply(std::string_view stage, int shield, Ids& ids) {
    constexpr int kAnyShield = 9;
    const int type = Int(NextPart(stage, '|'));
    const CellList<int, ','> bound(stage);
    for (const int id : bound) std::erase(ids, id);
    if (type == shield || (type == kAnyShield && shield > 0)) ids.insert(ids.end(), bound.begin(), bound.end());
  }
};

int& TimesOf(Avatar& avatar, int spellId) {
  auto& counts = avatar.castSpellTimes;
  const auto found = std::ranges::find(counts, spellId, &std::pair<int, int>::first);
  return found == counts.end() ? counts.emplace_back(spellId, 0).second : found->second;
}

// In the order of the list, or the least cast first.
struct SortSpellAction {
  OwnerVar ownerDefault;
  Var<Ids> srcArray;
  Var<bool> accordingTimes;
  Var<Ids> storeArray;
  GRAPH_FIELDS(ownerDefault, srcArray, accordingTimes, storeArray)

  void Enter(GraphRun run) {
    Avatar* avatar = ActorOf(run, ownerDefault);
    if (run[accordingTimes] || !run[srcArray].empty()) run[storeArray] = run[srcArray];
    if (run[accordingTimes] && avatar) {
      std::ranges::sort(run[storeArray], {}, [&](int id) { return std::pair(TimesOf(*avatar, id), id); });
    }
    run.Finish();
  }
};

struct SaveCastTimesAction {
  OwnerVar ownerDefault;
  Var<int> castSpellId;
  GRAPH_FIELDS(ownerDefault, castSpellId)

  void Enter(GraphRun run) {
    if (Avatar* avatar = ActorOf(run, ownerDefault)) ++TimesOf(*avatar, run[castSpellId]);
    run.Finish();
  }
};

// ----- One skill -----

struct SpellReadyAction {
  OwnerVar ownerDefault;
  Var<int> spellId;
  Var<bool> storeResult;
  GRAPH_FIELDS(ownerDefault, spellId, storeResult)

  void Enter(GraphRun run) {
    if (const Avatar* avatar = ActorOf(run, ownerDefault)) {
      const Weapon* weapon = WeaponOf(avatar);
      const int id = run[spellId];
      run[storeResult] = id < 1 ? weapon && weapon->IsReady() : avatar->spellMgr->IsSpellReady(id);
    }
    run.Finish();
  }
};

struct IsSpellCanMoveAction {
  OwnerVar ownerDefault;
  Var<int> spellId = -1;
  Var<bool> storeResult;
  GRAPH_FIELDS(ownerDefault, spellId, storeResult)

  void Enter(GraphRun run) {
    const Avatar* avatar = run[spellId] < 0 ? nullptr : ActorOf(run, ownerDefault);
    if (avatar) run[storeResult] = CanMove(*avatar, run[spellId]);
    run.Finish();
  }
  static bool CanMove(const Avatar& avatar, int id) {
    const Weapon* weapon = WeaponOf(&avatar);
    if (id < 1) return weapon && weapon->weaponUnitData().weaponMoveable() != 0;
    const BaseSkill* skill = avatar.spellMgr->GetSkillById(id);
    return skill && skill->curData().spellMovable() != 0;
  }
};

// Casts unless another cast is under way. With needCheckEnd it waits until nothing is being cast any more.
struct CastSpellAction {
  OwnerVar ownerDefault;
  Var<int> spellId;
  Var<bool> needCheckEnd, storeResult;
  GRAPH_FIELDS(ownerDefault, spellId, needCheckEnd, storeResult)

  void Enter(GraphRun run) {
    Avatar* avatar = ActorOf(run, ownerDefault);
    if (avatar && spellId.isSet && IsFree(*avatar)) Cast(*avatar, run[spellId]);
    run[storeResult] = false;
    if (!avatar || !run[needCheckEnd]) run.Finish();
  }
  void Update(GraphRun run) {
    const Avatar* avatar = ActorOf(run, ownerDefault);
    if (avatar && !avatar->spellMgr->IsCurSpellEnd(0)) return;
    run[storeResult] = true;
    run.Finish();
  }
  static void Cast(Avatar& avatar, int id) {
    if (id > 0) {
      avatar.TriggerSkill(id, {}, false);
    } else if (avatar.weaponMgr) {
      avatar.weaponMgr->AutoTrigger();
    }
  }
};

// A field of the skill's row or, where that has none of the name, of its document.
struct GetSpellDataAction {
  OwnerVar ownerDefault;
  Var<int> spellId;
  Var<std::string> atrName, storeResult;
  GRAPH_FIELDS(ownerDefault, spellId, atrName, storeResult)

  void Enter(GraphRun run) {
    const int id = run[spellId];
    const auto read = [&] { return ReadSpell(run.Host<BattleGraphHost>().battle, id, run[atrName]); };
    if (id < 1) {
      ReadWeapon(run);
    } else if (atrName.variable >= 0) {
      run[storeResult] = read();
    } else {
      const auto [known, isNew] = known_.try_emplace(id);
      if (isNew) known->second = read();
      run[storeResult] = known->second;
    }
    run.Finish();
  }

  void ReadWeapon(GraphRun run) {
    const std::string& name = run[atrName];
    if (name == "spellIgnorePublicCd") run[storeResult] = "spellIgnorePublicCd_False";
    if (name == "spellIgnoreBlock") run[storeResult] = "spellIgnoreBlock_False";
    if (name == "spellPublicCd") run[storeResult] = "30";
    if (name != "spellCastRange") return;
    const Weapon* weapon = WeaponOf(ActorOf(run, ownerDefault));
    run[storeResult] = ToText(weapon ? weapon->weaponUnitData().weaponCastRange() : 1);
  }

  static std::string ReadSpell(Battle& battle, int id, std::string_view name) {
    const auto row = ConfigUtility::GetSpellData(id);
    if (!row) return {};
    if (const auto column = ConfigUtility::GetConfigInfoByType(SpellData::kTable).FindColumn(name)) {
      return TextOf(ReadField(row.get(), *column));
    }
    const SkillUnitData* record = SkillRecord(battle, id);
    const int slot = SkillUnitData::kInfo.FindKey(name);
    if (!record || slot < 0) return {};
    const FieldInfo& field = SkillUnitData::kInfo.fields[slot];
    if (field.type == FieldType::Int) return ToText(FieldOf<std::int32_t>(record, field));
    return std::string(TextOf(record, field));
  }

  std::map<int, std::string> known_;  // by skill: what the field that the graph itself names says of it
};

// ----- The monster itself -----

struct GetMonsterDataAction {
  OwnerVar ownerDefault;
  Var<std::string> attrName, storeResult;
  GRAPH_FIELDS(ownerDefault, attrName, storeResult)

  void Enter(GraphRun run) {
    const Avatar* avatar = run[attrName].empty() ? nullptr : ActorOf(run, ownerDefault);
    if (const auto row = avatar ? ConfigUtility::GetMonsterData(avatar->avatarData.tplId) : nullptr) {
      const bool isHidden = run[attrName] == "isBoss" && avatar->battle.setup.isTeam;  // teams see no entrance
      run[storeResult] = isHidden ? "0" : TextOf(GetFieldValue(*row, run[attrName]));
    }
    run.Finish();
  }
};

enum class ActorAtrType { NONE, HP, SHIELD_TYPE };

struct GetActorStateAction {
  OwnerVar ownerDefault;
  ActorAtrType actorAtrType = ActorAtrType::NONE;
  Var<GraphValue> storeResult;
  GRAPH_FIELDS(ownerDefault, actorAtrType, storeResult)

  void Enter(GraphRun run) {
    if (const Avatar* avatar = ActorOf(run, ownerDefault)) {
      const HealthMgr& health = *avatar->healthMgr;
      if (actorAtrType == ActorAtrType::HP) run.Store(storeResult, float(health.GetHpRate()) / 1000);
      if (actorAtrType == ActorAtrType::SHIELD_TYPE) run.Store(storeResult, health.shield.element());
    }
    run.Finish();
  }
};

struct GetAnimationTimeAction {
  OwnerVar ownerDefault;
  Var<std::string> animationName;
  Var<float> storeResult;  // seconds; stays as it is where the body has no such clip
  GRAPH_FIELDS(ownerDefault, animationName, storeResult)

  void Enter(GraphRun run) {
    if (const Avatar* avatar = ActorOf(run, ownerDefault)) Store(run, *avatar);
    run.Finish();
  }

 protected:
  void Store(GraphRun run, const Avatar& avatar) {
    const Fixed seconds = avatar.body.ClipSeconds(run[animationName]);
    if (seconds > 0) run[storeResult] = seconds.ToFloat();
  }
};

struct PlayAvatarAnimationAction : GetAnimationTimeAction {
  GRAPH_FIELDS(ownerDefault, animationName, storeResult)

  void Enter(GraphRun run) {
    if (Avatar* avatar = ActorOf(run, ownerDefault)) {
      Store(run, *avatar);
      if (!avatar->inControl) avatar->body.PlayAnimation(avatar->battle.KeepText(run[animationName]));
    }
    run.Finish();
  }
};
}  // namespace

std::span<const GraphActionType> SpellActions() {
  return GraphActions<FetchSpellAction, SplitSpellAction, GetShieldSpellDataAction, SetupShieldSpellAction,
                      SortSpellAction, SpellReadyAction, IsSpellCanMoveAction, CastSpellAction, SaveCastTimesAction,
                      GetSpellDataAction, GetMonsterDataAction, GetActorStateAction, GetAnimationTimeAction,
                      PlayAvatarAnimationAction>();
}

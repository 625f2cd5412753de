#include "guide/guide_condition.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/monster.h"
#include "engine/app.h"
#include "player/models/guide_data.h"
#include "player/models/trial_info.h"
#include "player/models/warrior_record.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "ui/framework/view_manager.h"

std::vector<ConditionData> ConditionParse(std::string_view text) {
  std::vector<ConditionData> conditions;
  for (const std::string_view piece : Split(text, '|')) {
    const std::size_t at = piece.find('@');
    if (at == piece.npos) {
      if (!piece.empty()) Log::Error("A guide has a condition without \"@\": {0}", piece);
      continue;
    }
    ConditionData& condition = conditions.emplace_back();
    condition.id = ToInt(piece.substr(0, at));
    std::string_view rest = piece.substr(at + 1);
    if (rest.find_first_not_of(' ') == rest.npos) continue;
    // After an empty argument each of the others is all that remains.
    for (auto left = std::ranges::count(rest, ',') + 1; left > 0; --left) {
      const std::size_t comma = rest.find(',');
      const bool isLast = comma == rest.npos || comma == 0;
      condition.args.emplace_back(isLast ? rest : rest.substr(0, comma));
      if (!isLast) rest.remove_prefix(comma + 1);
    }
  }
  return conditions;
}

namespace {
struct Arguments {
  App& app;
  int a = 0, b = 0;
};
const Battle* CurrentBattle() { return BattleManager::Instance().battle(); }

const TrialMap* MainMap(const Arguments& at) {
  const TrialStruct* main = OwnTrials().GetTrialStruct(TrialType::Main);
  const bool isThere = main && main->tplId == at.a && at.b >= 1 && at.b <= int(main->trialMapInfos.size());
  return isThere ? &main->trialMapInfos[at.b - 1] : nullptr;
}

bool IsFoughtAt(const Arguments& at) {
  const Battle* battle = CurrentBattle();
  return battle && battle->data.trialGradeId == at.a && battle->data.run.stageIndex == at.b;
}

int MonsterCount() {
  if (!CurrentBattle()) return 0;
  List<IEntity*> found;
  CurrentBattle()->entities->GetEntitiesByType(EntityType::ET_MONSTER, found);
  return int(std::ranges::count_if(found, [](const IEntity* entity) { return dynamic_cast<const Monster*>(entity); }));
}

// Not before its entrance is over: a lesson would lie upon that, and upon the fight.
bool IsWeak(const Arguments& at) {
  const Avatar* monster = CurrentBattle() ? CurrentBattle()->entities->GetAvatarByMonsterId(at.a) : nullptr;
  return monster && !monster->IsDead() && monster->canAction && monster->healthMgr->GetHpRate() <= at.b;
}

bool IsHeroDead() {
  const Battle* battle = CurrentBattle();
  return battle && std::ranges::any_of(battle->entities->HeroEntityIds(), [battle](int hero) {
           const IEntity* living = battle->entities->GetEntityByID(hero);  // the dead are no longer listed
           return !living || living->IsDead();
         });
}

bool IsInFront(const Arguments& at) {
  const Weak<ViewManager> views = at.app.scenes.FindComponent<ViewManager>();
  return views && views->currentView() == ViewType(at.a);
}

struct Condition {
  std::size_t arguments;
  bool (*holds)(const Arguments&);
};
constexpr Condition kConditions[] = {
    {1, [](const Arguments& at) { return int(User().playerInfo.level) >= at.a; }},
    {2, [](const Arguments& at) { return MainMap(at) && MainMap(at)->hasPass; }},
    {1, &IsInFront},
    {1, [](const Arguments& at) { return User().guardianData.guardianLevel >= at.a; }},
    {2,
     [](const Arguments& at) {
       return OwnHeroRecord().HasFinish({at.a, at.b});
     }},
    {2, [](const Arguments& at) { return MainMap(at) && MainMap(at)->hasWin; }},
    {2, [](const Arguments& at) { return IsFoughtAt(at) && CurrentBattle()->result.hasWin; }},
    {2,
     [](const Arguments& at) {
       return User().bestRun >= MainLine{at.a, at.b};
     }},
    {2, &IsFoughtAt},
    {1, [](const Arguments& at) { return MonsterCount() >= at.a; }},
    {2, &IsWeak},
    {0, [](const Arguments&) { return IsHeroDead(); }},
};
}  // namespace

bool IsKnown(const ConditionData& condition) {
  const auto id = std::size_t(condition.id);
  return id < std::size(kConditions) && condition.args.size() >= kConditions[id].arguments;
}

bool CanBegin(App& app, const RecordNode& guide) {
  return std::ranges::all_of(ConditionParse(guide.nodeCondition), [&app](const ConditionData& condition) {
    if (!IsKnown(condition)) return false;
    const auto argument = [&](std::size_t i) { return i < condition.args.size() ? ToInt(condition.args[i]) : 0; };
    return kConditions[condition.id].holds({app, argument(0), argument(1)});
  });
}

#include "battle/mode/survive/s_rogue_action_mgr.h"

#include "base/messages/surviverogueviewmsg.h"
#include "base/text.h"
#include "battle/battle.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "battle/mode/survive/s_rogue_event_mgr.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/monster.h"
#include "config/tables/surviverogueevent.h"
#include "config/tables/surviveroguelv.h"
#include "config/tables/surviveroguesub.h"

namespace {
constexpr int kOpenTime = 15;  // frames from the touch of a box to its event

// By the property type of the monster, from 1.
constexpr std::string_view kExpPaths[] = {
    "Common/Effect/RougeMapEffect/ExpEffect01", "Common/Effect/RougeMapEffect/ExpEffect02",
    "Common/Effect/RougeMapEffect/ExpEffect03", "Common/Effect/RougeMapEffect/ExpEffect04",
    "Common/Effect/RougeMapEffect/ExpEffect05"};
constexpr std::string_view kBoxPaths[] = {
    "Common/Effect/RougeMapEffect/Drop_Box01", "Common/Effect/RougeMapEffect/Drop_Box01",
    "Common/Effect/RougeMapEffect/Drop_Box01", "Common/Effect/RougeMapEffect/Drop_Box02",
    "Common/Effect/RougeMapEffect/Drop_Box03"};
// What a box holds, by the type of its event, from 1.
constexpr std::string_view kSignPaths[] = {"Common/Effect/ScenceDoorEffects/Portal/SceneBuffType_00",
                                           "Common/Effect/ScenceDoorEffects/Portal/Portal_SurviveTrial01",
                                           "Common/Effect/ScenceDoorEffects/Portal/Portal_SurviveTrial02",
                                           "Common/Effect/ScenceDoorEffects/Portal/Portal_SurviveTrial03",
                                           "Common/Effect/ScenceDoorEffects/Portal/Portal_SurviveTrial04"};
}  // namespace

SRogueActionMgr::SRogueActionMgr(Battle& battle, SRogueEventMgr& events)
    : battle_(battle), events_(events), maxLevel_(Int(Arg(SurviveRogueArg::kMaxLevel))) {
  subscriptions_.push_back(battle.bus.Listen(this, &SRogueActionMgr::OnAvatarDeadMsg));
  subscriptions_.push_back(battle.map->drops.collectedEvent.Listen(this, &SRogueActionMgr::OnCollected));
}

void SRogueActionMgr::DropBox(std::string_view path, Vec2 position, int groupId, int sortId) {
  const SurviverogueeventData* event = events_.GetEvent(groupId, sortId);
  DropItem* box = event ? battle_.map->drops.Add(path, position, event->id) : nullptr;
  if (box) battle_.map->drops.ShowSign(*box, kSignPaths[event->eventType - 1]);
}

void SRogueActionMgr::OnAvatarDeadMsg(const AvatarDeadMsg& message) {
  const Avatar& monster = *message.entity;
  const auto row =
      monster.entityType == EntityType::ET_PLAYER ? nullptr : ConfigUtility::GetMonsterData(monster.avatarData.tplId);
  const int type = row ? row->propertyType : 0;
  if (type < 1 || type > int(std::size(kExpPaths))) return;
  for (const auto& [of, exp] : PairList(Arg(SurviveRogueArg::kMonsterExp))) {
    if (of != type) continue;
    DropItem* gem = battle_.map->drops.Add(kExpPaths[type - 1], monster.GetPosition(), exp);
    if (gem) gem->range = Fixed(Number(Arg(SurviveRogueArg::kExpRange)));
  }
  if (!IntList(Arg(SurviveRogueArg::kBoxMonsterTypes)).Contains(type)) return;
  for (const auto& [of, groupId, sortId] : TripleList(events_.stage.monsterDieEvent)) {
    if (of == type) DropBox(kBoxPaths[type - 1], monster.GetPosition(), groupId, sortId);
  }
}

void SRogueActionMgr::OnCollected(const DropItem& item, Hero&) {
  if (item.asset->gives == DropAsset::Gives::kExperience) AddPlayerExp(item.value);
  if (item.asset->gives != DropAsset::Gives::kEvent) return;
  if (const auto event = ConfigUtility::GetSurviverogueeventData(item.value)) {
    battle_.routines.Start(*this, OpenBox(*event));
  }
}

Routine SRogueActionMgr::OpenBox(const SurviverogueeventData& event) {
  const int end = battle_.frameCount() + kOpenTime;
  co_await Until([this, end] { return battle_.frameCount() >= end; });
  events_.ActionEvent(event);
}

int SRogueActionMgr::needExp() const {
  const auto row = GetConfigDic<SurviveroguelvData>().Find(level_);
  return row && level_ < maxLevel_ ? row->exp : 0;
}

void SRogueActionMgr::AddPlayerExp(int amount) {
  if (level_ >= maxLevel_) return;
  const int before = level_;
  exp_ += amount;
  for (int need = needExp(); need > 0 && exp_ >= need; need = needExp()) {
    exp_ -= need;
    ++level_;
  }
  if (level_ > before) {
    battle_.Show(SurviveRogueViewMsg::PlayerLevelUp{.level = level_});
    events_.OnPlayerLevelUp();
  }
  battle_.Show(SurviveRogueViewMsg::FetchExpBox{.exp = exp_, .needed = needExp()});
}

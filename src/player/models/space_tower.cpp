/*
 * Joins the tower and stage tables with the player's progress, and answers what is locked, passed,
 * rewarded or next. The constructor builds the towers from the tables alone; Setup later adds
 * progress, stars and taken rewards to them. Stage states come from comparing a tower's progress
 * with the stage's sort value, and the best main line run with the position that the stage names.
 * stageDatas keeps the order of the table, which KeyStage relies on when it walks back from the
 * end.
 */
#include "player/models/space_tower.h"

#include <algorithm>
#include <array>

#include "config/tables/spacetowerstar.h"
#include "core/common/time_manager.h"
#include "net/messages/trial.pb.h"
#include "player/rules/open_times.h"
#include "player/user_info_manager.h"

std::string LastTowerKey() { return "LastSpaceTower" + std::to_string(User().playerInfo.id); }

SpaceTowerDataCore::SpaceTowerDataCore() {
  for (const SpacetowermainData& row : GetConfigDic<SpacetowermainData>()) {
    SpaceTower& tower = towers.emplace_back();
    tower.towerId = row.id;
    // Points at the table's own row, as the stages do, so the tables have to outlive the towers.
    tower.spacetowermainData = &row;
    if (tower.IsTimed()) {
      // The cell holds two moments, the opening first.
      const auto [open, end] = CellFields<std::string_view, 2>(row.typeArg);
      tower.openTime = MomentOf(open);
      tower.endTime = MomentOf(end);
    }
    for (const SpacetowerstageData& stage : GetConfigDic<SpacetowerstageData>()) {
      if (stage.groupId == row.id) tower.stageDatas.push_back({&stage, {}, false});
    }
  }
}

void SpaceTowerDataCore::Setup(const Messages::GetSpaceTowerInfoResponse& reply) {
  for (const auto& record : reply.towerlist()) {
    SpaceTower* tower = Find(static_cast<int>(record.tplid()));
    if (!tower) continue;
    tower->progress = static_cast<int>(record.progress());
    tower->leftTime = record.lefttime();
    tower->starHadReward.assign(record.starreward().begin(), record.starreward().end());
  }
  // A second pass, because passed is derived from the progress set above. It covers towers that
  // the reply didn't name as well.
  for (SpaceTower& tower : towers) {
    for (TowerStage& stage : tower.stageDatas) {
      stage.passed = stage.configData->sort < tower.progress;
      const auto stars = std::ranges::find(reply.starlist(), static_cast<std::uint32_t>(stage.configData->id),
                                           [](const auto& record) { return record.stageid(); });
      // A stage without a star record keeps the stars it had.
      if (stars != reply.starlist().end()) stage.finishStarList = {stars->starlist().begin(), stars->starlist().end()};
    }
  }
}

SpaceTower* SpaceTowerDataCore::Find(int towerId) {
  const auto found = std::ranges::find(towers, towerId, &SpaceTower::towerId);
  return found == towers.end() ? nullptr : &*found;
}

bool SpaceTower::IsTimed() const { return !spacetowermainData->typeArg.empty(); }

int SpaceTower::GetTotalStarNum() const {
  std::ptrdiff_t stars = 0;
  for (const TowerStage& stage : stageDatas) {
    // Zeros in the list don't count as stars: 1, 0, 3 makes two.
    stars += std::ranges::count_if(stage.finishStarList, [](std::uint32_t star) { return star != 0; });
  }
  return static_cast<int>(stars);
}

SpaceTower::StageState SpaceTower::StateOf(const TowerStage& stage, MainLine bestRun) const {
  // The order matters: a stage below the progress is still LockedByRogue when the best run falls
  // short. With progress 4 and a sufficient run, sort 3 is Passed, 4 is Open and 5 is Locked.
  if (stage.configData->sort > progress) return StageState::Locked;
  if (bestRun < MainLinePosition(stage.configData->mainRogueLimit)) return StageState::LockedByRogue;
  return stage.configData->sort < progress ? StageState::Passed : StageState::Open;
}

const SpacetowerstageData* SpaceTower::KeyStage(MainLine bestRun) const {
  // Walks back to the last stage that is passed or open; the result depends on that one alone.
  for (std::size_t i = stageDatas.size(); i-- > 0;) {
    const StageState state = StateOf(stageDatas[i], bestRun);
    if (state != StageState::Passed && state != StageState::Open) continue;
    const SpacetowerstageData& last = *stageDatas[i].configData;
    // Once the key stage itself is passed, the next stage names the following one. Say sorts 1 to
    // 5 have key 5 and 6 to 10 have key 10: with 5 passed and 6 locked by the main line, the
    // result is stage 10.
    const bool isOver = state == StageState::Passed && last.keyStage == last.sort && i + 1 < stageDatas.size();
    const int key = isOver ? stageDatas[i + 1].configData->keyStage : last.keyStage;
    const auto found =
        std::ranges::find(stageDatas, key, [](const TowerStage& stage) { return stage.configData->sort; });
    return key == 0 || found == stageDatas.end() ? nullptr : found->configData;
  }
  return nullptr;
}

bool SpaceTower::HasReward() const {
  const int stars = GetTotalStarNum();
  // Compares counts, not thresholds: 7 stars reach two of the thresholds 3, 6 and 9, so with one
  // reward taken another waits.
  const auto reached = std::ranges::count_if(GetConfigDic<SpacetowerstarData>(), [&](const SpacetowerstarData& row) {
    return row.groupId == towerId && row.needStar <= stars;
  });
  return std::ssize(starHadReward) < reached;
}

bool SpaceTower::CheckMainLineLockState(MainLine bestRun) const {
  if (spacetowermainData->preMain.empty()) return false;
  const MainLine needed = MainLinePosition(spacetowermainData->preMain);
  // If 2-5 is needed, a best run of 2-5 is still locked, while 2-6 and 3-1 are enough.
  return bestRun.grade < needed.grade || (bestRun.grade == needed.grade && bestRun.stage <= needed.stage);
}

bool SpaceTower::CheckTimeLockState() const { return IsTimed() && openTime > TimeManager::Instance().GetDateTime(); }

bool SpaceTower::CheckOutTimeLockState() const { return IsTimed() && endTime < TimeManager::Instance().GetDateTime(); }

LockState SpaceTower::Lock(MainLine bestRun) const {
  // The first match wins: a tower that has ended says so even if the main line is also short, and
  // a missing main line hides an opening still to come.
  if (CheckOutTimeLockState()) return LockState::OutTimeLock;
  if (CheckMainLineLockState(bestRun)) return LockState::MainLineLock;
  return CheckTimeLockState() ? LockState::TimeLock : LockState::Unlock;
}

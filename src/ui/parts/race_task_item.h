#pragma once
#include <algorithm>
#include <functional>
#include <string_view>
#include <utility>
#include <vector>

#include "config/texts/themerace.h"
#include "player/models/task_model.h"
#include "ui/framework/view.h"
#include "ui/parts/item_cells.h"

// A task of a race or of the survival trials: what it asks for, how far the player is, and what it brings.
class RaceTaskItem final : public UiPart {
 public:
  static constexpr float kHeight = 148;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Text content{*this, "content"};
  Text note{*this, "note"};
  ProgressBar progress{*this, "progress"};
  Text count{*this, "count"};
  ItemCells rewards{*this, "rewards", {104, 104}, 12};
  Button claim{*this, "claim", Lang::ThemeRace::Claim, [](RaceTaskItem& item) { item.onClaim(); }};
  Picture done{*this, "done"};

  std::function<void()> onClaim;

  void OnCreate() override;
  // A note tells what else it brings.
  void Show(const TaskInfoData& task, std::string_view taskArg, std::string_view reward, std::string_view more = {});
};

// What can be had first, what was taken last.
template <class Row>
void SortTasks(std::vector<TaskInfoData>& tasks) {
  std::ranges::sort(tasks, {}, [](const TaskInfoData& task) {
    const auto row = GetConfigDic<Row>().Find(task.taskId);
    const int order = task.taskStatus == StageTaskStatus::Finish      ? 0
                      : task.taskStatus == StageTaskStatus::GetReward ? 2
                                                                      : 1;
    return std::pair(order, row ? row->sort : 0);
  });
}

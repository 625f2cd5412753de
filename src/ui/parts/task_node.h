#pragma once
#include <functional>
#include <string_view>
#include <vector>

#include "config/enums/stagetaskstatus.h"
#include "config/texts/task.h"
#include "ui/framework/view.h"
#include "ui/parts/item_cells.h"

struct ProductionData;

// A task in a list: what it asks for, how far the player is, the way there, and what it brings.
//
//   RowList<TaskNode> tasks{*this, "tasks", TaskNode::kHeight};
//   tasks.Show(count, [this](TaskNode& node, int i) {
//     node.Show({.id = ..., .taskArg = row->taskArg, .progress = ..., .rewards = ..., .onClaim = [this, i] { Claim(i);
//     }});
//   });
class TaskNode final : public UiPart {
 public:
  static constexpr float kHeight = 156;

  struct Data {
    int id = 0;
    int number = 0;              // in its list, beside its picture
    std::string_view icon{};     // none: there is neither
    std::string_view taskArg{};  // a cell, as the next one
    int progress = 0;
    StageTaskStatus status{};
    int production = 0;  // where it is done; 0: nowhere in particular
    std::vector<Item> rewards{};
    int score = 0;  // that it brings in their place
    std::function<void()> onClaim{};
  };

  ItemCells reward{*this, "reward"};
  Text score{*this, "score"};
  Picture icon{*this, "icon"};
  Text number{*this, "number"};
  Text content{*this, "content"};
  ProgressBar progress{*this, "progress"};
  Text count{*this, "count"};
  Button claim{*this, "claim", Lang::Task::Claim, [](TaskNode& node) { node.onClaim_(); }};
  Button go{*this, "go", Lang::Task::Go, &TaskNode::Go};
  Picture done{*this, "done"};

  void OnCreate() override;
  void Show(Data data);

 private:
  void Go();
  void MakeRoomFor(std::size_t rewards, bool hasIcon);

  float rewardRoom_ = 0, iconRoom_ = 0;  // taken by rewards beside the first, and by the picture
  Ref<const ProductionData> way_;
  std::function<void()> onClaim_;
};

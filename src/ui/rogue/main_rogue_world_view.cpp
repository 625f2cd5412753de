#include <algorithm>
#include <vector>

#include "base/messages/mainroguepvemsg.h"
#include "config/tables/mainroguetask.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "player/models/task_model.h"
#include "player/rules/main_rogue.h"
#include "ui/parts/trial_row.h"

// Which world to travel to. A mark says where rewards wait.
class MainRogueWorldView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::ChooseChapter};
  Button back{*this, "back", &MainRogueWorldView::HideView};
  RowList<TrialRow> worlds{*this, "worlds", TrialRow::kHeight};

  void Renew() override {
    int count = 0;
    while (!MainRogue::GradesOf(count + 1).empty()) ++count;
    worlds.Renew(count, [this](TrialRow& row, int i) { Fill(row, i + 1); });
  }

 private:
  static bool HasReward(int world) {
    const auto& tasks = OwnTasks()[TaskFamily::MainRogue];
    return std::ranges::any_of(tasks, [world](const TaskInfoData& task) {
      const auto row = GetConfigDic<MainroguetaskData>().Find(task.taskId);
      return row && row->groupId == world && task.taskStatus == StageTaskStatus::Finish;
    });
  }

  void Fill(TrialRow& row, int world) {
    const MainrogueData& first = *MainRogue::GradesOf(world).front();
    row.Show(first.bigIcon, Utility::GetLangValueByLine(first.groupText), MainRogue::ProgressIn(world),
             MainRogue::IsLocked(first), false);
    row.mark.Show(HasReward(world));
    row.onClick = [this, world] {
      Tell(MainRoguePveMsg::SelectGroup{.world = world});
      HideView();
    };
  }
};
REGISTER_VIEW(MainRogueWorldView);

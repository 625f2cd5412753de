#include "ui/parts/race_task_item.h"

#include "config/texts/picture.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/rules/tasks.h"

REGISTER_COMPONENT(RaceTaskItem);

void RaceTaskItem::OnCreate() {
  UiPart::OnCreate();
  rewards.centred = false;  // they begin at the same place in each line
  done.Set(GetApp().assets.LoadSprite(Lang::Picture::TaskFinished.Get()));
}

void RaceTaskItem::Show(const TaskInfoData& task, std::string_view taskArg, std::string_view reward,
                        std::string_view more) {
  GetObject().name = std::to_string(task.taskId);
  const int condition = Int(NextPart(taskArg, '|')), needed = GetTaskNeedProgress(condition, taskArg);
  const bool isTaken = task.taskStatus == StageTaskStatus::GetReward;
  content.Set(GetTaskContentInfo(condition, taskArg));
  content->color = isTaken ? Kit::kQuiet : Kit::kBright;
  count.Set(Format("{0}/{1}", task.taskProgress, needed));
  progress->SetValueQuietly(needed > 0 ? float(task.taskProgress) / float(needed) : 1);
  note.Set(more);
  rewards.ShowItems(reward);
  claim.Show(task.taskStatus == StageTaskStatus::Finish);
  done.Show(isTaken);
}

#include "ui/framework/task_node.h"

#include <algorithm>

#include "config/cells.h"
#include "config/tables/production.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/rules/tasks.h"
#include "ui/framework/navigation.h"

void TaskNode::OnCreate() {
  UiPart::OnCreate();
  progress->interactable = false;
  progress->handle->SetActive(false);
  done.Set(GetApp().assets.LoadSprite(Lang::Picture(2001).Get()));
}

void TaskNode::Show(Data data) {
  GetObject().name = std::to_string(data.id);
  onClaim_ = std::move(data.onClaim);
  reward.Widget::Show(data.score == 0);
  reward.ShowItems(std::move(data.rewards));
  score.Show(data.score > 0);
  score.Set(Format("+{0}", data.score));

  const int condition = Int(NextPart(data.taskArg, '|')), needed = GetTaskNeedProgress(condition, data.taskArg);
  const bool isDone = data.status == StageTaskStatus::GetReward;
  content.Set(GetTaskContentInfo(condition, data.taskArg));
  content->color = isDone ? Kit::kQuiet : Kit::kBright;
  count.Set(Format("{0}/{1}", std::min(data.progress, needed), needed));
  progress->SetValueQuietly(needed > 0 ? static_cast<float>(data.progress) / static_cast<float>(needed) : 1);
  for (Widget* part : std::initializer_list<Widget*>{&progress, &count}) part->Show(!isDone);
  done.Show(isDone);
  claim.Show(data.status == StageTaskStatus::Finish);
  way_ = GetConfigDic<ProductionData>().Find(data.production);
  constexpr int kLeadsThere = 2;
  go.Show(data.status == StageTaskStatus::UnFinished && way_ && way_->isLoad == kLeadsThere);
}

void TaskNode::Go() { FollowProduction(*way_); }
REGISTER_COMPONENT(TaskNode);

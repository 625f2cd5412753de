#include "ui/parts/task_node.h"

#include <algorithm>
#include <utility>

#include "config/cells.h"
#include "config/tables/production.h"
#include "config/texts/picture.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/rules/tasks.h"
#include "ui/framework/navigation.h"

void TaskNode::OnCreate() {
  UiPart::OnCreate();
  done.Set(GetApp().assets.LoadSprite(Lang::Picture::TaskFinished.Get()));
}

void TaskNode::Show(Data data) {
  GetObject().name = std::to_string(data.id);
  onClaim_ = std::move(data.onClaim);
  reward.Widget::Show(data.score == 0);
  MakeRoomFor(data.rewards.size(), !data.icon.empty());
  icon.Widget::Show(!data.icon.empty());
  number.Widget::Show(!data.icon.empty());
  icon.Set(GetApp().assets.LoadSprite(data.icon));
  number.Set(std::to_string(data.number));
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

// What the layout has is for one reward and no picture; more stand beside it, and the task's text moves on.
void TaskNode::MakeRoomFor(std::size_t rewards, bool hasIcon) {
  constexpr float kReward = 146, kIcon = 100;
  const float forRewards = kReward * static_cast<float>(std::max<std::size_t>(rewards, 1) - 1);
  const float forIcon = hasIcon ? kIcon : 0;
  const float more = forRewards - std::exchange(rewardRoom_, forRewards);
  const float aside = more + forIcon - std::exchange(iconRoom_, forIcon);
  reward.GetObject().area.size.x += more;
  reward.GetObject().area.position.x += more / 2;
  for (Object* part : {&icon.GetObject(), &number.GetObject()}) part->area.position.x += more;
  for (Object* part : {&content.GetObject(), &progress.GetObject(), &count.GetObject()}) part->area.position.x += aside;
}

void TaskNode::Go() { FollowProduction(*way_); }
REGISTER_COMPONENT(TaskNode);

#include "ui/rogue/tales.h"

#include <algorithm>

#include "base/messages/soulstorytaskviewmsg.h"
#include "base/messages/taskmsg.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/mainrogue.h"
#include "config/text_reference.h"
#include "config/texts/soultask.h"
#include "core/common/screens/rogueinfoview.h"
#include "core/common/screens/servanttipview.h"
#include "core/common/screens/soulstorytaskrewardview.h"
#include "core/common/screens/soulstorytaskview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "engine/ui/pointer.h"
#include "net/commands/task.h"
#include "net/messages/task.pb.h"
#include "player/rules/tales.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/framework/popup.h"
#include "ui/rewards/rewards.h"

REGISTER_COMPONENT(SoulStorySlot);
REGISTER_COMPONENT(SoulStoryTaskNode);
REGISTER_COMPONENT(SoulStoryDetails);

// ----- The servants of a world -----

void SoulStorySlot::OnCreate() {
  UiPart::OnCreate();
  GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) { onClick(); };
}

void SoulStorySlot::Show(const SoulstorytaskData& tale) {
  const Tales::State state = Tales::StateOf(tale);
  const bool isKnown = state != Tales::State::Unknown, isMet = state == Tales::State::Met;
  icon.Set(GetApp().assets.LoadSprite(isKnown ? std::string(tale.icon) : "Ui|question"));
  icon->color.a = isKnown ? 1 : 0.5f;
  name.Set(Tales::NameOf(tale));
  name->color = Tales::Current() == &tale ? Kit::kAccent : Kit::kQuiet;
  finished.Show(isMet);
  chosen.Show(isKnown && !isMet);
}

void SoulStoryTaskNode::OnCreate() {
  UiPart::OnCreate();
  GetObject().GetOrAdd<ClickListener>().onClick = [](const PointerEvent&) { OpenScreen(Screens::SoulStoryTaskView()); };
}

void SoulStoryTaskNode::InitNode(int group) {
  tales_.clear();
  for (const SoulstorytaskData& row : GetConfigDic<SoulstorytaskData>()) {
    if (row.groupId == group && Tales::IsTold(row)) tales_.push_back(&row);
  }
  GetObject().SetActive(!tales_.empty());
  constexpr float kSlot = 184;
  heading.Set(Tales::ChapterOf(group));
  slots.centred = true;
  GetObject().area.size.x = std::max(float(tales_.size()) * kSlot + 36, 400.f);
  slots.Renew(int(tales_.size()), [this](SoulStorySlot& slot, int i) {
    const SoulstorytaskData& tale = *tales_[i];
    slot.Show(tale);
    slot.onClick = [this, &tale] { OnTale(tale); };
  });
}

void SoulStoryTaskNode::OnTale(const SoulstorytaskData& tale) {
  const SoulstorytaskData* current = Tales::Current();
  const Tales::State state = Tales::StateOf(tale);
  if (current == &tale) return Tell(SoulStoryTaskViewMsg::ShowSoulPanel{.tale = &tale});
  if (state == Tales::State::Met) return ScreenManager::Instance().ShowTip(Lang::SoulTask::ClaimedTip.Get());
  if (state != Tales::State::Done || !current) return;  // a stranger
  ScreenManager::Instance().ShowTip(
      Format(Lang::SoulTask::FirstTheOther.Get(), Utility::GetLangValueByLine(current->taskTitle)));
}

// ----- The current tale -----

void SoulStoryDetails::Show(const SoulstorytaskData& tale) {
  tale_ = &tale;
  title.Set(Utility::GetLangValueByLine(tale.taskTitle));
  picture.Set(tale.taskBg, tale.bgPos);
  servant.Set(GetApp().assets.LoadSprite(std::string(tale.icon)));
}

void SoulStoryDetails::Renew() {
  const bool isDone = Tales::StateOf(*tale_) == Tales::State::Done;
  meet.Show(isDone);
  search.Show(!isDone);
}

void SoulStoryDetails::Look() {
  ServantData servant;
  servant.tplId = tale_->soulId;
  servant.level = 1;
  OpenScreen(Screens::ServantTipView{.servant = &servant});
}

// Where the player came furthest; a new one begins with the first.
void SoulStoryDetails::Search() {
  Close();
  const int best = std::max(User().bestRun.grade, 1);
  if (const auto grade = GetConfigDic<MainrogueData>().Find(best)) {
    OpenScreen(Screens::RogueInfoView{.grade = grade.get()});
  }
}

void SoulStoryDetails::Meet() {
  GetSoulStoryTaskRewardRequest request;
  request.set_tplid(tale_->id);
  Send<GetSoulStoryTaskReward>(std::move(request), &SoulStoryDetails::OnMet);
}

void SoulStoryDetails::OnMet(const GetSoulStoryTaskRewardResponse& reply) {
  constexpr int kOfTutorial = 101;
  Tales::OnMet(*tale_);
  Close();
  Tell(TaskMsg::Refresh());
  if (reply.reward().servantitemlist().empty()) {
    ShowRewardList(reply.reward());
  } else {
    OpenScreen(Screens::SoulStoryTaskRewardView{.servant = int(reply.reward().servantitemlist(0).tplid())});
  }
  if (tale_->id == kOfTutorial) TrackMgr::SendGameTrackWithParam("Tuto_", {{"track_type", "Tuto_8"}});
}

#include "ui/rogue/tales.h"

#include <algorithm>

#include "config/languages.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/mainrogue.h"
#include "config/text_reference.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "engine/ui/pointer.h"
#include "net/messages/task.pb.h"
#include "player/user_info_manager.h"
#include "ui/framework/popup.h"
#include "ui/login/sdk_interface.h"

REGISTER_COMPONENT(SoulStorySlot);
REGISTER_COMPONENT(SoulStoryTaskNode);
REGISTER_COMPONENT(SoulStoryDetails);

namespace {
std::vector<TaskInfoData>& Tales() { return OwnTasks()[TaskFamily::SoulStory]; }

TaskInfoData* RecordOf(const SoulstorytaskData& tale) {
  const auto record = std::ranges::find(Tales(), tale.id, &TaskInfoData::taskId);
  return record == Tales().end() ? nullptr : &*record;
}

// The first that isn't over, in whichever world.
bool IsCurrent(const SoulstorytaskData& tale) {
  for (const SoulstorytaskData& row : GetConfigDic<SoulstorytaskData>()) {
    const TaskInfoData* record = RecordOf(row);
    if (record && record->taskStatus != StageTaskStatus::GetReward) return row.id == tale.id;
  }
  return false;
}
}  // namespace

// ----- The servants of a world -----

void SoulStorySlot::OnCreate() {
  UiPart::OnCreate();
  GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) { onClick(); };
}

void SoulStorySlot::Show(const SoulstorytaskData& tale, StageTaskStatus status, bool isCurrent) {
  const bool isMet = status == StageTaskStatus::GetReward;
  const bool isKnown = isMet || isCurrent || status == StageTaskStatus::Finish;
  icon.Set(GetApp().assets.LoadSprite(isKnown ? std::string(tale.icon) : "Ui|question"));
  icon->color.a = isKnown ? 1 : 0.5f;
  name.Set(isMet     ? Lang::Soultask(9).Get()
           : isKnown ? Utility::GetLangValueByLine(tale.title)
                     : Lang::Soultask(3).Get());
  name->color = isCurrent ? Kit::kAccent : Kit::kQuiet;
  finished.Show(isMet);
  chosen.Show(isKnown && !isMet);
}

void SoulStoryTaskNode::InitNode(int group) {
  tales_.clear();
  for (const SoulstorytaskData& row : GetConfigDic<SoulstorytaskData>()) {
    if (row.groupId == group && RecordOf(row)) tales_.push_back(&row);
  }
  GetObject().SetActive(!tales_.empty());
  constexpr float kSlot = 160;
  constexpr LangText kTitles[] = {Lang::Mainroguename(11), Lang::Mainroguename(12), Lang::Mainroguename(13)};
  if (group >= 1 && group <= int(std::size(kTitles))) heading.Set(kTitles[group - 1].Get());
  slots.centred = true;
  GetObject().area.size.x = std::max(float(tales_.size()) * kSlot + 36, 400.f);
  slots.Show(int(tales_.size()), [this](SoulStorySlot& slot, int i) { Fill(slot, *tales_[std::size_t(i)]); });
}

void SoulStoryTaskNode::Fill(SoulStorySlot& slot, const SoulstorytaskData& tale) {
  const StageTaskStatus status = RecordOf(tale)->taskStatus;
  const bool isCurrent = IsCurrent(tale);
  slot.Show(tale, status, isCurrent);
  slot.onClick = [&tale, status, isCurrent] {
    if (isCurrent) {
      MessageManager::Instance().Dispatch(MsgType::SoulStoryTaskViewMsg::ShowSoulPanel, &tale, RecordOf(tale));
    } else if (status == StageTaskStatus::GetReward) {
      ScreenManager::Instance().ShowTip(Lang::Soultask(5).Get());
    }
  };
}

// ----- The current tale -----

void SoulStoryDetails::Show(const SoulstorytaskData& tale, StageTaskStatus status) {
  tale_ = &tale;
  title.Set(Utility::GetLangValueByLine(tale.taskTitle));
  picture.Set(GetApp().assets.LoadSprite(std::string(tale.taskBg)));
  servant.Set(GetApp().assets.LoadSprite(std::string(tale.icon)));
  meet.Show(status == StageTaskStatus::Finish);
  search.Show(status != StageTaskStatus::Finish);
}

void SoulStoryDetails::Look() {
  ServantData servant;
  servant.tplId = tale_->soulId;
  servant.level = 1;
  OpenScreen(ViewType::ServantTipView, &servant);
}

// Where the player came furthest; a new one begins with the first.
void SoulStoryDetails::Search() {
  Close();
  const int best = std::max(UserInfoManager::Instance().bestRun.grade, 1);
  if (const auto grade = GetConfigDic<MainrogueData>().Find(best)) {
    OpenScreen(ViewType::RogueInfoView, grade.get());
  }
}

void SoulStoryDetails::Meet() {
  GetSoulStoryTaskRewardRequest request;
  request.set_tplid(tale_->id);
  Send<GetSoulStoryTaskReward>(std::move(request), &SoulStoryDetails::OnMet);
}

void SoulStoryDetails::OnMet(const GetSoulStoryTaskRewardResponse& reply) {
  constexpr int kOfTutorial = 101;
  if (TaskInfoData* record = RecordOf(*tale_)) record->taskStatus = StageTaskStatus::GetReward;
  Close();
  MessageManager::Instance().Dispatch(MsgType::TaskMsg::kRefreshMsg);
  if (!reply.reward().servantitemlist().empty()) {
    OpenScreen(ViewType::SoulStoryTaskRewardView, int(reply.reward().servantitemlist(0).tplid()));
  }
  if (tale_->id == kOfTutorial) TrackMgr::SendGameTrackWithParam("Tuto_", {{"track_type", "Tuto_8"}});
}

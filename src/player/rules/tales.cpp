#include "player/rules/tales.h"

#include <algorithm>

#include "config/text_reference.h"
#include "config/texts/mainroguename.h"
#include "config/texts/soultask.h"
#include "player/models/task_model.h"

namespace {
TaskInfoData* RecordOf(const SoulstorytaskData& tale) {
  auto& records = OwnTasks()[TaskFamily::SoulStory];
  const auto record = std::ranges::find(records, tale.id, &TaskInfoData::taskId);
  return record == records.end() ? nullptr : &*record;
}
}  // namespace

const SoulstorytaskData* Tales::Current() {
  for (const SoulstorytaskData& tale : GetConfigDic<SoulstorytaskData>()) {
    const TaskInfoData* record = RecordOf(tale);
    if (record && record->taskStatus != StageTaskStatus::GetReward) return &tale;
  }
  return nullptr;
}

Tales::State Tales::StateOf(const SoulstorytaskData& tale) {
  const TaskInfoData* record = RecordOf(tale);
  if (!record) return State::Unknown;
  if (record->taskStatus == StageTaskStatus::GetReward) return State::Met;
  if (record->taskStatus == StageTaskStatus::Finish) return State::Done;
  return Current() == &tale ? State::Told : State::Unknown;
}

bool Tales::IsTold(const SoulstorytaskData& tale) { return RecordOf(tale); }

std::string_view Tales::NameOf(const SoulstorytaskData& tale) {
  const State state = StateOf(tale);
  if (state == State::Met) return Lang::SoulTask::Finished.Get();
  return state == State::Unknown ? Lang::SoulTask::Unfinished.Get() : Utility::GetLangValueByLine(tale.title);
}

std::string_view Tales::ChapterOf(int world) {
  constexpr LangText kChapters[] = {Lang::MainRogueName::TalesDeparture, Lang::MainRogueName::TalesJourney,
                                    Lang::MainRogueName::TalesHomecoming};
  return world >= 1 && world <= 3 ? kChapters[world - 1].Get() : std::string_view();
}

void Tales::OnMet(const SoulstorytaskData& tale) {
  if (TaskInfoData* record = RecordOf(tale)) record->taskStatus = StageTaskStatus::GetReward;
  OwnTasks().showSoulStoryTask = Current();
}

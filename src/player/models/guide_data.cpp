#include "player/models/guide_data.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "player/changes.h"

namespace {
constexpr int kFirstOfBattle = 501, kLastOfBattle = 507;  // guides of the first battle
constexpr std::string_view kNull = "NULL";                // the guide whose first step stands for none

template <class Record, class T>
const Record* FirstWith(const std::vector<Record>& list, T Record::*field, T value) {
  const auto found = std::ranges::find(list, value, field);
  return found == list.end() ? nullptr : &*found;
}
}  // namespace

void GuideDataManager::InitGuideData(std::string_view noviceFlags, std::uint32_t progress) {
  LoadDocument();
  SetGuideProgress(noviceFlags);
  guideState_ = GuideState::FINISH;
  guideProgress = progress;
}

void GuideDataManager::LoadDocument() {
  guides_ = {};
  nullStepId_ = 0;
  if (document.empty()) return;
  std::string errors;
  ReadJson(document, guides_, &errors);
  if (!errors.empty()) Log::Error("The guide document: {0}", errors);
  std::ranges::stable_sort(guides_.nodeList, {}, &RecordNode::sortId);
  for (const RecordNode& node : guides_.nodeList) {
    if (!SameInAnyCase(node.name, kNull) || node.childNodeList.empty()) continue;
    nullStepId_ = node.childNodeList.front().stepId;
    return;
  }
}

void GuideDataManager::SetGuideProgress(std::string_view flags) {
  for (RecordNode& node : guides_.nodeList) {
    const auto byte = static_cast<std::size_t>(node.value) / 8;
    if (node.value < 0 || byte >= flags.size()) {
      Log::Error("guideIndex Out, index is: {0}", node.value);
    } else {
      node.complete = static_cast<unsigned char>(flags[byte]) >> node.value % 8 & 1;
    }
    if (node.value == 0) node.complete = 1;
  }
}

bool GuideDataManager::LeadsFirstBattle() const { return guideOpen && GetRecordNodeByValue(kFirstOfBattle); }

void GuideDataManager::SetFirstBattleComplete(bool isComplete) {
  for (int value = kFirstOfBattle; value <= kLastOfBattle; ++value) SetGuideComplete(value, isComplete);
}

bool GuideDataManager::IsGuideComplete(int value) const {
  const RecordNode* node = GetRecordNodeByValue(value);
  return !guideOpen || (node && node->complete == 1);
}

void GuideDataManager::SetGuideComplete(int value, bool isComplete) {
  for (RecordNode& node : guides_.nodeList) {
    if (node.value == value) node.complete = isComplete;
  }
}

void GuideDataManager::Begin(const RecordNode& guide) {
  currentGuideValue_ = guide.value;
  guideState_ = GuideState::UNDERWAY;
  PlayerState::Changed();  // the hall shows what the guide leads to
}

void GuideDataManager::InitFreeGuideState() {
  const RecordNode* guide = GetRecordNodeByValue(currentGuideValue_);
  if (guide && guide->guideType == GuideType::FREE) Finish();
}

const RecordNode* GuideDataManager::GetRecordNodeByValue(int value) const {
  return FirstWith(guides_.nodeList, &RecordNode::value, value);
}

const StepData* GuideDataManager::GetStepDataById(int stepId) const {
  return stepId == nullStepId_ ? nullptr : FirstWith(guides_.stepList, &StepData::id, stepId);
}

const RecordNode* GuideDataManager::GuideStartingAt(int stepId) const {
  return FirstWith(guides_.nodeList, &RecordNode::startId, stepId);
}

const RecordNode* GuideDataManager::GuideRecordedAt(int stepId) const {
  return FirstWith(guides_.nodeList, &RecordNode::finishId, stepId);
}

bool GuideDataManager::IsFinishRecordByStepId(int stepId) const {
  return std::ranges::any_of(guides_.nodeList, [stepId](const RecordNode& node) {
    if (node.finishType == FinishType::WITH_ID) return node.finishId == stepId;
    return !node.childNodeList.empty() && node.childNodeList.back().stepId == stepId;
  });
}

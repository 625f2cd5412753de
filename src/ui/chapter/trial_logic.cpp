#include "ui/chapter/trial_logic.h"

#include <algorithm>

#include "config/tables/trialmonsterability.h"
#include "core/common/screens/trialview.h"
#include "net/message_json.h"
#include "net/messages/trial.pb.h"

REGISTER_COMPONENT(TrialViewLogic);
REGISTER_COMPONENT(DailyTrialViewLogic);
REGISTER_COMPONENT(SpecificTrialViewLogic);
REGISTER_COMPONENT(PropTrialViewLogic);
REGISTER_COMPONENT(ActivityTrialViewLogic);

TrialStruct* TrialViewLogic::Record() const { return OwnTrials().GetTrialStruct(GetTrialType(), tplId); }

Ref<const BasictrialData> TrialViewLogic::Row() const {
  const TrialStruct* record = Record();
  return GetConfigDic<BasictrialData>().Find(record ? record->tplId : 0);
}

int TrialViewLogic::GetTotalScore() const {
  const TrialStruct* record = Record();
  return record ? record->TotalScore() : 0;
}

void TrialViewLogic::SettleTrial() const { OwnTrials().SettleTrial(GetTrialType(), tplId); }

std::vector<const TrialscorerankData*> TrialViewLogic::Ranks() const {
  std::vector<const TrialscorerankData*> ranks;
  const auto trial = Row();
  for (const TrialscorerankData& rank : GetConfigDic<TrialscorerankData>()) {
    if (trial && rank.id > 0 && rank.groupId == trial->scoreRankId) ranks.push_back(&rank);
  }
  return ranks;
}

bool TrialViewLogic::IsClaimed(const TrialscorerankData& rank) const {
  const TrialStruct* record = Record();
  return record && std::ranges::find(record->hasRewardScore, rank.scoreRank) != record->hasRewardScore.end();
}

bool TrialViewLogic::CanClaimAny() const {
  return std::ranges::any_of(Ranks(), [this](const auto* rank) { return CanClaim(*rank); });
}

int PowerFor(const BasictrialData& trial, int map) {
  int power = 0;
  for (const TrialmonsterabilityData& row : GetConfigDic<TrialmonsterabilityData>()) {
    if (row.groupId == trial.monsterArg && row.mapNum == map) power = row.rolePowerShow;
  }
  return power;
}

void ShowActivityTrial(int activity, const TrialInfo::Records& records) {
  OwnTrials().TrialOpen(TrialType::Activity, records);
  OpenScreen(Screens::TrialView{.trial = activity}, "ActivityTrialViewLogic");
}

void ShowActivityTrial(int activity, const TrialActivityJson& page) {
  TrialInfo::Records records;
  for (const JsonValue& record : page.trial_info) ReadMessageJson(WriteJson(record), *records.Add());
  ShowActivityTrial(activity, records);
}

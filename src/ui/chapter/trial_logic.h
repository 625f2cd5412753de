#pragma once
#include <string_view>
#include <vector>

#include "config/tables/basictrial.h"
#include "config/tables/trialscorerank.h"
#include "net/activity_records.h"
#include "player/models/trial_info.h"
#include "ui/framework/view_manager.h"

// Which trial a screen is about. The map is opened with the class that names the kind, and hands the part on to the
// screens that it opens:
//
//   OpenScreen(Screens::TrialView{.trial = trial}, "SpecificTrialViewLogic");
//
// It keeps no copy: the server replaces records, and settled ones are gone.
class TrialViewLogic : public ViewLogicBase {
 public:
  virtual TrialType GetTrialType() const { return TrialType::Main; }
  std::int32_t tplId = -1;  // of which there can be several of a kind; -1: the first

  TrialStruct* Record() const;            // null where it isn't open
  Ref<const BasictrialData> Row() const;  // none then, too
  int GetTotalScore() const;
  void SettleTrial() const;

  // The rewards for its score, in their order.
  std::vector<const TrialscorerankData*> Ranks() const;
  bool IsClaimed(const TrialscorerankData& rank) const;
  bool CanClaim(const TrialscorerankData& rank) const { return !IsClaimed(rank) && GetTotalScore() >= rank.scoreRank; }
  bool CanClaimAny() const;

  // Tells the server which trial a request is about.
  template <class Request>
  Request Ask() const {
    Request request;
    request.set_type(static_cast<std::uint32_t>(GetTrialType()));
    request.set_subtype(static_cast<std::uint32_t>(tplId));
    return request;
  }
};

template <TrialType kType>
class LogicOf : public TrialViewLogic {
 public:
  TrialType GetTrialType() const override { return kType; }
};
class DailyTrialViewLogic final : public LogicOf<TrialType::Daily> {};
class SpecificTrialViewLogic final : public LogicOf<TrialType::Specific> {};
class PropTrialViewLogic final : public LogicOf<TrialType::Prop> {};
class ActivityTrialViewLogic final : public LogicOf<TrialType::Activity> {};

int PowerFor(const BasictrialData& trial, int map);  // that one should have there

// Opens the map of an activity's trial. Its records come with the activity.
void ShowActivityTrial(int activity, const TrialInfo::Records& records);
void ShowActivityTrial(int activity, const TrialActivityJson& page);

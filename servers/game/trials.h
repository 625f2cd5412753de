#pragma once
#include <algorithm>
#include <cstdint>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "net/messages/trial.pb.h"
#include "servers/game/behaviours.h"

namespace Messages {
class MainTrialFightCompleteRequest;
}  // namespace Messages

// Trials are fought in the same way, whatever their kind: the server allows a fight, and is told how it ended. What a
// kind asks for and gives is its own.

// The fight that a player was allowed last; each is settled once.
struct TrialFight {
  std::uint32_t type = 0, subType = 0, index = 0;  // type 0: none
};
JSON_FIELDS(TrialFight, type, subType, index)

// Whoever leads a team has it checked before its fight: the beacon that it fights for is his.
struct LedTeam {
  bool isChecked = false;
};
JSON_FIELDS(LedTeam, isChecked)

// The stars of a stage are 1, 2 and 3, and earned for good: those that a victory adds to the known ones.
template <class Known>
std::vector<std::uint32_t> NewStars(const Known& known, const google::protobuf::RepeatedField<std::uint32_t>& won) {
  std::vector<std::uint32_t> added;
  for (const std::uint32_t star : {1u, 2u, 3u}) {
    const bool isKnown = std::count(known.begin(), known.end(), star) > 0;
    if (!isKnown && std::count(won.begin(), won.end(), star) > 0) added.push_back(star);
  }
  return added;
}

namespace DailyTrials {  // index is the grade, subType its group
ErrorCodeEnum Allow(Caller& caller, const TrialFight& fight);
void Settle(Caller& caller, const TrialFight& fight, const Messages::MainTrialFightCompleteRequest& result,
            Messages::AllReward& reward);
std::string_view RewardOf(const TrialFight& fight);
}  // namespace DailyTrials

namespace KeyTrials {  // index is the place in its group, subType the group
ErrorCodeEnum Allow(Caller& caller, const TrialFight& fight);
void Settle(Caller& caller, const TrialFight& fight, Messages::AllReward& reward);
std::string_view RewardOf(const TrialFight& fight);
}  // namespace KeyTrials

// Whether a member of a team may fight for a beacon, which a fight check names as "{"tplId": 308010001}". Its owner has
// no limit of fights a day.
ErrorCodeEnum AllowBeacon(const Player& player, std::string_view param, bool isOwner);

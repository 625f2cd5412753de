#pragma once
#include <functional>
#include <string_view>

#include "player/rules/rewards.h"

class Object;

// Three ways to show what was won. Bag and counters follow from the update that comes with the same reply.

// Card by card, and each rare one by itself before that. A draw begins with its animation, unless the player skips it.
void RevealRewards(const LotteryRewardInfo& rewards, bool withDraw = false);
void RevealRewards(const Messages::AllReward& reward);

// All at once in a pop-up. Nothing won shows nothing; what comes while it is open joins the rest.
void ShowRewardList(const RewardItems& rewards, std::string_view title = {});
void ShowRewardList(const Messages::AllReward& reward, std::string_view title = {});
// After an effect on a page. Whoever leaves the page meanwhile sees them where he is.
void ShowRewardListAfter(float seconds, const Object& page, RewardItems rewards, std::string_view title = {});
// The same look for what can be won, or was won elsewhere.
void ShowPreviewList(const RewardItems& items, std::string_view title = {}, std::function<void()> onClose = {});

// In passing, one after another: the player goes on with what he does.
void ShowRewardTips(const RewardItems& rewards, float interval = 0.75f);  // seconds

std::vector<Item> Together(
    const std::vector<Item>& items);  // what only counts is one thing, however often it was given

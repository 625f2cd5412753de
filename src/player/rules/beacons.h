#pragma once
#include <string>
#include <vector>

#include "config/tables/randombeaconfix.h"
#include "player/item.h"

// What a beacon says about its map: first its own features, then those that were drawn.

using BeaconFeatures = std::vector<Ref<const RandombeaconfixData>>;
BeaconFeatures FeaturesOf(const Item& beacon);
BeaconFeatures FeaturesOf(const std::vector<std::int32_t>& ids);

std::vector<std::int32_t> FeatureIds(const Item& beacon);
std::vector<int> MapBuffsOf(const Item& beacon);  // rows of mapBuff
std::string FeatureText(const RandombeaconfixData& feature);
std::string BeaconText(const Item& beacon);  // a line for each; of one without any, what the item itself says

#include "player/rules/beacons.h"

#include "config/cells.h"
#include "config/text_reference.h"
#include "config/texts/randombeacon.h"

BeaconFeatures FeaturesOf(const std::vector<std::int32_t>& ids) {
  BeaconFeatures features;
  for (const std::int32_t id : ids) {
    if (const auto row = GetConfigDic<RandombeaconfixData>().Find(id)) features.push_back(row);
  }
  return features;
}

std::vector<std::int32_t> FeatureIds(const Item& beacon) {
  std::vector<std::int32_t> ids = beacon.baseFixTplIds;
  ids.insert(ids.end(), beacon.randomFixTplIds.begin(), beacon.randomFixTplIds.end());
  return ids;
}

BeaconFeatures FeaturesOf(const Item& beacon) { return FeaturesOf(FeatureIds(beacon)); }

std::vector<int> MapBuffsOf(const Item& beacon) {
  std::vector<int> buffs;
  for (const auto& feature : FeaturesOf(beacon)) {
    for (const int id : IntList(feature->mapBuff)) buffs.push_back(id);
  }
  return buffs;
}

std::string FeatureText(const RandombeaconfixData& feature) {
  return Format(Lang::RandomBeacon::Value.Get(), Utility::GetLangValueByLine(feature.name),
                Utility::GetLangValueByLine(feature.info));
}

std::string BeaconText(const Item& beacon) {
  std::string text;
  for (const auto& feature : FeaturesOf(beacon)) text += (text.empty() ? "" : "\n") + FeatureText(*feature);
  return text.empty() ? std::string(Utility::GetLangValueByLine(beacon.tplConfig->infoTextPath)) : text;
}

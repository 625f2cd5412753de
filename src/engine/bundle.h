#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/zip.h"

// A bundle is the file in which the assets of one folder travel: an uncompressed zip archive whose entries are named by
// the assets alone. An asset's path tells in which bundle it lies:
//
//   "Common/Music/BattleNormal/Dodge"  ->  common/music/battlenormal.asset, entry "Dodge"

// "Common/Effect/Fire" lies in "Common/Effect.asset", and so does all that is asked for as "Common/Effect@". Files have
// the name in lower case.
std::string BundlePath(std::string_view assetPath);
std::string_view AssetName(std::string_view assetPath);
std::string LowerCase(std::string_view path);

using BundleContent = std::map<std::string, std::string, std::less<>>;  // by asset name
void WriteBundle(const std::string& file, const BundleContent& content);

// Which bundles need which others. It travels in a bundle of its own, the file "streamingassets", under this name.
struct BundleManifest {
  static constexpr const char* kFile = "streamingassets";
  static constexpr const char* kName = "assetbundlemanifest";

  // By bundle path in lower case: all that it needs, also through others, in loading order.
  std::map<std::string, std::vector<std::string>> dependencies;

  static BundleManifest Read(const std::string& text);
  void Write(const std::string& file) const;
};

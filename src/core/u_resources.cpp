#include "core/u_resources.h"

#include <algorithm>

#include "base/log.h"
#include "core/patch_mgr.h"
#include "engine/app.h"

namespace {
constexpr int kMaxAssetBundleCount = 50;  // from which idle ones are closed
}

UResources::UResources(App& app, const UPlatform& folders) : assets_(app.assets), folders_(folders) {
  assets_.load = [this](std::string_view path) { return Load(path); };
}

UResources::~UResources() {
  assets_.load = [](std::string_view) { return AssetPtr(); };
}

void UResources::Init() {
  manifest_ = {};
  const std::unique_ptr<Bundle> bundle = assets_.Open(folders_.GetDownloadingURL(BundleManifest::kFile));
  const auto text = bundle ? std::dynamic_pointer_cast<TextAsset>(bundle->Load(BundleManifest::kName)) : nullptr;
  if (text) manifest_ = BundleManifest::Read(text->content);
}

AssetPtr UResources::Load(std::string_view path) {
  const std::string bundle = LowerCase(BundlePath(path));
  AssetBundleInfo* info = LoadAssetBundle(bundle);
  if (!info) return nullptr;
  try {
    return info->bundle->Load(path);
  } catch (const ZipError& error) {
    if (!RemovePatch(folders_, bundle)) throw;
    Log::Error("{0}: what the client was installed with serves until the next start", error.what());
  }
  std::erase_if(open_, [&](const AssetBundleInfo& other) { return other.path == bundle; });
  return Load(path);
}

UResources::AssetBundleInfo* UResources::Find(std::string_view bundle) {
  const auto found = std::ranges::find(open_, bundle, &AssetBundleInfo::path);
  return found == open_.end() ? nullptr : &*found;
}

UResources::AssetBundleInfo* UResources::LoadAssetBundle(const std::string& bundle) {
  LoadDependencies(bundle);
  AssetBundleInfo* info = Open(bundle);
  if (info) ++info->useCount;
  return info;
}

void UResources::LoadDependencies(const std::string& bundle) {
  const auto needed = manifest_.dependencies.find(bundle);
  if (needed == manifest_.dependencies.end()) return;
  for (const std::string& other : needed->second) {
    if (AssetBundleInfo* info = Open(other)) ++info->useCount;
  }
}

UResources::AssetBundleInfo* UResources::Open(const std::string& bundle) {
  if (AssetBundleInfo* info = Find(bundle)) return info;
  std::unique_ptr<Bundle> opened = assets_.Open(folders_.GetDownloadingURL(bundle));
  if (!opened) return nullptr;
  open_.push_back({bundle, std::move(opened)});
  return &open_.back();
}

void UResources::ClearAllAsset() {
  open_.clear();
  assets_.RenewSprites();
}

void UResources::ClearUnUsedAsset() {
  if (OpenBundles() < kMaxAssetBundleCount) return;
  size_t left = open_.size();
  std::erase_if(open_, [&](AssetBundleInfo& info) {
    if (left < kMaxAssetBundleCount) return false;
    if (info.useCount > 0) {
      --info.useCount;
      return false;
    }
    --left;
    return true;
  });
}

#pragma once
#include <string>
#include <string_view>
#include <utility>

// The client's folders. What a bundle is loaded from lies in one of three places: an installed patch comes first, then
// downloaded game resources, then what the client was installed with.
class UPlatform {
 public:
  UPlatform(std::string writablePath, std::string builtInPath)
      : writable_(std::move(writablePath)), builtIn_(std::move(builtInPath)) {}

  const std::string& WriteablePath() const { return writable_; }
  const std::string& GetAssetBundleBaseUrl() const { return builtIn_; }
  std::string GetZipPackPath() const { return writable_ + "/patch"; }       // archives of patches
  std::string GetAssetPackPath() const { return writable_ + "/packages"; }  // patched bundles
  std::string GetGameResPackPath() const { return writable_ + "/gameres"; }

  // The file to load for a bundle path.
  std::string GetDownloadingURL(std::string_view path) const;

  static constexpr const char* GetCurPackPlatformStr() { return "android-"; }  // begins the names of patch archives

 private:
  std::string writable_, builtIn_;
};

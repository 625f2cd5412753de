#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/owner.h"
#include "base/singleton.h"
#include "core/u_platform.h"
#include "engine/assets.h"
#include "engine/bundle.h"

class App;

// All that the game shows or reads is an asset with a path such as "Common/Music/BattleNormal/Dodge", and lies in the
// bundle of its folder. Everybody loads through App::assets, which asks here: UResources finds and opens bundles, those
// first that they need, and closes the ones that nobody asked for lately. An asset stays for as long as someone holds
// it, also when its bundle was closed.
class UResources : public OwnedSingleton<UResources>, public Owner {
 public:
  UResources(App& app, const UPlatform& folders);
  ~UResources();

  // Reads anew which bundles need which: at the start and after a patch.
  void Init();

  void ClearAllAsset();     // closes all bundles
  void ClearUnUsedAsset();  // from 50 open ones on, those that were used least

  int OpenBundles() const { return int(open_.size()); }

 private:
  struct AssetBundleInfo {
    std::string path;
    std::unique_ptr<Bundle> bundle;
    int useCount = 0;  // how many sweeps it survives
  };

  AssetPtr Load(std::string_view path);
  AssetBundleInfo* Find(std::string_view bundle);
  AssetBundleInfo* LoadAssetBundle(const std::string& bundle);
  AssetBundleInfo* Open(const std::string& bundle);
  void LoadDependencies(const std::string& bundle);

  Assets& assets_;
  const UPlatform& folders_;
  BundleManifest manifest_;
  std::vector<AssetBundleInfo> open_;  // in the order in which they were opened
};

#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/owner.h"
#include "base/routine.h"
#include "base/singleton.h"
#include "core/u_platform.h"
#include "engine/assets.h"
#include "engine/bundle.h"
#include "engine/object.h"

// All that the game shows or reads is an asset with a path such as "Common/Music/BattleNormal/Dodge", and lies in the
// bundle of its folder. UResources finds and opens bundles, those first that they need, and closes the ones that nobody
// asked for lately. It is also what App::assets loads through, so both ways give the same:
//
//   auto sound = UResources::Instance().LoadFromAB<SoundAsset>("Common/Music/Ui/Click");
//   auto sound = app.assets.Load<SoundAsset>("Common/Music/Ui/Click");
//
// An asset stays for as long as someone holds it, also when its bundle was closed.
class UResources : public OwnedSingleton<UResources>, public Owner {
 public:
  UResources(App& app, const UPlatform& folders);
  ~UResources();

  // Reads anew which bundles need which: at the start and after a patch.
  void Init();

  // Null, and a line in the log, where there is none of that kind.
  template <class T = Asset>
  std::shared_ptr<T> LoadFromAB(std::string_view path) {
    return assets_.Load<T>(path);
  }
  // A copy of a template; an empty object of that name where there is none.
  Object& InstantiateFromAB(std::string_view path, Object* parent = nullptr, bool keepWorldPlace = false);

  // Opens the bundle beside the frames and calls back with the asset, or with null. Where it is open already, that is
  // before this returns.
  using Loaded = std::function<void(AssetPtr)>;
  void LoadFromABASync(std::string_view path, Loaded callback);
  bool IsTheAssetLoading(std::string_view bundle) const;

  void UnLoadAssetByPath(std::string_view bundle, bool discardLoaded = false);
  void UnLoadAssetByName(std::string_view asset) { UnLoadAssetByPath(BundlePath(asset)); }
  void ClearAllAsset();     // closes all bundles
  void ClearUnUsedAsset();  // from 50 open ones on, those that were used least

  int OpenBundles() const { return int(open_.size()); }

 private:
  struct AssetBundleInfo {
    std::string path;
    std::unique_ptr<Bundle> bundle;
    int useCount = 0;  // how many sweeps it survives
  };
  struct Waiting {
    std::string asset;
    Loaded callback;
  };

  AssetPtr Load(std::string_view path);
  AssetBundleInfo* Find(std::string_view bundle);
  AssetBundleInfo* LoadAssetBundle(const std::string& bundle);
  AssetBundleInfo* Open(const std::string& bundle);
  void LoadDependencies(const std::string& bundle);
  Routine OpenLater(std::string bundle);
  void FinishLoading(const std::string& bundle);

  App& app_;
  Assets& assets_;
  const UPlatform& folders_;
  BundleManifest manifest_;
  std::vector<AssetBundleInfo> open_;  // in the order in which they were opened
  std::map<std::string, std::vector<Waiting>, std::less<>> loading_;
};

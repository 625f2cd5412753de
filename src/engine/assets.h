#pragma once
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "engine/bundle.h"
#include "engine/draw/sprite_sheet.h"
#include "engine/sound/sound.h"

// What bundles hold, ready for use. Many hold the same asset at once: it stays for as long as one of them does, also
// when its bundle was unloaded. What an entry is shows in its content: pictures, sounds, object trees, clips and
// animators are recognised, all else is a TextAsset.

struct Asset {
  std::string path;

  virtual ~Asset() = default;
};
using AssetPtr = std::shared_ptr<Asset>;

// Config tables, scripts, documents.
struct TextAsset final : Asset {
  std::string content;
};

// An object tree, {"template": {...}}, of which Scenes::Instantiate makes copies.
struct Template final : Asset {
  JsonValue tree;
};

struct Atlas final : Asset {
  SpriteSheet sheet;

  Sprite Find(std::string_view sprite) const;  // none where there is none
};

struct SoundAsset final : Asset {
  std::unique_ptr<SoundClip> clip;
};

class Assets;

// An open bundle, which decodes each asset once.
class Bundle {
 public:
  AssetPtr Load(std::string_view assetPath);  // by its name alone; null where there is none

 private:
  friend class Assets;
  Bundle(const std::string& file, Renderer& renderer, Sounds& sounds);
  AssetPtr Decode(std::string content) const;

  ZipReader archive_;
  Renderer& renderer_;
  Sounds& sounds_;
  std::map<std::string, std::weak_ptr<Asset>, std::less<>> loaded_;
};

class Assets {
 public:
  Assets(Renderer& renderer, Sounds& sounds, std::string folder);

  // Answers a path with its asset, or with null. The game puts its own rules here (patches, dependencies, unloading);
  // until then all bundles lie in one folder and stay open.
  std::function<AssetPtr(std::string_view path)> load;

  // Null, and a line in the log, where there is none or where it is of another kind.
  template <class T>
  std::shared_ptr<T> Load(std::string_view path) {
    auto asset = std::dynamic_pointer_cast<T>(load(path));
    if (!asset) ReportMissing(path);
    return asset;
  }
  Sprite LoadSprite(std::string_view key);  // "Hero|helmet": of the atlas "Common/Atlas/Hero"; none where there is none

  // After a patch: sprites come from the new sheets from now on, and those that are shown stay as they are.
  void RenewSprites();

  std::unique_ptr<Bundle> Open(const std::string& file);  // null where it is missing or, which is logged, damaged

 private:
  AssetPtr LoadFromFolder(std::string_view path);
  void ReportMissing(std::string_view path);

  Renderer& renderer_;
  Sounds& sounds_;
  std::string folder_;
  std::map<std::string, std::unique_ptr<Bundle>> open_;
  std::map<std::string, std::shared_ptr<Atlas>> atlases_;  // by tag
  std::vector<std::shared_ptr<Atlas>> oldAtlases_;         // their sprites may still be shown
  std::set<std::string, std::less<>> missing_;
};

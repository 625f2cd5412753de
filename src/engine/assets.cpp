#include "engine/assets.h"

#include <algorithm>

#include "base/files.h"
#include "base/log.h"
#include "engine/animator.h"
#include "engine/clip.h"

Sprite Atlas::Find(std::string_view sprite) const {
  const auto found = std::ranges::find(sheet.sprites, sprite, &Sprite::name);
  return found == sheet.sprites.end() ? Sprite{} : *found;
}

// ---------------------------------------------------------------------------------------------------------------------

namespace {
// Of a JSON object; nothing where the text is none.
std::string_view FirstKey(std::string_view text) {
  constexpr const char* kSpace = " \t\r\n";
  const auto skip = [&](char expected) {
    text.remove_prefix(std::min(text.find_first_not_of(kSpace), text.size()));
    if (!text.starts_with(expected)) text = {};
    text.remove_prefix(std::min<size_t>(1, text.size()));
  };
  skip('{');
  skip('"');
  return text.substr(0, text.find('"'));
}
}  // namespace

Bundle::Bundle(const std::string& file, Renderer& renderer, Sounds& sounds)
    : archive_(file), renderer_(renderer), sounds_(sounds) {}

AssetPtr Bundle::Load(std::string_view assetPath) {
  const std::string name(AssetName(assetPath));
  std::weak_ptr<Asset>& known = loaded_[name];
  if (AssetPtr asset = known.lock()) return asset;
  std::optional<std::string> content = archive_.Read(name);
  if (!content) return nullptr;
  AssetPtr asset = Decode(std::move(*content));
  asset->path = assetPath;
  known = asset;
  return asset;
}

AssetPtr Bundle::Decode(std::string content) const {
  const auto startsWith = [&](std::string_view magic) { return content.starts_with(magic); };
  if (startsWith("\x89PNG")) {
    auto atlas = std::make_shared<Atlas>();
    atlas->sheet = ReadSpriteSheet(renderer_, content);
    return atlas;
  }
  if (startsWith("RIFF") || startsWith("OggS") || startsWith("fLaC")) {
    auto sound = std::make_shared<SoundAsset>();
    sound->clip = std::make_unique<SoundClip>(sounds_, "", std::as_bytes(std::span(content)));
    return sound;
  }
  // Only these documents belong to the engine; reading all others as JSON would be for nothing.
  const std::string_view kind = FirstKey(content);
  JsonValue document;
  if ((kind == "template" || kind == "clip" || kind == "animator") && ReadJson(content, document)) {
    if (kind == "clip") return std::make_shared<Clip>(Clip::Read(document["clip"]));
    if (kind == "animator") return std::make_shared<AnimatorGraph>(AnimatorGraph::Read(document["animator"]));
    auto tree = std::make_shared<Template>();
    tree->tree = document["template"];
    return tree;
  }
  auto text = std::make_shared<TextAsset>();
  text->content = std::move(content);
  return text;
}

// ---------------------------------------------------------------------------------------------------------------------

Assets::Assets(Renderer& renderer, Sounds& sounds, std::string folder)
    : load([this](std::string_view path) { return LoadFromFolder(path); }),
      renderer_(renderer),
      sounds_(sounds),
      folder_(std::move(folder)) {}

std::unique_ptr<Bundle> Assets::Open(const std::string& file) {
  if (!FileExists(file)) return nullptr;
  try {
    return std::unique_ptr<Bundle>(new Bundle(file, renderer_, sounds_));
  } catch (const ZipError& error) {
    Log::Error("the bundle {0} can't be read: {1}", file, error.what());
    return nullptr;
  }
}

AssetPtr Assets::LoadFromFolder(std::string_view path) {
  const std::string file = folder_ + "/" + LowerCase(BundlePath(path));
  const auto [place, isNew] = open_.try_emplace(file);
  if (isNew) place->second = Open(file);
  return place->second ? place->second->Load(path) : nullptr;
}

// Once for each, because what shows an asset may ask for it every frame.
void Assets::ReportMissing(std::string_view path) {
  if (missing_.emplace(path).second) Log::Warning("there is no asset {0}", path);
}

Sprite Assets::LoadSprite(std::string_view key) {
  if (key.empty()) return {};  // what has no picture
  const size_t bar = std::min(key.find('|'), key.size());
  const std::string_view tag = key.substr(0, bar);
  std::shared_ptr<Atlas>& atlas = atlases_[std::string(tag)];
  if (!atlas) atlas = Load<Atlas>("Common/Atlas/" + std::string(tag));
  if (!atlas || bar == key.size()) return {};
  const std::string_view name = key.substr(bar + 1);
  Sprite sprite = atlas->Find(name);
  if (sprite.name.empty() && !name.empty() && missing_.emplace(key).second) Log::Error("there is no picture {0}", key);
  sprite.name = key;
  return sprite;
}

void Assets::RenewSprites() {
  for (auto& [tag, atlas] : atlases_) oldAtlases_.push_back(std::move(atlas));
  atlases_.clear();
}

#include "core/resource_manager.h"

#include <algorithm>

#include "base/log.h"
#include "engine/app.h"

namespace {
constexpr float kMaxRemainTime = 120;
}  // namespace

ResourceManager::ResourceManager(App& app) : app_(app), root_(&app.scenes.New("PooledObjects")) {
  root_->KeepAcrossScenes();
}

Object& ResourceManager::CreateNewObj(std::string_view path, bool forceNew) {
  if (path.empty()) Log::Error("You want to Instantiate a null resource, are you kidding me...");
  std::vector<Weak<Object>>& objects = infos_[std::string(path)].objects;
  if (!forceNew) {
    const auto idle = std::ranges::find_if(objects, [&](const Weak<Object>& object) { return IsIdle(object); });
    if (idle != objects.end()) {
      (*idle)->SetActive(true);
      return **idle;
    }
  }
  Object& object = GetInstantiateObj(path);
  objects.push_back(&object);
  return object;
}

Object& ResourceManager::GetInstantiateObj(std::string_view path) {
  Weak<Object>& master = masters_[std::string(path)];
  if (!master) {
    master = &app_.scenes.Instantiate(path, &*root_);
    master->SetActive(false);
  }
  Object& object = app_.scenes.Copy(*master, &*root_);
  object.SetActive(true);
  return object;
}

bool ResourceManager::IsIdle(const Weak<Object>& object) const {
  return object && !object->ActiveSelf() && object->Parent() == root_;
}

void ResourceManager::DisposeObj(Object& object, bool resetPosition) {
  object.SetParent(&*root_, false);  // a mirrored one would come back upside down
  if (resetPosition) {
    object.SetPosition({0, -50});
    object.angles = {};
  }
  object.SetActive(false);
}

void ResourceManager::DelayDisposeObj(Object& object, float seconds) {
  if (seconds > 0) {
    delayed_.push_back({&object, app_.clock.time + seconds});
    return;
  }
  DisposeObj(object);
  object.SetPosition({});
  object.angles = {};
}

void ResourceManager::SetupResStayCount(std::string_view path, int count) {
  infos_[std::string(path)].storageCount = count;
}

void ResourceManager::ClearResource(bool destroy) {
  delayed_.clear();
  for (const auto& [path, info] : infos_) {
    for (const Weak<Object>& object : info.objects) {
      if (!object) continue;
      if (destroy) {
        object->Destroy();
      } else {
        DelayDisposeObj(*object, 0);
      }
    }
  }
  if (!destroy) return;
  // A patch may have changed the templates, too.
  for (const auto& [path, master] : std::exchange(masters_, {})) {
    if (master) master->Destroy();
  }
  infos_.clear();
  sprites_.clear();
}

void ResourceManager::Update() {
  for (auto& [path, info] : infos_) {
    info.sinceTrim += app_.clock.delta;
    if (info.sinceTrim >= kMaxRemainTime) Trim(info);
  }
  // Taken out first: an object that is switched off may hand back others.
  const auto due = std::stable_partition(delayed_.begin(), delayed_.end(), [&](const DelayDestroyResInfo& delayed) {
    return delayed.due > app_.clock.time;
  });
  const std::vector<DelayDestroyResInfo> over(due, delayed_.end());
  delayed_.erase(due, delayed_.end());
  for (const DelayDestroyResInfo& delayed : over) {
    if (delayed.object) DisposeObj(*delayed.object);
  }
}

void ResourceManager::Trim(ResInfo& info) {
  std::erase_if(info.objects, [](const Weak<Object>& object) { return !object; });
  int surplus = int(info.objects.size()) - info.storageCount;
  if (surplus <= 0) return;
  info.sinceTrim = 0;
  std::erase_if(info.objects, [&](const Weak<Object>& object) {
    if (surplus <= 0 || !IsIdle(object)) return false;
    --surplus;
    object->Destroy();
    return true;
  });
}

Sprite ResourceManager::LoadSprite(std::string_view path) {
  const auto [place, isNew] = sprites_.try_emplace(std::string(path));
  std::shared_ptr<Atlas>& picture = place->second;
  if (isNew) picture = app_.assets.Load<Atlas>(path);
  if (!picture) return {};
  return picture->sheet.sprites.empty() ? app_.renderer.Whole(picture->sheet.texture.Id())
                                        : picture->sheet.sprites.front();
}

#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/owner.h"
#include "base/singleton.h"
#include "engine/assets.h"
#include "engine/object.h"

// Objects made from templates, kept for the next who needs one: effects, bullets, markers, rows. Whoever is done hands
// the object back, and it waits, switched off, below the pool's own object.
//
//   Object& flash = ResourceManager::Instance().CreateNewObj("Common/Effect/Flash");
//   ResourceManager::Instance().DelayDisposeObj(flash, 0.5f);
//
// A scene change destroys all of them, also those in use.
class ResourceManager : public OwnedSingleton<ResourceManager>, public Owner {
 public:
  explicit ResourceManager(App& app);

  // Active, below the pool's object until the caller places it.
  Object& CreateNewObj(std::string_view path, bool forceNew = false);
  void DisposeObj(Object& object, bool resetPosition = false);
  void DelayDisposeObj(Object& object, float seconds);

  // How many of a path stay when those that nobody uses are thinned out, every two minutes.
  static constexpr int kUsuallyKept = 10;
  void SetupResStayCount(std::string_view path, int count);
  void ClearResource(bool destroy);  // otherwise all are handed back
  void DestroyAll() { ClearResource(true); }

  void Update();  // late in each frame

  // "Common/Sprites/EquipIcon/30601", or a sprite of the atlas "Common/Atlas/<tag>"; none where there is none.
  Sprite LoadSprite(std::string_view path);

 private:
  struct ResInfo {
    std::vector<Weak<Object>> objects{};  // in use or idle
    int storageCount = kUsuallyKept;
    float sinceTrim = 0;
  };
  struct DelayDestroyResInfo {
    Weak<Object> object;
    double due;  // game time
  };

  bool IsIdle(const Weak<Object>& object) const;
  Object& GetInstantiateObj(std::string_view path);
  void Trim(ResInfo& info);

  App& app_;
  Weak<Object> root_;
  std::map<std::string, ResInfo, std::less<>> infos_;         // by the template's path
  std::map<std::string, Weak<Object>, std::less<>> masters_;  // switched off; new objects are copies of them
  std::vector<DelayDestroyResInfo> delayed_;
  std::map<std::string, std::shared_ptr<Atlas>, std::less<>> sprites_;
};

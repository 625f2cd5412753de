#pragma once
#include <cstdint>
#include <string_view>

#include "base/vector.h"
#include "battle/assets.h"
#include "config/enums/effectpointtype.h"

class IEntity;
struct DamageTypeData;

// An entity's body as the simulation knows it: its size and points come from the assets, and what it shows goes out as
// events. An entity without a body asset shows nothing and has the sizes of a small one.
class Body {
 public:
  explicit Body(IEntity& owner) : owner_(owner) {}

  void Setup(std::string_view path);  // announces it
  std::string_view path() const { return path_; }
  explicit operator bool() const { return asset_; }

  Fixed GetSize() const;  // radius
  Vec2 HalfBox() const;
  Fixed ClipSeconds(std::string_view animation) const;  // of that name, or the first whose name contains it
  std::string_view Graph() const;                       // of its behaviour, empty where it has none
  bool IsFaceRight() const;

  // Places in the battle, mirrored while the body faces left. An unknown name gives the point `other`, and where the
  // body has neither, its own position.
  Vec2 FindPosition(std::string_view name, EffectPointType other = EffectPointType::Bottom) const;
  Vec2 GetEffectPointPos(EffectPointType point) const;

  // Effects on the body; the answer is their uid. Without seconds they stay until they are hidden.
  struct Effect {
    std::string_view path;
    Fixed seconds = 0;
    EffectPointType point = EffectPointType::EPT_NORMAL;
    bool follows = true;
    bool isMuzzleEffect = false;
    bool hasDisappear = false;
    std::string_view keyword = {};
    Vec2 position = {};
    Vec2 direction = {};
  };
  int PlayEffect(const Effect& effect);
  void ResetEffectObjTime(int uid);
  void DisableEffectByID(int uid, Fixed delay = 0);
  void DisableMuzzleEffects();

  void PlayAnimation(std::string_view name);
  bool IsInMoveState() const { return isInMoveState_; }  // it plays "move"
  void SetupAnimatorParam(std::string_view name, Fixed value);
  void ShowGuiNum(const DamageTypeData& damage, Vec2 position, int font);
  void ShowRestore(std::int64_t amount);
  void EnterDead(Vec2 pushDirection = {}, Fixed pushSpeed = 0);

 private:
  IEntity& owner_;
  const BodyAsset* asset_ = nullptr;
  std::string_view path_;
  bool isInMoveState_ = false;
};

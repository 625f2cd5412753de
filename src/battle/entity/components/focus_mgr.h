#pragma once
#include "base/vector.h"
#include "battle/memory.h"

class Avatar;

enum class FocusState { NORMAL, SKILL_MOVE, TARGET, END };

// Where an avatar aims: by hand, at its nearest target, or straight ahead.
class FocusMgr : public Recycled {
 public:
  explicit FocusMgr(Avatar& owner);

  void Update();
  void UpdateFocusPosition();
  void SetupDirection(Vec2 direction, FocusState state);
  void SetAutoFocus() { state_ = FocusState::TARGET; }
  void SetDisableAutoFocus() { state_ = FocusState::END; }
  void CancelManual();

  Vec2 curDirection() const;  // not of length 1
  Vec2 position() const { return position_; }
  Vec2 rotation() const { return rotation_; }

  void SetupCenterRadius(Fixed radius) { radius_ = radius; }
  void SetupOffsetVec(Vec2 offset) { offset_ = offset; }  // of the active weapon
  bool lockState = false;
  bool speedZeroState = false;

 private:
  Avatar& owner_;
  Fixed radius_;
  Vec2 direction_ = kRight2, offset_;
  Vec2 position_, rotation_ = kRight2;
  FocusState state_ = FocusState::NORMAL;
};

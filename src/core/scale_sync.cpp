#include "engine/component.h"

// Objects of templates that keep their shape while another one is stretched.

// Cancels the horizontal stretch of the one that it follows.
class SyncLocalScale final : public Component {
 public:
  Weak<Object> syncTrans;

  void OnLateFrame() override {
    if (syncTrans && syncTrans->scale.x > 0) GetObject().scale = {1 / syncTrans->scale.x, syncTrans->scale.y, 1};
  }
  void Describe(Fields& fields) override { fields("syncTrans", syncTrans); }
};
REGISTER_COMPONENT(SyncLocalScale);

// The same for the lines of walls, which have a width of their own.
class WallLineSyncMgr final : public Component {
 public:
  Weak<Object> syncTrans;

  void OnCreate() override { startScale_ = GetObject().scale.x; }
  void OnLateFrame() override {
    if (syncTrans && syncTrans->scale.x != 0) GetObject().scale.x = startScale_ / syncTrans->scale.x;
  }
  void Describe(Fields& fields) override { fields("syncTrans", syncTrans); }

 private:
  float startScale_ = 1;
};
REGISTER_COMPONENT(WallLineSyncMgr);

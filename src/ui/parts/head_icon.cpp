#include "ui/parts/head_icon.h"

#include <utility>

#include "config/tables/framehead.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/head.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "ui/parts/figure.h"

REGISTER_COMPONENT(HeadIconItem);

void HeadIconItem::OnCreate() {
  UiPart::OnCreate();
  ownFrame_ = frame->sprite;
}

void HeadIconItem::Show(const UserInfo& user, Callback onClick) {
  Assets& assets = GetApp().assets;
  const auto head = GetConfigDic<HeadData>().Find(user.headPic);
  const auto worn = GetConfigDic<FrameheadData>().Find(user.framePic);
  const auto guardian = GetConfigDic<GuardianlevelData>().Find(static_cast<int>(user.guardianLevel));
  face.Set(assets.LoadSprite(head ? head->icon : "HeadIcon|headNone"));
  frame.Set(worn ? assets.LoadSprite(worn->icon) : ownFrame_);
  badge.Show(bool(guardian));
  if (guardian) badge.Set(assets.LoadSprite(guardian->icon));
  gameMaster.Show(user.isGM);
  // Without a callback the finger means what lies below: a row that can be pressed as a whole.
  if (const auto surface = Get<ImageWidget>()) surface->touchable = bool(onClick);
  ClickListener& touch = GetObject().GetOrAdd<ClickListener>();
  touch.onClick = nullptr;
  if (onClick) touch.onClick = [user, onClick = std::move(onClick)](const PointerEvent&) { onClick(user); };
  ShowEffect(worn && !worn->effect.empty() ? worn->effect : head ? head->effect : std::string_view());
}

void HeadIconItem::ShowEffect(std::string_view path) {
  constexpr float kUnit = 100;
  effect.GetObject().DestroyChildren();
  if (!path.empty()) Figure::Add(effect.GetObject(), path, kUnit);
}

Object& HeadIcon::Build(Object& parent, std::string_view name) {
  Object& object = Kit::AddImage(parent, name);
  object.area.size = {120, 120};
  ImageWidget& surface = *object.Get<ImageWidget>();
  surface.keepShape = true;
  surface.color.a = 0;
  return object;
}

#include "ui/framework/free_by_advert.h"

#include <utility>

#include "core/common/app_setting.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "ui/login/sdk_interface.h"

namespace {
// On the left; the words make room for it.
void AddSign(Object& button) {
  constexpr float kSize = 44, kMargin = 20;
  Kit::AddDrawing(button, "Advert", "play", Area::At({0, 0.5f}, {kMargin, 4}, {kSize, kSize}));
  const Weak<Object> text = button.Find("Text");
  if (!text) return;
  text->area.position.x += kSize / 2;
  text->area.size.x -= kSize;
}
}  // namespace

bool FreeByAdvert::HasAdverts() { return AppSetting::Instance().IsSwitchOpen(SwitchHandle::kShowAdHandle); }

void FreeByAdvert::Bind(Object& object) {
  Button::Bind(object);
  subscription_ = {MessageManager::Instance(), MsgType::GlobalMsg::adOver,
                   ::Bind<&FreeByAdvert::OnAdOver>(this, life_)};
  if (HasAdverts() && !object.Find("Advert")) AddSign(object);
  Show();
}

void FreeByAdvert::Show(bool shown) { Widget::Show(shown && (otherwise_ == Otherwise::Free || HasAdverts())); }

void FreeByAdvert::Press() {
  if (isWorthIt && !isWorthIt()) return;
  if (!HasAdverts()) return onFree_();
  isAsked_ = true;
  SdkInterface::Instance().PlayAd(AdvertId());
}

void FreeByAdvert::OnAdOver(const Args& args) {
  if (!isAsked_ || args.size() < 2 || args[0].As<std::string_view>() != AdvertId()) return;
  isAsked_ = false;
  const Weak<ViewBase> view = GetObject().GetInParents<ViewBase>();
  if (args[1].As<bool>() && view && view->GetObject().Active()) onFree_();
}

std::string FreeByAdvert::AdvertId() const {
  const Weak<ViewBase> view = GetObject().GetInParents<ViewBase>();
  return std::to_string(static_cast<int>(view->viewType()));
}

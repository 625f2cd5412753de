#include "ui/parts/free_by_advert.h"

#include <utility>

#include "base/messages/globalmsg.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/gamearg.h"
#include "core/common/app_setting.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/models/month_cards.h"
#include "session/sdk_interface.h"

namespace {
// A month card spares its holder the adverts.
bool HasToWatch() {
  const auto card = GetConfigDic<GameargData>().Find(static_cast<int>(GameArg::kAdvertFreeMonthCard));
  const bool isSpared = card && OwnMonthCards().IsMonthCardOpen(Int(card->arg));
  return FreeByAdvert::HasAdverts() && !isSpared;
}

// The sign for an advert stands on the left; the words make room for it.
void ShowSign(Object& button, bool shown) {
  constexpr float kSize = 44, kMargin = 20;
  Weak<Object> sign = button.Find("Advert");
  if (shown == (sign && sign->ActiveSelf())) return;
  if (!sign) sign = &Kit::AddDrawing(button, "Advert", "play", Area::At({0, 0.5f}, {kMargin, 4}, {kSize, kSize}));
  sign->SetActive(shown);
  const Weak<Object> text = button.Find("Text");
  if (!text) return;
  const float room = shown ? kSize : -kSize;
  text->area.position.x += room / 2;
  text->area.size.x -= room;
}

// The card can be bought in a screen above.
class AdvertSign final : public Renewed {
  void Renew() override { ShowSign(GetObject(), HasToWatch()); }
};
}  // namespace

bool FreeByAdvert::HasAdverts() { return AppSetting::Instance().IsSwitchOpen(SwitchHandle::kShowAdHandle); }

void FreeByAdvert::Bind(Object& object) {
  Button::Bind(object);
  subscription_ = {MessageManager::Instance(), ::Bind<&FreeByAdvert::OnAdOver>(this, life_)};
  object.Add<AdvertSign>();
  Show();
}

void FreeByAdvert::Show(bool shown) { Widget::Show(shown && (otherwise_ == Otherwise::Free || HasAdverts())); }

void FreeByAdvert::Press() {
  if (isWorthIt && !isWorthIt()) return;
  if (!HasToWatch()) return onFree_();
  isAsked_ = true;
  SdkInterface::Instance().PlayAd(AdvertId());
}

void FreeByAdvert::OnAdOver(const GlobalMsg::AdOver& over) {
  if (!isAsked_ || over.advert != AdvertId()) return;
  isAsked_ = false;
  const Weak<View> view = GetObject().GetInParents<View>();
  if (over.seen && view && view->GetObject().Active()) onFree_();
}

std::string FreeByAdvert::AdvertId() const {
  if (!advert.empty()) return advert;
  const Weak<View> view = GetObject().GetInParents<View>();
  return std::to_string(static_cast<int>(view->viewType()));
}

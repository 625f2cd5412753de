#pragma once
#include <functional>
#include <string>

#include "base/message_bus.h"
#include "base/messages/globalmsg.h"
#include "ui/framework/view.h"

// A button for what an advert pays for. It shows the advert and does its work when the player has seen it to the end,
// as long as the screen is still there. For holders of a month card that spares them adverts it works at once. What
// happens where the server has no adverts is for the screen to say: either the button isn't there, or it works at once.
//
//   FreeByAdvert refresh{*this, "refresh", Lang::Chapter::AdRefresh, &ShopPopView::OnWatched};
//   FreeByAdvert free{*this, "free", Lang::Login::FreeEnergy, &BuyPowerPopView::GetFree,
//                     FreeByAdvert::Otherwise::Free};
//
//   refresh.Show(timesLeft > 0);
class FreeByAdvert : public Button {
 public:
  enum class Otherwise { Hidden, Free };

  template <class Screen, class Method>
  FreeByAdvert(Screen& screen, std::string_view name, std::string text, Method onFree,
               Otherwise otherwise = Otherwise::Hidden)
      : Button(screen, name, std::move(text), [this](Screen&) { Press(); }),
        otherwise_(otherwise),
        onFree_(Listener<Screen, Method>(screen, std::string(name) + ".free", onFree)) {}

  std::function<bool()> isWorthIt;  // asked before the advert, where it could be in vain; it tells the player why

  std::string advert;  // its number; else that of the screen

  static bool HasAdverts();
  void Show(bool shown = true);  // still hidden where there are no adverts

  void Bind(Object& object) override;

 private:
  void Press();
  void OnAdOver(const GlobalMsg::AdOver& over);
  std::string AdvertId() const;  // the number of the screen

  Otherwise otherwise_;
  std::function<void()> onFree_;
  bool isAsked_ = false;  // a screen can have several of these
  Owner life_;
  MessageManager::Subscription subscription_;
};

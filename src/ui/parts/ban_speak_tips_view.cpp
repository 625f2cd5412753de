#include "config/texts/chat.h"
#include "core/common/time_manager.h"
#include "player/user_info_manager.h"
#include "ui/framework/view.h"

// Tells a player who may not chat for how long, and why.
struct BanSpeakTipsView final : View {
  Text title{*this, "title", Lang::Chat::BanTitle};
  Button back{*this, "back", &BanSpeakTipsView::HideView};
  Text reason{*this, "reason", Lang::Chat::BanReason};
  Text period{*this, "period", Lang::Chat::BanPeriod};
  Text leftTime{*this, "leftTime"};
  Text help{*this, "help", Lang::Chat::BanHelp};

  void Renew() override {
    const UserInfoManager& player = User();
    leftTime.Set(TimeManager::Instance().GetPeriodText(player.chatBanStartTime, player.chatBanEndTime));
  }
};
REGISTER_VIEW(BanSpeakTipsView);

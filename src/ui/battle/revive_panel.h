#pragma once
#include "base/messages/battleviewmsg.h"
#include "base/messages/globalmsg.h"
#include "config/texts/battlepve.h"
#include "config/texts/chapter.h"
#include "ui/battle/hud_graphics.h"
#include "ui/framework/view.h"

// The hero lies there, and may come back for a price. The player has five seconds to say so.
class RevivePanel final : public UiPart {
 public:
  static constexpr float kSeconds = 5;

  Picture veil{*this, "veil", "Ui|white"};
  Text question{*this, "question", Lang::BattlePve::ReviveTitle};
  ComponentWidget<RingWidget> way{*this, "way"}, ring{*this, "ring"};
  Text seconds{*this, "seconds"};
  Text cost{*this, "cost"};
  Text left{*this, "left"};
  Button revive{*this, "revive", " ", &RevivePanel::Revive};
  Picture costIcon{*this, "revive/icon"};
  Text costCount{*this, "revive/count"};
  Button advert{*this, "advert", Lang::Chapter::ReviveByAdvert, &RevivePanel::WatchAdvert};
  Button giveUp{*this, "giveUp", Lang::BattlePve::GiveUpRun, &RevivePanel::GiveUp};

  On watched{*this, &RevivePanel::OnAdOver};

  void Offer(const BattleViewMsg::RogueRebirth& offer);

  void OnFrame() override;

 private:
  enum Way { kByItem = 1, kByAdvert = 2 };
  void Revive();
  void WatchAdvert();
  void OnAdOver(const GlobalMsg::AdOver& over);
  void GiveUp();
  void Answer(bool isAccepted, Way way);

  int item_ = 0, count_ = 0, revivesLeft_ = 0;
  float secondsLeft_ = 0;
  bool isWatching_ = false;
};

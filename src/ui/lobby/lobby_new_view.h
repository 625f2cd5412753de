#pragma once
#include <vector>

#include "base/messages/loadingmsg.h"
#include "base/messages/lobbyviewmsg.h"
#include "base/messages/sdkcallbackmsg.h"
#include "config/texts/picture.h"
#include "config/texts/scheduletips.h"
#include "core/common/screens/scheduletipsview.h"
#include "core/common/screens/vipview.h"
#include "ui/battle/hero_controls.h"
#include "ui/framework/view.h"
#include "ui/lobby/entrances.h"
#include "ui/lobby/team_bar.h"
#include "ui/lobby/training_panel.h"
#include "ui/parts/head_icon.h"
#include "ui/parts/joystick.h"
#include "ui/social/chat.h"

namespace Messages {
class GetActivityInfoResponse;
class GetNoticeResponse;
}  // namespace Messages

class Hall;

// The heads-up display of the hall: who the player is and what they have, the stick, and the ways to everything else.
// What is used most is large and near the thumbs, the rest is small or folded away, and the middle stays free.
//
// When the hero enters a house, its name floats above it, and the large button leads there. A switch turns the thumbs'
// buttons into those of a battle, to try weapons on the dummy of the training area.
class LobbyNewView final : public UiPart {
 public:
  Stick stick{*this, "stick"};
  Picture plate{*this, "plate", "Ui|pill"};
  HeadIcon head{*this, "head"};
  Picture levelBack{*this, "levelBack", "Ui|pill"};
  Text level{*this, "level"};
  PlainText playerName{*this, "playerName"};
  Text fightValue{*this, "fightValue"};
  Picture headMark{*this, "head/mark", "Ui|dot"};
  Button vip{*this, "vip", " ", &LobbyNewView::Open<Screens::VipView>};
  Picture vipSign{*this, "vip/sign", Lang::Picture::LobbyVipText};
  Text vipLevel{*this, "vip/level"};
  Button nextFeature{*this, "nextFeature", " ", &LobbyNewView::ShowNextFeature};
  Picture nextIcon{*this, "nextFeature/icon"};
  Text nextName{*this, "nextFeature/name"};
  Text nextNeeds{*this, "nextFeature/needs"};
  Button schedule{*this, "schedule", " ", &LobbyNewView::Open<Screens::ScheduleTipsView>};
  Picture scheduleIcon{*this, "schedule/icon"};
  Text scheduleLabel{*this, "schedule/label", Lang::ScheduleTips::Title};
  Text scheduleName{*this, "schedule/name"};
  PanelOf<HeroControls> controls{*this, "controls"};
  PanelOf<LobbyNetSyncView> team{*this, "team"};
  PanelOf<LobbyTrainPanel> training{*this, "training"};
  PanelOf<LobbyChatPanel> chat{*this, "chat"};
  Button convert{*this, "convert", " ", &LobbyNewView::SwitchControls};
  Picture convertIcon{*this, "convert/icon", "Ui|aim"};
  Button houseName{*this, "houseName", &LobbyNewView::OpenHouse};
  Picture houseLock{*this, "houseName/lock", "Ui|lock"};

  On arrived{*this, LoadingMsg::LoadingSceneDisable::kId, &LobbyNewView::Arrive};
  On shown{*this, LobbyViewMsg::ShowLobbyView::kId, &LobbyNewView::OnLobbyOnTop};
  On teleported{*this, LobbyViewMsg::TeleportOpenUI::kId, &LobbyNewView::OpenSoon};
  On reviewDue{*this, LobbyViewMsg::ShowAppReview::kId, &LobbyNewView::OnReviewDue};
  On reviewed{*this, SdkCallbackMsg::AppReviewCallBack::kId, &LobbyNewView::OnReviewed};
  Every second{*this, 1, &LobbyNewView::Tick};

  void OnCreate() override;
  void OnStart() override;
  void OnLateFrame() override;
  void Renew() override;

 private:
  template <class Screen>
  void Open() {
    OpenScreen(Screen());
  }

  void ConnectStick();
  void AddEntrances();
  void AddFolded();
  void Fold(bool isFolded);
  void AddEntrance(Object& parent, const Entrance& entrance, EntranceButton::Look look, const Area& area);
  void ChoosePlaces();  // of each entrance: its own, or the menu
  bool IsFolded(const EntranceButton& button) const { return button.GetObject().Parent().get() == folded_.get(); }
  bool HasOwnButton(const Entrance& folded) const;  // in the hall, which leads to the same page
  float NewsBegin() const;                          // the middle of the first one, from the right edge
  void Arrange();                                   // those that are there now, side by side
  void GreetNewcomers();                            // what has come out of the menu since the last visit shines
  const Entrance* HouseEntrance() const;            // of the house that the hero has entered; null elsewhere
  void ShowHouse();
  void OpenHouse();
  bool IsCovered() const;  // by a page
  bool IsOnTop() const;    // no screen is open, but for a score that is told in passing
  void OpenSoon();
  Routine OpenLater();
  void SwitchControls();
  void ShowTraining();
  void OnControls(BattleInput input);
  void ShowNextFeature();
  void RefreshNextFeature();
  void RefreshSchedule();
  void Tick();

  void Arrive();
  void ReturnFromBattle();
  void OnLobbyOnTop();
  void OnReviewDue() { isReviewDue_ = true; }
  void OnReviewed();
  void AskForReview();  // once for each of some stages, as long as there was none
  void OpenGuildAction();
  void AskForActivityTrial();
  void OnActivities(const Messages::GetActivityInfoResponse& reply);
  Routine OfferNews();
  bool MayOfferNews() const;  // nothing else goes on
  void OnNotices(const Messages::GetNoticeResponse& reply);

  Weak<Hall> hall_;
  std::vector<Weak<EntranceButton>> entrances_;
  struct Places {
    Weak<EntranceButton> own, folded;
  };
  std::vector<Places> places_;  // of those that can wait in the menu
  Weak<EntranceButton> menu_;
  Weak<EntranceButton> action_;      // the large one
  const Entrance* shown_ = nullptr;  // where it leads
  Weak<Object> hand_;                // what stands around the right thumb
  Weak<Object> offers_;              // what is new
  Weak<Object> folded_;              // the panel with the rest
  double askedForNotices_ = 0;       // when, in real time
  bool isFromBattle_ = false;        // so the player came here
  bool isReviewDue_ = false;         // when no screen is open any more
  bool isFighting_ = false;          // the thumbs have the controls of a battle
  int nextInfo_ = 0;                 // row of the next feature's explanation
  RoutineHandle opening_, news_;
};

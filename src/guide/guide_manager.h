#pragma once
#include <optional>
#include <set>

#include "base/messages/guidemsg.h"
#include "base/messages/loadingmsg.h"
#include "base/messages/viewmsg.h"
#include "config/arguments.h"
#include "config/texts/commontips.h"
#include "guide/guide_dialog.h"
#include "guide/hand_functions.h"
#include "player/models/guide_data.h"
#include "ui/framework/view.h"

class GuideArrow;

// Leads the player through the steps of a guide, above all screens of its scene. Guides begin by themselves when their
// conditions hold: in the hall in their order, and those that the parameters name at the moments meant for them.
//
// Nobody is ever caught in a guide. Where what a step points at isn't there, or what it waits for doesn't come, a
// button leads out after three seconds, and the back key always does. A guide whose document leads nowhere ends.
class GuideManager final : public UiPart {
 public:
  Picture mask{*this, "mask"};
  PanelOf<GuideDialog> dialog{*this, "dialog"};
  Button skip{*this, "skip", Lang::CommonTips::Skip, &GuideManager::OnSkipBtnClicked};

  On next{*this, GuideMsg::DoNextStep::kId, &GuideManager::DoNextStep};
  On offer{*this, GuideMsg::ShowSkipBtn::kId, &GuideManager::OfferSkip};
  On lobby{*this, GuideMsg::StartLobbyGuideCheck::kId, &GuideManager::OnLobbyShown};
  On arrived{*this, LoadingMsg::LoadingSceneDisable::kId, &GuideManager::OnSceneSeen};
  On opened{*this, ViewMsg::Show::kId, &GuideManager::OnViewOpened};
  Every moment{*this, 0.25f, &GuideManager::CheckBattle};

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;

 private:
  // --- When a guide begins
  void OnSceneSeen() { isSceneSeen_ = true; }
  void OnLobbyShown() { isLobbyDue_ = true; }
  void OnViewOpened() { isViewDue_ = true; }
  bool IsSomethingAsked() const;
  void CheckLobby();
  void CheckBattle();
  void CheckOf(GameArg guides);

  // --- Its steps
  void StartStep(int stepId);
  void BeginStep(const StepData& step);
  void DoNextStep() { isDone_ = true; }
  Routine Delay(float seconds);
  void End();
  void RunFunctions(const StepData& step, bool onlyNeeded);
  void HandFunction(const StepData& step, bool onlyNeeded);
  void NoteProgress(const StepData& step, bool canBegin);

  // --- What the player sees and does
  void Show(const StepData& step);
  void Darken(const StepData& step);
  bool IsDoneByHero();
  void OnMaskTouched();
  void OnBack();
  Routine PressBackBelow();
  void OfferSkip();
  void OnSkipBtnClicked();

  HandFunctionLogic handFunctions_;
  Weak<GuideArrow> arrow_;
  Weak<Object> back_;  // hears the back key
  std::optional<StepData> step_;
  bool isDone_ = false;       // the step; the next one begins with the next frame
  bool isSceneSeen_ = false;  // nobody speaks behind the loading screen
  bool isLobbyDue_ = false, isViewDue_ = false;
  bool isDialogDue_ = false;
  float stepTime_ = 0;     // seconds of game time
  float missingTime_ = 0;  // real seconds for which what it needs wasn't there
  float darkness_ = 0;
  std::size_t seenInputs_ = 0;
  int startWave_ = 0;  // of the battle, when the step began
};

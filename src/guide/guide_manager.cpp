#include "guide/guide_manager.h"

#include "battle/entity/entity_manager.h"
#include "config/cells.h"
#include "config/tables/guidedialog.h"
#include "core/audio_mgr.h"
#include "core/scene_load_manager.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "guide/guide_arrow.h"
#include "guide/guide_condition.h"
#include "session/battle_manager.h"
#include "ui/framework/back_button.h"
#include "ui/framework/view_manager.h"

namespace {
constexpr float kWaitForGuideTime = 3;

Ref<const GuidedialogData> LineOf(const StepData& step) { return GetConfigDic<GuidedialogData>().Find(step.npcMsgId); }
bool IsInBattle() { return SceneLoadManager::Instance().GetCurSceneName() == kBattleScene; }

bool CoversScreen(CompleteType type) {
  using enum CompleteType;
  return type == ARROW || type == DIALOG || type == TIPS || type == EVENT || type == WAIT;
}

void PlayVoice(const GuidedialogData& line) {
  if (line.dialogMusic.empty()) return;
  constexpr float kWhileSpoken = 0.2f;
  AudioMgr::Instance().SetTemporaryMusicVolume(kWhileSpoken);
  AudioMgr::Instance().PlayUiSound(line.dialogMusic);
}

bool HasDialog(const StepData& step) {
  using enum CompleteType;
  return step.useDialog && step.completeType != NOMASK && step.completeType != EVENTNOMASK && step.completeType != CG;
}
}  // namespace

void GuideManager::OnCreate() {
  Object& root = GetObject();
  Object& veil = Kit::AddImage(root, "mask", "Ui|white");
  veil.Get<ImageWidget>()->OwnMaterial().SetShader(Shader::GuideMask);
  veil.Add<ClickListener>().onClick = [this](const PointerEvent&) { OnMaskTouched(); };
  arrow_ = &GuideArrow::Build(root);
  arrow_->onUsed = [this] { DoNextStep(); };
  arrow_->onStuck = [this] {
    OfferSkip();
    if (step_ && step_->completeType == CompleteType::NOMASK) DoNextStep();
  };
  root.NewChild("dialog").area = Area::Fill();
  back_ = &root.NewChild("back");
  back_->SetActive(false);
  back_->Add<ClickListener>().onClick = [this](const PointerEvent&) { OnBack(); };
  UiBackButtonNode& key = back_->Add<UiBackButtonNode>();
  key.backTargetObj = back_;
  key.isGuideNode = true;
  UiPart::OnCreate();
  End();
}

void GuideManager::OnStart() { isLobbyDue_ = !IsInBattle(); }

void GuideManager::OnFrame() {
  if (!OwnGuides().guideOpen || !isSceneSeen_) return;
  const Input& input = GetApp().input;
  const bool isNextPressed = input.WasPressed(kKeySpace) || input.WasPressed(kKeyEnter);
  if (isNextPressed && mask.Shown() && !GetApp().interface.focus) OnMaskTouched();
  if (step_ && (std::exchange(isDone_, false) || IsDoneByHero())) StartStep(step_->nextId);
  if (std::exchange(isViewDue_, false)) CheckOf(IsInBattle() ? GameArg::kRunGuides : GameArg::kLobbyGuides);
  if (std::exchange(isLobbyDue_, false)) CheckLobby();
  if (step_) Show(*step_);
}

// ---------------------------------------------------------------------------------------------------------------------
// When a guide begins

// A box or a lock takes the touches in the middle of the display, which else belong to the world.
bool GuideManager::IsSomethingAsked() const {
  return bool(GetApp().interface.At(GetApp().renderer.ScreenSize() * 0.5f));
}

// The first one whose conditions hold. Those of battles wait for theirs.
void GuideManager::CheckLobby() {
  const Weak<ViewManager> views = GetApp().scenes.FindComponent<ViewManager>();
  if (IsInBattle() || !views || views->currentView() != kNoScreen) return;
  OwnGuides().InitFreeGuideState();
  if (OwnGuides().IsInGuide()) return;
  isLobbyDue_ = IsSomethingAsked();
  if (isLobbyDue_) return;
  const auto isOfBattles = [](int value) {
    for (const GameArg guides : {GameArg::kRunGuides, GameArg::kBattleGuides}) {
      for (const int guide : IntList(Arg(guides))) {
        if (guide == value) return true;
      }
    }
    return false;
  };
  for (const RecordNode& guide : OwnGuides().Guides()) {
    if (guide.complete == 1 || guide.value < 1 || isOfBattles(guide.value)) continue;
    if (OwnGuides().GetStepDataById(guide.startId) && CanBegin(GetApp(), guide)) return StartStep(guide.startId);
  }
}

void GuideManager::CheckBattle() {
  const BattleType type = BattleManager::Instance().battleType();
  if (type != BattleType::BT_GUIDE_PVE && type != BattleType::BT_ROGUE_PVE) return;
  const Battle* battle = BattleManager::Instance().battle();
  if (!battle || battle->frameCount() == 0 || battle->IsOver()) return;
  // Whoever has fallen can't do any more what a step waits for.
  const bool isFallen = !BattleManager::Instance().GetPlayer();
  if (step_ && step_->completeType == CompleteType::NOMASK && isFallen) OnSkipBtnClicked();
  if (!battle->entities->inPauseState) CheckOf(GameArg::kBattleGuides);
}

void GuideManager::CheckOf(GameArg guides) {
  if (!OwnGuides().guideOpen || !isSceneSeen_ || OwnGuides().IsInGuide()) return;
  for (const int value : IntList(Arg(guides))) {
    const RecordNode* guide = OwnGuides().GetRecordNodeByValue(value);
    if (!guide || guide->complete == 1 || !OwnGuides().GetStepDataById(guide->startId)) continue;
    if (CanBegin(GetApp(), *guide)) return StartStep(guide->startId);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Its steps

void GuideManager::StartStep(int stepId) {
  std::set<int> passed;  // steps that lead back to themselves end the guide
  for (;;) {
    const StepData* step = OwnGuides().GetStepDataById(stepId);
    if (!step || !passed.insert(stepId).second) return End();
    step_ = *step;
    BeginStep(*step_);
    const bool isOver = step_->completeType == CompleteType::PASS || step_->completeType > CompleteType::DELAY;
    if (!isOver) return;
    stepId = step_->nextId;
  }
}

void GuideManager::BeginStep(const StepData& step) {
  isDone_ = isDialogDue_ = false;
  stepTime_ = missingTime_ = 0;
  seenInputs_ = BattleManager::Instance().battleRecord().inputs.size();
  const Battle* battle = BattleManager::Instance().battle();
  startWave_ = battle ? battle->counters.battleWaveCount : 0;
  skip.Hide();
  back_->SetActive(true);
  RunFunctions(step, false);
  NoteProgress(step, true);

  const auto line = LineOf(step);
  const bool isCovered = CoversScreen(step.completeType);
  mask.Show(isCovered);
  if (!isCovered) darkness_ = 0;
  arrow_->End();
  const bool saysBeside = step.useArrow && !HasDialog(step) && line;
  if (step.useArrow) arrow_->Begin(step, saysBeside ? GuideText(line->npcMsg) : std::string());
  dialog.Hide();
  isDialogDue_ = HasDialog(step) && line;
  AudioMgr::Instance().ResetMusicVolume();
  AudioMgr::Instance().StopUiSound(false);
  if (line && !isDialogDue_) PlayVoice(*line);
  if (step.completeType != CompleteType::NOMASK) HandFunction(step, false);
  if (step.completeType == CompleteType::DELAY) StartRoutine(Delay(step.delayTime));
}

// It moves on whatever step is there by then.
Routine GuideManager::Delay(float seconds) {
  co_await Seconds(seconds);
  DoNextStep();
}

// What a step does before anything else is seen of it.
void GuideManager::RunFunctions(const StepData& step, bool onlyNeeded) {
  enum Action { kHandFunction = 1, kCloseAll, kCheckLobby, kOpen, kClose };
  const auto run = [&](HandFunctionEnum function, std::span<const std::string> params) {
    if (!onlyNeeded || HandFunctionLogic::IsNeeded(function)) handFunctions_.CallHandFunction(function, params);
  };
  for (const ConditionData& action : ConditionParse(step.beforeStepStart)) {
    const std::span<const std::string> args = action.args;
    if (action.id == kHandFunction && !args.empty()) {
      run(HandFunctionEnum(ToInt(args[0])), args.subspan(1));
    } else if (action.id == kCloseAll) {
      run(HandFunctionEnum::HIDE_ALL_VIEW, args);
    } else if (action.id == kCheckLobby) {
      isLobbyDue_ = true;
    } else if (action.id == kOpen && !args.empty()) {
      run(HandFunctionEnum::SHOW_VIEW, args.first(1));
    } else if (action.id == kClose) {
      run(HandFunctionEnum::HIDE_SPECIFY_VIEW, args);
    } else {
      Log::Error("stepPreDiction hasnot contains key{0}", action.id);
    }
  }
}

void GuideManager::HandFunction(const StepData& step, bool onlyNeeded) {
  const auto function = HandFunctionEnum(step.handFunction);
  if (!step.needSendMessage || (onlyNeeded && !HandFunctionLogic::IsNeeded(function))) return;
  std::vector<std::string> params;
  std::string_view rest = step.handParams;
  do {
    params.emplace_back(NextPart(rest, '|'));
  } while (!rest.empty());
  handFunctions_.CallHandFunction(function, params);
}

void GuideManager::NoteProgress(const StepData& step, bool canBegin) {
  if (const RecordNode* guide = OwnGuides().GuideRecordedAt(step.id); guide && guide->value >= 0) {
    handFunctions_.RequestRecordGuideValue(guide->value, true);
  }
  if (OwnGuides().IsFinishRecordByStepId(step.id)) {
    OwnGuides().Finish();
  } else if (const RecordNode* guide = canBegin ? OwnGuides().GuideStartingAt(step.id) : nullptr) {
    OwnGuides().Begin(*guide);
  }
}

void GuideManager::End() {
  step_.reset();
  isDone_ = false;
  OwnGuides().Finish();
  mask.Hide();
  dialog.Hide();
  skip.Hide();
  arrow_->End();
  back_->SetActive(false);
  AudioMgr::Instance().ResetMusicVolume();
  AudioMgr::Instance().StopUiSound(false);
}

// ---------------------------------------------------------------------------------------------------------------------
// What the player sees and does

void GuideManager::Show(const StepData& step) {
  stepTime_ += GetApp().clock.delta;
  if (isDialogDue_ && stepTime_ >= step.dialogData.delayShow) {
    isDialogDue_ = false;
    dialog.Show();
    dialog->ShowDialog(step, *LineOf(step));
    PlayVoice(*LineOf(step));
  }
  const bool isArrowDue = step.useArrow && stepTime_ >= step.arrowData.delayShow;
  const bool isFound = !isArrowDue || arrow_->Follow();
  const bool isElsewhere = arrow_->IsCovered();  // the player, who finds the step again on the way back
  const bool isMissing = !isFound && !isElsewhere;
  back_->SetActive(!isElsewhere);  // else the key leads back from there
  const bool isWaiting = step.completeType == CompleteType::EVENT || step.completeType == CompleteType::WAIT;
  missingTime_ = isMissing || isWaiting ? missingTime_ + GetApp().clock.realDelta : 0;
  if (missingTime_ >= kWaitForGuideTime) OfferSkip();
  if (isElsewhere) skip.Hide();
  Darken(step);
}

void GuideManager::Darken(const StepData& step) {
  constexpr float kAroundArrow = 0.3f, kBehindDialog = 0.45f, kChange = 8;
  float wanted = darkness_;
  if (step.useArrow) {
    wanted = step.arrowData.showMask && stepTime_ >= step.arrowData.delayShow ? kAroundArrow : 0;
  } else if (step.useDialog) {
    wanted = step.dialogData.showMask && stepTime_ >= step.dialogData.delayShow ? kBehindDialog : 0;
  }
  darkness_ += (wanted - darkness_) * std::min(kChange * GetApp().clock.realDelta, 1.f);
  Material& veil = mask->OwnMaterial();
  const Rect open = arrow_->Place();
  veil.Set("_Alpha", darkness_);
  veil.Set("_CustomClipRect", {open.x, open.y, open.x + open.width, open.y + open.height});
}

// In a battle keys and the mouse do the same as what a step points at.
bool GuideManager::IsDoneByHero() {
  struct Deed {
    std::string_view control;
    InputKind input;
  };
  constexpr Deed kDeeds[] = {{"stick", InputKind::kStickExit},
                             {"fire", InputKind::kFireUp},
                             {"dodge", InputKind::kDodge},
                             {"firstSkill", InputKind::kReleaseSpell},
                             {"secondSkill", InputKind::kReleaseSpell},
                             {"servant", InputKind::kReleaseSpell},
                             {"weapon", InputKind::kChangeWeapon},
                             {"reload", InputKind::kReload}};
  const Battle* battle = BattleManager::Instance().battle();
  if (!step_->useArrow || !battle) return false;
  const auto pointsAt = [path = step_->arrowData.objPath + '/'](std::string_view control) {
    return path.find(std::string("controls/").append(control) + '/') != path.npos;
  };
  const auto& inputs = BattleManager::Instance().battleRecord().inputs;
  for (; seenInputs_ < inputs.size(); ++seenInputs_) {
    for (const Deed& deed : kDeeds) {
      if (deed.input == inputs[seenInputs_].input.kind && pointsAt(deed.control)) return true;
    }
  }
  // Whoever holds the trigger for good would miss all other lessons.
  return pointsAt("fire") && battle->counters.battleWaveCount > startWave_;
}

void GuideManager::OnMaskTouched() {
  if (!step_) return;
  const bool isOver =
      step_->completeType == CompleteType::TIPS ||
      (step_->completeType == CompleteType::DIALOG && !isDialogDue_ && (!dialog.Shown() || dialog->ClickNpc()));
  if (isOver) DoNextStep();
}

void GuideManager::OnBack() {
  if (OwnGuides().IsInGuide()) return skip.Shown() ? OnSkipBtnClicked() : OfferSkip();
  End();  // only its last words were left; the key is meant for the screen below
  StartRoutine(PressBackBelow());
}

Routine GuideManager::PressBackBelow() {
  co_await NextFrame();
  UiBackButtonMgr::Instance().Press();
}

void GuideManager::OfferSkip() {
  if (step_) skip.Show();
}

// All that follows counts as seen. A battle that stood for it goes on, with all that the player needs there.
void GuideManager::OnSkipBtnClicked() {
  if (!step_) return;
  std::set<int> passed = {step_->id};
  const StepData* step = OwnGuides().GetStepDataById(step_->nextId);
  for (; step && passed.insert(step->id).second; step = OwnGuides().GetStepDataById(step->nextId)) {
    const StepData skipped = *step;
    RunFunctions(skipped, true);
    HandFunction(skipped, true);
    NoteProgress(skipped, false);
  }
  const Battle* battle = BattleManager::Instance().battle();
  if (battle && battle->entities->inPauseState) BattleManager::Instance().Pause(false);
  End();
}

REGISTER_COMPONENT(GuideManager);

// Put into a scene, it brings the tutorial there.
class GuideStart final : public Component {
 public:
  void OnStart() override {
    Object& overlay = GetObject().NewChild("GuideManager");
    overlay.Add<Canvas>().layer = SortingLayer::Guide;
    overlay.Add<GuideManager>();
  }
};
REGISTER_COMPONENT(GuideStart);

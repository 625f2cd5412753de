#include "config/text_reference.h"
#include "core/common/language_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "session/battle_manager.h"
#include "ui/battle/boss_panel.h"
#include "ui/battle/hero_controls.h"
#include "ui/battle/room_panel.h"
#include "ui/battle/sandbox_panel.h"
#include "ui/framework/back_button.h"
#include "ui/framework/view_manager.h"

namespace {
BattleManager& Manager() { return BattleManager::Instance(); }
}  // namespace

// The display of a battle: panels that read it every frame. Only moments come as messages.
class BattleBaseView final : public View<ViewType::BattleView> {
 public:
  PanelOf<HeroControls> controls{*this, "controls"};
  PanelOf<RoomPanel> room{*this, "room"};
  PanelOf<BossPanel> boss{*this, "boss"};
  PanelOf<SandboxPanel> sandbox{*this, "sandbox"};
  Picture outcome{*this, "outcome"};
  Button leave{*this, "leave", Lang::Battlepve(7), &BattleBaseView::Leave};

  On loaded{*this, MsgType::LoadingMsg::loadingSceneDisable, &BattleBaseView::Begin};
  On dead{*this, MsgType::BattleViewMsg::kRogueRebirthMsg, &BattleBaseView::OfferRevival};
  On over{*this, MsgType::BattleViewMsg::kShowEndBtnMsg, &BattleBaseView::ShowOutcome};

  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    Get<UiBackButtonNode>()->isBaseView = true;
    UiBackButtonMgr::Instance().pauseBattle = [panel = Weak(&*room)] { return panel && panel->Pause(); };
    outcome.Hide();
    leave.Hide();
    controls->hero = [] { return Manager().GetPlayer(); };
    controls->input = [](BattleInput input) { Manager().Input(std::move(input)); };
  }

  void OnFrame() override {
    if (!Manager().battle()) return;
    const bool isSandbox = Manager().sandbox() != nullptr;
    sandbox.Show(isSandbox);
    room.Show(!isSandbox);
    controls->hearsLetters = !isSandbox;
  }

 private:
  void Begin() { Manager().Fight(); }

  void OfferRevival(const Args& args) {
    const auto item = ConfigUtility::GetItemData(args[0].As<int>());
    const std::string_view name = item ? Utility::GetLangValueByLine(item->nameTextPath) : std::string_view();
    const std::string cost = Format(Lang::Battlepve(87).Get(), args[1].As<int>(), name);
    const std::string left = Format(Lang::Battlepve(86).Get(), args[2].As<int>());
    ScreenManager::Instance().ShowDialog(
        {.content = cost + "\n" + left, .titleText = std::string(Lang::Battlepve(85).Get())},
        [] { AnswerRevival(true); }, [] { AnswerRevival(false); });
  }
  static void AnswerRevival(bool isAccepted) {
    constexpr int kByItem = 1;
    MessageManager::Instance().Dispatch(MsgType::BattleMsg::kRogueRebirthCallMsg, isAccepted, kByItem);
  }

  void ShowOutcome(const Args& args) {
    const bool isWin = args[0].As<bool>();
    outcome.Set(GetApp().assets.LoadSprite(LanguageManager::Instance().AddLanguageSuffix("PictureText") +
                                           (isWin ? "|BattleWinTitle1" : "|BattleLoseTitle1")));
    outcome.Show();
    leave.Show();
    FadeOut(controls);
    FadeOut(room);
    if (!Manager().requests()->CanReportAgain()) return;
    ScreenManager::Instance().ShowDialog(Lang::Battlepve(24).Get(), [] { Manager().requests()->ReportResult(); });
  }

  void FadeOut(Widget& panel) {
    CanvasGroup& group = panel.GetObject().GetOrAdd<CanvasGroup>();
    group.touchable = false;
    GetApp().tweens.Play(FadeTo(group, 0, 0.4f));
  }
  void Leave() { Manager().Leave(); }
};
REGISTER_VIEW(BattleBaseView);

// The scene of battles: the canvases of all screens, with the player's controls on them.
class BattleScene final : public Component {
 public:
  void OnCreate() override { GetObject().Add<ViewManager>().isLobby = false; }
  void OnStart() override { MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::BattleView); }
};
REGISTER_COMPONENT(BattleScene);

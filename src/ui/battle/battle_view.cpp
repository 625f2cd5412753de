#include <algorithm>

#include "base/messages/battlemsg.h"
#include "base/messages/battleviewmsg.h"
#include "base/messages/loadingmsg.h"
#include "base/messages/networkmsg.h"
#include "battle/battle.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/battle_logic.h"
#include "battle/view/battle_stage.h"
#include "config/tables/heroicsoul.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "core/audio_mgr.h"
#include "core/common/screens/battlecgview.h"
#include "core/common/screens/battleview.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "player/models/guide_data.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/sdk_interface.h"
#include "ui/battle/boss_panel.h"
#include "ui/battle/end_panel.h"
#include "ui/battle/goals_panel.h"
#include "ui/battle/herald_panel.h"
#include "ui/battle/hero_controls.h"
#include "ui/battle/hud_tip.h"
#include "ui/battle/mini_map.h"
#include "ui/battle/news_panel.h"
#include "ui/battle/pause_panel.h"
#include "ui/battle/protect_panel.h"
#include "ui/battle/revive_panel.h"
#include "ui/battle/room_panel.h"
#include "ui/battle/run_panel.h"
#include "ui/battle/sandbox_panel.h"
#include "ui/battle/team_panel.h"
#include "ui/framework/back_button.h"
#include "ui/framework/view_manager.h"

namespace {
BattleManager& Manager() { return BattleManager::Instance(); }
}  // namespace

// The display of a battle: panels that read it every frame. Only moments come as messages.
class BattleBaseView final : public View {
 public:
  Node hud{*this, "hud"};  // what is there while the hero fights
  PanelOf<HeroControls> controls{*this, "hud/controls"};
  PlainText heroName{*this, "hud/heroName"};
  PanelOf<RoomPanel> room{*this, "hud/room"};
  Node map{*this, "hud/map"};
  PanelOf<BossPanel> boss{*this, "hud/boss"};
  PanelOf<ProtectPanel> protect{*this, "hud/protect"};
  PanelOf<RunPanel> run{*this, "hud/run"};
  PanelOf<GoalsPanel> goals{*this, "hud/goals"};
  PanelOf<TeamPanel> team{*this, "hud/team"};
  PanelOf<NewsPanel> news{*this, "hud/news"};
  PanelOf<HeraldPanel> herald{*this, "hud/herald"};
  PanelOf<SandboxPanel> sandbox{*this, "sandbox"};
  PanelOf<EndPanel> end{*this, "end"};
  PanelOf<RevivePanel> revival{*this, "revival"};
  PanelOf<PausePanel> pause{*this, "pause"};

  On loaded{*this, LoadingMsg::LoadingSceneDisable::kId, &BattleBaseView::Begin};
  On dead{*this, &BattleBaseView::OfferRevival};
  On hidden{*this, BattleViewMsg::HideUi::kId, &BattleBaseView::HideHud};
  On shown{*this, BattleViewMsg::ShowUi::kId, &BattleBaseView::ShowHud};
  // The tutorial takes all controls away and gives them back one by one.
  On bare{*this, BattleViewMsg::HideBattleUi::kId, &BattleBaseView::HideControls};
  On canFire{*this, BattleViewMsg::ShowBattleAttackBtn::kId, &BattleBaseView::GiveFire};
  On canMove{*this, BattleViewMsg::ShowBattleMoveBtn::kId, &BattleBaseView::GiveStick};
  On hasHealth{*this, BattleViewMsg::ShowBattleHeroHp::kId, &BattleBaseView::GiveHealth};
  On canDodge{*this, BattleViewMsg::ShowBattleDodgeBtn::kId, &BattleBaseView::GiveDodge};
  On canTransform{*this, BattleViewMsg::ShowServantBtn::kId, &BattleBaseView::GiveServant};
  On canCast{*this, &BattleBaseView::GiveSkill};
  On paused{*this, &BattleBaseView::OnTeamPaused};

  void BeginShow(const Args&) override {
    Get<UiBackButtonNode>()->isBaseView = true;
    UiBackButtonMgr::Instance().pauseBattle = [view = Weak(this)] { return view && view->Pause(); };
    for (Widget* panel : {static_cast<Widget*>(&end), static_cast<Widget*>(&revival), static_cast<Widget*>(&pause)}) {
      panel->Hide();
    }
    controls->hero = [] { return Manager().GetPlayer(); };
    controls->input = [](BattleInput input) { Manager().Input(std::move(input)); };
    room->onPause = [this] { Pause(); };
    pause->onHome = [] { Manager().end()->Leave(); };
    end->onEnd = [this] { GoOn(); };
    boss->onBoss = [this](const Monster& monster) { herald->ShowBoss(monster); };
    GetApp().preferences.GetInt("HideUiSwitch") < 1 ? ShowHud() : HideHud();
  }

  void Renew() override {
    const auto fight = Manager().end();
    end.Show(fight && fight->IsAnnounced());
  }

  void OnFrame() override {
    if (!Manager().battle()) return;
    const bool isSandbox = Manager().sandbox() != nullptr;
    sandbox.Show(isSandbox);
    room.Show(!isSandbox);
    team.Show(Manager().battle()->setup.isTeam);
    run->isMiddleTaken = boss->IsSeen() || protect->HasFigure();
    map.Show(MiniMap::IsWanted(*Manager().battle()));
    constexpr float kBag = 94, kGap = 8;  // what stands above the goals
    goals->lowered = run->bag.Shown() ? kBag : map.Shown() ? map.GetObject().Size().y + kGap : 0;
    news->isBelowTip = goals->tip.Shown();
    if (Manager().end()->stage() > BattleEnd::Stage::kInUse) FadeOut();
    ShowName();
    SkipScene();
    controls->hearsLetters = !isSandbox;
  }

 private:
  void Begin() {
    const Battle* battle = Manager().battle();
    if (!battle) return;
    if (!battle->data.isGuideBattle) return Fight();
    const std::function<void()> fight = [view = Weak(this)] {
      if (view) view->Fight();
      TrackMgr::SendGameTrackWithParam("dialogue_End", {{"track_type", "dialogue_End"}});
    };
    OpenScreen(Screens::BattleCGView{.whenOver = &fight});
  }

  void Fight() {
    isBegun_ = true;
    Manager().Fight();
    if (Manager().sandbox() || Manager().battleType() == BattleType::BT_GUIDE_PVE) return;
    herald->ShowStage();
    ShowCutGuide();
    const auto stage = Stage();
    if (!stage) return;
    const auto tell = [view = Weak(this)](const Item& item) {
      if (view) view->news->TellLoot(item);
    };
    stage->OnLoot([tell](const LootItem& loot) { tell(Item(loot.itemId, std::uint64_t(loot.count))); });
    if (const auto run = Manager().runEvents()) run->onLoot = tell;
    stage->ShowAtHero("Common/Effect/Prefabs/BattleScenes/SurviveTrialStartEffect", 1.4f);
    stage->ShowSuits();
    AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_SurviveTrialBattleStart");
  }

  Weak<BattleStage> Stage() { return GetApp().scenes.FindComponent<BattleStage>(); }

  // Once for each player who has two weapons.
  void ShowCutGuide() {
    const std::string key = "kCutBattleKey" + std::to_string(User().playerInfo.id);
    const Hero* hero = Manager().GetPlayer();
    if (!hero || hero->weaponMgr->GetWeaponDatas().size() < 2 || GetApp().preferences.GetInt(key) != 0) return;
    GetApp().preferences.SetInt(key, 1);
    ShowHudTip(controls->weapon.GetObject(), {}, Lang::BattlePve::GuideSwapWeapon.Get());
  }

  // False where there is no battle that could be paused. Behind the loading screen it only waits, and one that is over
  // only has its result to come.
  bool Pause() {
    const Battle* battle = Manager().battle();
    if (!battle || Manager().sandbox()) return false;
    const bool isFought = isBegun_ && Manager().end()->stage() == BattleEnd::Stage::kFighting && !battle->IsOver();
    if (isFought && !battle->entities->inPauseState) pause->Open();  // a choice holds it, too
    return true;
  }
  void OnTeamPaused(const NetworkMsg::NetBattlePauseState& message) {
    message.isPaused ? void(Pause()) : pause->Resume();
  }

  // Who touches the screen while a boss dies has seen enough; but not who still fires.
  void SkipScene() {
    constexpr float kAtLeast = 1;
    const BaseBattleLogic* logic = Manager().battle()->battleLogic.get();
    const bool isDying = logic && logic->IsBossDying();
    sceneTime_ = isDying ? sceneTime_ + GetApp().clock.delta : 0;
    if (sceneTime_ < kAtLeast) return;
    const auto& touches = GetApp().input.Touches();
    const bool isTouched =
        std::ranges::any_of(touches, [](const Touch& touch) { return touch.phase == Touch::Phase::Began; });
    if (isTouched) Manager().Input({.kind = InputKind::kSceneOver});
  }

  // In its servant's form, the hero has its name, too.
  void ShowName() {
    const Hero* hero = Manager().GetPlayer();
    const BattleServantData* form =
        hero && hero->healthMgr->inServantState() ? hero->weaponMgr->GetServantData() : nullptr;
    if (const int id = form ? form->tplId : 0; std::exchange(formId_, id) == id) return;
    const auto servant = GetConfigDic<HeroicsoulData>().Find(formId_);
    if (servant) herald->ShowServant(*servant);
    heroName.Set(servant ? Utility::GetLangValueByLine(servant->name) : User().playerInfo.name);
  }

  static void SetSeen(const Widget& part, bool isSeen) {
    CanvasGroup& group = part.GetObject().GetOrAdd<CanvasGroup>();
    group.alpha = isSeen ? 1 : 0;
    group.touchable = isSeen;
  }
  void HideControls() {
    if (!OwnGuides().LeadsFirstBattle()) return;  // or nobody would give them back
    const HeroControls& own = *controls;
    for (const Widget* part : std::initializer_list<const Widget*>{
             &own.stick, &own.fire, &own.reload, &own.weapon, &own.dodge, &own.firstSkill, &own.secondSkill,
             &own.servant, &own.state, &heroName, &map, &room->pause}) {
      SetSeen(*part, false);
    }
  }
  void GiveFire() {
    SetSeen(controls->fire, true);
    SetSeen(controls->reload, true);
  }
  void GiveStick() { SetSeen(controls->stick, true); }
  void GiveHealth() {
    SetSeen(controls->state, true);
    SetSeen(heroName, true);
    SetSeen(map, true);
  }
  void GiveDodge() { SetSeen(controls->dodge, true); }
  void GiveServant() { SetSeen(controls->servant, true); }
  void GiveSkill(const BattleViewMsg::ShowBattleSkillBtn& message) {
    constexpr int kSecond = 2;  // the servant is 0
    SetSeen(message.slot == kSecond ? controls->secondSkill : controls->firstSkill, true);
  }

  void OfferRevival(const BattleViewMsg::RogueRebirth& offer) { revival->Offer(offer); }

  void GoOn() {
    if (Manager().end()->GoOn()) TakeLeave();
  }

  // Of a run that was won: light takes the hero away, with all that still lies there.
  void TakeLeave() {
    if (const auto stage = Stage()) {
      stage->FetchLoot();
      stage->ShowAtHero("Common/Effect/Prefabs/BattleScenes/SurviveTrialEndEffect", 1.4f);
    }
    AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_SurviveTrialBattleEnd");
  }

  void ShowHud() { hud.GetObject().GetOrAdd<CanvasGroup>().alpha = 1; }
  void HideHud() { hud.GetObject().GetOrAdd<CanvasGroup>().alpha = 0; }
  void FadeOut() {
    CanvasGroup& group = hud.GetObject().GetOrAdd<CanvasGroup>();
    if (!std::exchange(group.touchable, false)) return;
    GetApp().tweens.Play(FadeTo(group, 0, 0.4f));
  }

  bool isBegun_ = false;  // the loading screen has gone
  int formId_ = -1;       // of the servant whose name is shown; 0: the player's
  float sceneTime_ = 0;   // seconds that a boss has been dying
};
REGISTER_VIEW(BattleBaseView);

// The scene of battles: the canvases of all screens, with the player's controls on them.
class BattleScene final : public Component {
 public:
  void OnCreate() override {
    GetObject().Add<ViewManager>().isLobby = false;
    GetObject().Add(*ComponentClass::Named("GuideStart"));
  }
  void OnStart() override { OpenScreen(Screens::BattleView()); }
};
REGISTER_COMPONENT(BattleScene);

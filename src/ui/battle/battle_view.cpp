#include "battle/data/skill/base_skill.h"
#include "battle/data/weapon/weapon.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "battle/view/battle_stage.h"
#include "battle/view/scene_point.h"
#include "config/text_reference.h"
#include "core/common/language_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "session/battle_manager.h"
#include "ui/battle/sandbox_panel.h"
#include "ui/framework/joystick.h"
#include "ui/framework/view_manager.h"

namespace {
// A button that counts while it is held: the trigger of the weapon.
class HoldButton final : public PointerListener {
 public:
  std::function<void(bool held)> onHold;

  bool Takes(PointerEvent::Kind kind) const override { return kind == PointerEvent::Down || kind == PointerEvent::Up; }
  void OnPointer(const PointerEvent& event) override { onHold(event.kind == PointerEvent::Down); }
};
REGISTER_COMPONENT(HoldButton);

BattleManager& Manager() { return BattleManager::Instance(); }
}  // namespace

// The player's side of a battle: the stick, the buttons, and how hero and weapon are doing. Keyboard and mouse do it
// too: while its button is held on the world, the hero aims at where it points and fires.
class BattleBaseView final : public View<ViewType::BattleView> {
 public:
  Text health{*this, "health"};
  Text magazine{*this, "magazine"};
  Stick stick{*this, "stick"};
  Button fire{*this, "fire", "F", &BattleBaseView::NoClick};
  Button dodge{*this, "dodge", "Space", &BattleBaseView::Dodge};
  Button reload{*this, "reload", "R", &BattleBaseView::Reload};
  Button weapon{*this, "weapon", "Q", &BattleBaseView::ChangeWeapon};
  Button firstSkill{*this, "firstSkill", "G", &BattleBaseView::CastFirst};
  Button secondSkill{*this, "secondSkill", "H", &BattleBaseView::CastSecond};
  Picture outcome{*this, "outcome"};
  Button leave{*this, "leave", Lang::Battlepve(7), &BattleBaseView::Leave};

  PanelOf<SandboxPanel> sandbox{*this, "sandbox"};

  On loaded{*this, MsgType::LoadingMsg::loadingSceneDisable, &BattleBaseView::Begin};
  On dead{*this, MsgType::BattleViewMsg::kRogueRebirthMsg, &BattleBaseView::OfferRevival};
  On over{*this, MsgType::BattleViewMsg::kShowEndBtnMsg, &BattleBaseView::ShowOutcome};

  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    outcome.Hide();
    leave.Hide();
    fire.GetObject().GetOrAdd<HoldButton>().onHold = [this](bool held) { Fire(held); };
    stick->takesMouse = false;
    stick->onJoystickEnter = [] { Manager().Input({.kind = InputKind::kStickEnter}); };
    stick->onJoystickExit = [] { Manager().Input({.kind = InputKind::kStickExit}); };
    stick->onJoystickMove = [this](Vec2f direction, float) {
      direction_ = {Fixed(direction.x), Fixed(direction.y)};
      Manager().Input({.kind = InputKind::kStickMove, .direction = direction_});
    };
  }

  void OnFrame() override {
    if (!Manager().battle()) return;
    sandbox.Show(Manager().sandbox() != nullptr);
    HearMouse();
    HearKeys();
    ShowHero();
  }

 private:
  void HearMouse() {
    const Touch* press = GetApp().input.FindTouch(Input::kMouse);
    if (press && press->phase == Touch::Phase::Began) {
      const Weak<Object> touched = GetApp().interface.At(press->position);
      isAiming_ = !touched || touched->IsBelow(stick.GetObject());
      aim_ = {};
    }
    if (!isAiming_) return;
    if (press && press->phase != Touch::Phase::Ended) return AimAt(press->position);
    isAiming_ = false;
    Manager().Input({.kind = InputKind::kAimExit});
  }

  void AimAt(Vec2f screen) {
    constexpr float kSameAim = 0.02f;  // about a degree
    const Hero* hero = Manager().GetPlayer();
    const Weak<BattleStage> stage = GetApp().scenes.FindComponent<BattleStage>();
    if (!hero || !stage) return;
    const Vec2f aim = (stage->ScreenToWorld(screen) - ToScene(hero->GetPosition())).Normalized();
    if ((aim - aim_).Length() < kSameAim) return;
    aim_ = aim;
    Manager().Input({.kind = InputKind::kAimEnter, .direction = {Fixed(aim.x), Fixed(aim.y)}, .flag = true});
  }

  void HearKeys() {
    const Input& input = GetApp().input;
    const bool isTyping = bool(GetApp().interface.focus);
    if (const bool held = isAiming_ || (input.IsDown('F') && !isTyping); held != isHeld_) Fire(isHeld_ = held);
    if (isTyping) return;
    if (input.WasPressed(kKeySpace)) Dodge();
    if (Manager().sandbox()) return;
    if (input.WasPressed('R')) Reload();
    if (input.WasPressed('Q')) ChangeWeapon();
    if (input.WasPressed('G')) Cast(0);
    if (input.WasPressed('H')) Cast(1);
  }

  void ShowHero() {
    const Hero* hero = Manager().GetPlayer();
    health.Set(hero ? Format("{0} / {1}", hero->healthMgr->curAvatarHp(), hero->healthMgr->curMaxHp()) : "0");
    const Weapon* held = hero ? hero->weaponMgr->GetActiveWeapon() : nullptr;
    if (!held) return magazine.Set("");
    // It is filled when the reload begins, but can't be fired before the end.
    const std::string bullets = held->IsInReload() ? "..." : std::to_string(held->curBullets());
    magazine.Set(Format("{0} / {1}", bullets, held->capacity()));
  }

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
    if (!Manager().requests()->CanReportAgain()) return;
    ScreenManager::Instance().ShowDialog(Lang::Battlepve(24).Get(), [] { Manager().requests()->ReportResult(); });
  }

  void NoClick() {}
  void Fire(bool held) { Manager().Input({.kind = held ? InputKind::kFireDown : InputKind::kFireUp}); }
  void Dodge() { Manager().Input({.kind = InputKind::kDodge, .direction = direction_}); }
  void Reload() { Manager().Input({.kind = InputKind::kReload}); }
  void ChangeWeapon() {
    const Hero* hero = Manager().GetPlayer();
    if (!hero) return;
    const auto& equips = hero->avatarData.equipDatas;
    const Weapon* held = hero->weaponMgr->GetActiveWeapon();
    for (const EquipInfoData& equip : equips) {
      const bool isOther = !held || !held->infoData() || held->infoData()->equipServerId != equip.equipServerId;
      if (isOther) return Manager().Input({.kind = InputKind::kChangeWeapon, .serverId = equip.equipServerId});
    }
  }
  void CastFirst() { Cast(0); }
  void CastSecond() { Cast(1); }
  void Cast(int place) {
    const Hero* hero = Manager().GetPlayer();
    if (!hero) return;
    for (const auto& skill : hero->spellMgr->GetSkills()) {
      if (skill->IsPassive() || place-- > 0) continue;
      if (!skill->CanRelease()) return;
      return Manager().Input(
          {.kind = InputKind::kReleaseSpell, .direction = direction_, .id = skill->GetBaseLogicId()});
    }
  }
  void Leave() { Manager().Leave(); }

  Vec2 direction_ = kRight2;
  Vec2f aim_;              // of the mouse, as the hero knows it
  bool isAiming_ = false;  // with the mouse
  bool isHeld_ = false;    // the trigger, by mouse or key
};
REGISTER_VIEW(BattleBaseView);

// The scene of battles: the canvases of all screens, with the player's controls on them.
class BattleScene final : public Component {
 public:
  void OnCreate() override { GetObject().Add<ViewManager>().isLobby = false; }
  void OnStart() override { MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::BattleView); }
};
REGISTER_COMPONENT(BattleScene);

#include "ui/battle/hero_controls.h"

#include <algorithm>
#include <optional>

#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/battle_logic.h"
#include "battle/mode/games/room_game.h"
#include "battle/skill/base_skill.h"
#include "battle/view/battle_stage.h"
#include "battle/view/scene_point.h"
#include "battle/weapon/weapon.h"
#include "config/tables/guidelevel.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"
#include "config/tables/spell.h"
#include "config/texts/battlepve.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/ui/kit.h"
#include "player/models/guide_data.h"
#include "ui/battle/hud_tip.h"
#include "ui/framework/ui_config.h"
#include "ui/rewards/reward_light.h"

REGISTER_COMPONENT(HeroControls);

namespace {
constexpr Color kCharge = Color::Hex(0x6fc8ff), kLow = Color::Hex(0xff4f5e), kLoading = Color::Hex(0x9fb0cc);

// The skill books of the weapon in hand give them, in this order.
const BaseSkill* SkillAt(const Hero& hero, int place) {
  const List<int> ids = hero.weaponMgr->GetBookSkills();
  return place < int(ids.size()) ? hero.spellMgr->GetSkillById(ids[size_t(place)]) : nullptr;
}

// Bullets that still wait for the weapon's magazine.
int StockOf(const Hero& hero, const Weapon& weapon) {
  return Div(hero.bulletBankMgr->GetBulletNumByType(weapon.magazine().color()),
             weapon.weaponUnitData().weaponBulletExchangeRate());
}

// The first one that can fire, else any other.
const Weapon* OtherWeapon(const Hero& hero) {
  const Weapon* other = nullptr;
  for (const auto& [id, weapon] : hero.weaponMgr->GetWeaponDatas()) {
    if (weapon.get() == hero.weaponMgr->GetActiveWeapon()) continue;
    if (!weapon->magazine().IsSpent()) return weapon.get();
    if (!other) other = weapon.get();
  }
  return other;
}

// What a skill covers when it is aimed so; none for those that aren't aimed.
std::optional<Aim> AimOf(const BaseSkill* skill, Vec2f direction, float strength) {
  const int shape = skill ? skill->curData().spellRangeType() : 0;
  if (shape < int(Aim::Shape::kCircle) || shape > int(Aim::Shape::kSector)) return {};
  const auto units = [](int thousandths) { return float(thousandths) / 1000; };
  const int first = skill->curData().spellRangeParam1(), second = skill->curData().spellRangeParam2();
  const float reach = units(skill->curData().spellRangeTips());
  Aim aim{
      .shape = Aim::Shape(shape), .reach = reach, .isLimited = reach > 0, .direction = direction, .strength = strength};
  if (aim.shape == Aim::Shape::kCircle) {
    constexpr float kFarthest = 10;
    if (!aim.isLimited) aim.reach = kFarthest;
    aim.length = aim.width = 2 * units(first);
  } else {
    aim.length = units(second);
    aim.width = aim.shape == Aim::Shape::kSector ? float(first) : units(first);
  }
  return aim;
}

// Where a skill goes that was only tapped: to the hero's target, or a little ahead.
Vec2f WayToGoal(const Hero& hero, float reach) {
  constexpr float kAhead = 2.5f;
  const Avatar* target = hero.warningMgr ? hero.warningMgr->GetFocusTarget() : nullptr;
  const Vec2f way =
      target ? ToScene(target->GetPosition() - hero.GetPosition()) : ToScene(hero.GetForward()).Normalized() * kAhead;
  return way.Length() > reach ? way.Normalized() * reach : way;
}

// One that can be guarded: its waves begin when the player says so.
bool StandsAtFigure(const Hero& hero) {
  constexpr float kNear = 2.5f;
  const RoomGame* played = GameOf(hero.battle);
  const auto* game = played ? played->As<NpcProtectGame>() : nullptr;
  const bool canStart = game && game->guardian() && !game->hasStarted() && game->maxWaveCount() > 0;
  if (!canStart || hero.IsDead()) return false;
  return (ToScene(game->guardian()->GetPosition()) - ToScene(hero.GetPosition())).Length() <= kNear;
}

// Some buttons come when the tutorial tells what they are for.
bool IsExplained(int guide) {
  const auto row = GetConfigDic<GuidelevelData>().Find(guide);
  return !row || OwnGuides().IsInGuide(row->value) || OwnGuides().IsGuideComplete(row->value);
}

Vec2 ToBattle(Vec2f direction) { return {Fixed(direction.x), Fixed(direction.y)}; }
}  // namespace

void HeroControls::OnStart() {
  stick->sharesMouse = true;
  stick->onJoystickEnter = [this] { input({.kind = InputKind::kStickEnter}); };
  stick->onJoystickExit = [this] {
    direction_ = {};
    input({.kind = InputKind::kStickExit});
  };
  stick->onJoystickMove = [this](Vec2f direction, float) {
    direction_ = ToBattle(direction);
    input({.kind = InputKind::kStickMove, .direction = direction_});
  };
  fire->onDown = [this] { Fire(true); };
  fire->onAim = [this](Vec2f direction) { Aim(direction); };
  fire->onUp = [this](Vec2f) {
    Fire(false);
    EndAim();
  };
  dodge->SetIcon("Ui|dodge");
  dodge->onUp = [this](Vec2f aim) { Dodge(aim); };
  firstSkill->onUp = [this](Vec2f aim) { Cast(0, aim); };
  secondSkill->onUp = [this](Vec2f aim) { Cast(1, aim); };
  servant->onUp = [this](Vec2f) { Transform(); };
  for (RoundButton* button : {&dodge, &firstSkill, &secondSkill}) (*button)->cancelArea = &cancel.GetObject();
  reload->SetIcon("Ui|refresh");
  reload->onDown = [this] { Reload(); };
  weapon->onDown = [this] { ChangeWeapon(); };
  action->onUp = [this](Vec2f) { Act(); };
  action.Hide();
  hint.Hide();
  ReadSettings();
}

void HeroControls::ReadSettings() {
  const Preferences& preferences = GetApp().preferences;
  stick->type = Joystick::Type(preferences.GetInt("JoystickMove", int(Joystick::Type::Move)));
  fire->canAim = preferences.GetInt("FireControlSwitch") != 0;
}

void HeroControls::OnFrame() {
  const Hero* now = hero ? hero() : nullptr;
  if (!now) return;
  HearMouse();
  HearKeys();
  state->Show(*now);
  ShowWeapons(*now);
  ShowDodge(*now);
  ShowSkill(firstSkill, *now, 0);
  ShowSkill(secondSkill, *now, 1);
  ShowServant(*now);
  ShowAim(*now);
  ShowLocks(now->battle);
  ShowAction(*now);
  ShowKeys();
}

// ----- What the player does -----

void HeroControls::HearMouse() {
  const Touch* press = GetApp().input.FindTouch(Input::kMouse);
  if (press && press->phase == Touch::Phase::Began) {
    const Weak<Object> touched = GetApp().interface.At(press->position);
    isMouseAiming_ = !touched || (touched->IsBelow(stick.GetObject()) && !stick->IsOnCircle(press->position));
  }
  if (!isMouseAiming_) return;
  if (press && press->phase != Touch::Phase::Ended) return AimAt(press->position);
  isMouseAiming_ = false;
  EndAim();
}

void HeroControls::AimAt(Vec2f screen) {
  const Weak<BattleStage> stage = GetApp().scenes.FindComponent<BattleStage>();
  if (stage) Aim((stage->ScreenToWorld(screen) - ToScene(hero()->GetPosition())).Normalized());
}

void HeroControls::Aim(Vec2f direction) {
  constexpr float kSameAim = 0.02f;  // about a degree
  if ((direction - aim_).Length() < kSameAim) return;
  aim_ = direction;
  input({.kind = InputKind::kAimEnter, .direction = ToBattle(direction), .flag = true});
}

void HeroControls::EndAim() {
  if (std::exchange(aim_, {}) != Vec2f{}) input({.kind = InputKind::kAimExit});
}

// A button that is hidden, closed or covered has no key, and lets go what it held.
void HeroControls::HearKeys() {
  const Input& keys = GetApp().input;
  const Interface& interface = GetApp().interface;
  const bool isElsewhere = interface.focus || hero()->battle.entities->inPauseState;  // the player's mind
  const bool isAsked = isMouseAiming_ || (keys.IsDown('F') && !isElsewhere);
  if (const bool held = isAsked && interface.CanTouch(fire.GetObject()); held != isHeld_) Fire(isHeld_ = held);
  if (isElsewhere) return;
  const auto isUsed = [&](int key, const RoundButton& button) {
    return keys.WasPressed(key) && interface.CanTouch(button.GetObject());
  };
  if (isUsed(kKeySpace, dodge)) Dodge({});
  if (!hearsLetters) return;
  if (isUsed('R', reload)) Reload();
  if (isUsed('Q', weapon)) ChangeWeapon();
  if (isUsed('G', firstSkill)) Cast(0, {});
  if (isUsed('H', secondSkill)) Cast(1, {});
  if (isUsed('C', servant)) Transform();
  if (isUsed('E', action)) Act();
}

void HeroControls::Fire(bool isHeld) { input({.kind = isHeld ? InputKind::kFireDown : InputKind::kFireUp}); }

// The reason stands beside the outermost button, and so never upon another one.
void HeroControls::Refuse(RoundButton& button, LangText reason) {
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Deny");
  button->Shake();
  ShowHudTip(dodge.GetObject(), {}, reason.Get());
}

void HeroControls::Reload() {
  const Hero* now = hero();
  const Weapon* held = now ? now->weaponMgr->GetActiveWeapon() : nullptr;
  const bool isOut = held && held->magazine().IsColored() && !held->magazine().IsFull() && StockOf(*now, *held) == 0;
  if (isOut) return Refuse(reload, Lang::BattlePve::NoBulletsLeft);
  input({.kind = InputKind::kReload});
}

// Whoever stands still rolls to where he looks.
void HeroControls::Dodge(Vec2f aim) {
  const Hero* now = hero();
  if (!now) return;
  if (now->battle.IsLimited(BattleActionLimitType::LIMIT_DODGE)) return Refuse(dodge, Lang::BattlePve::NotNow);
  if (now->GetDodgeTimes() == 0) return Refuse(dodge, Lang::BattlePve::DodgeNotReady);
  input({.kind = InputKind::kDodge, .direction = aim == Vec2f{} ? direction_ : ToBattle(aim)});
}

void HeroControls::ChangeWeapon() {
  const Hero* now = hero();
  const Weapon* other = now ? OtherWeapon(*now) : nullptr;
  if (!other) return;
  input({.kind = InputKind::kChangeWeapon, .serverId = other->infoData()->equipServerId});
  if (const Weak<View> view = GetObject().GetInParents<View>()) HideHudTip(view->GetObject());
}

void HeroControls::Transform() {
  const Hero* now = hero();
  const Weapon* held = now ? now->weaponMgr->GetActiveWeapon() : nullptr;
  if (!held) return;
  if (now->battle.IsLimited(BattleActionLimitType::LIMIT_SPELL)) return Refuse(servant, Lang::BattlePve::NotNow);
  if (!now->IsInServantState() && !now->IsServantEnergyFull(held->GetEquipPos())) {
    return Refuse(servant, Lang::BattlePve::HitsBringEnergy);
  }
  input({.kind = InputKind::kReleaseSpell, .id = -1});
}

void HeroControls::Act() {
  if (actionPoint_ == kFigure) return input({.kind = InputKind::kMiniGame, .id = int(GameMove::kStart)});
  if (actionPoint_ > 0) input({.kind = InputKind::kAction, .id = actionPoint_});
}

void HeroControls::Cast(int place, Vec2f aim) {
  const Hero* now = hero();
  const BaseSkill* skill = now ? SkillAt(*now, place) : nullptr;
  RoundButton& button = place == 0 ? firstSkill : secondSkill;
  if (!skill) return;
  if (now->battle.IsLimited(BattleActionLimitType::LIMIT_SPELL)) return Refuse(button, Lang::BattlePve::NotNow);
  if (!skill->IsCostEnergyEnough()) return Refuse(button, Lang::BattlePve::HitsBringMana);
  if (!skill->CanRelease()) return Refuse(button, Lang::BattlePve::SkillNotReady);
  BattleInput cast{.kind = InputKind::kReleaseSpell, .target = ToBattle(aim), .id = skill->GetBaseLogicId()};
  const auto covered = AimOf(skill, aim, button->Strength());
  if (covered && covered->shape == ::Aim::Shape::kCircle) {  // it is told the place itself
    cast.flag = aim != Vec2f{};
    const Vec2f way =
        cast.flag ? covered->direction * (covered->reach * covered->strength) : WayToGoal(*now, covered->reach);
    cast.direction = now->GetPosition() + ToBattle(way);
  }
  input(cast);
}

// ----- What the player sees -----

void HeroControls::ShowWeapons(const Hero& hero) {
  const Weapon* held = hero.weaponMgr->GetActiveWeapon();
  fire.Show(held);
  if (!held) return;
  ShowMagazine(fire, *held);
  const std::uint64_t id = held->infoData()->equipServerId;
  if (const std::uint64_t before = std::exchange(shownWeapon_, id); before != id && before != 0) {
    fire->Kick();
    weapon->Kick();
    shownBullets_ = held->magazine().bullets();  // what the other one did isn't heard of this one
    wasInReload_ = held->IsInReload();
  }
  const Magazine& magazine = held->magazine();
  const bool hasFired = magazine.bullets() < std::exchange(shownBullets_, magazine.bullets());
  if (hasFired) fire->Kick();
  if (std::exchange(wasInReload_, held->IsInReload()) != held->IsInReload()) {
    AudioMgr::Instance().PlaySoundClip(wasInReload_ ? "Common/Music/Weapon/Empty" : "Common/Music/Weapon/Reload");
  }
  // It is filled when the reload begins, but can't be fired before the end.
  fire->SetCount(held->IsInReload() ? "..." : Format("{0} / {1}", magazine.bullets(), magazine.capacity()));

  const BulletBankMgr& bank = *hero.bulletBankMgr;
  const int stock = bank.GetBulletMaxNumByType(magazine.color());
  const float left = stock > 0 ? float(bank.GetBulletNumByType(magazine.color())) / float(stock) : 1;
  reload->SetRing(left, 1, kLoading);
  reload->SetCount(magazine.IsColored() ? std::to_string(StockOf(hero, *held)) : std::string());
  reload->SetUsable(!magazine.IsFull());

  ShowElement(fireElement, *held);

  const Weapon* other = OtherWeapon(hero);
  weapon.Show(other);
  if (!other) return;
  ShowMagazine(weapon, *other);
  weapon->SetUsable(!other->magazine().IsSpent());
  ShowElement(weaponElement, *other);
  weaponServant.Show(other->skills.MorphServant() && hero.IsServantEnergyFull(other->GetEquipPos()));
}

void HeroControls::ShowElement(Picture& sign, const Weapon& weapon) {
  const int element = weapon.weaponItemData() ? weapon.weaponItemData()->weaponElement : 0;
  sign.Show(element != 0);
  if (element != 0) sign.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kWeaponProperty, element)));
}

void HeroControls::ShowMagazine(RoundButton& button, const Weapon& weapon) {
  constexpr float kFew = 0.25f;
  if (weapon.weaponItemData()) button->SetIcon(weapon.weaponItemData()->iconPath);
  const Magazine& magazine = weapon.magazine();
  const float left = float(magazine.bullets()) / float(std::max(magazine.capacity(), 1));
  if (weapon.IsInReload()) {  // it holds already what comes
    const int passed = hero()->battle.frameCount() - magazine.reloadStart();
    return button->SetRing(left * float(passed) / float(magazine.reloadLength()), magazine.capacity(), kLoading);
  }
  button->SetRing(left, magazine.capacity(), left > kFew ? Kit::kAccent : kLow);
}

void HeroControls::ShowDodge(const Hero& hero) {
  const int charges = hero.GetDodgeTimes(), most = hero.GetDodgeChargeMaxTimes(), time = hero.GetDodgeChargeTime();
  if (charges < std::exchange(shownCharges_, charges)) dodge->Kick();
  const int passed = hero.battle.frameCount() - hero.dodgeChargeStart();
  const float next = charges < most && time > 0 ? std::min(float(passed) / float(time), 1.0f) : 0;
  dodge->SetRing((float(charges) + next) / float(std::max(most, 1)), most, kCharge);
  dodge->SetRecharge(charges > 0 ? 1 : next, float(time - passed) / kFramesPerSecond);
}

void HeroControls::ShowSkill(RoundButton& button, const Hero& hero, int place) {
  constexpr int kGuides[] = {1, 21};
  const BaseSkill* skill = SkillAt(hero, place);
  button.Show(skill && IsExplained(kGuides[place]));
  if (!skill) return;
  button->SetIcon(skill->tplData().iconBattlePath);
  if (skill->tplData().activeSpell == 1) return ShowLastingSkill(button, *skill);
  const int charges = skill->charges.count(), most = std::max(skill->charges.Most(), 1);
  const float time = float(skill->charges.RefillTime()) / kThirtieths;
  const float passed = float(hero.battle.frameCount() - skill->charges.refillStart()) / kFramesPerSecond;
  const float next = charges < most && time > 0 ? std::clamp(passed / time, 0.0f, 1.0f) : 0;
  button->SetRing((float(charges) + next) / float(most), most, Kit::kAccent);
  const int pause = hero.battle.argHelper->multipleSpellCd, since = skill->charges.FramesSinceCast();
  if (charges > 0 && since < pause) {  // between two of its charges
    button->SetRecharge(float(since) / float(pause), float(pause - since) / kFramesPerSecond);
  } else {
    button->SetRecharge(charges > 0 ? 1 : next, time - passed);
  }
  button->SetUsable(charges == 0 || skill->IsCostEnergyEnough());
}

// One that stays on until it is cast again: it only has to wait a moment after each switch.
void HeroControls::ShowLastingSkill(RoundButton& button, const BaseSkill& skill) {
  const Battle& battle = hero()->battle;
  const int time = battle.argHelper->activeSpellCd, passed = skill.charges.FramesSinceCast();
  const bool isWaiting = passed < time;
  button->SetOn(skill.GetActiveSkillState());
  button->SetRing(1, 1, skill.GetActiveSkillState() ? kCharge : Kit::kAccent);
  button->SetRecharge(isWaiting ? float(passed) / float(time) : 1, float(time - passed) / kFramesPerSecond);
  button->SetUsable(skill.GetActiveSkillState() || skill.IsCostEnergyEnough());
}

void HeroControls::ShowServant(const Hero& hero) {
  constexpr int kGuide = 15;
  const BattleServantData* form = hero.weaponMgr->GetServantData();
  const auto row = GetConfigDic<HeroicsoulData>().Find(form ? form->tplId : 0);
  servant.Show(row && IsExplained(kGuide));
  if (!row) return;
  servant->SetIcon(row->transformHeadIcon);
  const int slot = hero.weaponMgr->GetActiveWeapon()->GetEquipPos(), cost = hero.battle.argHelper->transformCost;
  const float energy = std::min(float(hero.GetServantEnergy(slot)) / float(std::max(cost, 1)), 1.0f);
  servant->SetRing(energy, 1, kCharge);
  servant->SetRecharge(energy, 0);
}

// What a dragged button would cover, on the ground; a ray from the hero where that isn't known.
void HeroControls::ShowAim(const Hero& hero) {
  constexpr float kDodgeLength = 3, kDodgeWidth = 0.5f;
  Vec2f direction;
  std::optional<::Aim> aim;
  for (RoundButton* button : {&fire, &dodge, &firstSkill, &secondSkill}) {
    if (!(*button)->IsAiming()) continue;
    direction = (*button)->Direction();
    if (button == &dodge) {
      aim = ::Aim{.shape = ::Aim::Shape::kLane, .length = kDodgeLength, .width = kDodgeWidth, .direction = direction};
    } else if (button != &fire) {
      aim = AimOf(SkillAt(hero, button == &firstSkill ? 0 : 1), direction, (*button)->Strength());
    }
  }
  cancel.Show(direction != Vec2f{} && !fire->IsAiming());
  const auto stage = GetApp().scenes.FindComponent<BattleStage>();
  if (stage) stage->ShowAim(aim);
  if (aim) direction = {};
  const std::optional<Vec2f> start = stage ? stage->HeroPlace() : std::nullopt;
  const Weak<SceneCamera> camera = GetApp().scenes.FindComponent<SceneCamera>();
  aimRay.Show(direction != Vec2f{} && start && camera);
  if (!aimRay.Shown()) return;
  Object& ray = aimRay.GetObject();
  const Vec2f place = camera->WorldToScreen(*start);
  ray.area.position = Interface::ScreenToLocal(GetObject(), place) - GetObject().Rectangle().Center();
  ray.SetAngle(direction.Angle());
}

// A portal, a sign, a shop: the button comes when the hero does, and says what it is for.
void HeroControls::ShowAction(const Hero& hero) {
  const auto icon = [](RogueActionType type) {
    using enum RogueActionType;
    if (type == RAT_ENTERROOM_ACTION || type == RAT_ENTER_SUBROOM_ACTION || type == RAT_THEME_RACE) return "Ui|exit";
    if (type == RAT_SHOP_EVENT || type == RAT_SELL_SHOP || type == RAT_SMALL_SHOP) return "Ui|coin";
    return "Ui|hand";
  };
  const BaseBattleLogic* logic = hero.battle.battleLogic.get();
  const ActionPoint* point = logic && !hero.IsDead() ? logic->actionPoints().At(hero.GetPosition()) : nullptr;
  const int id = point ? point->id : StandsAtFigure(hero) ? kFigure : 0;
  if (std::exchange(actionPoint_, id) != id && id != 0) {
    action->SetIcon(point ? icon(point->type) : "Ui|shield");
    if (point) hint->Tell(*point);
    PopIn(action.GetObject());
  }
  action.Show(id != 0);
  hint.Show(point && !hint->name->text.empty());
}

// What a room's game or a curse forbids.
void HeroControls::ShowLocks(const Battle& battle) {
  dodge->SetLocked(battle.IsLimited(BattleActionLimitType::LIMIT_DODGE));
  const bool isSilent = battle.IsLimited(BattleActionLimitType::LIMIT_SPELL);
  for (RoundButton* button : {&firstSkill, &secondSkill, &servant}) (*button)->SetLocked(isSilent);
  stick->thumb->Get<ImageWidget>()->light = battle.IsLimited(BattleActionLimitType::LIMIT_MOVE) ? 0.3f : 1;
}

// Only while a keyboard is used: a finger on the screen ends it.
void HeroControls::ShowKeys() {
  const auto& touches = GetApp().input.Touches();
  const bool isTouched = std::ranges::any_of(touches, [](const Touch& touch) { return touch.id != Input::kMouse; });
  const bool wasByKeys = isByKeys_;
  if (isTouched) isByKeys_ = false;
  if (!GetApp().input.Pressed().empty()) isByKeys_ = true;
  // The stick stays until the player knows its keys.
  const Input& input = GetApp().input;
  const bool isWalking =
      std::ranges::any_of(std::string_view("WASD"), [&input](char key) { return input.IsDown(key); });
  if (isTouched || isWalking) {
    for (Object* part : {stick->area.get(), stick->thumb.get()}) part->SetActive(!isWalking);
  }
  if (isByKeys_ == wasByKeys && input.Pressed().empty()) return;  // the keyboard may have another language now
  for (RoundButton* button : {&fire, &dodge, &firstSkill, &secondSkill, &servant, &reload, &weapon, &action}) {
    button->ShowKey(isByKeys_);
  }
}

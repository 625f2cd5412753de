#pragma once
#include <functional>

#include "base/messages/globalmsg.h"
#include "battle/inputs.h"
#include "config/language_row.h"
#include "ui/battle/action_hint.h"
#include "ui/battle/aim_button.h"
#include "ui/battle/hero_panel.h"
#include "ui/parts/joystick.h"

class BaseSkill;
class Battle;
class Weapon;

// The player's side of a hero: the stick under the left thumb, all that the hero can do around the fire button under
// the right one, and how it is doing. Keyboard and mouse do it too: while its button is held on the world, the hero
// aims at where it points and fires. Nothing here listens to the hero: it is read every frame.
struct HeroControls final : UiPart {
  std::function<const Hero*()> hero;       // null while there is none
  std::function<void(BattleInput)> input;  // where all that the player does goes
  bool hearsLetters = true;                // false: the keys of skills, reload and weapons mean something else

  Node aimRay{*this, "aimRay"};
  Node cancel{*this, "cancel"};  // while something is aimed
  PanelOf<HeroPanel> state{*this, "state"};
  Stick stick{*this, "stick"};
  RoundButton fire{*this, "fire", "F"};
  RoundButton dodge{*this, "dodge", "Space"};
  RoundButton firstSkill{*this, "firstSkill", "G"};
  RoundButton secondSkill{*this, "secondSkill", "H"};
  RoundButton servant{*this, "servant", "C"};
  RoundButton reload{*this, "reload", "R"};
  RoundButton weapon{*this, "weapon", "Q"};  // the other one
  Picture fireElement{*this, "fire/element"};
  Picture weaponElement{*this, "weapon/element"};
  Picture weaponServant{*this, "weapon/servant", "Ui|paw"};  // waits there, full of energy
  RoundButton action{*this, "action", "E"};                  // where the hero stands at something
  PanelOf<ActionHint> hint{*this, "hint"};                   // what it is

  On stickSet{*this, GlobalMsg::JoystickStateChange::kId, &HeroControls::ReadSettings};
  On fireSet{*this, GlobalMsg::FireControlChange::kId, &HeroControls::ReadSettings};

  void OnStart() override;
  void OnFrame() override;

 private:
  void ReadSettings();
  void HearMouse();
  void HearKeys();
  void AimAt(Vec2f screen);
  void Aim(Vec2f direction);
  void EndAim();

  void ShowWeapons(const Hero& hero);
  void ShowMagazine(RoundButton& button, const Weapon& weapon);
  void ShowElement(Picture& sign, const Weapon& weapon);
  void ShowDodge(const Hero& hero);
  void ShowSkill(RoundButton& button, const Hero& hero, int place);
  void ShowLastingSkill(RoundButton& button, const BaseSkill& skill);
  void ShowServant(const Hero& hero);
  void ShowAim(const Hero& hero);
  void ShowLocks(const Battle& battle);
  void ShowAction(const Hero& hero);
  void ShowKeys();

  void Fire(bool isHeld);
  void Dodge(Vec2f aim);
  static constexpr int kFigure = -1;
  void Reload();
  void ChangeWeapon();
  void Act();
  void Cast(int place, Vec2f aim);
  void Transform();
  void Refuse(RoundButton& button, LangText reason);

  Vec2 direction_;  // of the stick; none while it rests
  Vec2f aim_;       // as the hero knows it; zero: it aims by itself
  bool isMouseAiming_ = false;
  bool isHeld_ = false;  // the trigger, by mouse or key
  bool isByKeys_ = false;
  int shownBullets_ = 0, shownCharges_ = 0;
  std::uint64_t shownWeapon_ = 0;
  int actionPoint_ = 0;  // where the hero stands; 0: nowhere, kFigure: at one that waits to be guarded
  bool wasInReload_ = false;
};

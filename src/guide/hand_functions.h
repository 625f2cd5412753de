#pragma once
#include <span>
#include <string>

#include "base/owner.h"
#include "net/protocol/requester.h"

// What a step of the tutorial does to the game, by the numbers that its document gives them.
enum class HandFunctionEnum : std::int32_t {
  kNull,
  SHOW_VIEW,  // screen, and up to four arguments for it
  LOTTERY,    // nothing
  HIDE_ALL_VIEW,
  HIDE_SPECIFY_VIEW,  // screens
  WEAR_EQUIP,         // item
  SHOW_SERVANT_BTN,
  FINISH_GUIDE_VALUE,    // guide
  SHOW_BATTLESKILL_BTN,  // 1 or 2
  PAUSE_GAME_LOGIC,      // 0: the battle goes on
  SHOW_MOVE_BTN,
  SHOW_ATTACK_BTN,
  SHOW_HERO_HP,
  SHOW_DODGE_BTN,
  FIRST_BATTLE_END,
  SHOW_ROGUEBUFF,  // 1: the panel of the run's blessings; else it goes
};

class HandFunctionLogic final : public Requester, public Owner {
 public:
  using Params = std::span<const std::string>;
  void CallHandFunction(HandFunctionEnum function, Params params);

  static bool IsKnown(HandFunctionEnum function);
  // The battle couldn't go on without it: whoever skips the step gets it all the same.
  static bool IsNeeded(HandFunctionEnum function);

  // A guide is finished. That holds at once; a server that refuses to note it leads through it again after a new login.
  void RequestRecordGuideValue(int value, bool isStep);

 private:
  friend struct HandFunction;
  void WearEquip(int item);
  void OnWorn();
  void OnRecorded() {}
  void OnFirstDrawTaught();
};

#pragma once
#include <deque>
#include <optional>
#include <utility>
#include <variant>

#include "base/owner.h"
#include "base/routine.h"
#include "battle/entity/avatar.h"
#include "config/enums/buffselecttype.h"

class Battle;
class Hero;
class SRogueEventMgr;
struct SurviverogueeventData;
struct SurviveroguesubData;

// What a survive run asks its player. The battle stands until the answer comes in as InputKind::kChoice: the id of the
// buff, or 0 for none.
struct SurviveChoice {
  BuffSelectType kind{};  // BST_SRogueBuff or BST_SRogueWeaponHammer
  int weaponId = 0;       // item that the buff is for, of the second kind
  List<int> buffIds;      // rows of surviveBuffBasic
};

// The kinds of events: begun once, then asked in each frame whether they go on.
struct SRogueEventBase {
  void Begin(SRogueEventMgr&) {}
  bool GoesOn(SRogueEventMgr&) { return false; }
  void OnSelect(SRogueEventMgr&, int /*buffId*/) {}
  void End(SRogueEventMgr&) {}
  const SurviveChoice* choice() const { return nullptr; }
};

// One of up to three buffs for the hero.
struct SRogueModeSelect : SRogueEventBase {
  void Begin(SRogueEventMgr& events);
  bool GoesOn(SRogueEventMgr&) { return choice(); }
  void OnSelect(SRogueEventMgr& events, int buffId);
  const SurviveChoice* choice() const { return offer.buffIds.empty() ? nullptr : &offer; }
  SurviveChoice offer;
};

// The same for each of his weapons, one after the other.
struct SRogueWeaponUp : SRogueEventBase {
  void Begin(SRogueEventMgr& events);
  bool GoesOn(SRogueEventMgr&) { return choice(); }
  void OnSelect(SRogueEventMgr& events, int buffId);
  const SurviveChoice* choice() const { return offers.empty() ? nullptr : &offers.front(); }
  std::deque<SurviveChoice> offers;
};

// All experience on the ground flies to the hero.
struct SRogueExpFetch : SRogueEventBase {
  void Begin(SRogueEventMgr& events);
};

// Who is near the hero stands still for a while.
struct SRogueFrozen : SRogueEventBase {
  void Begin(SRogueEventMgr& events);
  bool GoesOn(SRogueEventMgr& events);
  void End(SRogueEventMgr& events);
  List<Counted<Avatar>> targets;
  int endFrame = 0;
};

// Monsters of some kinds near the hero die.
struct SRogueBomb : SRogueEventBase {
  void Begin(SRogueEventMgr& events);
};

// The events of a survive run. Level-ups and boxes bring them; one is at work at a time, the others wait in the order
// of their coming. It also knows what was chosen so far.
class SRogueEventMgr : public Owner {
 public:
  SRogueEventMgr(Battle& battle, const SurviveroguesubData& stage) : battle(battle), stage(stage) {}

  // An event of a group: the one with that number, or a drawn one for 0. Null, with a line in the log, where there is
  // none.
  const SurviverogueeventData* GetEvent(int groupId, int sortId);
  void ActionEvent(const SurviverogueeventData& event) { waiting_.push_back(&event); }
  void OnPlayerLevelUp();

  void Update();                        // one logic frame
  void OnSelect(int buffId);            // the answer, while the battle stands
  const SurviveChoice* choice() const;  // that waits for its answer, or null

  // Chosen buffs, rows of surviveBuffBasic: the hero's, and those of each weapon by its item.
  const List<int>& GetModeBuffIds() const { return modeBuffs_; }
  const List<std::pair<int, List<int>>>& GetAllWeaponBuffIds() const { return weaponBuffs_; }
  List<int> GetWeaponBuffIds(int weaponId) const;

  // For the events.
  Hero* player() const;  // null while he is dead
  void Keep(const SurviveChoice& choice, int buffId);
  const SurviverogueeventData& current() const { return *event_; }

  Battle& battle;
  const SurviveroguesubData& stage;

 private:
  using Event = std::variant<SRogueModeSelect, SRogueWeaponUp, SRogueExpFetch, SRogueFrozen, SRogueBomb>;

  Routine ShowLevelUpMode();
  void StartNext();
  void Start(const SurviverogueeventData& row);
  void StartOther(const SurviverogueeventData& usedUp);
  bool IsUsedUp() const;  // the event at work is a choice without an offer
  void Finish();
  void HoldBattle(bool isHeld);

  const SurviverogueeventData* event_ = nullptr;  // at work
  std::optional<Event> active_;
  std::deque<const SurviverogueeventData*> waiting_;
  RoutineHandle levelUp_;
  bool isHolding_ = false;
  List<int> modeBuffs_;
  List<std::pair<int, List<int>>> weaponBuffs_;
};

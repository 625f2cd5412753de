#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/owner.h"
#include "base/ref.h"
#include "base/routine.h"
#include "base/singleton.h"
#include "battle/assets.h"
#include "battle/battle.h"
#include "battle/battle_record.h"
#include "battle/view/loot.h"
#include "session/battle_end.h"
#include "session/battle_log.h"
#include "session/battle_result.h"
#include "session/revivals.h"
#include "session/run_events.h"
#include "session/step_source.h"

class App;
class BattleSandbox;
class BattleStage;
enum class ViewType;

// The battle that this player fights. A screen describes it and starts it; then the scene changes, the battle is built
// and what it will show is loaded, and from its start on it is stepped at its own pace, 15 frames a second, whatever
// the client draws.
//
//   BattleManager::Instance().StartBattle({.data = battle});
//   BattleManager::Instance().Input({.kind = InputKind::kDodge, .direction = aim});
//
// Screens read the battle between its steps. What the simulation leaves to them comes as messages on the client's bus,
// with the entity's id, two numbers and a text as arguments. After its end the battle stays readable until the next one
// starts or Dispose() is called.
class BattleManager : public OwnedSingleton<BattleManager>, public Owner {
 public:
  BattleManager(App& app, const std::string& writablePath);
  ~BattleManager();

  // Who is logged in fights, unless the setup names players. A battle without a seed gets one. What its boss will leave
  // is the player's with the victory; here it is only seen. Afterwards the lobby leads back to `returnView`.
  void StartBattle(BattleSetup setup, ViewType returnView = {}, std::vector<LootItem> bossLoot = {});
  int NewSeed();  // for battles that several players build alike
  void Fight();   // the hero can be seen: the battle begins
  void Leave();   // back to the lobby, which then opens the screen `returnView`; players go by BattleEnd::Leave
  void LeaveTeam();
  void Dispose();

  void Input(BattleInput input);  // of the local player, for the next step
  void Pause(bool paused);
  void Update(float seconds);                          // every rendered frame
  void Step(const std::vector<BattleInput>& inputs);   // at once, whatever the clock says
  void ThrowLoot(const std::vector<LootItem>& items);  // around the hero, who fetches it

  static void Publish(const MessageSent& message);  // on the client's bus

  const Battle* battle() const { return battle_ ? &*battle_ : nullptr; }
  Ref<BattleEnd> end() { return end_ ? &*end_ : nullptr; }                    // none without a battle
  Ref<RunEvents> runEvents() { return runEvents_ ? &*runEvents_ : nullptr; }  // the same
  BattleResult result;                                                        // of the last battle or sweep
  BattleSandbox* sandbox() const { return sandbox_.get(); }  // of a battle without type; it has no rules
  BattleType battleType() const;                             // BT_INVALID outside of battles
  const class Hero* GetPlayer() const;                       // the local player's; null while there is none

  // False for replays and practice, which settle everything by themselves.
  bool HasServer() const;
  // The server refused what the battle needs to go on: the player asks again, or goes back to the lobby.
  void OfferToAskAgain(const Callback<>& ask);

  // Every battle is recorded and can be fought again, input for input. A replay takes no inputs, and is left when its
  // record ends; the log tells if it came out differently, as it does once the data or the rules are others.
  const BattleRecord& battleRecord() const { return battleRecord_; }
  void SaveBattleRecord();    // as a new file
  bool savesRecords = false;  // of every battle, when it is left
  void PlayBattleRecord(BattleRecord record);
  bool IsReplay() const { return isReplay_; }

  // Of a battle that a team fights; the team's room sets it.
  std::function<std::unique_ptr<StepSource>(const Battle&)> makeTeamSteps;
  BattleLog log;

  ViewType returnView{};          // where a battle ends, the player can choose another one
  bool hasJustLeft = false;       // the hall hears that the player comes from a battle
  std::function<void()> onLeave;  // instead of the way to the lobby, for a client that was started for one battle

 private:
  void GoHome();
  void LoadScene();
  Routine LoadBattle();
  bool BuildBattle();
  void ShowBattle();
  void Publish(const BattleEvents& events);

  App& app_;
  const std::string recordFolder_;
  BattleRecord battleRecord_;
  bool isReplay_ = false;
  std::optional<BattleAssets> assets_;
  std::optional<Battle> battle_;
  std::unique_ptr<BattleSandbox> sandbox_;
  std::optional<Revivals> revivals_;
  std::optional<RunEvents> runEvents_;
  Weak<BattleStage> stage_;
  std::vector<LootItem> bossLoot_;
  RoutineHandle loading_;
  std::unique_ptr<StepSource> steps_;
  std::optional<BattleEnd> end_;  // asks the steps whether all have ended
};

#pragma once
#include <optional>
#include <string>
#include <vector>

#include "base/owner.h"
#include "base/singleton.h"
#include "battle/assets.h"
#include "battle/battle.h"
#include "battle/battle_record.h"
#include "core/common/view_type.h"

class App;
class BattleStage;

// The battle that this player fights. A screen describes it and starts it; then the scene changes, the battle is built
// and shown, and from its start on it is stepped at its own pace, 15 frames a second, whatever the client draws.
//
//   BattleManager::Instance().StartBattle(data);
//   BattleManager::Instance().Input({.kind = InputKind::kDodge, .direction = aim});
//
// Screens read the battle between its steps. What the simulation leaves to them comes as messages on the client's bus,
// with the entity's id, two numbers and a text as arguments. After its end the battle stays readable until the next one
// starts or Dispose() is called.
class BattleManager : public OwnedSingleton<BattleManager>, public Owner {
 public:
  explicit BattleManager(App& app) : app_(app) {}

  void StartBattle(BattleData data);
  void Fight();  // the hero has been shown: the battle begins
  void Leave();  // back to the lobby
  void Dispose();

  void Input(BattleInput input);  // of the local player, for the next step
  void Pause(bool paused);
  void Update(float seconds);  // every rendered frame

  const Battle* battle() const { return battle_ ? &*battle_ : nullptr; }
  const BattleRecord& battleRecord() const { return battleRecord_; }
  BattleType battleType() const;        // BT_INVALID outside of battles
  const class Hero* GetPlayer() const;  // the local player's; null while there is none

  ViewType battleReturnType = ViewType::None;  // the screen to open when the player leaves the battle

 private:
  void OnLoadSceneCallBack();
  void Step();
  void Publish(const BattleEvents& events);

  App& app_;
  BattleRecord battleRecord_;
  std::optional<BattleAssets> assets_;
  std::optional<Battle> battle_;
  Weak<BattleStage> stage_;
  std::vector<BattleInput> inputs_;
  float unsimulated_ = 0;  // seconds that no step has covered yet
};

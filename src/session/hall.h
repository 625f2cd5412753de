#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "base/message_bus.h"
#include "base/messages/lobbyviewmsg.h"
#include "base/ref.h"
#include "battle/assets.h"
#include "battle/battle.h"
#include "engine/component.h"
#include "session/step_source.h"

class BattleStage;
class Hero;
class HallLogic;
class SceneCamera;
class ServantRoleWalkCtrl;
struct HallskinData;

// The hall between battles: a battle with rules of its own (HallLogic), in which the player's hero walks about. Its
// room is the document "Common/Lobby/Plaza"; the table of hall skins says which buildings stand at the points "build1",
// "build2"... The own servants take a walk there. It belongs to the scene of the lobby and ends with it.
//
//   hall->Input({.kind = InputKind::kStickMove, .direction = way});
//   if (const Hall::Building* here = hall->Entered()) ShowName(here->row->name);
class Hall final : public Component {
 public:
  struct Building {
    Ref<const HallskinData> row;
    Box doorstep;        // who stands here has entered it
    Weak<Object> title;  // where its name floats
  };

  Hall();
  ~Hall() override;

  void Input(BattleInput input);  // of the player, for the next step
  const Hero* GetPlayer() const;
  const Building* Entered() const;  // in whose doorway the hero stands; null elsewhere
  const HallLogic& logic() const;

  const Battle* battle() const { return battle_ ? &*battle_ : nullptr; }

  void OnStart() override;
  void OnFrame() override;

 private:
  void JoinTeam();
  void AddBuildings();
  void AddServants();
  void MoveCamera();

  // ----- What screens tell -----
  void Open();
  void Dress();      // in other clothes
  void RenewHero();  // with other gear
  void OnTeleport(const LobbyViewMsg::Teleport& message);

  BattleAssets assets_;
  std::optional<Battle> battle_;
  std::vector<Building> buildings_;
  std::vector<Weak<ServantRoleWalkCtrl>> servants_;
  std::unique_ptr<StepSource> steps_;
  Weak<BattleStage> stage_;
  Weak<SceneCamera> camera_;
  std::vector<MessageManager::Subscription> subscriptions_;
};

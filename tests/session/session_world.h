#pragma once
#include "../servers/test_client.h"
#include "base/messages/battlemsg.h"
#include "base/messages/loadingmsg.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "config/packed_config.h"
#include "core/audio_mgr.h"
#include "core/resource_manager.h"
#include "core/scene_load_manager.h"
#include "core_world.h"
#include "player/user_info_manager.h"
#include "servers/game/game_server.h"
#include "session/battle_manager.h"
#include "session/sdk_interface.h"

// The sample game without screens, played by someone who has logged in to the local game server.
class SessionWorld : public testing::Test {
 protected:
  SessionWorld() {
    ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
    core.resources.Init();
  }

  void Login(const std::string& name = "zoe") {
    client.Login(server.Url(), name);
    player.EnterPlace(client.player);
  }

  void Frame() {
    client.Frame();
    core.app.Steps(1);
    battles.Update(1.0f / 60);
  }
  void Frames(int count) {
    for (int i = 0; i < count; ++i) Frame();
  }
  // Whether it becomes so within a minute of the game.
  bool Until(const std::function<bool()>& isDone) {
    for (int i = 0; i < 3600 && !isDone();) {
      Frame();
      usleep(200);
      if (client.protocol.state() != ProtocolManager::State::Running) ++i;  // a server's answer takes what it takes
    }
    return isDone();
  }

  // From the moment when the hero can act. The local server knows the trials 1 to 12 and refuses all others.
  void StartBattle(int trialType, bool isTeam = false) {
    BattleData battle;
    battle.trialType = trialType;
    battle.battleType = BattleType::BT_PVE;
    battle.battleId = 1001;
    battle.specifyMonsterData = "1,1";
    StartBattle(std::move(battle), isTeam);
  }
  void StartBattle(BattleData battle, bool isTeam = false) {
    battles.StartBattle({.data = std::move(battle), .isTeam = isTeam});
    ASSERT_TRUE(Until([&] { return hasLoaded; })) << "the battle isn't there";
    battles.Fight();
    Frames(10);
  }
  // Screens only read the battle; a test may interfere. What happens between two steps is seen by nobody.
  Battle& TheBattle() { return const_cast<Battle&>(*battles.battle()); }
  void KillHero() {
    Avatar& hero = *TheBattle().entities->GetEntityByID(battles.GetPlayer()->entityId)->AsAvatar();
    TheBattle().routines.Start(hero, Die(hero));
    Frames(10);
  }
  void KillMonsters() {
    List<IEntity*> monsters;
    TheBattle().entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, monsters);
    for (IEntity* monster : monsters) TheBattle().routines.Start(*monster, Die(*monster->AsAvatar()));
  }
  void Win() { TheBattle().bus.Send(RoomFlowMsg{.id = MessageId::kGameOver}); }
  void Answer(bool isAccepted, int way = 1) { Tell(BattleMsg::RogueRebirthCall{.isAccepted = isAccepted, .way = way}); }

  CoreWorld core{GAME_DATA};
  AudioMgr audio{core.app};
  ResourceManager pool{core.app};
  SceneLoadManager scenes{core.app};
  GameServer server{core.folder / "players"};
  TestClient client;
  UserInfoManager player{core.folder / "records", core.app.preferences};
  ClientSettings settings;
  SdkInterface sdk{settings};
  BattleManager battles{core.app, core.folder / "own"};
  bool hasLoaded = false;

 private:
  static Routine Die(Avatar& hero);

  struct Listener : Owner {
    explicit Listener(bool& hasLoaded) : hasLoaded(hasLoaded) {}
    void Hear() { hasLoaded = true; }
    bool& hasLoaded;
  } listener_{hasLoaded};
  MessageManager::Subscription loaded_{MessageManager::Instance(), LoadingMsg::EndLoading::kId,
                                       Bind<&Listener::Hear>(&listener_)};
};

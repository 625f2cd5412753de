#pragma once
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "battle/battle.h"
#include "battle/battle_record.h"
#include "battle/careful_player.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "game_assets.h"
#include "net/room/room_client.h"
#include "session/room_steps.h"

// Players on clients of their own who fight one battle, each as far as his line lets him.

constexpr int kFirstUser = 7001;

inline BattleSetup TeamBattle(std::uint64_t localUser, int players) {
  BattleSetup setup;
  setup.data.battleType = BattleType::BT_PVE;
  setup.data.battleId = 1001;
  setup.data.randFactor = 3;
  setup.data.specifyMonsterData = "1,1";
  setup.isTeam = true;
  setup.localUser = localUser;
  for (int actor = 1; actor <= players; ++actor) {
    BattlePlayerData player;
    player.userId = std::uint64_t(kFirstUser + actor - 1);
    player.netId = actor;
    player.avatarData.tplId = 1;
    player.avatarData.skinId = 101;
    player.avatarData.equipDatas.push_back({.equipServerId = 1, .equipId = 101010000, .equipLevel = 1, .curPos = 1});
    setup.data.curPlayers.push_back(player);
  }
  return setup;
}

// A room client, a battle, and a player who fights through it and presses anything meanwhile.
struct Fighter {
  Fighter(int number, int players, std::unique_ptr<RoomLine> line)
      : client(std::move(line)),
        random(std::uint32_t(kFirstUser + number)),
        battle(TeamBattle(std::uint64_t(kFirstUser + number), players), GameAssets()),
        player(battle, number) {}

  void Connect(const std::string& host, std::uint16_t port) {
    client.Connect(host, port, {.userId = battle.setup.localUser, .nickName = "Player"});
  }

  void Update(float seconds) {
    client.Update(seconds);
    if (!steps) return;
    sinceStep += seconds;
    for (int i = 0; i < 30; ++i) {
      const auto inputs = steps->Next(i == 0 ? seconds : 0);
      if (!inputs) break;
      inputCount += int(inputs->size());
      battle.Step(*inputs);
      onStep(battle);
      hashes[battle.frameCount()] = battle.StateHash();
      longestStand = std::max(longestStand, sinceStep);
      if (sinceStep > kStand) stood += sinceStep;
      sinceStep = 0;
    }
  }
  bool HasWon() { return steps->IsSettled(battle.IsOver()) && battle.result.hasWin; }

  void Play() {
    for (const BattleInput& input : player.Play()) steps->Input(input);
    const Vec2 direction{Fixed(random.Range(-100, 100)) / 100, Fixed(random.Range(-100, 100)) / 100};
    const InputKind kinds[] = {InputKind::kDodge, InputKind::kReload, InputKind::kFireUp, InputKind::kFireDown};
    if (random.Range(0, 10) == 0) {
      steps->Input({.kind = kinds[random.Range(0, int(std::size(kinds)))], .direction = direction});
    }
  }

  struct Entry : RoomListener {
    using RoomListener::RoomListener;
    void OnEnterGame() override { isTold = true; }
    bool isTold = false;
  };

  RoomClient client;
  Entry entry{client};
  Random random;
  Battle battle;
  CarefulPlayer player;
  std::unique_ptr<RoomSteps> steps;
  std::function<void(Battle&)> onStep = [](Battle&) {};  // what befalls all alike
  std::map<int, std::uint64_t> hashes;
  int inputCount = 0;

  // Seconds. Shorter gaps between two frames are hardly seen.
  static constexpr float kStand = 0.3f;
  float sinceStep = 0, stood = 0, longestStand = 0;
};

using Fighters = std::vector<std::unique_ptr<Fighter>>;

// All enter a battle when their master begins; whoever said before that they are ready would be forgotten.
inline bool HaveAllBegun(const Fighters& fighters) {
  bool hasBegun = true;
  for (const auto& fighter : fighters) {
    if (!fighter->entry.isTold) return false;
    if (!fighter->steps) fighter->steps = std::make_unique<RoomSteps>(fighter->battle, fighter->client);
    hasBegun = fighter->steps->Begin() && hasBegun;
  }
  return hasBegun;
}

// How many frames both ran, and the first in which they differ.
inline std::pair<int, int> Compare(const Fighter& a, const Fighter& b) {
  int both = 0;
  for (const auto& [frame, hash] : a.hashes) {
    const auto other = b.hashes.find(frame);
    if (other == b.hashes.end()) continue;
    if (other->second != hash) return {both, frame};
    ++both;
  }
  return {both, 0};
}

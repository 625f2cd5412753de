#pragma once
#include <gtest/gtest.h>

#include "config/config_manager.h"
#include "config/packed_config.h"
#include "servers/game/behaviours.h"

// A player whose commands reach the game server's features without a line, and the second in which he asks.
class AskingPlayer : public testing::Test {
 protected:
  AskingPlayer() {
    ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
    player_ = NewPlayer(now_);
  }

  template <class C>
  ErrorCodeEnum Ask(typename C::Request request, typename C::Response& reply) {
    Caller caller{.id = id_, .now = now_, .player = player_, .own = own_, .world = world_, .players = players_};
    return behaviours_.Run(C::kInfo.name, caller, request, reply);
  }
  template <class C>
  ErrorCodeEnum Ask(typename C::Request request = {}) {
    typename C::Response reply;
    return Ask<C>(std::move(request), reply);
  }

  std::uint64_t id_ = 1, now_ = 1798434000;
  Player player_;
  GameRecords own_, world_;
  Players players_{"nowhere"};
  Behaviours behaviours_;
};

// A minute of a team's battle over the network, as three clients see it where lines lose packets and take their time.
// Gaps of more than 0.3 s between two frames count as standing. It runs by the real clock, so measure on a quiet
// machine.
//
//   TeamBattle/loss:10/least:50/most:60/break:0    percent, milliseconds, and seconds without any line in the middle
//
//   stood      seconds of the minute, of whoever stood longest; the longest gap is "longest"
//   lost       lines that were given up and built anew
//   back       seconds from the line's return until all have the same frame again
//   different  the first frame that isn't the same for all; 0 is as it should be
//   victories  of three; none where these simple players wait for each other at the door, as they do when one began
//   late

#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>

#include "servers/room/room_server.h"
#include "team_fight.h"
#include "udp_relay.h"

namespace {
using Clock = std::chrono::steady_clock;

struct TeamFight {
  explicit TeamFight(UdpRelay::Way way) : relay(server.Port(), 5, way) {
    constexpr int kPlayers = 3;
    for (int i = 0; i < kPlayers; ++i) fighters.push_back(std::make_unique<Fighter>(i, kPlayers, MakeRoomLine()));
  }

  // False where it doesn't become so in time.
  bool Until(double seconds, const std::function<bool()>& isDone) {
    const auto end = Clock::now() + std::chrono::duration<double>(seconds);
    while (!isDone() && Clock::now() < end) {
      const auto now = Clock::now();
      const float passed = std::chrono::duration<float>(now - std::exchange(last, now)).count();
      for (const auto& fighter : fighters) fighter->Update(passed);
      std::this_thread::sleep_for(std::chrono::milliseconds(4));
    }
    return isDone();
  }

  bool Begin() {
    constexpr double kPatience = 60;
    RoomClient& master = fighters[0]->client;
    const auto areAll = [this](const auto& are) { return std::ranges::all_of(fighters, are); };
    for (const auto& fighter : fighters) fighter->Connect(RoomServer::kAddress, relay.Port());
    if (!Until(kPatience, [&] { return areAll([](auto& of) { return of->client.IsConnectedAndReady(); }); }))
      return false;
    master.CreateRoom({.name = "Ours", .maxPlayerNum = 4}, {});
    if (!Until(kPatience, [&] { return master.InRoom(); })) return false;
    for (const auto& fighter : fighters) {
      if (&fighter->client != &master) fighter->client.JoinRoom(master.CurrentRoom()->roomId);
    }
    const auto isThere = [&] { return master.CurrentRoom()->players.size() == fighters.size(); };
    if (!Until(kPatience, [&] { return isThere() && areAll([](auto& of) { return of->client.InRoom(); }); }))
      return false;
    master.EnterGame();
    return Until(kPatience, [&] { return HaveAllBegun(fighters); });
  }

  void Fight(
      double seconds, const std::function<bool()>& isDone = [] { return false; }) {
    auto next = Clock::now();
    Until(seconds, [&] {
      if (Clock::now() < next) return isDone();
      next += std::chrono::milliseconds(33);
      for (const auto& fighter : fighters) fighter->Play();
      return isDone();
    });
  }

  bool AreTogether() const {
    const int frame = fighters[0]->battle.frameCount();
    return std::ranges::all_of(fighters, [&](auto& of) { return std::abs(of->battle.frameCount() - frame) < 15; });
  }

  RoomServer server;
  UdpRelay relay;
  Fighters fighters;
  Clock::time_point last = Clock::now();
};

void TeamBattle(benchmark::State& state) {
  GameAssets();
  for (auto _ : state) {
    TeamFight team({.loss = int(state.range(0)), .least = int(state.range(1)), .most = int(state.range(2))});
    if (!team.Begin()) return state.SkipWithError("the battle didn't begin");
    int lost = 0;
    for (const auto& fighter : team.fighters) {
      fighter->sinceStep = fighter->stood = fighter->longestStand = 0;
      fighter->steps->onReconnecting = [&lost](bool isReconnecting) { lost += isReconnecting; };
    }
    team.Fight(30);
    if (const double seconds = double(state.range(3)); seconds > 0) {
      const int frame = team.fighters[0]->battle.frameCount();
      team.relay.isBroken = true;
      team.Fight(seconds);
      team.relay.isBroken = false;
      const auto back = Clock::now();
      team.Until(60, [&] { return team.fighters[0]->battle.frameCount() > frame + 30 && team.AreTogether(); });
      state.counters["back"] = std::chrono::duration<double>(Clock::now() - back).count();
    }
    team.Fight(30);
    double stood = 0, longest = 0;
    int different = 0;
    for (const auto& fighter : team.fighters) {
      stood = std::max(stood, double(fighter->stood));
      longest = std::max(longest, double(fighter->longestStand));
      different = std::max(different, Compare(*team.fighters[0], *fighter).second);
    }
    const auto victories = [&] {  // asks each, as every frame of a client does
      return std::ranges::count_if(team.fighters, [](auto& fighter) { return fighter->HasWon(); });
    };
    team.Fight(60, [&] { return victories() == std::ssize(team.fighters); });
    state.counters["victories"] = double(victories());
    state.counters["lost"] = lost;
    state.counters["stood"] = stood;
    state.counters["longest"] = longest;
    state.counters["different"] = different;
    state.counters["frames"] = team.fighters[0]->battle.frameCount();
  }
}
BENCHMARK(TeamBattle)
    ->ArgNames({"loss", "least", "most", "break"})
    ->Args({0, 50, 60, 0})
    ->Args({10, 50, 60, 0})
    ->Args({10, 50, 400, 0})
    ->Args({10, 50, 60, 5})
    ->Iterations(1)
    ->UseRealTime()
    ->Unit(benchmark::kSecond);
}  // namespace

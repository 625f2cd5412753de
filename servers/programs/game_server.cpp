#include <csignal>
#include <cstdio>
#include <exception>

#include "base/text.h"
#include "config/config_manager.h"
#include "config/packed_config.h"
#include "servers/game/game_server.h"

// The local game server as a program of its own, for more than one client, or to keep it while the client restarts.
int main(int count, char** arguments) {
  if (count < 3) {
    std::printf("game_server <packed game data> <folder for the players> [port]\n");
    return 1;
  }
  sigset_t signals;  // blocked in all threads, so that they end nothing halfway
  sigemptyset(&signals);
  sigaddset(&signals, SIGINT);
  sigaddset(&signals, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);
  try {
    ConfigManager::Instance().SetSource(PackedConfig(arguments[1]));
    GameServer server(arguments[2], count > 3 ? ToInt(arguments[3]) : 0);
    server.SetAlone();
    std::printf("The game server is at %s. Ctrl+C ends it.\n", server.Url().c_str());
    std::fflush(stdout);
    int signal = 0;
    sigwait(&signals, &signal);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}

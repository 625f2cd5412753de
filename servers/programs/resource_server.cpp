#include "servers/resource/resource_server.h"

#include <csignal>
#include <cstdio>
#include <exception>

#include "base/text.h"

// The local resource server as a program of its own, for more than one client.
int main(int count, char** arguments) {
  if (count < 3) {
    std::printf("resource_server <build/release/server> <address of the game server> [port] [fault]\nFaults: %s\n",
                ResourceServer::FaultNames().c_str());
    return 1;
  }
  sigset_t signals;  // blocked in all threads, so that they end nothing halfway
  sigemptyset(&signals);
  sigaddset(&signals, SIGINT);
  sigaddset(&signals, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);
  try {
    const ResourceServer server(arguments[1], arguments[2], count > 3 ? ToInt(arguments[3]) : 0,
                                ResourceServer::FaultNamed(count > 4 ? arguments[4] : "none"));
    std::printf("The resource server is at %s. Ctrl+C ends it.\n", server.Url().c_str());
    std::fflush(stdout);
    int signal = 0;
    sigwait(&signals, &signal);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}

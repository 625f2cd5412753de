#include "servers/local_server.h"

#include <stdexcept>

LocalServer::LocalServer(int port) : port_(port) {
  constexpr const char* kHost = "127.0.0.1";
  http.set_tcp_nodelay(true);  // before the port is taken; or each answer waits 40 ms
  http.set_keep_alive_max_count(1000);
  if (port == 0) {
    port_ = http.bind_to_any_port(kHost);
  } else if (!http.bind_to_port(kHost, port)) {
    port_ = -1;
  }
  if (port_ < 0) throw std::runtime_error("port " + std::to_string(port) + " is taken");
}

LocalServer::~LocalServer() {
  http.stop();
  if (thread_.joinable()) thread_.join();
}

void LocalServer::Start() {
  thread_ = std::thread([this] { http.listen_after_bind(); });
  while (!http.is_running()) std::this_thread::yield();  // or a stop right after this would be missed
}

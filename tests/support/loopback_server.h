#pragma once
#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <functional>
#include <mutex>
#include <stdexcept>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

// A web server on this machine whose answers a test writes byte by byte, so that they can be wrong, late or cut off:
//
//   LoopbackServer server([](const std::string& request, const LoopbackServer::Send& send) {
//     send("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\n");
//     send("ok");
//   });
//   http.Send({.url = server.Url("/path")});
//
// The connection closes when the function returns. Each request has a thread of its own.
class LoopbackServer {
 public:
  using Send = std::function<void(std::string_view)>;
  using Answer = std::function<void(const std::string& request, const Send& send)>;

  explicit LoopbackServer(Answer answer) : answer_(std::move(answer)), listener_(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    auto* name = reinterpret_cast<sockaddr*>(&address);
    if (bind(listener_, name, size) != 0 || listen(listener_, 64) != 0 || getsockname(listener_, name, &size) != 0) {
      throw std::runtime_error("no port on this machine");
    }
    port_ = ntohs(address.sin_port);
    accepting_ = std::thread([this] { Accept(); });
  }

  ~LoopbackServer() {
    shutdown(listener_, SHUT_RDWR);
    accepting_.join();
    for (std::thread& thread : answering_) thread.join();
    close(listener_);
  }

  std::string Url(std::string_view path) const {
    return "http://127.0.0.1:" + std::to_string(port_) + std::string(path);
  }

  // What has arrived, headers and bodies, in the order of arrival.
  std::vector<std::string> Requests() {
    const std::lock_guard lock(mutex_);
    return requests_;
  }

 private:
  void Accept() {
    while (true) {
      const int connection = accept(listener_, nullptr, nullptr);
      if (connection < 0) return;
      answering_.emplace_back([this, connection] {
        const std::string request = Read(connection);
        {
          const std::lock_guard lock(mutex_);
          requests_.push_back(request);
        }
        answer_(request, [&](std::string_view bytes) { send(connection, bytes.data(), bytes.size(), MSG_NOSIGNAL); });
        close(connection);
      });
    }
  }

  static std::string Read(int connection) {
    std::string request;
    std::size_t end = request.npos;
    char piece[4096];
    while (request.size() < end) {
      const ssize_t count = recv(connection, piece, sizeof piece, 0);
      if (count <= 0) break;
      request.append(piece, static_cast<std::size_t>(count));
      const std::size_t headers = request.find("\r\n\r\n");
      if (headers == request.npos) continue;
      const std::size_t length = request.find("Content-Length: ");
      end = headers + 4 + (length < headers ? std::strtoull(request.c_str() + length + 16, nullptr, 10) : 0);
    }
    return request;
  }

  Answer answer_;
  int listener_;
  int port_ = 0;
  std::thread accepting_;
  std::vector<std::thread> answering_;
  std::mutex mutex_;
  std::vector<std::string> requests_;
};

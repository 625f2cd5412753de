#pragma once
#include <httplib.h>

#include <string>
#include <thread>

// The line of a web server that comes with this project, inside the client's process or as a program of its own. Only
// the machine that it runs on reaches it.
//
//   LocalServer line(port);
//   line.http.Get("/hello", ...);
//   line.Start();
class LocalServer {
 public:
  explicit LocalServer(int port);  // any free one where it is 0
  ~LocalServer();

  void Start();  // answers from now on, on threads of its own
  std::string Url() const { return "http://127.0.0.1:" + std::to_string(port_); }

  httplib::Server http;

 private:
  int port_;
  std::thread thread_;
};

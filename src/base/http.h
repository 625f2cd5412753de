#pragma once
#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/singleton.h"

// HTTP without waiting: a request is sent, the client is polled once a frame, and some frames later the transfer is
// done.
//
//   HttpTransfer transfer = http.Send({.url = address, .headers = {{"Pragma", "no-cache"}}});
//   co_await Until([&] { return transfer.IsDone(); });
//   if (transfer.Response().IsOk()) Use(transfer.Response().body);
//
// Whoever holds the transfer can drop it at any time, which ends the request. Https servers must prove who they are.
// Nothing is logged here: addresses, headers and bodies may hold secrets.

using HttpHeaders = std::vector<std::pair<std::string, std::string>>;

struct HttpRequest {
  std::string method = "GET";  // or PUT or POST
  std::string url;
  HttpHeaders headers = {};
  std::string body = {};
  // Where the answer goes instead of memory. What the file holds already isn't fetched again: only the rest is asked
  // for (206), and a server that knows no parts sends all (200). Any other answer leaves the file as it is.
  std::string file = {};

  double timeout = 0;  // seconds for the whole transfer, 0 for none; a dead line always ends it
  std::size_t maxSize = std::size_t(64) * 1024 * 1024;  // of the answer
  // Set where the answer is trusted as the server's word or the request holds a password: then other machines are
  // spoken to by https only.
  bool secure = false;
};

struct HttpResponse {
  int status = 0;     // 0 where none came
  std::string error;  // empty where a whole answer came, whatever its status
  bool timedOut = false;
  bool diskFailed = false;  // the file can't be written
  std::string body;

  bool IsOk() const { return error.empty() && status == 200; }
};

class HttpTransfer {
 public:
  HttpTransfer();  // none: done, with an empty response
  HttpTransfer(HttpTransfer&&) noexcept;
  HttpTransfer& operator=(HttpTransfer&&) noexcept;
  ~HttpTransfer();

  bool IsDone() const;
  float Progress() const;  // of the answer, 0 to 1; 0 as long as its size is unknown
  const HttpResponse& Response() const;

 private:
  friend class HttpClient;
  struct State;
  explicit HttpTransfer(std::unique_ptr<State> state);
  std::unique_ptr<State> state_;
};

class HttpClient : public OwnedSingleton<HttpClient> {
 public:
  HttpClient();
  ~HttpClient();

  HttpTransfer Send(HttpRequest request);
  void Poll();   // once a frame; moves what has arrived and never waits
  void Close();  // ends all transfers with an error, and the lines that are kept for the next ones

 private:
  friend class HttpTransfer;
  void* multi_;
  std::vector<HttpTransfer::State*> running_;  // owned by their transfers
};

// The body of a web form: "name=value&..." with all that is special escaped.
std::string WebForm(const HttpHeaders& fields);

/*
 * Runs HttpClient against a server on this machine and looks at both ends: the bytes that arrived
 * and the answer that came back. Poll drives the transfers, and Finish calls it frame by frame
 * until one is done. A status such as 503 is an answer with an empty error, while a broken or
 * refused transfer says why in its error.
 */
#include "base/http.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "loopback_server.h"

using testing::HasSubstr;
using testing::Not;

namespace {
void Frame(HttpClient& http) {
  http.Poll();
  std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

const HttpResponse& Finish(HttpClient& http, const HttpTransfer& transfer) {
  // The limit of 20,000 frames, at least 20 seconds, makes a hung transfer fail the test instead
  // of blocking it.
  for (int frame = 0; frame < 20'000 && !transfer.IsDone(); ++frame) Frame(http);
  EXPECT_TRUE(transfer.IsDone());
  return transfer.Response();
}

void Ok(const LoopbackServer::Send& send, std::string_view body) {
  send("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n");
  send(body);
}
}  // namespace

TEST(Http, ARequestArrivesAsItWasMadeAndTheAnswerComesBack) {
  LoopbackServer server([](const std::string&, const auto& send) { Ok(send, "done"); });
  HttpClient http;
  const std::string body("a\0b", 3);
  // The response is copied because the temporary transfer ends with this statement.
  const HttpResponse response = Finish(
      http,
      http.Send(
          {.method = "PUT", .url = server.Url("/a b"), .headers = {{"TOKEN", ""}, {"SECRET", "5"}}, .body = body}));
  EXPECT_EQ(response.error, "");
  EXPECT_EQ(response.status, 200);
  EXPECT_EQ(response.body, "done");

  const std::string request = server.Requests().at(0);
  EXPECT_THAT(request, testing::StartsWith("PUT /a%20b HTTP/1.1\r\n"));
  EXPECT_THAT(request, testing::EndsWith("\r\n\r\n" + body));
  // A header without a value is sent all the same, not dropped.
  EXPECT_THAT(request, HasSubstr("\r\nTOKEN:\r\n"));
  EXPECT_THAT(request, HasSubstr("\r\nSECRET: 5\r\n"));
  // Nobody asked for these headers, so the client must not add them by itself.
  EXPECT_THAT(request, Not(HasSubstr("Expect")));
  EXPECT_THAT(request, Not(HasSubstr("form-urlencoded")));
}

TEST(Http, AnErrorOfTheServerIsAnAnswerAndAnErrorOfTheLineIsNone) {
  const struct {
    const char* answer;
    // The status is kept when the body fails later: "cut" brings 3 of 100 bytes, so 200 stands
    // beside "97 bytes remaining".
    int status;
    const char* error;
  } cases[] = {
      {"HTTP/1.1 503 Busy\r\nContent-Length: 4\r\n\r\nbusy", 503, ""},
      {"HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\ncut", 200, "97 bytes remaining"},
      {"HTTP/1.1 200 OK\r\nContent-Length: 1001\r\n\r\n", 200, "too long"},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n5\r\ncut", 200, "outstanding"},
      {"HTTP/1.1 302 Found\r\nLocation: file:///etc/passwd\r\n\r\n", 302, "not supported"},
      {"", 0, "Empty reply"},
      {"no web server", 0, "HTTP/0.9"},
  };
  HttpClient http;
  for (const auto& test : cases) {
    LoopbackServer server([&](const std::string&, const auto& send) {
      send(test.answer);
      // The body is sent in full, so its size, one byte above maxSize, is all that is wrong.
      if (std::string_view(test.error) == "too long") send(std::string(1001, 'x'));
    });
    const HttpTransfer transfer = http.Send({.url = server.Url("/"), .maxSize = 1000});
    const HttpResponse& response = Finish(http, transfer);
    EXPECT_EQ(response.status, test.status) << test.answer;
    EXPECT_THAT(response.error, HasSubstr(test.error));
    // Every text contains the empty one, so the check above can't tell that there was no error.
    EXPECT_EQ(response.error.empty(), !*test.error) << response.error;
    EXPECT_FALSE(response.IsOk());
  }
}

TEST(Http, WhatMustNotBeSentFailsAtOnce) {
  HttpClient http;
  // The third host only begins like the local address, so plain HTTP is refused for it as well. In
  // the last case the line break would smuggle a second header into the request.
  const HttpRequest cases[] = {
      {.url = "file:///etc/passwd", .secure = true},
      {.url = "http://example.com/", .secure = true},
      {.url = "http://127.0.0.1.example.com/", .secure = true},
      {.url = "nonsense"},
      {.url = "http://127.0.0.1:1/", .headers = {{"TOKEN", "5\r\nSECRET: 6"}}},
  };
  for (const HttpRequest& request : cases) {
    const HttpTransfer transfer = http.Send(request);
    // Poll hasn't been called, so the failure must come from Send itself.
    EXPECT_TRUE(transfer.IsDone()) << request.url;
    EXPECT_NE(transfer.Response().error, "") << request.url;
  }
}

TEST(Http, OnlyAGetIsSentOnToAnotherAddress) {
  LoopbackServer other([](const std::string&, const auto& send) { Ok(send, "there"); });
  LoopbackServer server([&](const std::string&, const auto& send) {
    // The redirect has a body of its own, so the result tells whether the client went on ("there")
    // or stopped ("here").
    send("HTTP/1.1 302 Found\r\nContent-Length: 4\r\nLocation: " + other.Url("/") + "\r\n\r\nhere");
  });
  HttpClient http;
  EXPECT_EQ(Finish(http, http.Send({.url = server.Url("/")})).body, "there");
  EXPECT_EQ(Finish(http, http.Send({.method = "PUT", .url = server.Url("/"), .body = "secret"})).body, "here");
  // The GET is the one request counted; the PUT and its body never got there.
  EXPECT_EQ(other.Requests().size(), 1u);
}

TEST(Http, ASlowLineHoldsUpNobody) {
  std::atomic<bool> goOn = false;
  LoopbackServer server([&](const std::string& request, const auto& send) {
    if (request.starts_with("GET /quick")) return Ok(send, "quick");
    // Four of eight bytes go out before the wait, which is why the progress below is exactly 0.5.
    send("HTTP/1.1 200 OK\r\nContent-Length: 8\r\n\r\nhalf");
    while (!goOn) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    send("half");
  });
  HttpClient http;
  const HttpTransfer slow = http.Send({.url = server.Url("/slow")});
  const HttpTransfer hopeless = http.Send({.url = server.Url("/slow"), .timeout = 0.05});
  HttpTransfer dropped = http.Send({.url = server.Url("/slow")});
  std::vector<HttpTransfer> quick;
  // Forty quick requests have to finish while three slow ones are still open.
  for (int i = 0; i < 40; ++i) quick.push_back(http.Send({.url = server.Url("/quick")}));

  for (const HttpTransfer& transfer : quick) EXPECT_EQ(Finish(http, transfer).body, "quick");
  // Letting go of the handle gives up the transfer, and polling has to go on without it.
  dropped = HttpTransfer();
  EXPECT_THAT(Finish(http, hopeless).error, HasSubstr("timed out"));
  EXPECT_FALSE(slow.IsDone());
  EXPECT_EQ(slow.Progress(), 0.5f);
  // This also frees the handlers of the other two slow requests, which wait for the same flag.
  goOn = true;
  EXPECT_EQ(Finish(http, slow).body, "halfhalf");
  EXPECT_EQ(slow.Progress(), 1);
}

TEST(Http, ATransferOutlivesItsClient) {
  LoopbackServer server([](const std::string&, const auto& send) { Ok(send, ""); });
  HttpTransfer transfer;
  {
    HttpClient http;
    transfer = http.Send({.url = server.Url("/")});
    http.Poll();
  }
  // The end of the client finishes what was still under way, with an error, so nobody waits for it
  // forever.
  EXPECT_TRUE(transfer.IsDone());
  EXPECT_NE(transfer.Response().error, "");
}

TEST(Http, WebFormsEscapeWhatIsSpecial) {
  // A "&" or "=" inside a value would split it, a space becomes %20 and not "+", and 名 becomes its
  // three UTF-8 bytes.
  EXPECT_EQ(WebForm({{"code", "a&b=c d"}, {"名", ""}}), "code=a%26b%3Dc%20d&%E5%90%8D=");
}

/*
 * Runs HTTP transfers on libcurl's multi interface. Send lets a State set up its easy handle and
 * adds it to the client's multi handle; Poll moves the data, during which curl calls TakeHeader
 * and TakeBody, and passes each finished transfer to State::Finish. The HttpTransfer owns its
 * State, while the client keeps plain pointers to those that run. State::End cuts both links, so
 * either side may go first. A State whose client is null is done.
 */
#include "base/http.h"

#include <curl/curl.h>

#include <algorithm>
#include <new>
#include <stdexcept>

#include "base/files.h"
#include "base/text.h"

namespace {
constexpr long kMaxRedirects = 8;
constexpr long kDeadLine = 60;  // seconds without a byte
constexpr long kConnectionsPerServer = 16;
constexpr std::size_t kMaxHeaders = 256 << 10;
constexpr long kBufferSize = 256 << 10;  // what one poll takes off the line at a time
constexpr long kWhole = 200, kRest = 206;

struct FreeUrl {
  void operator()(CURLU* url) const { curl_url_cleanup(url); }
};

// The text belongs to curl and goes back through curl_free, hence the copy. A part that the
// address lacks gives an empty text.
std::string UrlPart(CURLU* url, CURLUPart part) {
  char* text = nullptr;
  if (curl_url_get(url, part, &text, 0) != CURLUE_OK) return {};
  std::string copy = text;
  curl_free(text);
  return copy;
}

// Goes by the text alone, without a lookup. Digits and dots are required throughout, so a name
// that merely begins with "127." doesn't pass. Curl gives an IPv6 host with its brackets.
bool IsLoopback(std::string_view host) {
  return host == "localhost" || host == "[::1]" ||
         (host.starts_with("127.") && host.find_first_not_of("0123456789.") == host.npos);
}

bool HasLineBreak(std::string_view text) { return text.find_first_of("\r\n") != text.npos; }
}  // namespace

// One transfer, from set-up to end. Curl holds the address of this object, of its error buffer and
// of the request's body, so it can't be copied and stays in place on the heap when its
// HttpTransfer is moved.
struct HttpTransfer::State {
  HttpRequest request;  // holds the body that is being sent
  HttpResponse response;
  HttpClient* client = nullptr;  // while the transfer runs
  CURL* curl = nullptr;
  curl_slist* headers = nullptr;
  std::size_t headerSize = 0;
  std::size_t kept = 0;      // bytes that the file held before
  std::size_t received = 0;  // with those
  char error[CURL_ERROR_SIZE] = "";

  State() = default;
  State(const State&) = delete;
  State& operator=(const State&) = delete;
  ~State() { End(); }

  void Start();
  void AddHeaders();
  long Status() const;
  void Append(std::string_view bytes);
  void Finish(CURLcode result);
  void Fail(std::string_view reason);
  void End();

  static std::size_t TakeHeader(char* text, std::size_t, std::size_t size, State* state);
  static std::size_t TakeBody(char* bytes, std::size_t, std::size_t size, State* state);
};

// Sets up the request. One that can't be sent has its error at once.
void HttpTransfer::State::Start() {
  const std::unique_ptr<CURLU, FreeUrl> url(curl_url());
  if (curl_url_set(url.get(), CURLUPART_URL, request.url.c_str(), CURLU_URLENCODE) != CURLUE_OK) {
    return Fail("not a web address");
  }
  const bool loopback = IsLoopback(UrlPart(url.get(), CURLUPART_HOST));
  // A failure up to here leaves curl null, which End copes with.
  if (request.secure && !loopback && UrlPart(url.get(), CURLUPART_SCHEME) != "https") {
    return Fail("this request needs an https address");
  }

  curl = curl_easy_init();
  if (!curl) throw std::bad_alloc();
  curl_easy_setopt(curl, CURLOPT_PRIVATE, this);
  curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, error);
  // The address as parsed above, so the host and scheme that were checked are the ones used. Curl
  // copies the text, so the temporary may go.
  curl_easy_setopt(curl, CURLOPT_URL, UrlPart(url.get(), CURLUPART_URL).c_str());
  curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
  // Redirects are held to the same rule, or a secure request could be led on to plain http.
  curl_easy_setopt(curl, CURLOPT_REDIR_PROTOCOLS_STR, request.secure ? "https" : "http,https");
  // Only what is asked for is fetched elsewhere: the headers and body of a command are for its server alone.
  curl_easy_setopt(curl, CURLOPT_FOLLOWLOCATION, request.method == "GET" ? 1L : 0L);
  curl_easy_setopt(curl, CURLOPT_MAXREDIRS, kMaxRedirects);
  // An empty proxy also overrides one set in the environment, so requests to this machine go
  // straight to it.
  if (loopback) curl_easy_setopt(curl, CURLOPT_PROXY, "");
  if (request.method != "GET") {
    // The size is given because the body may hold zeros. Curl doesn't copy the body, so
    // request.body must not change while the transfer runs.
    curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body.size()));
    curl_easy_setopt(curl, CURLOPT_POSTFIELDS, request.body.data());
    // POSTFIELDS alone would make every such request a POST; this puts the method's own name in
    // its place.
    curl_easy_setopt(curl, CURLOPT_CUSTOMREQUEST, request.method.c_str());
  }
  AddHeaders();
  if (!request.file.empty()) kept = received = FileSize(request.file);
  // With 1000 bytes in the file the range is "1000-", all from byte 1000 on. received starts at
  // 1000 too, so that maxSize holds for the whole file.
  if (kept > 0) curl_easy_setopt(curl, CURLOPT_RANGE, (std::to_string(kept) + '-').c_str());

  curl_easy_setopt(curl, CURLOPT_TIMEOUT_MS, static_cast<long>(request.timeout * 1000));
  // Less than one byte a second for that long ends the transfer as a timeout, so timedOut is set
  // for a dead line as well.
  curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1L);
  curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, kDeadLine);
  curl_easy_setopt(curl, CURLOPT_BUFFERSIZE, kBufferSize);
  // Without it, dropping a request whose server's name is being looked up waits for the answer.
  curl_easy_setopt(curl, CURLOPT_QUICK_EXIT, 1L);

  curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, &State::TakeHeader);
  curl_easy_setopt(curl, CURLOPT_HEADERDATA, this);
  curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, &State::TakeBody);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, this);
}

void HttpTransfer::State::AddHeaders() {
  // Else a larger body waits a second for servers that don't know "Expect: 100-continue".
  headers = curl_slist_append(headers, "Expect:");
  const bool hasType = std::any_of(request.headers.begin(), request.headers.end(),
                                   [](const auto& header) { return SameInAnyCase(header.first, "Content-Type"); });
  // The library would call every body a web form.
  if (request.method == "PUT" && !hasType) {
    headers = curl_slist_append(headers, "Content-Type: application/octet-stream");
  }
  for (const auto& [name, value] : request.headers) {
    // A line break would start another header inside this one. Start still runs to its end after
    // this, but Send sees the error and doesn't hand the request to curl.
    if (HasLineBreak(name) || HasLineBreak(value)) return Fail("a header holds a line break");
    // An empty header is written with a semicolon; with a colon it would take a header away.
    headers = curl_slist_append(headers, (value.empty() ? name + ';' : name + ": " + value).c_str());
  }
  curl_easy_setopt(curl, CURLOPT_HTTPHEADER, headers);
}

// Only notes the reason. To stop a running transfer, a callback also has to return 0 to curl.
void HttpTransfer::State::Fail(std::string_view reason) { response.error = reason; }

std::size_t HttpTransfer::State::TakeHeader(char*, std::size_t, std::size_t size, State* state) {
  // Adds up the headers of every answer on the way, those of redirects included. Returning
  // anything but size makes curl give up.
  state->headerSize += size;
  if (state->headerSize <= kMaxHeaders) return size;
  state->Fail("the answer's headers are too long");
  return 0;
}

std::size_t HttpTransfer::State::TakeBody(char* bytes, std::size_t, std::size_t size, State* state) {
  // Exceptions must not pass through curl's C code, so they become an error text here, and the 0
  // ends the transfer.
  try {
    state->Append({bytes, size});
    return size;
  } catch (const FileError& error) {
    state->response.diskFailed = true;
    state->Fail(error.what());
  } catch (const std::exception& error) {
    state->Fail(error.what());
  }
  return 0;
}

void HttpTransfer::State::Append(std::string_view bytes) {
  const bool toFile = !request.file.empty();
  // The body of an error page must not get into the file. It is dropped but counts as taken, so
  // the transfer runs to its end.
  if (toFile && Status() != kWhole && Status() != kRest) return;
  // The server sends the file from its start, so the old bytes have to go. With kept at 0 this
  // happens for the first piece only.
  if (toFile && Status() == kWhole && kept > 0) {
    RemoveFile(request.file);
    kept = received = 0;
  }
  // Subtracting avoids an overflowing sum, and min keeps the difference from wrapping where the
  // file was over the limit already. With 90 of 100 bytes received, 10 more pass and 11 don't.
  if (bytes.size() > request.maxSize - std::min(received, request.maxSize)) {
    throw std::length_error("the answer is too long");
  }
  toFile ? AppendFile(request.file, bytes) : void(response.body.append(bytes));
  received += bytes.size();
}

long HttpTransfer::State::Status() const {
  long status = 0;
  curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
  return status;
}

void HttpTransfer::State::Finish(CURLcode result) {
  // Read before End frees the handle; it is 0 where no answer came.
  response.status = static_cast<int>(Status());
  response.timedOut = result == CURLE_OPERATION_TIMEDOUT;
  // A reason noted by a callback is the real one, as curl would only report a failed write. Next
  // best is curl's detailed message, then its general text for the code.
  if (result != CURLE_OK && response.error.empty()) Fail(error[0] ? error : curl_easy_strerror(result));
  End();
}

void HttpTransfer::State::End() {
  // The handle has to leave the multi handle before it is cleaned up. Leaving running_ keeps Close
  // from meeting a State that is gone.
  if (client) {
    curl_multi_remove_handle(client->multi_, curl);
    std::erase(client->running_, this);
    client = nullptr;
  }
  // The handle goes before the header list it refers to. Both calls accept null, so the destructor
  // may run End again after Finish.
  curl_easy_cleanup(curl);
  curl_slist_free_all(headers);
  curl = nullptr;
  headers = nullptr;
}

HttpTransfer::HttpTransfer() = default;
HttpTransfer::HttpTransfer(std::unique_ptr<State> state) : state_(std::move(state)) {}
HttpTransfer::HttpTransfer(HttpTransfer&&) noexcept = default;
HttpTransfer& HttpTransfer::operator=(HttpTransfer&&) noexcept = default;
HttpTransfer::~HttpTransfer() = default;

bool HttpTransfer::IsDone() const { return !state_ || !state_->client; }

float HttpTransfer::Progress() const {
  if (IsDone()) return 1;
  curl_off_t size = 0;
  curl_easy_getinfo(state_->curl, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &size);
  // Curl's size is that of this answer alone, so kept is added: with 400 bytes kept, 600 to come
  // and 100 of those here, it is 500 / 1000. An unknown size is -1 and gives 0.
  return size > 0 ? static_cast<float>(state_->received) / static_cast<float>(state_->kept + std::size_t(size)) : 0;
}

const HttpResponse& HttpTransfer::Response() const {
  static const HttpResponse none;
  return state_ ? state_->response : none;
}

namespace {
CURLM* NewLines() {
  // Being static, it sets up curl once however many clients are made.
  static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
  CURLM* lines = ready == CURLE_OK ? curl_multi_init() : nullptr;
  if (!lines) throw std::runtime_error("no HTTP here");
  curl_multi_setopt(lines, CURLMOPT_MAX_HOST_CONNECTIONS, kConnectionsPerServer);
  return lines;
}
}  // namespace

HttpClient::HttpClient() : multi_(NewLines()) {}
HttpClient::~HttpClient() {
  Close();
  curl_multi_cleanup(multi_);
}

void HttpClient::Close() {
  // End takes the transfer out of running_, which is what brings the loop to its end.
  while (!running_.empty()) {
    running_.back()->Fail("the HTTP client has ended");
    running_.back()->End();
  }
  // The new handle is made before the old one is given up, so the client can send again
  // afterwards.
  curl_multi_cleanup(std::exchange(multi_, NewLines()));
}

HttpTransfer HttpClient::Send(HttpRequest request) {
  auto state = std::make_unique<HttpTransfer::State>();
  state->request = std::move(request);
  state->Start();
  // A request that failed in set-up doesn't join the client, so the caller gets a transfer that is
  // done and has its error.
  if (state->response.error.empty()) {
    state->client = this;
    running_.push_back(state.get());
    curl_multi_add_handle(multi_, state->curl);
  }
  return HttpTransfer(std::move(state));
}

void HttpClient::Poll() {
  int running = 0;
  curl_multi_perform(multi_, &running);
  int left = 0;
  while (const CURLMsg* message = curl_multi_info_read(multi_, &left)) {
    if (message->msg != CURLMSG_DONE) continue;
    HttpTransfer::State* state = nullptr;
    curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &state);
    // Finish removes the handle, after which message is no longer valid; its result is read before
    // that.
    state->Finish(message->data.result);
  }
}

// {"a", "b c"} and {"d", ""} give "a=b%20c&d=": a space is escaped as %20, not as a plus sign.
std::string WebForm(const HttpHeaders& fields) {
  std::string form;
  const auto escape = [&](const std::string& text) {
    char* escaped = curl_easy_escape(nullptr, text.data(), static_cast<int>(text.size()));
    if (!escaped) throw std::bad_alloc();
    form += escaped;
    curl_free(escaped);
  };
  for (const auto& [name, value] : fields) {
    if (!form.empty()) form += '&';
    escape(name);
    form += '=';
    escape(value);
  }
  return form;
}

#pragma once
#include <cstdint>
#include <functional>
#include <string_view>

#include "base/text.h"

// What the client has to say to those who run and develop it: Log::Warning("no row {0} in {1}", id, table). A line goes
// to the standard error output unless a sink is set. Any thread may log.
namespace Log {

enum class Level : std::uint8_t { Info, Warning, Error };

void Write(Level level, std::string_view line);

template <class... Values>
void Info(std::string_view format, const Values&... values) {
  Write(Level::Info, Format(format, values...));
}
template <class... Values>
void Warning(std::string_view format, const Values&... values) {
  Write(Level::Warning, Format(format, values...));
}
template <class... Values>
void Error(std::string_view format, const Values&... values) {
  Write(Level::Error, Format(format, values...));
}

// Takes the lines from now on, one at a time; an empty sink brings the default back. Gives the one before.
using Sink = std::function<void(Level, std::string_view line)>;
Sink SetSink(Sink sink);

// Hears every line while it lives, wherever the lines go besides: for whoever waits for one, and for logs on the
// screen.
class Listener {
 public:
  explicit Listener(Sink hear);
  ~Listener();
  Listener(const Listener&) = delete;
  Listener& operator=(const Listener&) = delete;

 private:
  friend void Write(Level level, std::string_view line);
  Sink hear_;
};

}  // namespace Log

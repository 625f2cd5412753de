#include "base/log.h"

#include <chrono>
#include <cstdio>
#include <mutex>
#include <utility>
#include <vector>

namespace {
struct Output {
  std::recursive_mutex mutex;  // who hears a line may log another
  Log::Sink sink;
  std::vector<Log::Listener*> listeners;
  std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
};

Output& TheOutput() {
  static Output& output = *new Output;
  return output;
}

}  // namespace

void Log::Write(Level level, std::string_view line) {
  Output& output = TheOutput();
  const std::scoped_lock lock(output.mutex);
  // By index, for listeners may come and go as they hear the line.
  for (std::size_t i = 0; i < output.listeners.size(); ++i) output.listeners[i]->hear_(level, line);
  if (output.sink) {
    output.sink(level, line);
    return;
  }
  constexpr const char* kLevels[] = {"", "warning: ", "error: "};
  const std::chrono::duration<double> time = std::chrono::steady_clock::now() - output.start;
  std::fprintf(stderr, "%9.3f  %s%.*s\n", time.count(), kLevels[static_cast<int>(level)], static_cast<int>(line.size()),
               line.data());
}

Log::Sink Log::SetSink(Sink sink) {
  const std::scoped_lock lock(TheOutput().mutex);
  return std::exchange(TheOutput().sink, std::move(sink));
}

Log::Listener::Listener(Sink hear) : hear_(std::move(hear)) {
  const std::scoped_lock lock(TheOutput().mutex);
  TheOutput().listeners.push_back(this);
}

Log::Listener::~Listener() {
  const std::scoped_lock lock(TheOutput().mutex);
  std::erase(TheOutput().listeners, this);
}

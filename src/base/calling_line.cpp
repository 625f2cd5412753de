#include "base/calling_line.h"

#include "base/text.h"

#if __has_include(<backtrace.h>)
#include <backtrace.h>

namespace {
void IgnoreError(void*, const char*, int) {}  // what can't be read has no lines

// Headers hold what others call in passing, such as the checked references.
bool IsCaller(std::string_view file) {
  return file.ends_with(".cpp") && file.find("src/base/") == file.npos && file.find("src/config/") == file.npos;
}

// Ends the walk by anything but 0.
int KeepCaller(void* found, std::uintptr_t, const char* file, int line, const char*) {
  if (!file || !IsCaller(file)) return 0;
  std::string_view name = file;
  if (const auto folder = name.rfind("./"); folder != name.npos) name.remove_prefix(folder + 2);
  *static_cast<std::string*>(found) = Format("{0}:{1}", name, line);
  return 1;
}
}  // namespace

std::string CallingLine() {
  static backtrace_state* const program = backtrace_create_state(nullptr, true, IgnoreError, nullptr);
  std::string found;
  if (program) backtrace_full(program, 1, KeepCaller, IgnoreError, &found);
  return found;
}
#else
std::string CallingLine() { return {}; }
#endif

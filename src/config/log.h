#pragma once
// Stands in until base/log.h is there.
#if __has_include("base/log.h")
#include "base/log.h"
#else
namespace Log {
template <class... Args>
void Info(const char*, const Args&...) {}
}  // namespace Log
#endif

#pragma once
#include <exception>
#include <string_view>

#include "base/log.h"

// Calls what came from outside: a registered callback, a routine, a handler. Its error ends that one call, is logged
// under the name given, and false is returned. This is the place where errors stop; nothing in between catches them.
template <class Call>
bool Guard(std::string_view name, Call&& call) {
  try {
    call();
    return true;
  } catch (const std::exception& error) {
    Log::Error("{0} failed: {1}", name, error.what());
    return false;
  }
}

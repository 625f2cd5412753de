#pragma once
#include <cstdint>
#include <vector>

#include "base/json.h"

// What belongs to an account beside its player. The login tells it.
struct AccountRecord {
  std::vector<std::uint32_t> kinds{1};  // the ways to log in that are bound to it; never none
  std::uint64_t deleteTime = 0;         // when it will begin anew, as the player wished; 0: never
};
JSON_FIELDS(AccountRecord, kinds, deleteTime)

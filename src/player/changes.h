#pragma once
#include <cstdint>

// The player's state counts its changes, so that nobody has to tell who shows it: what remembers another number than
// this one is old (ui/framework/renewal.h). Updates and replies are counted already; whoever changes the state
// otherwise counts it himself.
namespace PlayerState {

inline std::uint32_t changes = 1;  // 0 is older than all

inline void Changed() { ++changes; }

// For what changes much: counts it at its end, also where it fails halfway.
struct ChangedAtEnd {
  ~ChangedAtEnd() { Changed(); }
};

}  // namespace PlayerState

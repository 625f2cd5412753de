#pragma once
#include "base/fixed.h"

// A battle advances in frames, while documents and tables count in thirtieths of a second.
inline constexpr int kFramesPerSecond = 15;
inline constexpr Fixed kFrameTime = Fixed::FromRaw(287762816);  // 0.067 s, as a float once gave it

// Speeds are in thousandths a second: this one moves or turns by 1 in each frame.
inline constexpr int kOneAFrame = 1000 * kFramesPerSecond;

inline constexpr int kThirtieths = 30;  // a second
constexpr int FramesOf(int thirtieths) { return thirtieths * kFramesPerSecond / kThirtieths; }

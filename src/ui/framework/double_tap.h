#pragma once

// Seconds in which the second half of a double tap comes. It was meant for what lay there before.
inline constexpr double kDoubleTap = 0.35;

#pragma once

class Preferences;

// Whether the player wants the notice board to open by itself. The wish lasts until the next game day; made after
// 05:00, for a whole day.
namespace ShowBoard {

bool IsMuted(Preferences& preferences);
void SetMuted(Preferences& preferences, bool isMuted);

}  // namespace ShowBoard

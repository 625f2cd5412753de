#pragma once

namespace Messages {
class RogueEnterPlace;
class RogueStartResponse;
}  // namespace Messages

// A rogue run as a battle: from its first room, or from the room in which it was left. The first one of a player begins
// with a story.
void StartRun(int grade, const Messages::RogueStartResponse& run, bool isFirst = false);
void ResumeRun(const Messages::RogueEnterPlace& run);

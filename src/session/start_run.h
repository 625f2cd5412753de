#pragma once

struct BattleData;
class Preferences;
namespace Messages {
class RogueEnterPlace;
class RogueStartResponse;
}  // namespace Messages

// A rogue run as a battle: from its first room, or from the room in which it was left. The first one of a player begins
// with a story.
void StartRun(int grade, const Messages::RogueStartResponse& run, Preferences& device);
void StartFirstRun(int grade, const Messages::RogueStartResponse& run);
void ResumeRun(const Messages::RogueEnterPlace& run, const Preferences& device);

// The last room of a run can be used after its victory, and the server hears of this only when the player leaves. So
// the device keeps it in mind until the next run: if the client is killed before, the run goes on behind the fight.
void NoteVictory(const BattleData& run, Preferences& device);

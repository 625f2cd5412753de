#pragma once
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "battle/battle.h"
#include "battle/data/record_info.h"

// What a battle is going to show and play, so that it can be loaded before: the monsters of all waves, the weapons and
// skills of both sides, and everything that the documents behind them name. Making the list also reads these documents,
// which the battle then finds in its memory.
struct BattlePreload {
  explicit BattlePreload(Battle& battle);
  Routine Load() const;  // some of it each frame, while the loading bar goes on by 0.2

  struct Objects {
    int made = 0;  // at once
    int kept = 0;  // while nobody uses them
  };
  std::map<std::string, Objects, std::less<>> objects;  // by the template's path
  std::set<std::string, std::less<>> sounds;

 private:
  struct Wants {                                          // of a room, or of the one that needs most
    std::map<std::string, std::pair<int, int>> monsters;  // how many, and a row with that body; by the body's path
    std::map<int, int> spells;                            // carriers by skill
    std::set<std::string> weapons;

    void AddMonster(int id, int first);  // so many of the first with that body
  };

  Wants WantsOfRoom(int monsterSpawn) const;
  void AddMonsters(const Wants& wants);
  void AddHero(const class Hero& hero);
  void AddServant(const BattleServantData& servant);
  void AddSpell(int spellId, int count);

  // Follows a record through all records and documents that it names.
  template <class Record>
  void AddDocument(std::string_view path);
  void AddRecord(const RecordInfo& info, const void* record);
  void AddArt(const FieldInfo& field, std::string_view path);

  void AddObjects(std::string_view path, int count);
  void AddSound(std::string_view path);

  Battle& battle_;
  std::vector<const void*> followed_;  // from the first record to the current one
  std::map<const void*, int> times_;   // that a record was followed
};

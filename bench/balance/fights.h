#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "battle/setup.h"
#include "stages.h"

// Who has followed the red marks for some time; see life.h.
struct GrownHero {
  BattlePlayerData data;
  int gear = 0, skills = 0;  // what has grown, as the server counts it
  int guardian = 1;          // level

  std::int64_t Power() const;
};

std::vector<GrownHero> ReadHeroes(const std::filesystem::path& file);  // none where there is no file
void WriteHeroes(const std::filesystem::path& file, const std::vector<GrownHero>& heroes);

// The first who has that Power, or the strongest.
const GrownHero& HeroWith(double power, const std::vector<GrownHero>& heroes);

struct Outcome {
  bool isWon = false;
  int seconds = 0, health = 0;  // per cent
};

// The assets of the game, whose tables come from data/ itself, so that a changed number needs no packing.
void ReadGame();

// A careful player with that hero. Each number below kMostFights is another fight.
Outcome Fight(const Stage& stage, const GrownHero& hero, int number);

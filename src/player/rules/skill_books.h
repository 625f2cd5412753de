#pragma once
#include <cstdint>
#include <vector>

#include "base/ref.h"

class Item;
struct SpellData;

// Skill books: what one gives, and how it grows. A book gains experience by taking in other books and materials; at the
// highest level of its grade it is raised to the next.

Ref<const SpellData> GetBasicSpellData(const Item& book, int moreLevels = 0);  // the skill at its level, or later
int GetMaxGrade(int quality);

// --- Levels
struct BookFood {
  Item* item = nullptr;
  int count = 0;  // how many of it are taken
};
std::vector<BookFood> FoodFor(const Item& book);          // all that could be taken in, in the order of the bag
void SortFood(std::vector<BookFood>& food);               // as its list shows it: materials first, the cheapest first
std::int64_t FoodValue(const Item& food);                 // of one piece
std::int64_t ValueOf(const std::vector<BookFood>& food);  // of what is taken
int LevelsFor(const Item& book, std::int64_t experience);

// Takes books up to that quality, then materials, until the book is at the highest level of its grade.
void ChooseFood(const Item& book, std::vector<BookFood>& food, int maxQuality);

// --- Marks: of one book, and of those that the hero in use wears
bool CanBookLevelUp(const Item& book);  // the bag has enough for a level
bool CanBookGradeUp(const Item& book);
bool AnyBookLevelUp();
bool AnyBookGradeUp();

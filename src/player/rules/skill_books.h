#pragma once
#include "base/ref.h"

class Item;
struct SpellData;

// Skill books: what one gives, and how far it can grow.

Ref<const SpellData> GetBasicSpellData(const Item& book);  // the skill at its level
int GetMaxGrade(int quality);

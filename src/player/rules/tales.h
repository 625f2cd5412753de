#pragma once
#include <string_view>

#include "config/tables/soulstorytask.h"

// The tales of the servants are tasks, told one after another. Whoever does what a tale asks for meets its servant.
namespace Tales {

enum class State { Unknown, Told, Done, Met };  // Told: it is the current one, and its task is still to do

const SoulstorytaskData* Current();  // null when all are over
State StateOf(const SoulstorytaskData& tale);
bool IsTold(const SoulstorytaskData& tale);  // it may be over

std::string_view NameOf(const SoulstorytaskData& tale);  // as lists have it
std::string_view ChapterOf(int world);

void OnMet(const SoulstorytaskData& tale);  // the server has given its servant

}  // namespace Tales

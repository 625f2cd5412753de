#pragma once
#include <functional>
#include <future>
#include <map>
#include <string>
#include <string_view>

// What the programs of this folder share. Each makes the assets that one kind of description tells of:
//
//   <program> <folder of descriptions> <output folder>
//
// The file "<output folder>.made" says that nothing was wrong. Else what was made before stays, so that the game can be
// played, and the next build says it again.

using Assets = std::map<std::string, std::future<std::string>>;  // their bytes, by path

struct Craft {
  std::string_view ending;  // of the descriptions, which are read together
  std::function<void(const std::string& file, std::string_view text)> read;
  std::function<Assets()> make;
};

// Gives the program's result.
int Practise(const Craft& craft, int count, char** arguments);

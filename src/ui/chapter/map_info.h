#pragma once
#include <span>
#include <string_view>

// What a map has in store, each with an explanation: lists that open above the screen which shows the pictures.

void ShowMapFeatures(std::span<const int> mapBuffs);  // rows of the table mapBuff
void ShowMapMonsters(int mapId);
void ShowMonsters(std::string_view monsters);  // ids, as cells have them

#include "battle/map/map_creator.h"

#include "battle/battle.h"

void MapCreator::SetupMap(int) {}
void MapCreator::CreateRandomMap(const MapData&) {}
void MapCreator::CreateFixedMap(const MapData&) {}
void MapCreator::CreateBlendMap(const MapData&) {}
int MapCreator::ExtractRoomFromGroup(int) { return {}; }

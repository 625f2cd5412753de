#pragma once
#include <cstdint>
#include <vector>

#include <google/protobuf/repeated_field.h>

struct RaceSeason;
struct ThemeRaceBagItem;

namespace Messages {
class ThemeRaceBag;
}

// One fight comes back when its moment has passed, at most one a call. The next one keeps the server's rhythm.
void RecoverFight(RaceSeason& season, std::uint64_t now, int most, int interval);

std::vector<ThemeRaceBagItem> ToBagItems(const google::protobuf::RepeatedPtrField<Messages::ThemeRaceBag>& records);

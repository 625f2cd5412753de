#pragma once
#include <optional>

#include "battle/effect/search.h"

// What an effect of kind effectArtEffect shows, for effects that show such a record at a place of their own. The answer
// is the uid by which it is taken away, -1 when there is nothing to see.
struct ArtPlace {
  Vec2 position;
  Vec2 direction = {};  // zero: that of the logic or host
};
int ShowArtEffect(const EffectUnitData& record, const SearchContext& context, std::optional<ArtPlace> place = {});

#include <algorithm>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/bodyenhancelevel.h"
#include "config/tables/bodyenhancequality.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "servers/game/behaviours.h"

// The six chips of a hero's body. All of them at their highest level open the next quality, which raises that limit.

namespace {
constexpr std::uint32_t kChips = 6;

// Also for heroes from before there were chips.
void GiveChips(Caller& caller) {
  for (Messages::Hero& hero : *caller.player.mutable_herolist()) {
    if (hero.bodyenhancequality() == 0) hero.set_bodyenhancequality(1);
    for (std::uint32_t pos = 1; pos <= kChips; ++pos) {
      if (FindIn(hero.bodyenhance(), &Messages::BodyEnhance::pos, pos)) continue;
      Messages::BodyEnhance& chip = *hero.add_bodyenhance();
      chip.set_pos(pos);
      chip.set_level(1);
    }
  }
}

std::uint32_t MostLevels(const Messages::Hero& hero) {
  const auto quality = GetConfigDic<BodyenhancequalityData>().Find(static_cast<int>(hero.bodyenhancequality()));
  return quality ? static_cast<std::uint32_t>(quality->qualityLvMax) : 0;
}

ErrorCodeEnum Raise(Player& player, const Messages::Hero& hero, Messages::BodyEnhance& chip) {
  const auto row = GetConfigDic<BodyenhancelevelData>().Find(static_cast<int>(chip.level()));
  if (!row || chip.level() >= MostLevels(hero)) return ERR_BODY_ENHANCE_LEVEL_MAX;
  if (!Pay(player, row->levelCost)) return ERR_ITEM_INSUFFICIENT;
  chip.set_level(chip.level() + 1);
  return SUCCESSED;
}
}  // namespace

static const Feature body([](Behaviours& on) {
  on.Always(GiveChips);

  on.Command<HeroBodyEnhanceLevelUp>(
      [](Player& player, const HeroBodyEnhanceLevelUpRequest& request, HeroBodyEnhanceLevelUpResponse&) {
        Messages::Hero* hero = FindHero(player, request.tplid());
        if (!hero) return ERR_HERO_NOT_EXIST;
        auto* chip = FindIn(*hero->mutable_bodyenhance(), &Messages::BodyEnhance::pos, request.pos());
        return chip ? Raise(player, *hero, *chip) : ERR_BODY_ENHANCE_POS;
      });

  // Each once, as far as the bag allows.
  on.Command<HeroBodyEnhanceQuickLevelUp>([](Player& player, const HeroBodyEnhanceQuickLevelUpRequest& request,
                                             HeroBodyEnhanceQuickLevelUpResponse& reply) {
    Messages::Hero* hero = FindHero(player, request.tplid());
    if (!hero) return ERR_HERO_NOT_EXIST;
    ErrorCodeEnum refusal = ERR_BODY_ENHANCE_LEVEL_MAX;
    bool isRaised = false;
    for (Messages::BodyEnhance& chip : *hero->mutable_bodyenhance()) {
      const ErrorCodeEnum result = Raise(player, *hero, chip);
      if (result == SUCCESSED) isRaised = true;
      if (result != SUCCESSED) refusal = result;
    }
    *reply.mutable_bodyenhance() = hero->bodyenhance();
    return isRaised ? SUCCESSED : refusal;
  });

  on.Command<HeroBodyEnhanceQualityLevelUp>(
      [](Player& player, const HeroBodyEnhanceQualityLevelUpRequest& request, HeroBodyEnhanceQualityLevelUpResponse&) {
        Messages::Hero* hero = FindHero(player, request.tplid());
        if (!hero) return ERR_HERO_NOT_EXIST;
        const std::uint32_t quality = hero->bodyenhancequality(), most = MostLevels(*hero);
        const auto& rows = GetConfigDic<BodyenhancequalityData>();
        const bool isLast = quality >= static_cast<std::uint32_t>(Int(Arg(BodyEnhanceArg::kMaxChipQuality))) ||
                            !rows.Find(static_cast<int>(quality) + 1);
        if (isLast) return ERR_BODY_ENHANCE_QUALITY_LEVEL_MAX;
        const auto& chips = hero->bodyenhance();
        const bool isComplete = std::ranges::all_of(chips, [&](const auto& chip) { return chip.level() >= most; });
        if (!isComplete) return ERR_BODY_ENHANCE_LEVEL_NOT_ENOUGH;
        const auto row = rows.Find(static_cast<int>(quality));
        if (!Pay(player, row->qualityUpCost)) return ERR_ITEM_INSUFFICIENT;
        GiveReward(player, row->upReward);
        hero->set_bodyenhancequality(quality + 1);
        return SUCCESSED;
      });
});

/*
 * Plays a stage's battle frame by frame with an automatic player and tells whether it was won, how
 * long it took and how much health was left. The public Fight shapes the setup from stage, hero
 * and fight number, then picks the player class for the template, which steps the battle. ReadGame
 * has to run first, because the battle is built on the assets that it sets. ReadHeroes and
 * WriteHeroes carry heroes from and to a JSON file.
 */
#include "fights.h"

#include <algorithm>
#include <fstream>
#include <iterator>

#include "base/json.h"
#include "battle/careful_player.h"
#include "battle/data/build/theme_race_build.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/frames.h"
#include "battle/mode/survive/survive_rogue_battle_logic.h"
#include "battle/setup_json.h"
#include "game_assets.h"
#include "player/rules/fight_value.h"
#include "run_player.h"

JSON_FIELDS(GrownHero, data, gear, skills, guardian)

namespace {
constexpr int kMostSeconds = 400;

const BattleAssets* assets = nullptr;

// Takes the first of what a new level offers.
class SurvivePlayer : public CarefulPlayer {
 public:
  explicit SurvivePlayer(Battle& battle) : CarefulPlayer(battle), battle_(battle) {}
  std::vector<BattleInput> Play() {
    const SurviveChoice* choice = static_cast<const SurviveRogueBattleLogic&>(*battle_.battleLogic).events().choice();
    if (choice) return {{.kind = InputKind::kChoice, .id = choice->buffIds.front()}};
    return CarefulPlayer::Play();
  }

 private:
  Battle& battle_;
};

template <class Player>
Outcome Fight(const BattleSetup& setup) {
  Battle battle(setup, *assets);
  Player player(battle);
  int health = 1000;
  // A battle that runs into the time limit is not over, so it counts as lost below.
  while (!battle.IsOver() && health > 0 && battle.frameCount() < kMostSeconds * kFramesPerSecond) {
    std::vector<BattleInput> inputs = player.Play();
    for (BattleInput& input : inputs) input.userId = setup.data.curPlayers[0].userId;
    battle.Step(inputs);
    // The hero is looked up again after each step, since he may be gone. Health is then 0, which
    // ends the loop as a loss.
    IEntity* hero = battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]);
    health = hero ? hero->AsAvatar()->healthMgr->GetHpRate() : 0;
  }
  // Health is counted in thousandths here, so 995 becomes 99 per cent.
  return {battle.IsOver() && battle.result.hasWin && health > 0, battle.frameCount() / kFramesPerSecond, health / 10};
}
}  // namespace

std::int64_t GrownHero::Power() const { return FightValueOf(data).Total(); }

std::vector<GrownHero> ReadHeroes(const std::filesystem::path& file) {
  std::vector<GrownHero> heroes;
  std::ifstream in(file, std::ios::binary);
  if (in) ReadJson(std::string(std::istreambuf_iterator<char>(in), {}), heroes);
  return heroes;
}

void WriteHeroes(const std::filesystem::path& file, const std::vector<GrownHero>& heroes) {
  std::ofstream(file, std::ios::binary) << WriteJson(heroes);
}

const GrownHero& HeroWith(double power, const std::vector<GrownHero>& heroes) {
  // Needs at least one hero, as back() of an empty list is undefined.
  const auto found = std::ranges::find_if(heroes, [&](const GrownHero& hero) { return double(hero.Power()) >= power; });
  return found == heroes.end() ? heroes.back() : *found;
}

void ReadGame() {
  assets = &GameAssets();
  ConfigManager::Instance().SetSource([](std::string_view path) -> std::optional<std::string> {
    std::ifstream file(GAME_TABLES "/" + std::string(path.substr(path.rfind('/') + 1)) + ".json", std::ios::binary);
    if (!file) return {};
    return BlackTortoise::StrEncryptToBytes({std::istreambuf_iterator<char>(file), {}});
  });
}

Outcome Fight(const Stage& stage, const GrownHero& hero, int number) {
  BattleSetup setup = stage.setup;
  setup.data.curPlayers = {stage.role ? ThemeRaceBuild::Make(stage.role, hero.data.avatarData) : hero.data};
  // Fight 0 gets 1000 and fight 1 gets 1077, so a number gives the same factor each time.
  setup.data.randFactor = 1000 + 77 * number;
  setup.data.growthAbility = stage.ability - hero.gear - hero.skills;
  if (setup.data.battleType == BattleType::BT_SURVIVE_ROGUE) return Fight<SurvivePlayer>(setup);
  if (stage.runs.empty() && !stage.role) return Fight<CarefulPlayer>(setup);
  // The number is an index here, so it must be below the count of runs.
  if (!stage.role) setup.data.run.stages = stage.runs[std::size_t(number)];
  return Fight<RunPlayer>(setup);
}

#include <atomic>
#include <cstdio>
#include <fstream>
#include <functional>
#include <iterator>
#include <map>
#include <numeric>
#include <regex>
#include <span>
#include <thread>

#include "base/log.h"
#include "base/preferences.h"
#include "base/text.h"
#include "config/config_manager.h"
#include "config/tables/growthability.h"
#include "config/tables/item.h"
#include "config/text_reference.h"
#include "core/common/time_manager.h"
#include "fights.h"
#include "life.h"
#include "player/user_info_manager.h"
#include "temporary_folder.h"

// Whether a player gets on as he should, and whether stages are as hard as they say. Tables are read from data/ itself,
// so a number can be changed and tried at once.
//
//   balance --live 60             sixty days of a player who comes three times a day. Keeps who he was
//   balance                       whether he wins each stage when he has the power that it asks for
//   balance run:2 5: 7:1          some of them: expeditions, and others as `--battle` names them
//   balance --worth               what each part of a hero counts in his Power, and in fights
//   balance --set run: 5:         finds the power with which they are won, and writes it into their tables
//
// All of it can be about another player: see kHabits.

namespace {
constexpr Habit kHabits[] = {
    {.name = "--once", .visits = 1},
    {.name = "--seldom", .daysBetween = 3},
    {.name = "--runs", .fightsOnlyRuns = true},
    {.name = "--servants", .raises = "servants"},
    {.name = "--slots", .raises = "slot"},
};

constexpr double kWarned = 0.8;  // the share of the needed power below which the panel turns red
constexpr int kWinsWanted = 9;

void ForEach(std::size_t count, const std::function<void(std::size_t)>& work) {
  std::atomic<std::size_t> next = 0;
  std::vector<std::jthread> threads;
  for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency() / 2); ++i) {
    threads.emplace_back([&] {
      for (std::size_t one = next++; one < count; one = next++) work(one);
    });
  }
}

// ----- Whether stages keep their word -----

struct Row {
  const Stage* stage = nullptr;
  const GrownHero* hero = nullptr;
  std::vector<Outcome> outcomes = std::vector<Outcome>(kMostFights);

  int Wins() const { return int(std::ranges::count(outcomes, true, &Outcome::isWon)); }
  int Mean(int Outcome::*value) const {  // of those that were won, if there are any
    int sum = 0, count = 0;
    for (const Outcome& one : outcomes) {
      if (Wins() == 0 || one.isWon) sum += one.*value, ++count;
    }
    return sum / count;
  }
};

void Check(const std::vector<const Stage*>& stages, const std::vector<GrownHero>& heroes) {
  std::vector<Row> rows;
  for (const Stage* stage : stages) {
    rows.push_back({stage, &HeroWith(stage->power, heroes)});
    const GrownHero& warned = HeroWith(stage->power * kWarned, heroes);
    if (&warned != rows.back().hero && &warned != &heroes.front()) rows.push_back({stage, &warned - 1});
  }
  ForEach(rows.size() * kMostFights, [&](std::size_t one) {
    Row& row = rows[one / kMostFights];
    const int number = int(one % kMostFights);
    row.outcomes[std::size_t(number)] = Fight(*row.stage, *row.hero, number);
  });
  std::printf("%-12s%8s%8s%10s%6s%9s%9s\n", "stage", "asks", "power", "guardian", "wins", "seconds", "health %");
  for (const Row& row : rows) {
    std::printf("%-12s%8d%8d%10d%6d%9d%9d\n", row.stage->name.c_str(), row.stage->power, int(row.hero->Power()),
                row.hero->guardian, row.Wins(), row.Mean(&Outcome::seconds), row.Mean(&Outcome::health));
  }
}

// ----- What Power is made of -----

int WinsOf(const Stage& stage, const GrownHero& hero) {
  int wins = 0;
  for (int number = 0; number < kMostFights; ++number) wins += Fight(stage, hero, number).isWon;
  return wins;
}

// The stage, made so much harder for him that he just wins half of his fights. There each bit of strength counts.
Stage AtHisLimit(Stage stage, const GrownHero& hero) {
  const int grown = hero.gear + hero.skills;
  int won = 0, lost = 512;  // what he would lack of growth
  while (lost - won > 1) {
    const int lacks = (won + lost) / 2;
    stage.ability = grown + lacks;
    (WinsOf(stage, hero) * 2 > kMostFights ? won : lost) = lacks;
  }
  stage.ability = grown + won;
  return stage;
}

using Change = std::function<void(BattlePlayerData&)>;

// With another gun in the first hand, and the same talents for its kind.
Change Holding(const ItemData& gun) {
  return [&gun](BattlePlayerData& data) {
    AvatarData& hero = data.avatarData;
    EquipInfoData& held = *std::ranges::find(hero.equipDatas, 1u, &EquipInfoData::curPos);
    const auto* talents = hero.GetWeaponTalentInfo(ConfigUtility::GetItemData(held.equipId)->weaponSubType);
    held.equipId = gun.id;
    if (!talents) return;
    WeaponTalentInfo same = *talents;
    same.talentTplId = gun.weaponSubType;
    hero.weaponTalentInfos.push_back(std::move(same));
  };
}

// What each part of a hero counts in his Power, and how often he wins without it, or with each gun, at his limit.
// Beside them stands the same for lower slots: parts that are missed as much should count as much.
void TellWorth(const std::vector<Stage>& stages, const GrownHero& hero) {
  const auto lower = [](int levels) {
    return [levels](BattlePlayerData& data) {
      for (auto& slot : data.avatarData.equipPosLevels)
        slot.second.level -= std::min(slot.second.level - 1, std::uint32_t(levels));
      for (EquipInfoData& worn : data.avatarData.equipDatas)
        worn.equipLevel -= std::min(worn.equipLevel - 1, std::uint32_t(levels));
    };
  };
  std::vector<std::pair<std::string, Change>> changes = {
      {"as he is", [](BattlePlayerData&) {}},
      {"slots -2", lower(2)},
      {"slots -5", lower(5)},
      {"slots -10", lower(10)},
      {"no talents", [](BattlePlayerData& data) { data.avatarData.weaponTalentInfos.clear(); }},
      {"no parts", [](BattlePlayerData& data) { data.equipPartDatas.clear(); }},
      {"no runes", [](BattlePlayerData& data) { data.weaponRuneDatas.clear(); }},
      {"no servants", [](BattlePlayerData& data) { data.servantDatas.clear(); }},
      {"no lodges", [](BattlePlayerData& data) { data.battleSoulHostelDatas.clear(); }},
      {"no chips", [](BattlePlayerData& data) { data.avatarData.chipDatas.clear(); }},
      {"no affixes",
       [](BattlePlayerData& data) {
         for (EquipInfoData& worn : data.avatarData.equipDatas) worn.attrIds.clear();
       }},
      {"no stars", [](BattlePlayerData& data) {
         for (EquipInfoData& worn : data.avatarData.equipDatas) worn.equipStar = 0;
       }}};
  for (const ItemData& item : GetConfigDic<ItemData>()) {
    if (item.weaponJson.empty() || item.equipPosType != 1) continue;
    changes.emplace_back(Utility::GetLangValueByLine(item.nameTextPath), Holding(item));
  }
  constexpr std::size_t kMostRuns = 6;
  std::vector<Stage> runs;  // the last that he can win
  for (const Stage& stage : stages) {
    if (!stage.runs.empty() && stage.power <= hero.Power()) runs.push_back(stage);
  }
  if (runs.size() > kMostRuns) runs.erase(runs.begin(), runs.end() - kMostRuns);
  ForEach(runs.size(), [&](std::size_t i) { runs[i] = AtHisLimit(runs[i], hero); });

  std::vector<GrownHero> heroes(changes.size(), hero);
  for (std::size_t i = 0; i < changes.size(); ++i) changes[i].second(heroes[i].data);
  std::vector<int> wins(changes.size() * runs.size());
  ForEach(wins.size(), [&](std::size_t i) { wins[i] = WinsOf(runs[i % runs.size()], heroes[i / runs.size()]); });
  std::printf("%-16s%8s%8s%8s\n", "hero", "power", "less", "wins %");
  for (std::size_t i = 0; i < changes.size(); ++i) {
    const auto own = std::span(wins).subspan(i * runs.size(), runs.size());
    std::printf("%-16s%8d%8d%8d\n", changes[i].first.c_str(), int(heroes[i].Power()),
                int(hero.Power() - heroes[i].Power()),
                std::accumulate(own.begin(), own.end(), 0) * 100 / int(own.size() * kMostFights));
  }
}

// ----- The power that they should ask for -----

bool Wins(const Stage& stage, const GrownHero& hero) {
  int lost = 0;
  for (int number = 0; number < kMostFights; ++number) {
    lost += !Fight(stage, hero, number).isWon;
    if (lost > kMostFights - kWinsWanted) return false;
  }
  return true;
}

// The first who wins, if strength grows from one to the next; the strongest where nobody does.
const GrownHero& FirstToWin(Stage stage, const std::vector<GrownHero>& heroes) {
  stage.ability = 0;  // nobody has grown too little for what isn't known yet
  const auto found =
      std::partition_point(heroes.begin(), heroes.end(), [&](const GrownHero& hero) { return !Wins(stage, hero); });
  if (found == heroes.end()) std::printf("%s is won by nobody\n", stage.name.c_str());
  return found == heroes.end() ? heroes.back() : *found;
}

// What rows say of the hero who wins, by their keys. Who has grown less is weaker than his gear: he loses half of his
// strength at the power from which he is warned. What is asked lies half way from there, for others come to the same
// power with less growth.
std::map<std::string, std::string> WordsFor(const GrownHero& hero, const std::vector<GrownHero>& heroes) {
  const auto score = [](int id) { return GetConfigDic<GrowthabilityData>().Find(id)->abilityScore; };
  const GrownHero& warned = HeroWith(double(hero.Power()) * kWarned, heroes);
  const int gear = (hero.gear + warned.gear) / 2 / score(1), skills = (hero.skills + warned.skills) / 2 / score(2);
  const int gap = gear * score(1) + skills * score(2) - warned.gear - warned.skills, half = 500;
  const int lacks = gap > 0 ? gap : half;
  const int loss = std::max(1, half / lacks);
  return {{"rolePowerShow", Format("{0}", hero.Power())},
          {"abilityParam", Format("\"{0},{1}\"", gear, skills)},
          {"abilityShowParam", Format("{0}", lacks)},
          {"abilityMonsterParam", Format("\"{0},1|{0},1\"", loss)}};
}

void WriteRow(const std::string& table, int id, const std::map<std::string, std::string>& words) {
  const std::string path = GAME_TABLES "/" + table + ".json";
  std::ifstream in(path, std::ios::binary);
  std::string text(std::istreambuf_iterator<char>(in), {});
  in.close();
  const std::size_t begin = text.find(Format("{\"id\":{0},", id)), end = text.find('\n', begin);
  if (begin == text.npos) throw std::runtime_error(Format("{0} has no row {1}", table, id));
  std::string row = text.substr(begin, end - begin);
  for (const auto& [key, value] : words) {
    row = std::regex_replace(row, std::regex("\"" + key + "\":(\"[^\"]*\"|[0-9]+)"), "\"" + key + "\":" + value);
  }
  std::ofstream(path, std::ios::binary) << text.replace(begin, end - begin, row);
}

void Set(const std::vector<const Stage*>& stages, const std::vector<GrownHero>& heroes) {
  std::vector<const GrownHero*> winners(stages.size());
  ForEach(stages.size(), [&](std::size_t i) { winners[i] = &FirstToWin(*stages[i], heroes); });
  std::map<std::pair<std::string, int>, const GrownHero*> rows;  // the hardest stage of each; heroes stand in order
  for (std::size_t i = 0; i < stages.size(); ++i) {
    std::printf("%-12s asked %d, is won with %d at guardian %d\n", stages[i]->name.c_str(), stages[i]->power,
                int(winners[i]->Power()), winners[i]->guardian);
    for (const auto& row : stages[i]->rows) rows[row] = std::max(rows[row], winners[i]);
  }
  for (const Stage* stage : stages) {  // the maps of a trial ask for the same growth, so for the same power, too
    const GrownHero* hardest = nullptr;
    for (const auto& row : stage->rows) hardest = std::max(hardest, rows[row]);
    for (const auto& row : stage->rows) rows[row] = hardest;
  }
  for (const auto& [row, hero] : rows) WriteRow(row.first, row.second, WordsFor(*hero, heroes));
}
}  // namespace

int main(int count, char** arguments) {
  std::vector<std::string_view> wanted(arguments + 1, arguments + count);
  const auto take = [&](std::string_view option) { return std::erase(wanted, option) > 0; };
  const bool isLife = take("--live"), isSet = take("--set"), isWorth = take("--worth");
  Log::SetSink([](Log::Level level, std::string_view line) {
    if (level == Log::Level::Error) std::fprintf(stderr, "%.*s\n", int(line.size()), line.data());
  });
  ReadGame();
  TimeManager::Instance().stopwatch = [] { return 0.0; };
  const std::vector<Stage> stages = AllStages();
  Habit habit;
  for (const Habit& other : kHabits) {
    if (take(other.name)) habit = other;
  }
  const std::string kept = Format(GAME_DATA "/../heroes{0}.json", habit.name);
  if (isLife) {
    const int days = wanted.empty() ? 60 : ToInt(wanted[0]);
    Live(days, habit, stages, [&](const std::vector<GrownHero>& heroes) { WriteHeroes(kept, heroes); });
    return 0;
  }

  const TemporaryFolder folder;
  Preferences preferences;
  UserInfoManager nobody(folder.path, preferences);  // powers ask for one
  const std::vector<GrownHero> heroes = ReadHeroes(kept);
  if (heroes.empty()) {
    std::printf("Nobody has lived yet: balance --live 60\n");
    return 1;
  }
  if (isWorth) {
    for (const double share : {0.3, 0.6, 1.0}) {
      TellWorth(stages, HeroWith(double(heroes.back().Power()) * share, heroes));
    }
    return 0;
  }
  std::vector<const Stage*> chosen;
  for (const Stage& stage : stages) {
    const auto isMeant = [&](std::string_view name) {
      return name == stage.name || (name.ends_with(':') && stage.name.starts_with(name));
    };
    if (wanted.empty() || std::ranges::any_of(wanted, isMeant)) chosen.push_back(&stage);
  }
  isSet ? Set(chosen, heroes) : Check(chosen, heroes);
}

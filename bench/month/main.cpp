#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <iterator>
#include <map>
#include <set>
#include <string>

#include "base/preferences.h"
#include "base/random.h"
#include "base/text.h"
#include "config/config_manager.h"
#include "config/text_reference.h"
#include "config/arguments.h"
#include "config/black_tortoise.h"
#include "config/enums/trialtype.h"
#include "config/marks/soulhostel.h"
#include "config/rules/progress.h"
#include "config/rules/runes.h"
#include "config/tables/autoaddmode.h"
#include "config/tables/buildmanager.h"
#include "config/tables/dailytrial.h"
#include "config/tables/dailytrialgroup.h"
#include "config/tables/guidelevel.h"
#include "config/tables/keytrial.h"
#include "config/tables/mainrogue.h"
#include "config/tables/mainwildboss.h"
#include "config/tables/randombeaconmain.h"
#include "config/tables/roguecontrol.h"
#include "config/tables/runelist.h"
#include "config/tables/soulhostels.h"
#include "config/tables/spacetowerstage.h"
#include "config/tables/surviveroguesub.h"
#include "config/tables/weaponparts.h"
#include "config/tables/weapontalentgroup.h"
#include "config/tables/worldhuntmonster.h"
#include "config/tables/basictrial.h"
#include "config/tables/trialmonsterability.h"
#include "core/common/time_manager.h"
#include "net/commands/building.h"
#include "net/commands/guild.h"
#include "net/commands/hero.h"
#include "net/commands/item.h"
#include "net/commands/race.h"
#include "net/commands/rogue.h"
#include "net/commands/servant.h"
#include "net/commands/session.h"
#include "net/commands/shop.h"
#include "net/commands/social.h"
#include "net/commands/task.h"
#include "net/commands/trial.h"
#include "net/message_json.h"
#include "net/messages/building.pb.h"
#include "net/messages/guild.pb.h"
#include "net/messages/hero.pb.h"
#include "net/messages/item.pb.h"
#include "net/messages/race.pb.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/servant.pb.h"
#include "net/messages/session.pb.h"
#include "net/messages/shop.pb.h"
#include "net/messages/social.pb.h"
#include "net/messages/task.pb.h"
#include "net/messages/trial.pb.h"
#include "player/battle_player.h"
#include "player/rules/abilities.h"
#include "player/rules/equipment.h"
#include "player/rules/fight_value.h"
#include "player/rules/servants.h"
#include "player/rules/skill_books.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "battle/careful_player.h"
#include "battle/entity/components/health_mgr.h"
#include "config/enums/rogueeventtype.h"
#include "battle/mode/survive/survive_rogue_battle_logic.h"
#include "../balance/grown_hero.h"
#include "game_assets.h"
#include "session/test_stage.h"
#include "run_player.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"
#include "temporary_folder.h"

namespace {
ConfigManager::Source TablesOf(std::string folder) {
  return [folder = std::move(folder)](std::string_view path) -> std::optional<std::string> {
    std::ifstream file(folder + std::string(path.substr(path.rfind('/') + 1)) + ".json", std::ios::binary);
    if (!file) return {};
    return BlackTortoise::StrEncryptToBytes({std::istreambuf_iterator<char>(file), {}});
  };
}

template <class T>
T Copy(const T& value) {
  return value;
}

struct Options {
  int days = 60;
  bool pays = false;     // month card and pass
  bool keen = false;     // spends all energy on main trials, once they are worth more
  bool drinks = false;   // buys Energy Drinks of the guild as long as there are coins
  std::uint64_t start = 1796893200;  // 2026-12-10 09:00
  std::string out = "month.csv";
  std::set<int> away;    // weekdays (1 Monday) on which he doesn't come
  bool quiet = false;
  bool sweeps = false;  // what he has won, he sweeps
  bool casual = false;  // one login a day, no energy for diamonds
  bool points = false;  // all diamonds above 300 into summons
  std::set<int> fights;  // days on which the hero fights really
};

struct Flow {
  std::map<std::pair<std::string, int>, long long> in, out;  // by command and item
};

// What the server offers who goes out, as bench/balance has it.
std::vector<std::vector<BattleRogueLayerData>> RunsOf(int grade, int count) {
  constexpr std::uint64_t kNow = 1798434000;
  constexpr const char* kBlessings = R"({"buff_choose":[{"buff_id":1,"level":1,"quality":1},
      {"buff_id":6,"level":1,"quality":1},{"buff_id":5,"level":1,"quality":1},{"buff_id":21,"level":1,"quality":1}]})";
  Player player = NewPlayer(kNow);
  GameRecords own, world;
  const Players players{"nowhere"};
  const Behaviours behaviours;
  Caller caller{.id = 1, .now = kNow, .player = player, .own = own, .world = world, .players = players};
  player.set_guardianlevel(30);
  player.mutable_roguerecord()->set_grade(99);
  std::vector<std::vector<BattleRogueLayerData>> runs;
  for (int i = 0; i < count; ++i) {
    Give(player, kEnergy, 1000);
    Messages::RogueStartRequest request;
    Messages::RogueStartResponse reply;
    request.set_grade(std::uint32_t(grade));
    behaviours.Run("RogueStart", caller, request, reply);
    auto& stages = runs.emplace_back();
    for (const Messages::RogueStageInfo& stage : reply.stageinfolist()) {
      const Messages::RogueRoomInfo& room = stage.roomlist(i % stage.roomlist_size());
      const bool isBlessing = room.eventid() == std::uint32_t(RogueEventType::RET_SingleBuff);
      const int id = int(stage.index());
      stages.push_back(
          {.stageIndex = id,
           .roomDatas = {{.roomId = id,
                          .serverRoomId = id,
                          .rogueEventId = int(room.eventid()),
                          .rogueEventType = isBlessing ? RogueEventType::RET_SingleBuff : RogueEventType::RET_Coupon,
                          .mapId = int(room.mapid()),
                          .eventParams = isBlessing ? kBlessings : R"({"add":50})"}}});
    }
  }
  return runs;
}

const BattleAssets* gAssets = nullptr;

// Real fights of this very hero in an expedition.
void FightReally(const BattlePlayerData& hero, int grade, std::int64_t ability, int count) {
  const auto row = GetConfigDic<MainrogueData>().Find(grade);
  const auto runs = RunsOf(grade, count);
  int won = 0, seconds = 0, left = 0;
  for (int i = 0; i < count; ++i) {
    BattleSetup setup;
    setup.data.battleType = BattleType::BT_ROGUE_PVE;
    setup.data.trialType = int(TrialType::Rogue);
    setup.data.trialGradeId = grade;
    setup.data.run.stageIndex = 1;
    setup.data.run.info.emplace();
    setup.data.run.stages = runs[std::size_t(i)];
    setup.data.curPlayers = {hero};
    setup.data.curPlayers[0].userId = 1;
    setup.data.randFactor = 1000 + 77 * i;
    setup.data.growthAbility = int(NeededAbility(row->abilityParam) - ability);
    Battle battle(setup, *gAssets);
    RunPlayer bot(battle);
    int health = 1000;
    while (!battle.IsOver() && health > 0 && battle.frameCount() < 400 * 15) {
      std::vector<BattleInput> inputs = bot.Play();
      for (BattleInput& input : inputs) input.userId = 1;
      battle.Step(inputs);
      IEntity* one = battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]);
      health = one ? one->AsAvatar()->healthMgr->GetHpRate() : 0;
    }
    const bool isWon = battle.IsOver() && battle.result.hasWin && health > 0;
    won += isWon, seconds += battle.frameCount() / 15, left += health / 10;
  }
  std::printf("    real fights in expedition %d (asks %d, ability %lld): won %d of %d, %d s, health left %d%%\n", grade,
              row->rolePowerShow, (long long)NeededAbility(row->abilityParam), won, count, seconds / count, left / count);
}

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

struct OpenStage {
  std::string name;
  BattleSetup setup;
  int power = 0;
  std::int64_t ability = 0;
};

template <class Bot>
void FightStage(const OpenStage& stage, const BattlePlayerData& hero, std::int64_t power, std::int64_t ability, bool all) {
  constexpr int kFights = 3;
  int won = 0, left = 0, seconds = 0;
  for (int i = 0; i < kFights; ++i) {
    BattleSetup setup = stage.setup;
    setup.data.curPlayers = {hero};
    setup.data.curPlayers[0].userId = 1;
    setup.data.randFactor = 1000 + 77 * i;
    setup.data.growthAbility = int(stage.ability - ability);
    Battle battle(setup, *gAssets);
    Bot bot(battle);
    int health = 1000;
    while (!battle.IsOver() && health > 0 && battle.frameCount() < 400 * 15) {
      std::vector<BattleInput> inputs = bot.Play();
      for (BattleInput& input : inputs) input.userId = 1;
      battle.Step(inputs);
      IEntity* one = battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]);
      health = one ? one->AsAvatar()->healthMgr->GetHpRate() : 0;
    }
    won += battle.IsOver() && battle.result.hasWin && health > 0, left += health / 10, seconds += battle.frameCount() / 15;
  }
  if (won < kFights || all) {
    std::printf("    %s asks %d (he has %lld%%), ability %lld of %lld: won %d of %d, %d s, health %d%%\n", stage.name.c_str(), stage.power,
                (long long)(100 * power / std::max(stage.power, 1)), (long long)ability, (long long)stage.ability, won, kFights,
                seconds / kFights, left / kFights);
  }
}

class Life {
 public:
  explicit Life(Options o) : o_(std::move(o)) {
    now_ = o_.start;
    player_ = NewPlayer(now_);
  }

  // ----- asking, as game_server.cpp does -----
  template <class C>
  ErrorCodeEnum Ask(typename C::Request request, typename C::Response& reply) {
    own_.Forget();
    world_.Forget();
    Player after = player_;
    Caller caller{.id = 10001, .now = now_, .player = after, .own = own_, .world = world_, .players = players_};
    const auto begin = std::chrono::steady_clock::now();
    const ErrorCodeEnum result = behaviours_.Run(C::kInfo.name, caller, request, reply);
    spent_ += std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count();
    ++asked_;
    if (result != SUCCESSED) return result;
    own_.Keep();
    world_.Keep();
    Record(std::string(C::kInfo.name), player_, after);
    player_ = std::move(after);
    return result;
  }
  template <class C>
  ErrorCodeEnum Ask(typename C::Request request = {}) {
    typename C::Response reply;
    return Ask<C>(std::move(request), reply);
  }
  template <class C>
  bool Do(typename C::Request request = {}) {
    return Ask<C>(std::move(request)) == SUCCESSED;
  }
  template <class C>
  static typename C::Request For(int id) {
    typename C::Request request;
    request.set_tplid(id);
    return request;
  }
  void Record(const std::string& command, const Player& before, const Player& after) {
    std::map<int, long long> change;
    for (const auto& item : after.itemlist()) change[item.tplid()] += item.count();
    for (const auto& item : before.itemlist()) change[item.tplid()] -= item.count();
    // things count as items of their own kind
    const auto count = [&](const auto& list, long long sign) {
      for (const auto& thing : list) change[int(thing.tplid())] += sign;
    };
    count(after.equipitemlist(), 1), count(before.equipitemlist(), -1);
    count(after.beaconlist(), 1), count(before.beaconlist(), -1);
    count(after.skillbooklist(), 1), count(before.skillbooklist(), -1);
    count(after.runelist(), 1), count(before.runelist(), -1);
    for (const auto& [id, by] : change) {
      if (by > 0) today_.in[{command, id}] += by, all_.in[{command, id}] += by;
      if (by < 0) today_.out[{command, id}] -= by, all_.out[{command, id}] -= by;
    }
  }

  // ----- growth: the red marks, as tests/session/marks_test.cpp follows them -----
  AvatarData& Hero() { return *user_.playerInfo.selectAvatar(); }
  void See() { user_.EnterPlace(player_); }

  bool RaiseSlot(int position) {
    HeroEquipPosLevelUpRequest level;
    level.set_tplid(Hero().tplId), level.set_pos(std::uint32_t(position)), level.set_addlevel(1);
    HeroEquipPosGradeUpRequest grade;
    grade.set_tplid(Hero().tplId), grade.set_pos(std::uint32_t(position));
    return Do<HeroEquipPosLevelUp>(level) || Do<HeroEquipPosGradeUp>(grade);
  }
  bool WearBetter() {
    for (const auto& item : user_.items.items()) {
      if (!item->tplConfig || item->itemType() != ItemType::Equip || !IsBetter(*item, Hero())) continue;
      HeroEquipRequest request;
      request.set_tplid(Hero().tplId);
      Messages::Equip& equip = *request.add_equips();
      equip.set_pos(std::uint32_t(item->tplConfig->equipPosType)), equip.set_id(item->dataId);
      if (Do<HeroEquip>(request)) return true;
    }
    return false;
  }
  bool LearnTalent() {
    for (const WeapontalentgroupData& node : GetConfigDic<WeapontalentgroupData>()) {
      HeroWeaponTalentLevelUpRequest request;
      request.set_tplid(Hero().tplId), request.set_weapontype(node.groupId), request.set_talentid(node.id);
      const bool isWorn = std::ranges::any_of(Hero().equipDatas, [&](const EquipInfoData& equip) {
        return ConfigUtility::GetItemData(equip.equipId)->weaponSubType == node.groupId;
      });
      if (isWorn && Do<HeroWeaponTalentLevelUp>(request)) return true;
    }
    return false;
  }
  bool OpenRuneCell() {
    for (int weapon = 1; weapon <= 2; ++weapon) {
      for (int i = 0; i < 36; ++i) {
        RuneCellUnlockRequest request;
        request.set_tplid(Hero().tplId), request.set_weapontype(weapon);
        request.set_posx(i % 6), request.set_posy(i / 6);
        if (Do<RuneCellUnlock>(request)) return true;
      }
    }
    return false;
  }
  bool FitPart() {
    for (const WeaponPartsData& part : user_.playerInfo.ownWeaponPartsList) {
      for (int i = 0; i < 8 && !part.isWear; ++i) {
        const int weapon = 1 + i / 4, slot = 1 + i % 4;
        if (!Upgrades::WeaponPart(weapon, slot)) continue;
        WeaponPartsWearRequest request;
        request.set_tplid(part.tplId), request.set_heroid(Hero().tplId);
        request.set_equippos(std::uint32_t(weapon)), request.set_index(std::uint32_t(slot));
        if (Do<WeaponPartsWear>(request)) return true;
      }
    }
    return false;
  }
  bool ActivatePart() {
    return std::ranges::any_of(GetConfigDic<WeaponpartsData>(),
                               [&](const auto& part) { return Do<ActiveWeaponParts>(For<ActiveWeaponParts>(part.id)); });
  }
  bool ImproveServants(int weapon) {
    for (const ServantData& servant : user_.playerInfo.ownServantList) {
      const bool isThere =
          std::ranges::any_of(servant.servantWearDatas, [&](const auto& worn) { return int(worn.equipPos) == weapon; });
      if (isThere && (Do<ServantLevelUp>(For<ServantLevelUp>(servant.tplId)) ||
                      Do<ServantGradeUp>(For<ServantGradeUp>(servant.tplId)))) {
        return true;
      }
    }
    for (const ServantType type : {ServantType::Morph, ServantType::Shield}) {
      for (int slot = 1; slot <= 4; ++slot) {
        const bool isTaken = type == ServantType::Morph ? slot > 1 || !Servants::WornAt(weapon, type).empty()
                                                        : Servants::InSlot(weapon, slot) != nullptr;
        for (const ServantData& servant : user_.playerInfo.ownServantList) {
          if (isTaken || Servants::IsWorn(servant, type)) continue;
          ServantWearRequest request;
          request.set_tplid(std::uint32_t(servant.tplId)), request.set_heroid(std::uint32_t(Hero().tplId));
          request.set_equippos(std::uint32_t(weapon)), request.set_usetype(std::uint32_t(type));
          request.set_index(std::uint32_t(slot));
          if (Do<ServantWear>(request)) return true;
        }
      }
    }
    return false;
  }
  bool FeedBook() {
    for (const std::uint64_t id : Hero().skillBookIds) {
      const Item* book = id ? user_.items.GetItemByDataId(id) : nullptr;
      if (!book || !CanBookLevelUp(*book)) continue;
      std::vector<BookFood> food = FoodFor(*book);
      ChooseFood(*book, food, 99);
      SkillBookLevelUpRequest request;
      request.set_leveupskillbookid(id);
      for (const auto& [item, count] : food) {
        if (count < 1) continue;
        if (item->itemType() == ItemType::SkillBook) {
          request.add_deleteskillbookidlist(item->dataId);
        } else {
          Messages::Item& material = *request.add_itemlist();
          material.set_tplid(item->tplId()), material.set_count(std::uint32_t(count));
        }
      }
      if (Do<SkillBookLevelUp>(request)) return true;
    }
    return false;
  }
  bool RaiseBook() {
    return std::ranges::any_of(Hero().skillBookIds, [&](std::uint64_t id) {
      SkillBookGradeUpRequest request;
      request.set_id(id);
      return id && Do<SkillBookGradeUp>(request);
    });
  }
  bool RaiseBody() {
    HeroBodyEnhanceQuickLevelUpRequest levels;
    levels.set_tplid(Hero().tplId);
    return Do<HeroBodyEnhanceQuickLevelUp>(levels) ||
           Do<HeroBodyEnhanceQualityLevelUp>(For<HeroBodyEnhanceQualityLevelUp>(Hero().tplId));
  }
  bool PutTogether() {
    return std::ranges::any_of(user_.items.items(), [&](const auto& item) {
      if (!CanPutTogether(*item)) return false;
      ItemMergeRequest request;
      request.set_tplid(std::uint32_t(item->tplId())), request.set_count(1);
      return Do<ItemMerge>(request);
    });
  }
  struct Mark {
    std::string name;
    std::function<bool()> isShown, follow;
  };
  void Grow() {
    std::vector<Mark> marks;
    marks.push_back({"gear", &Upgrades::BetterGear, [this] { return WearBetter(); }});
    for (int position = 1; position <= 9; ++position) {
      marks.push_back({"slot", [=] { return Upgrades::Slot(position); }, [=, this] { return RaiseSlot(position); }});
    }
    for (const int weapon : {1, 2}) {
      marks.push_back(
          {"parts", [=] { return Upgrades::WeaponParts(weapon); }, [this] { return FitPart(); }});
      marks.push_back({"servants", [=] { return Servants::AtWeapon(weapon); },
                       [=, this] { return ImproveServants(weapon); }});
    }
    marks.push_back({"talents", &Upgrades::WeaponTalents, [this] { return LearnTalent(); }});
    marks.push_back({"body", [] { return Upgrades::Chips(true); }, [this] { return RaiseBody(); }});
    marks.push_back({"runes", &Upgrades::Runes, [this] { return OpenRuneCell(); }});
    marks.push_back({"new part", &Upgrades::NewWeaponPart, [this] { return ActivatePart(); }});
    marks.push_back({"book level", &AnyBookLevelUp, [this] { return FeedBook(); }});
    marks.push_back({"book grade", &AnyBookGradeUp, [this] { return RaiseBook(); }});
    marks.push_back({"stars", &Servants::AnyCanStarUp, [this] {
                       return std::ranges::any_of(user_.playerInfo.ownServantList, [&](const ServantData& servant) {
                         return Do<ServantStarUp>(For<ServantStarUp>(servant.tplId));
                       });
                     }});
    marks.push_back({"lodge", [this] { return user_.RedTip(Marks::SoulHostel); }, [this] {
                       return std::ranges::any_of(GetConfigDic<SoulhostelsData>(), [&](const auto& hostel) {
                         return Do<ServantHostelsLevelUp>(For<ServantHostelsLevelUp>(hostel.id));
                       });
                     }});
    marks.push_back({"warehouse",
                     [this] {
                       return std::ranges::any_of(user_.items.items(),
                                                  [](const auto& item) { return CanPutTogether(*item); });
                     },
                     [this] { return PutTogether(); }});
    for (int steps = 0; steps < 3000; ++steps) {
      See();
      const auto next = std::ranges::find_if(marks, [](const Mark& mark) { return mark.isShown(); });
      if (next == marks.end()) break;
      if (!next->follow()) {
        if (refused_.insert(next->name).second) std::printf("day %d: the mark '%s' leads to nothing\n", day_, next->name.c_str());
        marks.erase(next);
      }
    }
    More();
    See();
    power_ = OwnFightValue();
  }

  // What no mark tells: books, runes, stars of parts and gear, the smithy, buildings.
  void More() {
    if (player_.guardianlevel() >= 2) {
      int slot = 0;
      for (const auto& book : player_.skillbooklist()) {
        if (slot >= 2) break;
        WearSkillBookRequest wear;
        wear.set_id(book.id()), wear.set_pos(std::uint32_t(++slot));
        Do<WearSkillBook>(wear);
      }
    }
    PlaceRunes();
    for (const auto& part : Copy(player_.weaponpartslist())) {
      WeaponPartsStarUpRequest star;
      star.set_tplid(part.tplid()), star.set_costindex(1);
      if (Has(301010001, 150)) Do<WeaponPartsStarUp>(star);
    }
    Forge();
    for (const auto& building : GetConfigDic<BuildmanagerData>()) {
      if (building.id > 0 && Has(200000002, 20000)) Do<BuildLevelUp>(For<BuildLevelUp>(building.id));
    }
    for (const auto& order : GetConfigDic<RoguecontrolData>()) {
      if (!Has(200000002, 20000)) break;
      if (!Do<RogueControlActive>(For<RogueControlActive>(order.id))) Do<RogueControlLevelUp>(For<RogueControlLevelUp>(order.id));
    }
    // stars of what is worn, by material
    See();
    for (const auto& worn : std::vector(Hero().equipDatas)) {
      EquipStarUpByItemRequest star;
      star.set_equipid(worn.equipServerId);
      while (Do<EquipStarUpByItem>(star)) continue;
    }
  }
  void Forge() {
    if (player_.guardianlevel() < 2) return;
    See();
    const auto qualityAt = [&](int pos) {
      for (const auto& worn : Hero().equipDatas) {
        if (int(worn.curPos) == pos) return ConfigUtility::GetItemData(worn.equipId)->quality;
      }
      return 0;
    };
    const auto forge = [&](int room, int rarity) {
      EquipForgeRequest request;
      request.set_tplid(room), request.set_raritylevel(std::uint32_t(rarity));
      return Do<EquipForge>(request);
    };
    if (qualityAt(1) < 4) forge(1, 2);
    if (qualityAt(5) < 4) forge(3, 1);
    if (qualityAt(9) < 4) forge(4, 1);
    WearBetter();
  }
  void PlaceRunes() {
    See();
    for (const int weapon : {1, 2}) {
      const auto* hero = FindIn(player_.herolist(), &Messages::Hero::isusing, true);
      RuneBoard board(RuneBoardSize(), weapon == 1 ? hero->runegridweapon1() : hero->runegridweapon2());
      RuneGridSetRequest request;
      request.set_tplid(hero->tplid()), request.set_weapontype(weapon);
      std::vector<Messages::Rune> runes(player_.runelist().begin(), player_.runelist().end());
      std::ranges::stable_sort(runes, std::greater(), [](const auto& rune) { return rune.tplid(); });
      for (const auto& rune : runes) {
        if (rune.useinfo().weapontype() != 0 && int(rune.useinfo().weapontype()) != weapon) continue;
        const RuneShape shape = ShapeOf(rune.tplid());
        for (int i = 0; i < 36; ++i) {
          const RuneCell cell{i % 6, i / 6};
          if (!board.Has(cell) || !board.Fits(shape, cell)) continue;
          board.Put(shape, cell);
          Messages::Rune& set = *request.add_runelist();
          set.set_id(rune.id());
          set.mutable_useinfo()->set_posx(std::uint32_t(cell.x));
          set.mutable_useinfo()->set_posy(std::uint32_t(cell.y));
          break;
        }
      }
      if (request.runelist_size() > 0) Do<RuneGridSet>(request);
      runesLaid_[weapon - 1] = request.runelist_size();
    }
  }
  bool Has(int item, std::uint32_t count) const { return CountOf(player_, item) >= count; }

  // ----- fights -----
  bool Wins(double needed) {
    const double share = needed > 0 ? double(power_) / needed : 1;
    const double chance = share >= 1 ? 0.95 : share <= 0.8 ? 0 : 0.95 * (share - 0.8) / 0.2;
    ++fights_;
    const bool isWon = random_.Range(0, 1000) < int(1000 * chance);
    won_ += isWon;
    return isWon;
  }
  bool Dares(double needed) const { return double(power_) >= 0.93 * needed; }
  void Pass(int seconds) { now_ += std::uint64_t(seconds), played_ += seconds; }

  bool Expedition(int grade) {
    RogueStartRequest start;
    start.set_grade(std::uint32_t(grade));
    if (!Do<RogueStart>(start)) return false;
    const int asked = GetConfigDic<MainrogueData>().Find(grade)->rolePowerShow;
    if (tried_.insert(grade).second) {
      std::printf("first time in expedition %d: day %d, guardian %u, Power %lld of %d\n", grade, day_, player_.guardianlevel(), (long long)power_, asked);
    }
    const bool isWon = Wins(asked);
    const int last = isWon ? 8 : 3 + random_.Range(0, 4);
    for (int stage = 1; stage < last; ++stage) {
      RogueDoEventRequest event;
      event.set_action("{\"choose\":0}"), event.set_hp(1000), event.set_mp(1000);
      Do<RogueDoEvent>(event);
      RogueNextStageRequest next;
      const auto& rooms = player_.rogueinfo().nextstageinfo().roomeventlist();
      if (rooms.empty()) break;
      next.set_roomid(rooms[0].roomid()), next.set_hp(1000), next.set_mp(1000);
      if (!Do<RogueNextStage>(next)) std::printf("next stage refused\n");
    }
    Pass(8 * 30);
    RogueCleanRequest clean;
    clean.set_iswin(isWon);
    Do<RogueClean>(clean);
    ++runs_;
    return true;
  }
  bool SimpleTrial(TrialType type, int group, int index, double needed, bool isSwept = false) {
    if (isSwept) {
      MainTrialSweepRequest sweep;
      sweep.set_type(std::uint32_t(type)), sweep.set_subtype(std::uint32_t(group)), sweep.set_index(std::uint32_t(index));
      if (Do<MainTrialSweep>(sweep)) return true;
    }
    MainTrialFightRequest fight;
    fight.set_type(std::uint32_t(type)), fight.set_subtype(std::uint32_t(group)), fight.set_index(std::uint32_t(index));
    if (!Do<MainTrialFight>(fight)) return false;
    MainTrialFightCompleteRequest end;
    end.set_type(std::uint32_t(type)), end.set_subtype(std::uint32_t(group));
    end.set_iswin(Wins(needed)), end.set_score(45), end.set_energy(3);
    for (const int star : {1, 2, 3}) end.add_starlist(std::uint32_t(star));
    Do<MainTrialFightComplete>(end);
    Pass(60);
    return true;
  }
  void DailyTrials() {
    for (const int group : {1, 2}) {
      for (int turn = 0; turn < 6; ++turn) {
        bool isDone = false;
        const auto& rows = GetConfigDic<DailytrialgroupData>();
        for (int i = rows.size() - 1; i >= 0 && !isDone; --i) {
          const DailytrialgroupData& row = rows[i];
          if (row.groupId != group || !Dares(row.rolePowerShow)) continue;
          isDone = SimpleTrial(TrialType::Daily, group, row.grade, row.rolePowerShow);
        }
        if (!isDone) break;
      }
    }
  }
  void KeyTrials() {
    for (int turn = 0; turn < 20; ++turn) {
      bool isDone = false;
      for (const int id : {3, 2, 1}) {
        const auto row = GetConfigDic<KeytrialData>().Find(id);
        if (isDone || !Dares(row->rolePowerShow)) continue;
        isDone = SimpleTrial(TrialType::Prop, row->groupId, row->sort, row->rolePowerShow);
      }
      if (!isDone) break;
    }
  }
  // A trial of several maps, from its opening to its end. What it brings is counted by the ledger.
  bool LongTrial(TrialType type, int subType, int level, int row) {
    const auto trial = GetConfigDic<BasictrialData>().Find(row);
    double needed = 0;
    for (const auto& monsters : GetConfigDic<TrialmonsterabilityData>()) {
      if (monsters.groupId == trial->monsterArg) needed = std::max(needed, double(monsters.rolePowerShow));
    }
    if (!Dares(needed) || !Has(kEnergy, 40)) return false;
    const auto set = [&](auto& request) {
      request.set_type(std::uint32_t(type));
      request.set_subtype(std::uint32_t(subType));
    };
    if (type == TrialType::Activity) {
      if (!Do<ActivityTrialOpen>(For<ActivityTrialOpen>(subType))) return false;
    } else {
      MainTrialOpenRequest open;
      set(open), open.set_level(std::uint32_t(level));
      if (!Do<MainTrialOpen>(open)) return false;
    }
    std::uint32_t score = 0;
    for (int map = 1; map <= IntList(trial->setMap).size(); ++map) {
      MainTrialFightRequest fight;
      set(fight), fight.set_index(std::uint32_t(map));
      if (!Do<MainTrialFight>(fight)) {
        MainTrialNextIndexRequest next;
        set(next);
        Do<MainTrialNextIndex>(next);
        MainTrialBuyBuffRequest buy;
        set(buy);
        Do<MainTrialBuyBuff>(buy);
        if (!Do<MainTrialFight>(fight)) break;
      }
      MainTrialFightCompleteRequest end;
      set(end), end.set_iswin(true), end.set_score(45), end.set_energy(3);
      Do<MainTrialFightComplete>(end);
      score += 45;
      Pass(60);
    }
    for (const std::uint32_t rank : {40, 50, 80, 120, 130, 200}) {
      MainTrialGetScoreRankRewardRequest claim;
      set(claim), claim.set_rank(rank);
      Do<MainTrialGetScoreRankReward>(claim);
    }
    for (const int event : {1, 2}) {
      MainTrialEventCompleteRequest done;
      set(done), done.set_eventid(event), done.set_iswin(true);
      Do<MainTrialEventComplete>(done);
    }
    MainTrialSettleRequest settle;
    set(settle);
    Do<MainTrialSettle>(settle);
    ++longTrials_;
    return true;
  }
  void Towers() {
    Do<GetSpaceTowerInfo>();
    for (const auto& stage : GetConfigDic<SpacetowerstageData>()) {
      if (towerWon_.contains(stage.id) || !Dares(stage.rolePowerShow)) continue;
      FightSpaceTowerRequest fight;
      fight.set_stageid(std::uint32_t(stage.id));
      if (!Do<FightSpaceTower>(fight)) continue;
      FightSpaceTowerCompleteRequest end;
      end.set_iswin(Wins(stage.rolePowerShow));
      for (const int star : {1, 2, 3}) end.add_starlist(std::uint32_t(star));
      Do<FightSpaceTowerComplete>(end);
      if (end.iswin()) towerWon_.insert(stage.id);
      Pass(60);
    }
    for (const int tower : {1, 2, 3}) {
      for (const int stars : {3, 6, 9}) {
        SpaceTowerGetStarRewardRequest star;
        star.set_towerid(std::uint32_t(tower)), star.set_star(std::uint32_t(stars));
        Do<SpaceTowerGetStarReward>(star);
      }
    }
  }
  void Survive() {
    const auto& rows = GetConfigDic<SurviveroguesubData>();
    for (const auto& stage : rows) {
      if (survived_[stage.id] >= 4 || !Dares(stage.rolePowerShow)) continue;  // as often as its goals ask for
      SurviveRogueFightRequest fight;
      fight.set_fightid(std::uint32_t(stage.id));
      if (!Do<SurviveRogueFight>(fight)) continue;
      SurviveRogueFightCompleteRequest end;
      end.set_keeptime(180);
      Do<SurviveRogueFightComplete>(end);
      ++survived_[stage.id];
      Pass(180);
    }
    for (int task = 1; task <= 15; ++task) {
      SurviveRogueGetGradeTaskRewardRequest claim;
      claim.set_taskid(std::uint32_t(task));
      Do<SurviveRogueGetGradeTaskReward>(claim);
      SurviveGetLimitTaskRewardRequest cap;
      cap.set_taskid(std::uint32_t(task));
      if (task <= 3) Do<SurviveGetLimitTaskReward>(cap);
    }
  }
  void Beacons() {
    for (const auto& beacon : Copy(player_.beaconlist())) {
      const auto row = GetConfigDic<RandombeaconmainData>().Find(beacon.tplid());
      if (!row || !Dares(row->rolePowerShow)) continue;
      BeaconFightRequest fight;
      fight.set_fightid(beacon.id());
      if (!Do<BeaconFight>(fight)) continue;
      BeaconFightCompleteRequest end;
      end.set_iswin(Wins(row->rolePowerShow));
      Do<BeaconFightComplete>(end);
      Pass(60);
    }
  }
  void Bosses() {
    for (const auto& boss : GetConfigDic<MainwildbossData>()) {
      if (!Dares(boss.rolePowerShow)) continue;
      FightRogueWildBossRequest fight;
      fight.set_bossid(std::uint32_t(boss.id)), fight.set_grade(1);
      if (!Do<FightRogueWildBoss>(fight)) continue;
      FightWildBossCompleteRequest end;
      end.set_iswin(Wins(boss.rolePowerShow));
      Do<FightWildBossComplete>(end);
      Pass(60);
    }
  }
  double ProgressPower() {
    const auto* monsters = RowOfProgress<WorldhuntmonsterData>(BestRun(player_));
    return monsters ? monsters->rolePowerShow : 0;
  }
  void Hunt() {
    constexpr int kHunt = 20;
    if (!Dares(ProgressPower())) return;
    for (int sort = 1; sort <= 3; ++sort) {
      if (hunted_ >= 3) break;
      ActivityWorldHuntStageFightRequest fight;
      fight.set_tplid(kHunt), fight.set_sort(std::uint32_t(sort));
      if (!Do<ActivityWorldHuntStageFight>(fight)) continue;
      ActivityWorldHuntStageFightCompleteRequest end;
      end.set_tplid(kHunt), end.set_iswin(Wins(ProgressPower()));
      for (const int star : {1, 2, 3}) end.add_starlist(std::uint32_t(star));
      Do<ActivityWorldHuntStageFightComplete>(end);
      hunted_ += end.iswin();
      Pass(60);
    }
    if (bossDay_ != DayOf(now_)) {
      bossDay_ = DayOf(now_);
      if (Do<ActivityWorldHuntBossFight>(For<ActivityWorldHuntBossFight>(kHunt))) {
        auto end = For<ActivityWorldHuntBossFightComplete>(kHunt);
        end.set_iswin(Wins(ProgressPower()));
        Do<ActivityWorldHuntBossFightComplete>(end);
        Pass(90);
      }
    }
    for (const int star : {3, 8}) {
      auto claim = For<ActivityWorldHuntGetStarReward>(kHunt);
      claim.set_rewardstar(star);
      Do<ActivityWorldHuntGetStarReward>(claim);
    }
    for (const int sort : {1, 2}) {
      auto claim = For<ActivityWorldHuntGetCountReward>(kHunt);
      claim.set_rewardsort(sort);
      Do<ActivityWorldHuntGetCountReward>(claim);
    }
  }
  void Arena() {
    if (player_.guardianlevel() < 12) return;
    BattleArenaGetInfoResponse info;
    Ask<BattleArenaGetInfo>({}, info);
    for (int turn = 0; turn < 5 && info.fightcount() > 0; ++turn) {
      BattleArenaGetEnemyResponse enemies;
      Ask<BattleArenaGetEnemy>({}, enemies);
      const Messages::BattleArenaGetEnemyResponse* all = &enemies;
      std::uint64_t id = 0;
      std::uint32_t score = 0;
      const auto own = info.myrank().rank();
      for (const auto& enemy : all->enemylist()) {
        if (enemy.rank() < own) id = enemy.user().id(), score = enemy.stageinfo().score();
      }
      if (!id) id = all->enemylist(0).user().id(), score = 0;
      BattleArenaChooseEnemyRequest choose;
      choose.set_uid(id);
      if (!Do<BattleArenaChooseEnemy>(choose)) break;
      BattleArenaFightRequest fight;
      fight.set_score(Wins(ProgressPower()) ? score + 50 : 100);
      Do<BattleArenaFight>(fight);
      Ask<BattleArenaGetInfo>({}, info);
      Pass(90);
    }
    for (const int task : {1, 2}) Do<BattleArenaGetTaskReward>(For<BattleArenaGetTaskReward>(task));
  }
  void Race() {
    if (player_.guardianlevel() < 10) return;
    ThemeRaceGetInfoResponse info;
    Ask<ThemeRaceGetInfo>({}, info);
    if (info.fightcount() < 3) return;
    ThemeRaceOpenGradeRequest open;
    open.set_grade(0), open.set_roleid(2);
    if (Do<ThemeRaceOpenGrade>(open)) {
      for (int stage = 0; stage < 2; ++stage) {
        if (stage > 0) {
          ThemeRaceFightStageRequest fight;
          fight.set_stageindex(std::uint32_t(stage));
          if (!Do<ThemeRaceFightStage>(fight)) break;
        }
        ThemeRaceStageCompleteRequest end;
        end.set_iswin(true), end.set_lefttime(90);
        Do<ThemeRaceStageComplete>(end);
        Pass(90);
      }
    }
    for (const int task : {1, 2}) Do<ThemeRaceGetTaskReward>(For<ThemeRaceGetTaskReward>(task));
  }
  void Guild() {
    if (player_.guardianlevel() < 8) return;
    if (player_.guildid() == 0) {
      GuildGetRecommendResponse all;
      Ask<GuildGetRecommend>({}, all);
      for (const auto& guild : all.guildlist()) {
        GuildAskRequest ask;
        ask.set_guildid(std::uint32_t(guild.id()));
        Do<GuildAsk>(ask);
        if (player_.guildid()) break;
      }
      return;
    }
    for (const int round : {1, 2}) {
      for (const int sort : {1, 2, 3}) {
        GuildMissionCompleteRequest mission;
        mission.set_round(std::uint32_t(round)), mission.set_sort(std::uint32_t(sort));
        Do<GuildMissionComplete>(mission);
      }
    }
    Do<GuildActionGainTicket>();
    GuildActionGetInfoResponse info;
    Ask<GuildActionGetInfo>({}, info);
    while (Has(309010102, 1)) {
      bool isFought = false;
      Ask<GuildActionGetInfo>({}, info);
      for (const auto& round : info.roundlist()) {
        for (const auto& pve : round.pvelist()) {
          if (isFought || pve.progress() == 0) continue;
          GuildActionFightRequest fight;
          fight.set_round(round.round()), fight.set_sort(pve.sort());
          fight.set_progress(pve.progress() > 500 ? pve.progress() - 500 : 0);  // half of a stage in one fight
          isFought = Do<GuildActionFight>(fight);
          if (isFought) Pass(90);
        }
      }
      if (!isFought) break;
    }
    for (const int row : {1, 2, 3}) {
      GuildActionGetPersonRewardRequest person;
      person.set_index(std::uint32_t(row));
      Do<GuildActionGetPersonReward>(person);
      GuildActionGetTotalRewardRequest total;
      total.set_index(std::uint32_t(row));
      Do<GuildActionGetTotalReward>(total);
    }
    for (const int round : {1, 2}) {
      for (const int sort : {1, 2, 3}) {
        GuildActionFinishRewardRequest finish;
        finish.set_round(std::uint32_t(round)), finish.set_sort(std::uint32_t(sort));
        Do<GuildActionFinishReward>(finish);
      }
    }
    const auto buy = [&](int shop, int sort, int count = 1) {
      GuildShopBuyItemRequest request;
      request.set_type(std::uint32_t(shop)), request.set_groupid(std::uint32_t(shop));
      request.set_sort(std::uint32_t(sort)), request.set_count(std::uint32_t(count));
      return Do<GuildShopBuyItem>(request);
    };
    buy(1, 2);  // a ticket
    if (player_.skillbooklist_size() < 2 || player_.skillbooklist(0).level() < 60) buy(2, 5), buy(2, 6);
    if (o_.drinks) {
      while (buy(1, 1)) continue;
    }
    buy(2, 3, 3), buy(1, 5, 3);
    while (Has(200600001, 800) && buy(1, 3)) continue;
    while (Has(200600001, 800) && buy(2, 1)) continue;
  }

  // ----- what waits -----
  void Claim() {
    MailGetRequest all;
    all.set_isall(true);
    MailGetResponse mails;
    Ask<MailGet>(all, mails);
    MailReadRequest read;
    for (const auto& mail : mails.maillist()) read.add_mailidlist(mail.dataid());
    if (mails.maillist_size()) Do<MailRead>(read);
    MailDeleteRequest remove;
    *remove.mutable_mailidlist() = read.mailidlist();
    if (o_.days > 0 && mails.maillist_size()) Do<MailDelete>(remove);

    SignInGetInfoResponse sign;
    Ask<SignInGetInfo>({}, sign);
    SignInRequest today;
    const std::chrono::year_month_day date = std::chrono::sys_days(std::chrono::days(int(DayOf(now_))));
    today.set_day(int(unsigned(date.day())));
    signed_ += Do<SignIn>(today);

    Do<GetDailyTaskReward>();
    Do<GetAllStageTaskReward>();
    Do<GetStageReward>();
    Do<GetAllMainRogueTaskReward>();
    for (const int tale : {101, 102, 201}) Do<GetSoulStoryTaskReward>(For<GetSoulStoryTaskReward>(tale));
    for (const int row : {101, 102, 201, 202}) {
      if (row % 100 == (row / 100)) {  // 101 and 202 are fights
        if (std::pair(player_.warriorcurgroupid(), player_.warriorcursort()) ==
            std::pair(std::uint32_t(row / 100), std::uint32_t(row % 100)))
          Do<WarriorRecordComplete>();
      }
    }
    for (const int row : {101, 102, 201, 202}) {
      GetWarriorRecordRewardRequest reward;
      reward.set_tplid(std::uint32_t(row));
      Do<GetWarriorRecordReward>(reward);
    }
    Do<GuardianGradeUp>();

    for (const auto& activity : Copy(player_.activitylist())) {
      if (!activity.istip() && activity.tplid() != 10 && activity.tplid() != 8) continue;
      switch (activity.tplid()) {
        case 1:
          for (int day = 1; day <= 7; ++day) {
            auto claim = For<SevenDaysLoginGetReward>(1);
            claim.set_day(std::uint32_t(day));
            Do<SevenDaysLoginGetReward>(claim);
          }
          break;
        case 2:
          for (int task = 101; task <= 114; ++task) {
            auto claim = For<ActivityManyDayTaskGetReward>(2);
            claim.set_taskid(task);
            Do<ActivityManyDayTaskGetReward>(claim);
          }
          for (int box = 1; box <= 3; ++box) {
            auto claim = For<ActivityManyDayTaskGetBox>(2);
            claim.set_boxid(box);
            Do<ActivityManyDayTaskGetBox>(claim);
          }
          break;
        case 3:
          for (int task = 1; task <= 5; ++task) {
            auto claim = For<ActivityManyTaskGetReward>(3);
            claim.set_taskid(task);
            Do<ActivityManyTaskGetReward>(claim);
          }
          break;
        case 4:
          Do<FreeLuckDraw>(For<FreeLuckDraw>(4));
          break;
        case 7:
          Do<ActivityContiPayGetDailyReward>(For<ActivityContiPayGetDailyReward>(7));
          break;
        case 8:
          for (int sort = 1; sort <= 5; ++sort) {
            auto claim = For<ActivityFundGetReward>(8);
            claim.set_sort(std::uint32_t(sort)), claim.set_type(1);
            Do<ActivityFundGetReward>(claim);
            claim.set_type(0);
            Do<ActivityFundGetReward>(claim);
          }
          break;
        case 10: {
          BuyManyGiftBagRequest bag;
          bag.set_tplid(10), bag.set_bagid(2);
          Do<BuyManyGiftBag>(bag);
          break;
        }
        default:
          break;
      }
    }
    for (const std::uint32_t type : {1, 2, 3}) {
      BattlePassGetTaskRewardRequest task;
      task.set_type(type);
      Do<BattlePassGetTaskReward>(task);
    }
    Do<BattlePassGetLevelReward>();
    Do<BattlePassGetMaxDrop>();
    if (o_.pays) Do<BattlePassGetPayReward>(), Do<BattlePassGetDailyReward>();
  }

  void Shop() {
    const auto bag = [&](int id) {
      BuyGroupShopRequest request;
      request.set_tplid(std::uint32_t(id));
      return Do<BuyGroupShop>(request);
    };
    bag(1);
    const auto buy = [&](int shop, int row, int count = 1) {
      BuyShopItemRequest request;
      request.set_shopid(std::uint32_t(shop)), request.set_shopitemid(std::uint32_t(row));
      request.set_count(std::uint32_t(count));
      return Do<BuyShopItem>(request);
    };
    if (boughtOn_ != DayOf(now_) && buy(2001, 4)) boughtOn_ = DayOf(now_);  // for the tasks: 20 Iron Ore
    while (buy(2001, 5)) continue;                                          // Soul Cores for Psychic Coins
    while (buy(2001, 6)) continue;                                          // drinks for fine ones
    while (buy(3001, 7)) continue;
    if (runesLaid_[0] + runesLaid_[1] < 9 && Has(200000002, 30000)) buy(1001, 10), buy(1001, 9);
    if (Has(200000002, 60000)) {
      while (buy(1001, 3)) continue;  // Star Ore
    }
    if (Has(kDiamond, 900) && player_.skillbooklist_size() < 2) buy(1001, 11);  // a book
    while (Has(kDiamond, 400) && buy(1001, 1)) continue;                        // three tickets a day
    const auto event = [&](int goods) {
      auto request = For<BuyActivityShopItems>(11);
      request.set_goodsid(goods), request.set_count(1);
      return Do<BuyActivityShopItems>(request);
    };
    for (const int goods : {4, 2, 1}) {
      while (event(goods)) continue;
    }
    while (Has(306040105, 60) && event(3)) continue;
    for (const auto& item : Copy(player_.itemlist())) {  // chests and drinks
      if (item.tplid() != 306030001 && item.tplid() != 305010001) continue;
      OpenChooseBoxRequest open;
      open.set_boxid(item.id()), open.set_rewardid(item.tplid() == 305010001 ? 4 : 2);
      if (item.tplid() == 305010001 && CountOf(player_, kEnergy) > 60) continue;
      Do<OpenChooseBox>(open);
    }
  }
  void Drink() {
    const auto* drink = FindIn(player_.itemlist(), &Messages::Item::tplid, 305010001);
    if (!drink) return;
    OpenChooseBoxRequest open;
    open.set_boxid(drink->id()), open.set_rewardid(4);
    drunk_ += Do<OpenChooseBox>(open);
  }
  void Summon() {
    for (const int pool : {8, 9, 10, 11}) {
      FreeLotteryRequest free;
      free.set_tplid(std::uint32_t(pool));
      Do<FreeLottery>(free);
    }
    TenLotteryRequest ten;
    const auto draw = [&](int pool) {
      ten.set_tplid(std::uint32_t(pool));
      return Has(306010101, 10) && Do<TenLottery>(ten);
    };
    while (draw(turn_++ % 2 ? 8 : 9) || draw(8) || draw(11)) continue;
    while (o_.points && Has(kDiamond, 400)) {
      BuyLotteryPointRequest buy;
      buy.set_money(90);
      ten.set_tplid(turn_++ % 3 ? 8 : 11);
      if (!Do<BuyLotteryPoint>(buy) || !Do<TenLottery>(ten)) break;
    }
    if (Has(306010101, 1)) {  // one a day is a task
      SingleLotteryRequest one;
      one.set_tplid(9);
      if (drawnOn_ != DayOf(now_) && (Do<SingleLottery>(one) || (one.set_tplid(8), Do<SingleLottery>(one)))) drawnOn_ = DayOf(now_);
    }
  }
  void Smelt() {
    GetIdleSmelterInfoResponse info;
    Ask<GetIdleSmelterInfo>({}, info);
    for (const auto& smelter : info.idlesmelterlist()) {
      IdleSmelterOpenPosRequest slot;
      slot.set_tplid(smelter.tplid());
      if (Has(200000002, 5000)) Do<IdleSmelterOpenPos>(slot);
      for (const int plan : {3, 2}) {
        if (plan == 3 && Has(301010003, 500)) continue;
        if (plan == 2 && (Has(301010002, 500) || !Has(301010001, 60))) continue;
        IdleSmelterChangePlanRequest change;
        change.set_idleseltertplid(smelter.tplid()), change.set_planid(std::uint32_t(plan));
        if (!Do<IdleSmelterChangePlan>(change)) continue;
        IdleSmelterDoPlanRequest work;
        work.set_idleseltertplid(smelter.tplid());
        Do<IdleSmelterDoPlan>(work);
        break;
      }
    }
  }

  // ----- a session -----
  int NextGrade() const {
    const MainLine best = BestRun(player_);
    return best.stage >= 8 ? best.grade + 1 : std::max(best.grade, 1);
  }
  void Session() {
    if (!Do<EnterPlace>()) std::printf("no login\n");
    See();
    Claim();
    Shop();
    Summon();
    Smelt();
    Guild();
    Grow();
    Do<GetActionPoint>();  // the free one
    if (Has(kDiamond, 300) && !o_.keen && !o_.casual) Do<GetActionPoint>();
    if (o_.keen) {
      while (Do<GetActionPoint>()) continue;
    }
    for (int turn = 0; turn < 400; ++turn) {
      if (o_.drinks && CountOf(player_, kEnergy) < 40) Drink();
      const std::uint32_t before = CountOf(player_, kEnergy);
      const auto next = GetConfigDic<MainrogueData>().Find(NextGrade());
      waits_ = !next ? "all won" : int(player_.guardianlevel()) < next->guardianLevel ? "level"
               : !Dares(next->rolePowerShow) ? "power" : "energy";
      if (next && waits_ == "energy" && Has(kEnergy, 10)) {
        Expedition(next->id);
        Claim(), Grow();
        continue;
      }
      if (turn == 0 || Has(kEnergy, 60)) {
        KeyTrials(), DailyTrials(), Towers(), Bosses(), Beacons(), Hunt(), Survive();
      }
      if (o_.keen) {
        bool isDone = false;
        for (const int level : {3, 2, 1}) isDone = isDone || LongTrial(TrialType::Main, 0, level, level);
        if (isDone) continue;
      } else if (longDay_ != DayOf(now_)) {
        longDay_ = DayOf(now_);
        bool isDone = false;
        for (const int level : {3, 2, 1}) isDone = isDone || LongTrial(TrialType::Main, 0, level, level);
        LongTrial(TrialType::Specific, 1, 1, 4), LongTrial(TrialType::Specific, 2, 1, 5);
        LongTrial(TrialType::Activity, 14, 1, 1);
      }
      const int grade = next ? std::min(next->id - 1, 14) : 14;
      if (o_.sweeps && grade >= 1) {
        RogueSweepRequest sweep;
        sweep.set_grade(std::uint32_t(grade));
        if (Do<RogueSweep>(sweep)) {
          ++sweeps_, Pass(5);
          continue;
        }
      }
      if (Has(kEnergy, 10) && grade >= 1 && !o_.keen) Expedition(grade);
      Grow();
      if (CountOf(player_, kEnergy) < 10 || CountOf(player_, kEnergy) == before) break;
    }
    Arena(), Race();
    Claim();
    Shop();
    Summon();
    Smelt();
    Grow();
  }

  void Buy() {
    if (!o_.pays) return;
    const std::uint64_t today = DayOf(now_);
    BuyGroupShopRequest card;
    card.set_tplid(2);
    if (Do<BuyGroupShop>(card)) Do<NotifyRecharge>(), std::printf("day %d: month card\n", day_);
    if (Do<BattlePassBuy>()) Do<NotifyRecharge>(), std::printf("day %d: pass\n", day_);
    (void)today;
  }

  static std::uint64_t At(int year, unsigned month, unsigned day, int hour) {
    using namespace std::chrono;
    return std::uint64_t(sys_days(std::chrono::year(year) / month / day).time_since_epoch().count()) * 86400 + std::uint64_t(hour) * 3600;
  }
  int FreeKeyFights() {  // until one is refused; cards are taken away first
    const Player kept = player_;
    Pay(player_, {312010103, CountOf(player_, 312010103)});
    int count = 0;
    power_ = 99999;
    while (count < 9 && SimpleTrial(TrialType::Prop, 1, 1, 1)) ++count;
    (void)kept;
    return count;
  }
  void Calendar() {
    Give(player_, kEnergy, 5000);
    now_ = At(2026, 12, 15, 9);  // a Tuesday
    Do<EnterPlace>();
    std::printf("key trials: Tuesday %d free", FreeKeyFights());
    now_ = At(2026, 12, 18, 9);
    std::printf(", Friday %d", FreeKeyFights());
    now_ = At(2026, 12, 22, 9);  // he didn't come on Monday
    std::printf(", Tuesday of the next week without a Monday %d", FreeKeyFights());
    now_ = At(2026, 12, 28, 9);
    std::printf(", next Monday %d\n", FreeKeyFights());

    // the pass: rewards that wait on the last day
    Do<BattlePassBuy>(), Do<NotifyRecharge>();
    BattlePassBuyLevelRequest levels;
    levels.set_newlevel(30);
    Give(player_, kDiamond, 5000);
    std::printf("pass to level 30: %d", Do<BattlePassBuyLevel>(levels));
    BattlePassGetInfoResponse info;
    now_ = At(2027, 1, 1, 4);
    Ask<BattlePassGetInfo>({}, info);
    std::printf("; at 04:00 on January 1 rewards wait: free %d, paid %d, coat taken %d", info.levelfreelist_size(), info.levelpaylist_size(), info.paygain());
    MailGetRequest all;
    all.set_isall(true);
    MailGetResponse mails;
    Ask<MailGet>(all, mails);
    const int before = mails.maillist_size();
    const std::uint32_t diamonds = CountOf(player_, kDiamond);
    now_ = At(2027, 1, 1, 6);
    info.Clear(), mails.Clear();
    Ask<BattlePassGetInfo>({}, info);
    Ask<MailGet>(all, mails);
    std::printf("; at 06:00: free %d, paid %d, new mails %d, pay %d, level %u, diamonds +%u\n", info.levelfreelist_size(), info.levelpaylist_size(), mails.maillist_size() - before, info.ispay(), info.level(), CountOf(player_, kDiamond) - diamonds);

    // the month card, with three weeks away
    BuyGroupShopRequest card;
    card.set_tplid(2);
    now_ = At(2027, 2, 1, 9);
    Do<EnterPlace>();
    mails.Clear(), Ask<MailGet>(all, mails);
    const int old = mails.maillist_size();
    const bool isBought = Do<BuyGroupShop>(card) && Do<NotifyRecharge>();
    Do<HeartBeat>();
    mails.Clear(), Ask<MailGet>(all, mails);
    std::printf("month card: bought %d, mails at once %d", isBought, mails.maillist_size() - old);
    int sum = 0;
    std::uint64_t seen = 0;
    for (const int day : {2, 3, 25, 26, 27, 28}) {
      now_ = At(2027, 2, unsigned(day), 9);
      Do<EnterPlace>();
    }
    for (int day = 1; day <= 9; ++day) {
      now_ = At(2027, 3, unsigned(day), 9);
      Do<EnterPlace>();
      mails.Clear(), Ask<MailGet>(all, mails);
      const bool again = Do<BuyGroupShop>(card);
      std::printf("; March %d: %d mails%s", day, mails.maillist_size() - old, again ? ", can be bought again" : "");
      if (again) break;
    }
    (void)sum, (void)seen;
    // a card that ends while he is away for two months
    Do<NotifyRecharge>();
    now_ = At(2027, 5, 20, 9);
    Do<EnterPlace>();
    mails.Clear(), Ask<MailGet>(all, mails);
    int gifts = 0, over = 0;
    for (const auto& mail : mails.maillist()) gifts += mail.tplid() == 6, over += mail.expiretime() <= now_;
    std::printf("\nback after 10 weeks: %d gifts in the mailbox\n", gifts);

    // signing in over a leap day
    player_ = NewPlayer(At(2028, 2, 20, 9));
    own_ = {}, world_ = {};
    int good = 0, days = 0;
    for (std::uint64_t day = At(2028, 2, 20, 9); day < At(2028, 3, 5, 9); day += 86400, ++days) {
      now_ = day;
      SignInRequest today;
      const std::chrono::year_month_day date = std::chrono::sys_days(std::chrono::days(int(DayOf(now_))));
      today.set_day(int(unsigned(date.day())));
      good += Do<SignIn>(today);
    }
    std::printf("signed in on %d of %d days over February 29\n", good, days);
    // the last night of a month: before 05:00 it is still yesterday
    now_ = At(2028, 3, 6, 2);
    SignInGetInfoResponse sign;
    Ask<SignInGetInfo>({}, sign);
    std::printf("on March 6 at 02:00 the list has %d signed days of %u\n", sign.signedlist_size(), sign.days());
  }

  void Run() {
    std::FILE* csv = std::fopen(o_.out.c_str(), "w");
    std::fprintf(csv, "day,item,in,out,held\n");
    std::printf("%3s %10s %3s %6s %5s %5s %-7s %4s %4s %5s %5s %8s %6s %6s %6s %5s %5s %5s %5s %5s %5s %5s %6s %6s %6s\n", "day", "date", "lv",
                "power", "abil", "best", "waits", "runs", "won%", "min", "en-", "coin", "coin+", "dia", "dia+", "tick", "draws", "iron",
                "silv", "star", "leath", "hide", "dust", "core", "ms");
    for (day_ = 1; day_ <= o_.days; ++day_) {
      const std::uint64_t morning = (DayOf(o_.start) + std::uint64_t(day_ - 1)) * 86400;
      today_ = {};
      fights_ = won_ = runs_ = played_ = longTrials_ = 0;
      asked_ = 0, spent_ = 0;
      const bool isAway = o_.away.contains(WeekdayOf(morning + 12 * 3600));
      for (const double hour : {7.5, 12.5, 20.0}) {
        if (o_.casual && hour < 20) continue;
        now_ = std::max(now_ + 1, morning + std::uint64_t(hour * 3600));
        if (day_ == 1 && now_ < o_.start) now_ = o_.start;
        if (!isAway) Buy(), Session();
      }
      if (!o_.quiet || day_ % 10 == 0 || day_ == o_.days) Tell(csv);
    }
    std::fclose(csv);
    Sum();
  }
  long long In(int item) const { return Sum(today_.in, item); }
  long long Out(int item) const { return Sum(today_.out, item); }
  static long long Sum(const auto& flow, int item) {
    long long sum = 0;
    for (const auto& [key, count] : flow) sum += key.second == item ? count : 0;
    return sum;
  }
  void Tell(std::FILE* csv) {
    const std::chrono::year_month_day date = std::chrono::sys_days(std::chrono::days(int(DayOf(now_))));
    const auto held = [&](int item) { return CountOf(player_, item); };
    std::set<int> items;
    for (const auto& flow : {today_.in, today_.out}) {
      for (const auto& [key, count] : flow) items.insert(key.second);
    }
    for (const auto& item : player_.itemlist()) items.insert(item.tplid());
    for (const int item : items) std::fprintf(csv, "%d,%d,%lld,%lld,%u\n", day_, item, In(item), Out(item), held(item));
    std::printf(
        "%3d %04d-%02u-%02u %3u %6lld %5lld %2d,%d %-7s %4d %4d %5d %5lld %8u %6lld %6u %6lld %5u %5u %5u %5u %5u %5u %5u %6u %6u %6.2f\n", day_,
        int(date.year()), unsigned(date.month()), unsigned(date.day()), player_.guardianlevel(), (long long)power_,
        (long long)OwnAbility(), BestRun(player_).grade, BestRun(player_).stage, waits_.c_str(), runs_,
        fights_ ? 100 * won_ / fights_ : 0, played_ / 60, Out(kEnergy), held(kCoin), In(kCoin), held(kDiamond), In(kDiamond),
        held(306010101), player_.lotterycount(), held(301010001), held(301010002), held(301010003), held(301020001),
        held(301020002), held(303010001), held(303010002), asked_ ? spent_ / asked_ : 0);
    const FightValue value = FightValueOf(OwnBattlePlayer());
    if (day_ == 1 || day_ % 50 == 0 || day_ == o_.days) {
      const auto begin = std::chrono::steady_clock::now();
      EnterPlaceResponse reply;
      for (int i = 0; i < 20; ++i) Ask<EnterPlace>({}, reply);
      const auto middle = std::chrono::steady_clock::now();
      for (int i = 0; i < 20; ++i) See();
      const auto ms = [](auto from, auto to) { return std::chrono::duration<double, std::milli>(to - from).count() / 20; };
      std::printf("    login: server %.2f ms, client %.2f ms, message %zu bytes, file %zu bytes, records %zu, world %zu, gear %d\n", ms(begin, middle),
                  ms(middle, std::chrono::steady_clock::now()), player_.ByteSizeLong(), WriteMessageJson(player_).size(), own_.Write().size(),
                  world_.Write().size(), player_.equipitemlist_size());
    }
    total_ += asked_;
    const auto complete = [&](const char* name, bool isDone) {
      if (isDone && complete_.insert(name).second) std::printf("    complete on day %d: %s\n", day_, name);
    };
    const Messages::Hero& own = player_.herolist(0);
    complete("parts", player_.weaponpartslist_size() == 4 && std::ranges::all_of(player_.weaponpartslist(), [](const auto& part) { return part.starlevel() == 5; }));
    complete("buildings", std::ranges::all_of(player_.buildlevellist(), [](const auto& one) { return one.level() == 5; }));
    complete("body", own.bodyenhancequality() == 3 && std::ranges::all_of(own.bodyenhance(), [](const auto& chip) { return chip.level() == 10; }));
    complete("slots", std::ranges::all_of(own.equipposlist(), [](const auto& slot) { return slot.level() == 60; }));
    complete("servants' stars", player_.servantlist_size() == 6 && std::ranges::all_of(player_.servantlist(), [](const auto& one) { return one.starlevel() == 5; }));
    complete("servants' levels", player_.servantlist_size() == 6 && std::ranges::count_if(player_.servantlist(), [](const auto& one) { return one.level() == 60; }) >= 4);
    complete("lodges", std::ranges::count_if(player_.servanthostellist(), [](const auto& one) { return one.level() == 3; }) == 2);
    complete("command", player_.roguecontrollist_size() == 7 && std::ranges::all_of(player_.roguecontrollist(), [](const auto& one) { return one.level() == 3; }));
    int starred = 0;
    for (const auto& worn : own.equips()) {
      const auto* piece = FindIn(player_.equipitemlist(), &Messages::EquipItem::id, worn.id());
      starred += piece && piece->starlevel() == 5;
    }
    complete("five stars on four pieces", starred >= 4);
    {
      using namespace std::chrono;
      const year_month_day tomorrow = sys_days(std::chrono::days(int(DayOf(now_)) + 1));
      if (unsigned(tomorrow.day()) == 1 || day_ == o_.days) {
        BattlePassGetInfoResponse pass;
        Ask<BattlePassGetInfo>({}, pass);
        GuildGetInfoResponse guild;
        Ask<GuildGetInfo>({}, guild);
        std::printf("    pass level %u, guild level %u\n", pass.level(), guild.guild().level());
      }
    }
    if (day_ == o_.days) std::printf("    %lld commands\n", total_);
    if (std::getenv("PARTS") && day_ == o_.days) {
      BattlePlayerData whole = OwnBattlePlayer();
      for (EquipInfoData& worn : whole.avatarData.equipDatas) {
        if (worn.curPos == 1) worn.equipId = std::atoi(std::getenv("PARTS"));
      }
      const auto test = [&](const std::string& name, const BattlePlayerData& hero) {
        std::printf("    %s: Power %lld\n", name.c_str(), (long long)FightValueOf(hero).Total());
        for (const int grade : {10}) FightReally(hero, grade, OwnAbility(), 12);
      };
      BattlePlayerData bare = whole;
      bare.equipPartDatas.clear();
      test("without parts", bare);
      for (const auto& part : whole.equipPartDatas) {
        BattlePlayerData one = bare;
        one.equipPartDatas = {part};
        test(Format("part {0} at {1}", part.tplId, part.equipPos), one);
      }
      test("all parts", whole);
      BattlePlayerData untaught = bare;
      untaught.avatarData.weaponTalentInfos.clear();
      test("without parts and talents", untaught);
      for (const auto& talent : whole.avatarData.weaponTalentInfos) {
        for (const auto& node : talent.talentNodeLvDic) {
          BattlePlayerData one = untaught;
          WeaponTalentInfo info = talent;
          info.talentNodeLvDic.clear();
          info.talentNodeLvDic[node.first] = node.second;
          one.avatarData.weaponTalentInfos = {info};
          if (FightValueOf(one).talents > 0) test(Format("talent {0} level {1}", node.first, node.second), one);
        }
      }
    }
    if (std::getenv("TERMS") && day_ == o_.days) {
      BattlePlayerData whole = OwnBattlePlayer();
      for (EquipInfoData& worn : whole.avatarData.equipDatas) {
        if (worn.curPos == 1 && (worn.equipId == 101036001 || worn.equipId == 101032001)) worn.equipId = 101015001;
      }
      const auto test = [&](const char* name, auto change) {
        BattlePlayerData hero = whole;
        change(hero);
        std::printf("    %s: Power %lld\n", name, (long long)FightValueOf(hero).Total());
        for (const int grade : {10, 12}) FightReally(hero, grade, OwnAbility(), 8);
      };
      test("all", [](auto&) {});
      test("no talents", [](auto& hero) { hero.avatarData.weaponTalentInfos.clear(); });
      test("no parts", [](auto& hero) { hero.equipPartDatas.clear(); });
      test("no runes", [](auto& hero) { hero.weaponRuneDatas.clear(); });
      test("no servants", [](auto& hero) { hero.servantDatas.clear(); });
      test("no stars", [](auto& hero) {
        for (auto& worn : hero.avatarData.equipDatas) worn.equipStar = 0;
      });
      test("first gear", [](auto& hero) {
        for (auto& worn : hero.avatarData.equipDatas) worn.equipStar = 0, worn.tier = 0, worn.attrIds.clear();
      });
      test("slots at 10", [](auto& hero) {
        for (auto& worn : hero.avatarData.equipDatas) worn.equipLevel = 10;
        for (auto& slot : hero.avatarData.equipPosLevels) slot.second = {1, 10};
      });
    }
    if (std::getenv("LADDER")) {
      BattlePlayerData hero = OwnBattlePlayer();
      for (EquipInfoData& worn : hero.avatarData.equipDatas) {
        if (worn.curPos == 1 && (worn.equipId == 101036001 || worn.equipId == 101032001)) worn.equipId = 101015001;
      }
      std::printf("    Power %lld\n", (long long)power_);
      for (const int grade : {6, 7, 8, 9, 10, 11, 12, 13, 14}) FightReally(hero, grade, OwnAbility(), 4);
    }
    if (o_.fights.contains(day_)) {
      BattlePlayerData hero = OwnBattlePlayer();
      for (EquipInfoData& worn : hero.avatarData.equipDatas) {
        std::printf("    wears %d tier %d star %d level %d\n", worn.equipId, int(worn.tier), int(worn.equipStar), int(worn.equipLevel));
        if (worn.curPos == 1 && (worn.equipId == 101036001 || worn.equipId == 101032001)) worn.equipId = 101015001;
      }
      const std::int64_t ability = OwnAbility();
      for (const int grade : {std::min(NextGrade(), 14)}) FightReally(hero, grade, ability, 4);
      std::vector<OpenStage> open;
      const int level = int(player_.guardianlevel());
      const auto add = [&](const auto& rows, BattleType type, auto isOpen) {
        for (const auto& row : rows) {
          if (!isOpen(row) || power_ < row.rolePowerShow) continue;
          const std::string name = Format("{0}:{1}", int(type), row.id);
          open.push_back({name, {.data = TestStage(name)}, row.rolePowerShow, NeededAbility(row.abilityParam)});
        }
      };
      add(GetConfigDic<DailytrialgroupData>(), BattleType::BT_DAILY_PVE, [&](const auto& row) { return level >= row.needLv; });
      add(GetConfigDic<KeytrialData>(), BattleType::BT_PROP_PVE,
          [&](const auto& row) { return MainLine{row.mainRogueLimit / 1000, row.mainRogueLimit % 1000} <= BestRun(player_); });
      add(GetConfigDic<SpacetowerstageData>(), BattleType::BT_SPACE_TOWER,
          [&](const auto& row) { return MainLinePosition(row.mainRogueLimit) <= BestRun(player_); });
      add(GetConfigDic<MainwildbossData>(), BattleType::BT_WILD_BOSS, [&](const auto& row) { return row.groupId == 1 || BestRun(player_).grade >= 8; });
      add(GetConfigDic<RandombeaconmainData>(), BattleType::BT_RAND_BEACON, [&](const auto& row) { return level >= row.lvLimit; });
      for (const BasictrialData& trial : GetConfigDic<BasictrialData>()) {
        const int needs[] = {0, 1, 8, 18, 3, 10};
        const IntList maps(trial.setMap);
        for (const TrialmonsterabilityData& row : GetConfigDic<TrialmonsterabilityData>()) {
          if (row.groupId != trial.monsterArg || row.mapNum > maps.size() || level < needs[trial.id] || power_ < row.rolePowerShow) continue;
          OpenStage& stage = open.emplace_back(Format("trial:{0}:{1}", trial.id, row.mapNum), BattleSetup{}, row.rolePowerShow, NeededAbility(trial.abilityParam));
          stage.setup.data.battleType = BattleType::BT_PVE;
          stage.setup.data.battleId = maps[row.mapNum - 1];
          stage.setup.data.battleMapId = row.mapNum;
          stage.setup.basicTrial = trial.id;
        }
      }
      for (const OpenStage& stage : open) FightStage<CarefulPlayer>(stage, hero, power_, ability, false);
      std::printf("    %zu open stages\n", open.size());
      for (const auto& row : GetConfigDic<SurviveroguesubData>()) {
        if (level < row.guardianLevel || power_ < row.rolePowerShow) continue;
        const std::string name = Format("{0}:{1}", int(BattleType::BT_SURVIVE_ROGUE), row.id);
        FightStage<SurvivePlayer>({name, {.data = TestStage(name)}, row.rolePowerShow, NeededAbility(row.abilityParam)}, hero, power_, ability, false);
      }
    }
    if (day_ <= 3 || day_ % 10 == 0) {
      std::printf("    hero level %u; power: hero %lld gear %lld servants %lld talents %lld parts %lld runes %lld; played %d trials\n", player_.herolist(0).level(), (long long)value.hero,
                  (long long)value.gear, (long long)value.servants, (long long)value.talents, (long long)value.parts,
                  (long long)value.runes, longTrials_);
    }
    std::fflush(stdout);
  }
  void Sum() {
    own_.Forget();
    const std::string text = WriteMessageJson(player_), records = own_.Write(), world = world_.Write();
    std::printf("\ntower floors won:");
    for (const int floor : towerWon_) std::printf(" %d", floor);
    std::printf("\nplayer's file %zu bytes, his records %zu, the world %zu\n", text.size(), records.size(), world.size());
    std::printf("gear %d, books %d, runes %d, beacons %d, servants %d, signed %d\n", player_.equipitemlist_size(),
                player_.skillbooklist_size(), player_.runelist_size(), player_.beaconlist_size(), player_.servantlist_size(),
                signed_);
    for (const auto& book : player_.skillbooklist()) std::printf("book %u level %u grade %u exp %u\n", book.tplid(), book.level(), book.grade(), book.exp());
    for (const auto& slot : player_.herolist(0).equipposlist()) std::printf("slot %u level %u grade %u; ", slot.pos(), slot.level(), slot.grade());
    std::printf("body %u; ", player_.herolist(0).bodyenhancequality());
    for (const auto& chip : player_.herolist(0).bodyenhance()) std::printf("%u ", chip.level());
    for (const auto& building : player_.buildlevellist()) std::printf("building %u: %u; ", building.buildid(), building.level());
    for (const auto& servant : player_.servantlist()) std::printf("servant %u level %u grade %u star %u; ", servant.tplid(), servant.level(), servant.grade(), servant.starlevel());
    for (const auto& part : player_.weaponpartslist()) std::printf("part %u star %u; ", part.tplid(), part.starlevel());
    for (const auto& hostel : player_.servanthostellist()) std::printf("lodge %u: %u; ", hostel.tplid(), hostel.level());
    std::printf("\n");
    std::map<int, std::vector<std::pair<long long, std::string>>> in, out;
    for (const auto& [key, count] : all_.in) in[key.second].push_back({count, key.first});
    for (const auto& [key, count] : all_.out) out[key.second].push_back({count, key.first});
    std::set<int> items;
    for (const auto& each : in) items.insert(each.first);
    for (const int item : items) {
      const auto row = GetConfigDic<ItemData>().Find(item);
      std::printf("%-22s held %8u |", row ? std::string(Utility::GetLangValueByLine(row->nameTextPath)).c_str() : "?",
                  CountOf(player_, item));
      for (auto* side : {&in, &out}) {
        auto& list = (*side)[item];
        std::ranges::sort(list, std::greater());
        long long sum = 0;
        for (const auto& each : list) sum += each.first;
        std::printf(" %s %lld (", side == &in ? "in" : "| out", sum);
        for (std::size_t i = 0; i < std::min<std::size_t>(5, list.size()); ++i) {
          std::printf("%s%s %lld", i ? ", " : "", list[i].second.c_str(), list[i].first);
        }
        std::printf(")");
      }
      std::printf("\n");
    }
  }

  Options o_;
  TemporaryFolder folder_;
  Preferences preferences_;
  UserInfoManager user_{folder_.path, preferences_};
  std::uint64_t now_ = 0;
  Player player_;
  GameRecords own_, world_;
  Players players_{"nowhere"};
  Behaviours behaviours_;
  Random random_{4711};
  Flow today_, all_;
  std::int64_t power_ = 0;
  int day_ = 0, fights_ = 0, won_ = 0, runs_ = 0, played_ = 0, longTrials_ = 0, turn_ = 0, hunted_ = 0, signed_ = 0;
  int runesLaid_[2] = {};
  long long asked_ = 0, total_ = 0;
  double spent_ = 0;
  int drunk_ = 0, sweeps_ = 0;
  std::string waits_;
  std::set<std::string> refused_, complete_;
  std::set<int> towerWon_, tried_;
  std::map<int, int> survived_;
  std::uint64_t boughtOn_ = 0, drawnOn_ = 0, longDay_ = 0, bossDay_ = 0;
};
}  // namespace

int main(int count, char** arguments) {
  Options options;
  for (int i = 1; i < count; ++i) {
    const std::string_view word = arguments[i];
    if (word == "--days") options.days = std::atoi(arguments[++i]);
    if (word == "--start") options.start = std::uint64_t(std::atoll(arguments[++i]));
    if (word == "--out") options.out = arguments[++i];
    if (word == "--pays") options.pays = true;
    if (word == "--keen") options.keen = true;
    if (word == "--drinks") options.drinks = true;
    if (word == "--sweeps") options.sweeps = true;
    if (word == "--casual") options.casual = true;
    if (word == "--points") options.points = true;
    if (word == "--quiet") options.quiet = true;
    if (word == "--fight") options.fights.insert(std::atoi(arguments[++i]));
    if (word == "--away") options.away.insert(std::atoi(arguments[++i]));
  }
  gAssets = &GameAssets();
  const char* tables = std::getenv("TABLES");
  ConfigManager::Instance().SetSource(TablesOf(std::string(tables ? tables : GAME_TABLES) + "/"));
  ConfigManager::Instance().SetLanguage(LanguageTypeEnum::EN);
  TimeManager::Instance().stopwatch = [] { return 0.0; };
  if (std::getenv("GROWN")) {
    const TemporaryFolder folder;
    Preferences preferences;
    UserInfoManager nobody(folder.path, preferences);
    for (const int level : {1, 5, 13, 22, 29, 36, 47, 60}) {
      const FightValue v = FightValueOf(GrownHero(level));
      std::printf("level %d: %lld (hero %lld gear %lld servants %lld talents %lld)\n", level, (long long)v.Total(), (long long)v.hero, (long long)v.gear, (long long)v.servants, (long long)v.talents);
    }
    return 0;
  }
  if (std::getenv("CALENDAR")) return Life(options).Calendar(), 0;
  Life(options).Run();
}

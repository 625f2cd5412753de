/*
 * Lives through a number of days as one player, by sending commands straight to the server's
 * Behaviours in this process and keeping the hero each time he has grown enough. Run moves the
 * clock and makes the visits; a visit claims, spends, grows, fights and then claims, spends and
 * grows again. Do builds a request from field names and Ask runs it on the player's record,
 * booking what was won and spent. The expeditions that are new to him are really fought with
 * Fight, while the other fights are reported as won if his Power suffices. Most steps simply ask
 * and let the server refuse, so a refusal is an ordinary answer here.
 */
#include "life.h"

#include <algorithm>
#include <cstdio>
#include <functional>
#include <map>
#include <set>
#include <stdexcept>
#include <utility>

#include "base/preferences.h"
#include "base/text.h"
#include "config/enums/trialtype.h"
#include "config/rules/progress.h"
#include "config/rules/runes.h"
#include "config/tables/basictrial.h"
#include "config/tables/buildmanager.h"
#include "config/tables/dailytrialgroup.h"
#include "config/tables/keytrial.h"
#include "config/tables/mainrogue.h"
#include "config/tables/mainwildboss.h"
#include "config/tables/randombeaconmain.h"
#include "config/tables/roguecontrol.h"
#include "config/tables/spacetowerstage.h"
#include "config/tables/surviveroguesub.h"
#include "config/tables/trialmonsterability.h"
#include "config/tables/worldhuntmonster.h"
#include "config/text_reference.h"
#include "core/common/time_manager.h"
#include "mark_follower.h"
#include "net/command.h"
#include "net/commands/building.h"
#include "net/commands/guild.h"
#include "net/commands/hero.h"
#include "net/commands/race.h"
#include "net/commands/rogue.h"
#include "net/commands/social.h"
#include "net/messages/building.pb.h"
#include "net/messages/guild.pb.h"
#include "net/messages/race.pb.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/social.pb.h"
#include "player/battle_player.h"
#include "player/rules/fight_value.h"
#include "servers/game/behaviours.h"
#include "temporary_folder.h"

namespace {
using google::protobuf::Message;
using Fields = std::initializer_list<std::pair<std::string_view, std::int64_t>>;

constexpr int kCoins = 200000002, kIronOre = 301010001, kSilverOre = 301010002, kTicket = 306010101,
              kGuildTicket = 309010102;

// Sets the fields by name through reflection, so that a call can list them in braces. A name that
// the message lacks, or a field of a type not handled below, throws, so a renamed field shows up
// at once instead of being dropped.
void Fill(Message& request, Fields fields) {
  const auto* all = request.GetReflection();
  for (const auto& [name, value] : fields) {
    const auto* field = request.GetDescriptor()->FindFieldByName(std::string(name));
    if (!field) throw std::runtime_error(Format("{0} has no {1}", request.GetTypeName(), name));
    using Type = google::protobuf::FieldDescriptor;
    // A repeated field has to be added to, as protobuf does not allow the plain setters on it. The
    // same name may therefore come several times: starList with 1, 2 and 3 makes a list of three.
    const bool isList = field->is_repeated();
    switch (field->cpp_type()) {
      case Type::CPPTYPE_BOOL:
        all->SetBool(&request, field, value != 0);
        break;
      case Type::CPPTYPE_INT32:
        isList ? all->AddInt32(&request, field, int(value)) : all->SetInt32(&request, field, int(value));
        break;
      case Type::CPPTYPE_UINT32:
        isList ? all->AddUInt32(&request, field, std::uint32_t(value))
               : all->SetUInt32(&request, field, std::uint32_t(value));
        break;
      case Type::CPPTYPE_UINT64:
        isList ? all->AddUInt64(&request, field, std::uint64_t(value))
               : all->SetUInt64(&request, field, std::uint64_t(value));
        break;
      default:
        throw std::runtime_error(Format("{0} has no number in {1}", request.GetTypeName(), name));
    }
  }
}

class Life {
 public:
  Life(const Habit& habit, const std::vector<Stage>& stages) : habit_(habit), stages_(stages) {}

  void Run(int days, const Keep& keep) {
    std::printf("%4s%9s%6s%8s%6s%7s  %-8s%10s%10s%10s%7s%7s%7s%7s%7s\n", "day", "guardian", "hero", "power", "best",
                "fights", "waits", "coins", "won", "spent", "slots", "souls", "talent", "body", "halls");
    for (day_ = 1; day_ <= days; ++day_) {
      const std::uint64_t morning = kStart + std::uint64_t(day_ - 1) * 86400;
      fights_ = 0;
      // With daysBetween at 3 he plays on days 1, 4 and 7. It must not be 0.
      if ((day_ - 1) % habit_.daysBetween != 0) continue;
      for (int visit = 0; visit < habit_.visits; ++visit) {
        // Visits are planned six hours apart, but the fights of the last one have moved the clock
        // too. The maximum keeps time going forward when a visit ran past the start of the next.
        now_ = std::max(now_ + 1, morning + std::uint64_t(visit) * kBetweenVisits);
        Visit();
      }
      Tell();
      // The whole list so far is handed over after each day played, not just the new heroes.
      keep(heroes_);
    }
    TellFlow();
  }

 private:
  static constexpr std::uint64_t kStart = 1796886000;  // a Thursday, 07:00
  static constexpr std::uint64_t kBetweenVisits = 6 * 3600;
  using Flow = std::map<int, std::map<std::string, std::int64_t, std::less<>>>;  // by item and command

  // ----- Asking, as the game server does -----

  ErrorCodeEnum Ask(std::string_view command, const Message& request, Message& reply) {
    // The command works on a copy of the player, which replaces player_ only on success. After a
    // success, references and iterators into the old player_ must not be used any more.
    Player after = player_;
    Caller caller{.id = 10001, .now = now_, .player = after, .own = own_, .world = world_, .players = players_};
    const ErrorCodeEnum result = behaviours_.Run(command, caller, request, reply);
    if (result != SUCCESSED) return result;  // the records stay open: refusals leave them as they are
    // Counts are summed by item first, since one item may lie in several entries. Only the net
    // change of a command is booked: coins going from 500 to 380 add 120 to what it spent.
    std::map<int, std::int64_t> change;
    for (const auto& item : after.itemlist()) change[int(item.tplid())] += item.count();
    for (const auto& item : player_.itemlist()) change[int(item.tplid())] -= item.count();
    for (const auto& [item, count] : change) {
      if (count > 0) won_[item][std::string(command)] += count;
      // The count is negative here, so subtracting it keeps the spent sums positive.
      if (count < 0) spent_[item][std::string(command)] -= count;
    }
    player_ = std::move(after);
    return result;
  }

  // Returns false when the server refuses and throws when no such command exists, so a misspelt
  // name is not taken for a refusal. The reply is thrown away; Get or Ask serve those who need it.
  bool Do(std::string_view command, Fields fields = {}) {
    const CommandEntry* entry = FindCommand(command);
    if (!entry) throw std::runtime_error(Format("there is no {0}", command));
    const std::unique_ptr<Message> request(entry->request->New()), reply(entry->response->New());
    Fill(*request, fields);
    return Ask(command, *request, *reply) == SUCCESSED;
  }
  template <class C>
  typename C::Response Get() {
    // The result code is dropped, so callers have to cope with a reply that was left empty.
    typename C::Response reply;
    Ask(C::kInfo.name, typename C::Request(), reply);
    return reply;
  }

  std::uint32_t Held(int item) const { return CountOf(player_, item); }
  int Guardian() const { return int(player_.guardianlevel()); }

  // ----- A visit -----

  void Visit() {
    if (!Do("EnterPlace")) throw std::runtime_error("there is no way in");
    Claim();
    Spend();
    Grow();
    Do("GetActionPoint");  // the free one
    // He asks a second time only if he comes more than once a day and still has more than 300
    // diamonds.
    if (habit_.visits > 1 && Held(kDiamond) > 300) Do("GetActionPoint");
    if (!habit_.fightsOnlyRuns) WorkForGuild(), FightTrials();
    // Ends when energy falls below 10 or GoOut has nothing to start. GoOut leaves "energy" in
    // waits_ when it chose the next expedition rather than an old one, so rewards are claimed and
    // put into growth before the choice is made again.
    while (Held(kEnergy) >= 10 && GoOut()) {
      if (waits_ == "energy") Claim(), Grow();  // for the next one
    }
    if (!habit_.fightsOnlyRuns) FightOthers();
    Claim();
    Spend();
    Grow();
  }

  void Claim() {
    MailReadRequest mails;
    MailReadResponse inside;
    // The reply is named in the loop's own initialiser because maillist() refers into it; it has
    // to live as long as the loop. The ids are gathered so that one request reads all the mails.
    for (const auto reply = Get<MailGet>(); const auto& mail : reply.maillist()) mails.add_mailidlist(mail.dataid());
    if (mails.mailidlist_size() > 0) Ask(MailRead::kInfo.name, mails, inside);
    // DayOf counts days from the epoch, while SignIn is given the day of the month, hence the way
    // through the calendar.
    const std::chrono::year_month_day date = std::chrono::sys_days(std::chrono::days(int(DayOf(now_))));
    Do("SignIn", {{"day", int(unsigned(date.day()))}});
    for (const char* command : {"GetDailyTaskReward", "GetAllStageTaskReward", "GetStageReward",
                                "GetAllMainRogueTaskReward", "GuardianGradeUp", "BattlePassGetLevelReward"}) {
      Do(command);
    }
    for (const int type : {1, 2, 3}) Do("BattlePassGetTaskReward", {{"type", type}});
    for (const int tale : {101, 102, 201}) Do("GetSoulStoryTaskReward", {{"tplId", tale}});
    // What follows is asked on the first claim of a day only. The day is noted before asking, so a
    // refusal is not tried again until the next day.
    if (claimedOn_ == DayOf(now_)) return;
    claimedOn_ = DayOf(now_);
    for (int day = 1; day <= 7; ++day) Do("SevenDaysLoginGetReward", {{"tplId", 1}, {"day", day}});
    for (int task = 101; task <= 114; ++task) Do("ActivityManyDayTaskGetReward", {{"tplId", 2}, {"taskId", task}});
    for (int box = 1; box <= 3; ++box) Do("ActivityManyDayTaskGetBox", {{"tplId", 2}, {"boxId", box}});
    for (int task = 1; task <= 5; ++task) Do("ActivityManyTaskGetReward", {{"tplId", 3}, {"taskId", task}});
    Do("FreeLuckDraw", {{"tplId", 4}});
  }

  void Spend() {
    // Buys one piece and returns false on a refusal, which is what ends the loops below.
    const auto buy = [&](int shop, int row) {
      return Do("BuyShopItem", {{"shopId", shop}, {"shopItemId", row}, {"count", 1}});
    };
    Do("BuyGroupShop", {{"tplId", 1}});
    while (buy(2001, 5) || buy(2001, 6) || buy(3001, 7)) continue;  // Soul Cores and drinks, for coins of their own
    // The coins are checked once for both purchases, so the second may take him below 30000.
    if (player_.runelist_size() < 12 && Held(kCoins) > 30000) buy(1001, 10), buy(1001, 9);
    if (player_.skillbooklist_size() < 2 && Held(kDiamond) > 900) buy(1001, 11);
    while (Held(kDiamond) > 400 && buy(1001, 1)) continue;  // tickets
    for (const int pool : {8, 9, 10, 11}) Do("FreeLottery", {{"tplId", pool}});
    while (Held(kTicket) >= 10 && Do("TenLottery", {{"tplId", pool_ = pool_ == 8 ? 9 : 8}})) continue;
    for (const auto reply = Get<GetIdleSmelterInfo>(); const auto& smelter : reply.idlesmelterlist()) {
      const int id = int(smelter.tplid());
      if (Held(kCoins) > 5000) Do("IdleSmelterOpenPos", {{"tplId", id}});
      // The stocks are read again for each smelter, since the plans of the one before may have
      // used them up. With 60 iron or less the plan is left as it is, but still carried out.
      const int plan = Held(kSilverOre) > 100 ? 3 : 2;  // Star Ore, or the silver that it takes
      if (Held(kIronOre) > 60) Do("IdleSmelterChangePlan", {{"idleSelterTplId", id}, {"planId", plan}});
      Do("IdleSmelterDoPlan", {{"idleSelterTplId", id}});
    }
  }

  // ----- Growth -----

  void Grow() {
    const auto see = [this](std::string_view) { See(); };
    const std::vector<std::string> stuck = follower_.FollowAll(see, habit_.raises);
    for (const std::string& mark : stuck) {
      // A mark that leads nowhere will be met again at later visits; the set lets it be told once.
      if (stuck_.insert(mark).second) std::printf("the mark of %s leads to nothing\n", mark.c_str());
    }
    // A habit that names what to raise stops here, so books, runes, halls and forging below stay
    // untouched and the effect of that one kind of growth can be seen.
    if (!habit_.raises.empty()) {
      follower_.FollowAll(see, "gear");  // he wears what he finds all the same
      return;
    }
    // Takes the first two books in the order of the list, the first to position 1 and the second
    // to 2, or fewer if he has fewer.
    for (int slot = 0; slot < std::min(2, player_.skillbooklist_size()); ++slot) {
      Do("WearSkillBook", {{"id", std::int64_t(player_.skillbooklist(slot).id())}, {"pos", slot + 1}});
    }
    PlaceRunes();
    // Walks over a copy, because each successful Do replaces player_ and would leave the loop in a
    // list that is gone.
    for (const Player before = player_; const auto& part : before.weaponpartslist()) {
      Do("WeaponPartsStarUp", {{"tplId", part.tplid()}, {"costIndex", 1}});
    }
    for (const auto& hall : GetConfigDic<BuildmanagerData>()) Do("BuildLevelUp", {{"tplId", hall.id}});
    for (const auto& order : GetConfigDic<RoguecontrolData>()) {
      // An order that cannot be activated is levelled up instead, by one try for each Grow.
      if (!Do("RogueControlActive", {{"tplId", order.id}})) Do("RogueControlLevelUp", {{"tplId", order.id}});
    }
    // This is the gear as user_ knows it. Do changes player_ alone, so what the calls above
    // altered is not seen here until See brings user_ up to date.
    for (const EquipInfoData& worn : std::vector(user_.playerInfo.selectAvatar()->equipDatas)) {
      while (Do("EquipStarUpByItem", {{"equipId", std::int64_t(worn.equipServerId)}})) continue;
      const int quality = ConfigUtility::GetItemData(worn.equipId)->quality;
      // Slots 1 and 2 go to room 1, slots 3 to 7 to room 3 and higher ones to room 4. A piece in
      // slot 5 with quality below 4 thus asks room 3 with rarityLevel 1.
      const int room = worn.curPos <= 2 ? 1 : worn.curPos <= 7 ? 3 : 4;
      if (quality < 4) Do("EquipForge", {{"tplId", room}, {"rarityLevel", room == 1 ? 2 : 1}});
    }
    See();
  }

  // He is kept each time that he has grown by three per cent.
  void See() {
    constexpr double kStep = 1.03;
    // The present record goes into user_ before the hero is built and measured.
    user_.EnterPlace(player_);
    GrownHero hero = Hero();
    power_ = hero.Power();
    // power_ is always brought up to date, strongest_ only when a hero is kept. After one of 1000,
    // a hero of 1020 is passed over and one of 1040 is kept. The list therefore rises in Power,
    // which HeroWith relies on when it takes the first that suffices or the last.
    if (!heroes_.empty() && double(power_) < kStep * double(strongest_)) return;
    strongest_ = power_;
    heroes_.push_back(std::move(hero));
  }

  GrownHero Hero() const {
    GrownHero hero{.data = OwnBattlePlayer(), .guardian = Guardian()};
    hero.data.userId = 1;
    // Ability 1 goes to gear and any other to skills. The value is assigned and not added, so the
    // last one in the list counts.
    for (const auto& ability : player_.abilitylist())
      (ability.tplid() == 1 ? hero.gear : hero.skills) = int(ability.value());
    return hero;
  }

  void PlaceRunes() {
    for (const int weapon : {1, 2}) {
      // Looked up anew for each weapon, because the request at the end of the first round may have
      // replaced player_ and with it this hero.
      const auto* hero = FindIn(player_.herolist(), &Messages::Hero::isusing, true);
      RuneBoard board(RuneBoardSize(), weapon == 1 ? hero->runegridweapon1() : hero->runegridweapon2());
      RuneGridSetRequest request;
      request.set_tplid(hero->tplid()), request.set_weapontype(weapon);
      std::vector<Messages::Rune> runes(player_.runelist().begin(), player_.runelist().end());
      // Runes with a higher tplid get the first choice of cells, and equal ones keep the order in
      // which he holds them.
      std::ranges::stable_sort(runes, std::greater(), [](const auto& rune) { return rune.tplid(); });
      for (const Messages::Rune& rune : runes) {
        // A rune that lies on the other weapon stays there. Those on no weapon, or already on this
        // one, are placed. As the list is read again for the second weapon, it does not take away
        // what the first has just received.
        if (rune.useinfo().weapontype() != 0 && int(rune.useinfo().weapontype()) != weapon) continue;
        const RuneShape shape = ShapeOf(rune.tplid());
        for (int i = 0; i < board.Width() * board.Height(); ++i) {
          // Cells are tried row by row from 0, 0: on a board 5 wide, i = 7 is x 2 and y 1. The
          // first cell that fits is taken, and a rune that fits nowhere is left out of the
          // request.
          const RuneCell cell{i % board.Width(), i / board.Width()};
          if (!board.Fits(shape, cell)) continue;
          board.Put(shape, cell);
          Messages::Rune& set = *request.add_runelist();
          set.set_id(rune.id());
          set.mutable_useinfo()->set_posx(std::uint32_t(cell.x));
          set.mutable_useinfo()->set_posy(std::uint32_t(cell.y));
          break;
        }
      }
      RuneGridSetResponse reply;
      if (request.runelist_size() > 0) Ask(RuneGridSet::kInfo.name, request, reply);
    }
  }

  // ----- Fights -----

  bool Dares(int power) const { return power_ >= power; }
  void Fought() { now_ += 60, ++fights_; }

  // To the next expedition, if it is open and he has grown since it was lost; else to the last that he has won.
  bool GoOut() {
    const MainLine best = BestRun(player_);
    // Stage 8 completes an expedition: grade 3 with stage 8 leads to 4, grade 3 with stage 5 stays
    // at 3, and a new player starts at 1.
    const int next = best.stage >= 8 ? best.grade + 1 : std::max(best.grade, 1);
    const auto row = GetConfigDic<MainrogueData>().Find(next);
    const bool isOpen = row && Guardian() >= row->guardianLevel;
    // An expedition not yet lost has 0 here, so the first try depends on the guardian alone. After
    // a loss with 1000 he comes back with about 1030.
    const bool isTried = isOpen && double(power_) >= 1.03 * double(lostWith_[next]);
    // Names the first thing that is missing, in the order of the checks above. Visit and the daily
    // table both read it.
    waits_ = !row ? "all won" : !isOpen ? "guardian" : !isTried ? "power" : "energy";
    // If next is 1 and cannot be tried, there is nothing older to repeat; the grade becomes 0 and
    // GoOut returns false.
    const int grade = isTried ? next : next - 1;
    if (grade < 1 || !Do("RogueStart", {{"grade", grade}})) return false;
    // A repeated expedition is taken as won without a battle; just the one that is new to him is
    // fought.
    bool isWon = true;
    if (isTried) {
      // The stages must hold one named "run:" with this grade, as the result is used without a
      // check.
      const auto stage = std::ranges::find(stages_, Format("run:{0}", grade), &Stage::name);
      // The remainder keeps the fight number below kMostFights, and it changes with the fights of
      // the day.
      isWon = Fight(*stage, Hero(), fights_ % kMostFights).isWon;
      std::printf("day %d, guardian %d: expedition %d asks %d, has %d, %s\n", day_, Guardian(), grade, stage->power,
                  int(power_), isWon ? "won" : "lost");
      if (!isWon) lostWith_[grade] = power_;
    }
    // Seven steps lead from stage 1 to 8 after a win, three to stage 4 after a loss.
    for (int stage = 1; stage < (isWon ? 8 : 4); ++stage) {
      RogueDoEventRequest event;
      RogueDoEventResponse reply;
      event.set_action(R"({"choose":0})"), event.set_hp(1000), event.set_mp(1000);
      Ask(RogueDoEvent::kInfo.name, event, reply);
      // The rooms are read again after each step because RogueNextStage replaces player_. The room
      // id is copied into the request before that happens, so the reference is still good when it
      // is used.
      const auto& rooms = player_.rogueinfo().nextstageinfo().roomeventlist();
      if (rooms.empty() || !Do("RogueNextStage", {{"roomId", rooms[0].roomid()}, {"hp", 1000}, {"mp", 1000}})) break;
    }
    Fought();
    // A refusal here returns false as well, which ends the expeditions of this visit.
    return Do("RogueClean", {{"isWin", isWon}});
  }

  bool Trial(TrialType type, int subType, int index) {
    // No battle is played: a trial that the server lets him start is reported as won with a fixed
    // score and all three stars. Callers have to compare his Power first.
    if (!Do("MainTrialFight", {{"type", int(type)}, {"subType", subType}, {"index", index}})) return false;
    Fought();
    return Do("MainTrialFightComplete", {{"type", int(type)},
                                         {"subType", subType},
                                         {"isWin", 1},
                                         {"score", 45},
                                         {"energy", 3},
                                         {"starList", 1},
                                         {"starList", 2},
                                         {"starList", 3}});
  }

  // All rows that he dares, the hardest first, as long as the server lets him.
  template <class Row>
  void FightRows(const std::function<bool(const Row&)>& fight) {
    const auto& rows = GetConfigDic<Row>();
    // Goes from the last row to the first, so the table has to be sorted by rising difficulty. The
    // same row is repeated until the server refuses it.
    for (int i = rows.size() - 1; i >= 0; --i) {
      while (Dares(rows[i].rolePowerShow) && fight(rows[i])) Fought();
    }
  }

  void FightTrials() {
    FightRows<KeytrialData>([&](const auto& row) { return Trial(TrialType::Prop, row.groupId, row.sort); });
    FightRows<DailytrialgroupData>([&](const auto& row) { return Trial(TrialType::Daily, row.groupId, row.grade); });
    Do("GetSpaceTowerInfo");
    FightRows<SpacetowerstageData>([&](const auto& row) {
      // Each floor is won once in a life. If the start is refused, erase returns 1, the condition
      // turns false and the floor is free for a later visit. If it is accepted, the floor stays in
      // the set and the next insert ends the loop.
      return floors_.insert(row.id).second &&
             (Do("FightSpaceTower", {{"stageId", row.id}}) || !floors_.erase(row.id)) &&
             Do("FightSpaceTowerComplete", {{"isWin", 1}, {"starList", 1}, {"starList", 2}, {"starList", 3}});
    });
    FightRows<MainwildbossData>([&](const auto& row) {
      return Do("FightRogueWildBoss", {{"bossId", row.id}, {"grade", 1}}) &&
             Do("FightWildBossComplete", {{"isWin", 1}});
    });
    FightRows<SurviveroguesubData>([&](const auto& row) {
      constexpr int kGoals = 4;
      // The count goes up after the server has accepted the start, so refusals do not use up one
      // of the four. It is at least 1 then and does not break the chain of conditions.
      return survived_[row.id] < kGoals && Do("SurviveRogueFight", {{"fightId", row.id}}) && ++survived_[row.id] &&
             Do("SurviveRogueFightComplete", {{"keepTime", 180}});
    });
    // A copy again, as the fights replace player_ while the beacons are walked through.
    for (const Player before = player_; const auto& beacon : before.beaconlist()) {
      const auto row = GetConfigDic<RandombeaconmainData>().Find(beacon.tplid());
      if (row && Dares(row->rolePowerShow) && Do("BeaconFight", {{"fightId", std::int64_t(beacon.id())}})) {
        Do("BeaconFightComplete", {{"isWin", 1}});
        Fought();
      }
    }
    if (trialOn_ != DayOf(now_)) {
      // Noted before the trials, so they are attempted on one visit a day even if none can be
      // opened.
      trialOn_ = DayOf(now_);
      for (const int level : {3, 2, 1}) {
        // The hardest level comes first, and the easier ones are left alone once one has been
        // settled.
        if (LongTrial(TrialType::Main, 0, level, level)) break;
      }
      LongTrial(TrialType::Specific, 1, 1, 4);
      LongTrial(TrialType::Specific, 2, 1, 5);
    }
    for (int task = 1; task <= 15; ++task) Do("SurviveRogueGetGradeTaskReward", {{"taskId", task}});
    for (const int tower : {1, 2, 3}) {
      for (const int star : {3, 6, 9}) Do("SpaceTowerGetStarReward", {{"towerId", tower}, {"star", star}});
    }
  }

  // Of several maps, from its opening to its end.
  bool LongTrial(TrialType type, int subType, int level, int id) {
    const auto trial = GetConfigDic<BasictrialData>().Find(id);
    for (const TrialmonsterabilityData& row : GetConfigDic<TrialmonsterabilityData>()) {
      // One monster row of this trial beyond his Power is enough to stay away, before anything is
      // opened. The trial's id must exist in the table, as it is used unchecked.
      if (row.groupId == trial->monsterArg && !Dares(row.rolePowerShow)) return false;
    }
    const std::int64_t kind = int(type);
    if (Held(kEnergy) < 40 || !Do("MainTrialOpen", {{"type", kind}, {"subType", subType}, {"level", level}}))
      return false;
    for (int map = 1; map <= IntList(trial->setMap).size(); ++map) {
      // A map that is refused gets one more try after moving to the next index and asking for a
      // buff. A second refusal ends the maps, but rewards and settling still follow.
      if (Trial(type, subType, map)) continue;
      Do("MainTrialNextIndex", {{"type", kind}, {"subType", subType}});
      Do("MainTrialBuyBuff", {{"type", kind}, {"subType", subType}});
      if (!Trial(type, subType, map)) break;
    }
    for (const int rank : {40, 50, 80, 120, 130, 200}) {
      Do("MainTrialGetScoreRankReward", {{"type", kind}, {"subType", subType}, {"rank", rank}});
    }
    return Do("MainTrialSettle", {{"type", kind}, {"subType", subType}});
  }

  void WorkForGuild() {
    if (player_.guildid() == 0) {
      for (const auto reply = Get<GuildGetRecommend>(); const auto& guild : reply.guildlist())
        Do("GuildAsk", {{"guildId", std::int64_t(guild.id())}});
    }
    // Checked again because one of the requests above may have brought him into a guild at once.
    if (player_.guildid() == 0) return;
    Do("GuildActionGainTicket");
    for (const auto reply = Get<GuildActionGetInfo>(); const auto& round : reply.roundlist()) {
      for (const auto& stage : round.pvelist()) {
        // Fields is an initializer_list and refers to an array that lives as long as this
        // variable, so it must not be kept beyond the loop body.
        const Fields place = {{"round", round.round()}, {"sort", stage.sort()}};
        Do("GuildMissionComplete", place);
        if (Held(kGuildTicket) > 0 && stage.progress() > 0) {
          // Progress counts down: 800 becomes 300, and 500 or less becomes 0.
          const std::int64_t left = stage.progress() > 500 ? stage.progress() - 500 : 0;  // half of it in a fight
          Do("GuildActionFight", {{"round", round.round()}, {"sort", stage.sort()}, {"progress", left}});
        }
        Do("GuildActionFinishReward", place);
      }
    }
    for (const int row : {1, 2, 3}) {
      Do("GuildActionGetPersonReward", {{"index", row}});
      Do("GuildActionGetTotalReward", {{"index", row}});
    }
    // Bought in this order, so what stands first has first call on his means.
    for (const auto& [shop, sort] : {std::pair(1, 2), {1, 1}, {2, 5}, {2, 6}, {2, 3}, {1, 5}, {1, 3}, {2, 1}}) {
      Do("GuildShopBuyItem", {{"type", shop}, {"groupId", shop}, {"sort", sort}, {"count", 1}});
    }
  }

  // Where monsters follow his best expedition.
  void FightOthers() {
    const auto* monsters = RowOfProgress<WorldhuntmonsterData>(BestRun(player_));
    if (!monsters || !Dares(monsters->rolePowerShow)) return;
    constexpr int kHunt = 20;
    for (const int sort : {1, 2, 3}) {
      if (!Do("ActivityWorldHuntStageFight", {{"tplId", kHunt}, {"sort", sort}})) continue;
      Do("ActivityWorldHuntStageFightComplete",
         {{"tplId", kHunt}, {"isWin", 1}, {"starList", 1}, {"starList", 2}, {"starList", 3}});
    }
    for (const int star : {3, 8}) Do("ActivityWorldHuntGetStarReward", {{"tplId", kHunt}, {"rewardStar", star}});
    // The count is asked for again before each fight. The loop also ends when there are no rivals
    // or the server refuses a step.
    while (Get<BattleArenaGetInfo>().fightcount() > 0) {
      const auto rivals = Get<BattleArenaGetEnemy>();
      if (rivals.enemylist().empty()) break;
      // Picks the rival with the smallest rank number.
      const auto& rival = *std::ranges::min_element(rivals.enemylist(), {}, [](const auto& one) { return one.rank(); });
      if (!Do("BattleArenaChooseEnemy", {{"uid", std::int64_t(rival.user().id())}})) break;
      if (!Do("BattleArenaFight", {{"score", 100 * BestRun(player_).grade}})) break;
      Fought();
    }
    for (const int task : {1, 2}) Do("BattleArenaGetTaskReward", {{"tplId", task}});
    if (Do("ThemeRaceOpenGrade", {{"grade", 0}, {"roleId", 2}})) {
      Do("ThemeRaceStageComplete", {{"isWin", 1}, {"leftTime", 90}});
      if (Do("ThemeRaceFightStage", {{"stageIndex", 1}}))
        Do("ThemeRaceStageComplete", {{"isWin", 1}, {"leftTime", 90}});
    }
    for (const int task : {1, 2}) Do("ThemeRaceGetTaskReward", {{"tplId", task}});
  }

  // ----- What came of it -----

  static std::int64_t Sum(const Flow& flow, int item) {
    std::int64_t sum = 0;
    // An item without an entry sums to 0. The lookup uses find, since [] would insert and cannot
    // be used on a const map.
    if (const auto found = flow.find(item); found != flow.end()) {
      for (const auto& [command, count] : found->second) sum += count;
    }
    return sum;
  }

  void Tell() {
    const Messages::Hero& hero = *FindIn(player_.herolist(), &Messages::Hero::isusing, true);
    const auto levels = [](const auto& list) {
      int sum = 0;
      for (const auto& one : list) sum += int(one.level());
      return sum;
    };
    // The widths match those of the heading in Run, so both have to change together. Fights are
    // those of this day, while coins won and spent are summed over the whole life.
    std::printf("%4d%9d%6d%8d%6d%7d  %-8s%10u%10lld%10lld%7d%7d%7d%7d%7d\n", day_, Guardian(), int(hero.level()),
                int(power_), BestRun(player_).grade, fights_, waits_.c_str(), Held(kCoins),
                static_cast<long long>(Sum(won_, kCoins)), static_cast<long long>(Sum(spent_, kCoins)),
                levels(hero.equipposlist()), levels(player_.servantlist()), int(hero.weapontalentlevel()),
                levels(hero.bodyenhance()), levels(player_.buildlevellist()));
    // Lets each day appear at once even when the output goes to a file or pipe.
    std::fflush(stdout);
  }

  // Each item with its three greatest sources and uses.
  void TellFlow() {
    const auto tell = [&](const char* what, const Flow& flow, int item) {
      std::printf(" %s %lld (", what, static_cast<long long>(Sum(flow, item)));
      const auto found = flow.find(item);
      std::vector<std::pair<std::int64_t, std::string>> parts;
      if (found != flow.end()) {
        for (const auto& [command, count] : found->second) parts.emplace_back(count, command);
      }
      // The count stands first in the pair, so this sorts by amount, the greatest first, and equal
      // amounts by name.
      std::ranges::sort(parts, std::greater());
      // The minimum matters for short lists, which resize would otherwise fill up to three with
      // empty entries.
      parts.resize(std::min<std::size_t>(parts.size(), 3));
      for (const auto& [count, command] : parts)
        std::printf(" %s %lld", command.c_str(), static_cast<long long>(count));
      std::printf(" )");
    };
    // Goes by what was won, so an item that was spent but not won gets no line.
    for (const auto& flow : won_) {
      const auto row = GetConfigDic<ItemData>().Find(flow.first);
      // The temporary string lives until the end of this printf, so its c_str() is still valid
      // there.
      std::printf("%-20s held %u,", row ? std::string(Utility::GetLangValueByLine(row->nameTextPath)).c_str() : "?",
                  Held(flow.first));
      tell("won", won_, flow.first);
      tell("spent", spent_, flow.first);
      std::printf("\n");
    }
  }

  // Both are references, so the caller's habit and stages must outlive the Life.
  const Habit& habit_;
  const std::vector<Stage>& stages_;
  std::uint64_t now_ = kStart;
  Player player_ = NewPlayer(kStart);
  GameRecords own_, world_;
  Players players_{"nowhere"};
  Behaviours behaviours_;
  TemporaryFolder folder_;
  Preferences preferences_;
  // Members are built in the order of declaration: the folder and the preferences have to stand
  // before user_, and user_ before the follower that refers to it.
  UserInfoManager user_{folder_.path, preferences_};
  // Commands of the follower go through Ask too, so what they win and spend is booked like the
  // rest.
  MarkFollower follower_{user_, [this](std::string_view command, const Message& request, Message& reply) {
                           return Ask(command, request, reply);
                         }};

  Flow won_, spent_;
  std::vector<GrownHero> heroes_;
  std::int64_t power_ = 0, strongest_ = 0;
  std::map<int, std::int64_t> lostWith_;  // an expedition, with that Power
  std::map<int, int> survived_;
  std::set<int> floors_;
  std::set<std::string> stuck_;
  std::string waits_;
  std::uint64_t claimedOn_ = 0, trialOn_ = 0;
  // pool_ is flipped before each ten draws, so the first go to 9, the next to 8 and so on, across
  // visits as well.
  int day_ = 0, fights_ = 0, pool_ = 8;
};
}  // namespace

void Live(int days, const Habit& habit, const std::vector<Stage>& stages, const Keep& keep) {
  Life(habit, stages).Run(days, keep);
}

#include <algorithm>
#include <limits>
#include <utility>

#include "base/json.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/marks/themeracetask.h"
#include "config/tables/themeracerank.h"
#include "config/tables/themeraceseason.h"
#include "config/tables/themeracestage.h"
#include "config/tables/themeracesup.h"
#include "config/tables/themeracetask.h"
#include "config/tables/themeracetimeline.h"
#include "net/commands/race.h"
#include "net/messages/race.pb.h"
#include "servers/game/counters.h"
#include "servers/game/races.h"

// Theme races: grades of stages, each of some layers. The reply that tells of them is what the player did there; the
// hero's remains are kept as the client wrote them.

namespace {
using RaceInfo = Messages::ThemeRaceGetInfoResponse;
using ThemeTasks = RaceTasks<ThemeracetaskData, Messages::ThemeRaceGetTaskInfoResponse>;

constexpr int kTimeLine = 1;
constexpr int kFightOpen = 3;                                                                 // RaceSeasonState
constexpr std::uint32_t kOpenFight = 1, kRestartFight = 2, kGoOnFight = 3, kRegainFight = 4;  // ThemeRaceFightState
constexpr std::uint32_t kByItem = 1, kByAdvert = 2;
constexpr std::size_t kSupplies = 2;
constexpr std::uint32_t kScoreOfSecond = 10;

ThemeTasks TasksOfWeek(Caller& caller) {
  return {caller, Marks::ThemeRaceTask, ConfigUtility::GetThemeracetimelineData(kTimeLine)->taskGroup};
}

// The stage under way, and what may be taken there.
struct RaceFight {
  int stage = -1;
  std::vector<int> supplies;
  // Things in the bag when it began. A defeat takes the others, and none where an older record doesn't say.
  int held = std::numeric_limits<int>::max();
  int shown = 0;                      // supplies since the first race
  std::uint64_t pointsOfPlace = 900;  // each place of the residents needs so many more than the next
};
JSON_FIELDS(RaceFight, stage, supplies, held, shown, pointsOfPlace)

void Begin(Caller& caller, int stage, int held) {
  RaceFight& fight = caller.own.Of<RaceFight>();
  fight.stage = stage;
  fight.supplies.clear();
  fight.held = held;
}

RaceInfo& InfoOf(Caller& caller) {
  RaceInfo& info = caller.own.Of<RaceInfo>();
  if (info.raceid() == 0) {
    info.set_raceid(kTimeLine);
    info.set_timestate(kFightOpen);
    info.set_fightcount(std::uint32_t(Int(Arg(ThemeRaceArg::kStartTimesMax))));
    info.set_farstage(-1);
    info.set_fightstage(-1);
    info.set_grademax(-1);
    info.set_buttonstate(kOpenFight);
    info.mutable_myrank();
    for (const std::uint32_t type : {kByItem, kByAdvert}) info.add_revivetimes()->set_type(type);
  }
  const StoredFights fights = Recovered({info.fightcount(), info.refightcountcd()}, caller.now);
  info.set_fightcount(fights.count);
  info.set_refightcountcd(std::uint32_t(fights.next));
  info.set_seasonid(SeasonAt<ThemeraceseasonData>(caller.now));
  info.set_pausetime(std::uint32_t(NextWeekAt(caller.now)));
  return info;
}

bool UseFight(Caller& caller, RaceInfo& info) {
  if (info.fightcount() == 0) return false;
  const StoredFights left = OneUsed({info.fightcount(), info.refightcountcd()}, caller.now);
  info.set_fightcount(left.count);
  info.set_refightcountcd(std::uint32_t(left.next));
  return true;
}

int StagesOf(const RaceInfo& info, int grade) {  // none of a grade that there isn't
  const auto week = GetConfigDic<ThemeracetimelineData>().Find(info.raceid());
  return week ? CellList<int, ','>(week->stageMax)[grade] : 0;
}

std::vector<const ThemeracestageData*> LayersOf(const RaceInfo& info, int stage) {
  const auto week = GetConfigDic<ThemeracetimelineData>().Find(info.raceid());
  const int group = week ? CellList<CellList<int, ','>>(week->stageGroup)[int(info.fightgrade())][stage] : 0;
  std::vector<const ThemeracestageData*> layers;
  for (const ThemeracestageData& layer : GetConfigDic<ThemeracestageData>()) {
    if (layer.groupId == group) layers.push_back(&layer);
  }
  return layers;
}

std::uint64_t BestScore(const RaceInfo& info) {
  std::uint64_t score = 0;
  for (const Messages::ScoreRecord& record : info.scorerecordlist()) score += record.score();
  return score;
}

std::uint32_t RankOf(Caller& caller, const RaceInfo& info) {
  const std::uint64_t pointsOfPlace = caller.own.Of<RaceFight>().pointsOfPlace;
  const std::uint64_t score = BestScore(info);
  if (score == 0) return 0;
  const auto others = std::uint32_t(caller.players.Residents().size());
  std::uint32_t rank = others + 1;
  for (std::uint32_t place = others; place > 0 && score > (others + 1 - place) * pointsOfPlace; --place) rank = place;
  return rank;
}

void TellRanks(Caller& caller, ThemeRaceGetInfoResponse& reply) {
  const Messages::Rank own =
      RankEntry(caller.players.InfoOf(caller.id, caller.now), caller.player, RankOf(caller, reply), BestScore(reply));
  *reply.mutable_myrank() = own;
  std::uint32_t place = 0;
  const auto others = std::uint32_t(caller.players.Residents().size());
  for (const auto& [id, resident] : caller.players.Residents()) {
    ++place;
    if (place == own.rank()) *reply.add_ranklist() = own;
    *reply.add_ranklist() = RankEntry(caller.players.InfoOf(id, caller.now), resident,
                                      place + (own.rank() != 0 && place >= own.rank() ? 1 : 0),
                                      (others + 1 - place) * caller.own.Of<RaceFight>().pointsOfPlace);
  }
  if (own.rank() > others) *reply.add_ranklist() = own;
}

// How often the grade allows to come back, by item and by advert.
std::array<int, 2> RevivesOf(const RaceInfo& info) {
  const auto week = GetConfigDic<ThemeracetimelineData>().Find(info.raceid());
  return week ? PairList(week->stageReTimes)[int(info.fightgrade())] : std::array<int, 2>{};
}

// The score on a stage of the grade that is run; 0 at its first victory.
Messages::ScoreRecord& BestOf(RaceInfo& info, std::uint32_t stage) {
  const auto grade = std::uint32_t(info.fightgrade());
  for (Messages::ScoreRecord& record : *info.mutable_scorerecordlist()) {
    if (record.grade() == grade && record.stage() == stage) return record;
  }
  Messages::ScoreRecord& first = *info.add_scorerecordlist();
  first.set_grade(grade);
  first.set_stage(stage);
  return first;
}

// The next one is open then, and this one can be run again.
void FinishGrade(RaceInfo& info) {
  info.set_grademax(std::max(info.grademax(), info.fightgrade()));
  info.clear_themeraceplayer();
  info.set_buttonstate(kRestartFight);
  info.set_farstage(-1);
}

// The next ones of the list, so that all are seen in turn. Behind the last layer there is nobody to use them.
void Offer(Caller& caller, google::protobuf::RepeatedField<std::uint32_t>& offered) {
  const RaceInfo& info = caller.own.Of<RaceInfo>();
  RaceFight& fight = caller.own.Of<RaceFight>();
  fight.supplies.clear();
  if (info.fightlayer() >= LayersOf(info, fight.stage).size()) return;
  std::vector<int> ids;
  for (const ThemeracesupData& row : GetConfigDic<ThemeracesupData>()) ids.push_back(row.id);
  for (std::size_t i = 0; i < std::min(kSupplies, ids.size()); ++i) {
    fight.supplies.push_back(ids[std::size_t(fight.shown++) % ids.size()]);
    offered.Add(std::uint32_t(fight.supplies.back()));
  }
}

// A supply as entries of the bag: one for all spells of "1,2", else one for each "position,preset".
std::vector<Messages::ThemeRaceBag> BagItemsOf(const ThemeracesupData& row) {
  constexpr int kSpells = 6;
  std::vector<Messages::ThemeRaceBag> items;
  if (row.type == kSpells) {
    const IntList spells(row.typeArg);
    items.emplace_back().mutable_tplid()->Assign(spells.begin(), spells.end());
  } else {
    for (const auto& [position, preset] : PairList(row.typeArg)) {
      Messages::ThemeRaceBag& item = items.emplace_back();
      item.add_paramlist(std::uint32_t(position));
      item.add_tplid(std::uint32_t(preset));
    }
  }
  for (Messages::ThemeRaceBag& item : items) item.set_type(std::uint32_t(row.type));
  return items;
}
}  // namespace

static const Feature themeRace([](Behaviours& on) {
  on.Command<ThemeRaceGetInfo>([](Caller& caller, const ThemeRaceGetInfoRequest&, ThemeRaceGetInfoResponse& reply) {
    reply = InfoOf(caller);
    // A stage that was left in its midst can be regained.
    if (caller.own.Of<RaceFight>().stage >= 0 && reply.fightlayer() > 1) reply.set_buttonstate(kRegainFight);
    TellRanks(caller, reply);
    return SUCCESSED;
  });

  // A new race with one of its roles.
  on.Command<ThemeRaceOpenGrade>(
      [](Caller& caller, const ThemeRaceOpenGradeRequest& request, ThemeRaceOpenGradeResponse& reply) {
        RaceInfo& info = InfoOf(caller);
        const bool isReached = std::int64_t{request.grade()} <= info.grademax() + 1;
        if (!isReached || StagesOf(info, int(request.grade())) == 0) return ERR_THEME_RACE_GRADE;
        if (!UseFight(caller, info)) return ERR_THEME_RACE_STAGE_FIGHT_COUNT;
        info.set_fightgrade(int(request.grade()));
        info.set_gradeindex(request.grade());
        info.set_farstage(-1);
        info.set_fightstage(0);
        info.set_fightlayer(1);
        info.set_costtime(0);
        info.clear_fightparam();
        info.set_buttonstate(kGoOnFight);
        info.clear_themeraceplayer();
        info.mutable_themeraceplayer()->set_roleid(request.roleid());
        for (Messages::ReviveTimes& revives : *info.mutable_revivetimes()) revives.set_count(0);
        Begin(caller, 0, 0);
        Offer(caller, *reply.mutable_suplist());
        return SUCCESSED;
      });

  on.Command<ThemeRaceFightStage>(
      [](Caller& caller, const ThemeRaceFightStageRequest& request, ThemeRaceFightStageResponse& reply) {
        RaceInfo& info = InfoOf(caller);
        if (!info.has_themeraceplayer()) return ERR_THEME_RACE_GRADE_NOT_OPEN;
        if (int(request.stageindex()) > info.farstage() + 1) return ERR_THEME_RACE_STAGE_INDEX;
        if (!UseFight(caller, info)) return ERR_THEME_RACE_STAGE_FIGHT_COUNT;
        info.set_fightstage(int(request.stageindex()));
        info.set_fightlayer(1);
        info.set_costtime(0);
        Begin(caller, int(request.stageindex()), info.themeraceplayer().bagitem_size());
        Offer(caller, *reply.mutable_suplist());
        reply.set_fightparam(info.fightparam());
        return SUCCESSED;
      });

  // The player goes on into the next layer.
  on.Command<ThemeStageDumpLayer>(
      [](Caller& caller, const ThemeStageDumpLayerRequest& request, ThemeStageDumpLayerResponse& reply) {
        RaceInfo& info = InfoOf(caller);
        const bool isRegained = request.layer() == info.fightlayer();
        if (caller.own.Of<RaceFight>().stage < 0 || (!isRegained && request.layer() != info.fightlayer() + 1)) {
          return ERR_THEME_RACE_STAGE_LAYER;
        }
        info.set_fightlayer(request.layer());
        info.set_costtime(request.costtime());
        info.set_fightparam(request.fightparam());
        Offer(caller, *reply.mutable_suplist());
        return SUCCESSED;
      });
  on.Command<ThemeStageDumpLayerSup>(
      [](Caller& caller, const ThemeStageDumpLayerSupRequest& request, ThemeStageDumpLayerSupResponse& reply) {
        auto& supplies = caller.own.Of<RaceFight>().supplies;
        if (supplies.empty()) return ERR_THEME_RACE_NOT_SUP_LAYER;
        const auto row = GetConfigDic<ThemeracesupData>().Find(int(request.choose()));
        if (!row || std::ranges::find(supplies, row->id) == supplies.end()) return ERR_THEME_RACE_CHOOSE_SUP_ID;
        supplies.clear();
        for (const Messages::ThemeRaceBag& item : BagItemsOf(*row)) {
          *reply.add_bagitem() = *InfoOf(caller).mutable_themeraceplayer()->add_bagitem() = item;
        }
        return SUCCESSED;
      });

  on.Command<ThemeRaceRevive>([](Caller& caller, const ThemeRaceReviveRequest& request, ThemeRaceReviveResponse&) {
    RaceInfo& info = InfoOf(caller);
    auto* revives = FindIn(*info.mutable_revivetimes(), &Messages::ReviveTimes::type, request.type());
    if (!revives) return ERR_THEME_RACE_RE_TYPE;
    const auto [byItem, byAdvert] = RevivesOf(info);
    if (int(revives->count()) >= (request.type() == kByItem ? byItem : byAdvert)) return ERR_THEME_RACE_RE_COUNT;
    if (request.type() == kByItem && !PayRevival(caller.player)) return ERR_ITEM_INSUFFICIENT;
    revives->set_count(revives->count() + 1);
    return SUCCESSED;
  });

  on.Command<ThemeRaceStageComplete>(
      [](Caller& caller, const ThemeRaceStageCompleteRequest& request, ThemeRaceStageCompleteResponse& reply) {
        RaceInfo& info = InfoOf(caller);
        const int stage = std::exchange(caller.own.Of<RaceFight>().stage, -1);
        if (stage < 0) return ERR_THEME_RACE_STAGE_INDEX;  // each stage is counted once
        info.set_fightstage(-1);
        info.set_fightlayer(1);
        if (request.iswin()) {
          info.set_farstage(std::max(info.farstage(), stage));
          info.set_fightparam(request.fightparam());
          Messages::ScoreRecord& best = BestOf(info, std::uint32_t(stage));
          reply.set_score(request.lefttime() * kScoreOfSecond);
          reply.set_isnewrecord(reply.score() > best.score());
          best.set_score(std::max(best.score(), reply.score()));
          if (stage + 1 >= StagesOf(info, info.fightgrade())) FinishGrade(info);
          Count(caller, TaskCondition::RaceStages);
          for (const ThemeracestageData* layer : LayersOf(info, stage)) CountVictoryOn(caller, layer->mapId);
          TasksOfWeek(caller).RenewTip();
        } else {
          auto& bag = *info.mutable_themeraceplayer()->mutable_bagitem();
          const int held = std::min(caller.own.Of<RaceFight>().held, bag.size());
          bag.DeleteSubrange(held, bag.size() - held);
        }
        reply.set_rank(RankOf(caller, info));
        *reply.mutable_scorerecordlist() = info.scorerecordlist();
        return SUCCESSED;
      });

  on.Command<ThemeRaceGiveUp>([](Caller& caller, const ThemeRaceGiveUpRequest&, ThemeRaceGiveUpResponse&) {
    RaceInfo& info = InfoOf(caller);
    info.clear_themeraceplayer();
    info.set_buttonstate(kOpenFight);
    info.set_farstage(-1);
    info.set_fightstage(-1);
    Begin(caller, -1, 0);
    return SUCCESSED;
  });

  on.Command<ThemeRaceGetTaskInfo>(
      [](Caller& caller, const ThemeRaceGetTaskInfoRequest&, ThemeRaceGetTaskInfoResponse& reply) {
        TasksOfWeek(caller).Tell(reply);
        return SUCCESSED;
      });
  on.Command<ThemeRaceGetTaskReward>(
      [](Caller& caller, const ThemeRaceGetTaskRewardRequest& request, ThemeRaceGetTaskRewardResponse& reply) {
        return TasksOfWeek(caller).Claim(int(request.tplid()), *reply.mutable_reward());
      });
  on.NewWeek([](Caller& caller) {  // the scores of the last one are paid for, and all begin anew
    caller.own.Of<Messages::ThemeRaceGetTaskInfoResponse>().Clear();
    SetTip(caller.player, Marks::ThemeRaceTask, false);
    RaceInfo& info = caller.own.Of<RaceInfo>();
    const int ranks = ConfigUtility::GetThemeracetimelineData(kTimeLine)->rankGroup;
    RewardPlace<ThemeracerankData>(caller, ranks, RankOf(caller, info));
    constexpr std::uint64_t kTrained = 110;  // per cent of the player's own score: the first of them in the next week
    std::uint64_t& points = caller.own.Of<RaceFight>().pointsOfPlace;
    points = std::max(points, BestScore(info) * kTrained / 100 / caller.players.Residents().size());
    info.clear_scorerecordlist();
    if (info.buttonstate() == kRestartFight) info.set_buttonstate(kOpenFight);
  });
});

#include "player/models/trial_info.h"

#include <algorithm>
#include <iterator>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/dailytrial.h"
#include "config/tables/vip.h"
#include "core/common/time_manager.h"
#include "net/messages/session.pb.h"

namespace {
template <class Records>
std::vector<std::int32_t> Ints(const Records& records) {
  return {records.begin(), records.end()};
}

// The value of the last record of a map, since the server may list one twice.
template <class List>
auto LastOf(const List& list, std::uint32_t mapIndex) {
  const typename List::value_type* last = nullptr;
  for (const auto& record : list) {
    if (record.mapindex() == mapIndex) last = &record;
  }
  return last;
}

int KeyTrialTimes(std::uint32_t vipLevel) {
  const auto vip = GetConfigDic<VipData>().Find(static_cast<int>(vipLevel));
  return (vip ? vip->keyTrialTimes : 0) + Int(Arg(GameArg::kKeyTrialFreeTimes));
}

TrialInfo::DailyStar Stars(const Messages::DailyTrialStar& record) {
  return {record.subtype(), record.level(), {record.starlist().begin(), record.starlist().end()}};
}
}  // namespace

TrialStruct::TrialStruct(const Messages::TrialCommon& record)
    : subType(static_cast<int>(record.subtype())),
      tplId(static_cast<int>(record.tplid())),
      curMapId(static_cast<int>(record.curindex())),
      trialOpenTime(TimeManager::Instance().GetTime(static_cast<std::int64_t>(record.starttime()))),
      energy(static_cast<int>(record.energy())),
      repeatFightNum(static_cast<int>(record.rebattletimes())),
      buffIds(Ints(record.bufflist())),
      hasRewardScore(Ints(record.hasrankrewardlist())),
      eventIds(Ints(record.eventidlist())) {
  for (const Messages::TrialMap& map : record.mapinfo()) {
    const auto* score = LastOf(record.scorelist(), map.index());
    const auto* win = LastOf(record.wininfolist(), map.index());
    TrialMap& info = trialMapInfos.emplace_back();
    info.mapId = static_cast<int>(map.index());
    info.mapTplId = static_cast<int>(map.id());
    info.mapBuffIds = Ints(map.bufflist());
    info.isSupply = map.issupplystage();
    info.hasPass = score;
    info.hasSupply = score || (info.mapId == curMapId && !record.issupplyopen());
    info.hasWin = win && win->iswin();
    info.score = score ? static_cast<int>(score->score()) : 0;
    info.type = static_cast<MonsterType>(map.type());
  }
  std::ranges::stable_sort(trialMapInfos, {}, &TrialMap::mapId);
}

int TrialStruct::maxTrialMapId() const { return trialMapInfos.empty() ? 1 : std::max(trialMapInfos.back().mapId, 1); }

int TrialStruct::TotalScore() const {
  int total = 0;
  for (const TrialMap& map : trialMapInfos) total += map.score;
  return total;
}

TrialInfo::TrialInfo() = default;
TrialInfo::TrialInfo(TrialInfo&&) noexcept = default;
TrialInfo& TrialInfo::operator=(TrialInfo&&) noexcept = default;
TrialInfo::~TrialInfo() = default;

TrialInfo::TrialInfo(const Messages::EnterPlaceResponse& login) {
  for (const Messages::DailyTrialCount& entered : login.dailycountinfo()) {
    const int id = static_cast<int>(entered.subtype());
    const auto row = GetConfigDic<DailytrialData>().Find(id);
    dailyTimes_[id] = (row ? row->defaultTimes : 0) - static_cast<int>(entered.curcount());
  }
  const int usedKeys = login.keytrialcount().empty() ? 0 : static_cast<int>(login.keytrialcount(0).count());
  propTrialFreeTimes = KeyTrialTimes(login.viplevel()) - usedKeys;
  if (login.rogueinfo().isstartrogue()) {
    rogueEnterData = std::make_unique<Messages::RogueEnterPlace>(login.rogueinfo());
  }
  std::ranges::transform(login.dailytrialstarlist(), std::back_inserter(dailyTrialStars), Stars);

  constexpr std::uint32_t kMainRogue = 1;
  mainRogueAdSweepCount = Int(Arg(MainRogueArg::kAdvertSweeps));
  const auto swept = std::ranges::find(login.adsweeplist(), kMainRogue, &Messages::ADSweep::type);
  if (swept != login.adsweeplist().end()) mainRogueAdSweepCount -= static_cast<int>(swept->count());
}

void TrialInfo::Update(const Messages::PlayerAttrUpdate& update) {
  const std::size_t known = dailyTrialStars.size();
  for (const Messages::DailyTrialStar& record : update.dailytrialstarlist()) {
    const auto isSame = [&](const DailyStar& stars) {
      return stars.level == record.level() && stars.subType == record.subtype();
    };
    const auto end = dailyTrialStars.begin() + std::ptrdiff_t(known);
    const auto held = std::find_if(dailyTrialStars.begin(), end, isSame);
    if (held != end) {
      *held = Stars(record);
    } else {
      dailyTrialStars.push_back(Stars(record));
    }
  }
}

void TrialInfo::TrialOpen(const Trials& trials) {
  for (const Messages::Trial& trial : trials) TrialOpen(static_cast<TrialType>(trial.type()), trial.trialinfolist());
}

void TrialInfo::TrialOpen(TrialType type, const Records& records) {
  std::vector<TrialStruct>& known = records_[type];
  if (type == TrialType::Main) known.clear();
  for (const Messages::TrialCommon& record : records) {
    TrialStruct trial(record);
    const auto old = std::ranges::find(known, trial.subType, &TrialStruct::subType);
    if (old != known.end()) known.erase(old);
    known.push_back(std::move(trial));
  }
}

TrialStruct* TrialInfo::GetTrialStruct(TrialType type, int subType) {
  std::vector<TrialStruct>& known = records_[type];
  const auto found = subType == -1 ? known.begin() : std::ranges::find(known, subType, &TrialStruct::subType);
  return found == known.end() ? nullptr : &*found;
}

void TrialInfo::SettleTrial(TrialType type, int subType) {
  std::vector<TrialStruct>& known = records_[type];
  if (const TrialStruct* trial = GetTrialStruct(type, subType)) known.erase(known.begin() + (trial - known.data()));
}

int TrialInfo::GetTotalScore(TrialType type, int subType) {
  const TrialStruct* trial = GetTrialStruct(type, subType);
  return trial ? trial->TotalScore() : 0;
}

int TrialInfo::GetDailyTrialTime(int dailyTrial) const {
  const auto found = dailyTimes_.find(dailyTrial);
  return found == dailyTimes_.end() ? 0 : found->second;
}

bool TrialInfo::RefreshDay(std::uint32_t vipLevel) {
  for (const DailytrialData& row : GetConfigDic<DailytrialData>()) {
    int& times = dailyTimes_.try_emplace(row.id, row.defaultTimes).first->second;
    times = std::max(times, row.defaultTimes);  // bought entries stay
  }
  mainRogueAdSweepCount = Int(Arg(MainRogueArg::kAdvertSweeps));
  if (TimeManager::Instance().GetCurWeekOfDay() != CellList<int>(Arg(GameArg::kKeyTrialResetDay))[0]) return false;
  propTrialFreeTimes = KeyTrialTimes(vipLevel);
  return true;
}

const std::vector<std::uint32_t>& TrialInfo::StarsOf(std::uint32_t group, std::uint32_t grade) const {
  static const std::vector<std::uint32_t> kNone;
  const auto found = std::ranges::find_if(
      dailyTrialStars, [&](const DailyStar& stars) { return stars.subType == group && stars.level == grade; });
  return found == dailyTrialStars.end() ? kNone : found->starList;
}

int TrialInfo::AdSweepsLeft(std::uint32_t vipLevel) const {
  const auto vip = GetConfigDic<VipData>().Find(static_cast<int>(vipLevel));
  return mainRogueAdSweepCount + (vip ? vip->rushTimes : 0);
}

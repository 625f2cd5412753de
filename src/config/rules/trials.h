#pragma once
#include "config/cells.h"
#include "config/config_manager.h"
#include "config/tables/dailytrial.h"
#include "config/tables/dailytrialgroup.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/keytrial.h"
#include "config/tables/vip.h"

// Daily and key trials in the tables, as client and server read them.

// The number that a cell "1,3|2,5" gives for an id.
inline int NumberFor(std::string_view cell, int id, int otherwise) {
  for (const auto& [named, number] : PairList(cell)) {
    if (named == id) return number;
  }
  return otherwise;
}

// The highest grade of a daily trial that a guardian level allows.
inline int DailyGradeLimit(int guardianLevel, int dailyTrial) {
  const auto row = GetConfigDic<GuardianlevelData>().Find(guardianLevel);
  return NumberFor(row ? row->dailyTrialLimit : std::string_view(), dailyTrial, 1);
}

inline bool IsOpenOn(const DailytrialData& trial, int weekday) { return IntList(trial.openDay).Contains(weekday); }
inline bool IsUnlimited(const DailytrialData& trial) { return trial.defaultTimes == -1; }

// How many entries can be bought a day.
inline int DailyPurchases(const DailytrialData& trial, int vipLevel) {
  const auto vip = GetConfigDic<VipData>().Find(vipLevel);
  return trial.timesAddLimit + NumberFor(vip ? vip->dailyTrialTimes : std::string_view(), trial.id, 0);
}

// What a stage is swept for: the first ticket of which there are enough; the last, where there is none.
template <class Stage, class Has>
ItemCount SweepTicket(const Stage& stage, Has has) {
  ItemCount ticket;
  for (const ItemCount& price : ItemList(stage.rushCost)) {
    ticket = price;
    if (has(price)) break;
  }
  return ticket;
}

// The stage of the expeditions that a key trial waits for.
inline MainLine NeededRun(const KeytrialData& stage) {
  return {stage.mainRogueLimit / 1000, stage.mainRogueLimit % 1000};
}

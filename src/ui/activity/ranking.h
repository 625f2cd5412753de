#pragma once
#include "core/common/date_time.h"
#include "ui/parts/player_row.h"
#include "ui/parts/podium.h"

// The ranking of an activity that was asked for last: the first three as they look, all in a list, and the player.
void ShowRanking(Podium& podium, RowList<RankRow>& ranks, RankRow& own);

// First until the ranking is settled, then until its activity is gone.
std::string RankingTimeText(DateTime settled, DateTime gone);

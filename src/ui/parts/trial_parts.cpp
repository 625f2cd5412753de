#include "ui/parts/trial_parts.h"

#include <algorithm>

#include "config/tables/item.h"
#include "config/tables/trialmapscoregroup.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "config/texts/team.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/room/room_client.h"
#include "ui/parts/clock_text.h"

REGISTER_COMPONENT(StarGoals);

std::string ItemName(int item) {
  const auto row = ConfigUtility::GetItemData(item);
  return row ? std::string(Utility::GetLangValueByLine(row->nameTextPath)) : std::string();
}

std::string HeadingOf(const MapData& map) {
  return Format("{0}-{1}", Utility::GetLangValueByLine(map.number), Utility::GetLangValueByLine(map.name));
}

bool FightsAlone(const TeamGoalData& goal, std::string mapName) {
  RoomClient& rooms = RoomClient::Instance();
  if (!rooms.InRoom()) return true;
  if (rooms.CurrentRoom()->players.size() == 1) {
    rooms.LeaveRoom();
    return true;
  }
  if (rooms.IsMaster()) {
    TeamRoom::Instance().goal.CheckFight(goal, std::move(mapName));
  } else {
    ScreenManager::Instance().ShowTip(Lang::Team::MasterOnly.Get());
  }
  return false;
}

void StarGoals::OnCreate() {
  UiPart::OnCreate();
  card.GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) {
    if (onClick) onClick();
  };
}

template <class Fill>
void StarGoals::ForEachGoal(int scoreGroup, Fill fill) {
  for (Text& text : texts) text.Set({});
  for (const TrialmapscoregroupData& row : GetConfigDic<TrialmapscoregroupData>()) {
    if (row.groupId == scoreGroup && row.sort >= 1 && row.sort <= int(std::size(texts))) fill(row, row.sort - 1);
  }
}

void StarGoals::Show(int scoreGroup, const std::vector<std::uint32_t>& won) {
  clock.Hide();
  for (std::uint32_t i = 0; i < std::size(stars); ++i) {
    const bool isWon = std::ranges::find(won, i + 1) != won.end();
    stars[i].Set(GetApp().assets.LoadSprite(isWon ? "Ui|star" : "Ui|starOff"));
  }
  ForEachGoal(scoreGroup, [this](const TrialmapscoregroupData& row, int i) {
    texts[i].Set(Utility::GetLangValueByLine(row.scoreText));
  });
}

void StarGoals::ShowScore(int scoreGroup, int score, int seconds) {
  time.Set(ClockText(seconds));
  label.Set(Format("{0} {1}", Lang::Chapter::MapScore.Get(), score));
  ForEachGoal(scoreGroup, [this](const TrialmapscoregroupData& row, int i) {
    stars[i].Set(GetApp().assets.LoadSprite(row.scoreIcon));
    texts[i].Set(Format("{0}  +{1}", Utility::GetLangValueByLine(row.scoreText), row.score));
  });
}

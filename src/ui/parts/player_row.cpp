#include "ui/parts/player_row.h"

#include "config/texts/activity.h"
#include "config/texts/friend.h"
#include "core/common/screens/friendinfopopview.h"
#include "core/common/time_manager.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"

REGISTER_COMPONENT(PlayerRow);
REGISTER_COMPONENT(RankRow);

std::string LastSeenText(const UserInfo& user) {
  if (user.offlineTime == 0) return Lang::Friend::Online;
  const TimeManager& clock = TimeManager::Instance();
  const TimeSpan since = clock.GetDateTime() - clock.GetTime(static_cast<std::int64_t>(user.offlineTime));
  if (since.Days() >= 30) return Lang::Friend::SeenLongAgo;
  if (since.Days() >= 1) return Format(Lang::Friend::SeenDaysAgo.Get(), since.Days());
  if (since.Hours() >= 1) return Format(Lang::Friend::SeenHoursAgo.Get(), since.Hours());
  if (since.Minutes() >= 1) return Format(Lang::Friend::SeenMinutesAgo.Get(), since.Minutes());
  return Format(Lang::Friend::SeenSecondsAgo.Get(), std::max(since.Seconds(), 0));  // the clocks may differ a little
}

void ShowPlayerInfo(const UserInfo& user) { OpenScreen(Screens::FriendInfoPopView{.user = &user}); }

void PlayerRow::Show(Data data) {
  data_ = std::move(data);
  const UserInfo& user = data_.user;
  const bool isOnline = user.offlineTime == 0;
  head.Set(user, data_.onHead ? data_.onHead : data_.onClick);
  card.GetObject().Get<ImageWidget>()->sprite =
      GetApp().assets.LoadSprite(data_.isChosen ? "Ui|cardChosen" : "Ui|card");
  mark.Show(data_.isMarked);
  name.Set(user.name);
  online->color = isOnline ? UiConfig::kGain : Kit::kQuiet;
  state.Set(data_.state.empty() ? LastSeenText(user) : data_.state);
  head.GetObject().GetOrAdd<CanvasGroup>().alpha = isOnline ? 1 : 0.6f;
  // The name has what head and buttons leave.
  constexpr float kBegin = 156;
  const float end = data_.second.onClick ? 456 : data_.first.onClick ? 240 : 24;
  name.GetObject().area = {{0, 0.5f}, {1, 0.5f}, {0, 0.5f}, {kBegin, 24}, {-kBegin - end, 46}};
  for (const auto& [button, action] : {std::pair(&first, &data_.first), std::pair(&second, &data_.second)}) {
    button->Show(bool(action->onClick));
    button->SetText(action->text);
  }
}

void PlayerRow::PressRow() {
  if (data_.onClick) data_.onClick(data_.user);
}

void RankRow::Show(std::uint32_t place, const UserInfo& user, std::string_view text, std::string_view more) {
  constexpr float kLift = 18;  // of the name, for a note
  const bool hasMedal = place >= 1 && place <= 3;
  medal.Show(hasMedal);
  if (hasMedal) medal.Set(GetApp().assets.LoadSprite("Ranks|medal" + std::to_string(place)));
  rank.Show(place > 3);
  rank.Set(std::to_string(place));
  if (place == 0) more = Lang::Activity::NotRanked.Get();
  head.Set(user);
  name.Set(user.name);
  name.GetObject().area.position.y = more.empty() ? 0 : kLift;
  note.Set(more);
  value.Set(text);
  // Both lines have what the value leaves.
  constexpr float kBegin = 254, kGap = 44;
  const float end = value->PreferredSize(0).x + kGap;
  for (Object* line : {&name.GetObject(), &note.GetObject()}) {
    line->area.position.x = (kBegin - end) / 2;
    line->area.size.x = -kBegin - end;
  }
  const bool isOwn = user.id == User().playerInfo.id;
  card.Set(GetApp().assets.LoadSprite(isOwn ? "Ui|cardChosen" : "Ui|card"));
}

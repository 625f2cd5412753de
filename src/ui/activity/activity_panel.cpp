#include "ui/activity/activity_panel.h"

#include "config/cells.h"
#include "config/text_reference.h"
#include "config/texts/activity.h"
#include "core/common/time_manager.h"
#include "engine/app.h"
#include "ui/activity/activity_hub.h"
#include "ui/parts/time_left.h"

DateTime ActivityPanel::EndTime() const {
  const ActivitySource* activity = Source();
  return activity ? activity->endTime : kNoEnd;
}

void ActivityPanel::UpdateHubOf(int activity) {
  const auto row = GetConfigDic<ActivityData>().Find(activity);
  const HubKind* hub = row ? HubOf(static_cast<ActivityType>(row->UiType)) : nullptr;
  if (hub) MessageManager::Instance().Dispatch(hub->update);
}

std::string ActivityTimeText(TimeSpan left) {
  constexpr TimeLeftRow kRows[] = {{TimeSpan::Of(100, 0, 0, 0), Lang::Activity::TimeLong},
                                   {kDay, Lang::Activity::TimeDaysHours},
                                   {kHour, Lang::Activity::TimeHoursMinutes},
                                   {kMinute, Lang::Activity::TimeMinutesSeconds},
                                   {kSecond, Lang::Activity::TimeSeconds}};
  return TimeLeftText(left, kRows);
}

void ActivityBanner::Show(const ActivityData& row, std::string_view titleText, std::string_view infoText) {
  picture.Set(GetApp().assets.LoadSprite(row.bigPic));
  picture.Widget::Show(!row.bigPic.empty() && row.bgDragonBone.empty());
  ShowMoving(row.bgDragonBone, row.bgDragonBonePos);
  gift.Widget::Show(!row.bgItemIcon.empty());
  if (gift.Shown()) gift.Set(row.bgItemIcon, row.bgItemIconPos);
  std::string_view pictures = row.picTextPath;
  words.Widget::Show(!pictures.empty());
  title.Widget::Show(pictures.empty());
  if (words.Shown()) words.Set(GetApp().assets.LoadSprite(Utility::GetLangValueByLine(NextPart(pictures, '&'))));
  title.Set(Utility::GetLangValueByLine(titleText));
  info.Set(Utility::GetLangValueByLine(infoText));
}

void ActivityBanner::ShowMoving(std::string_view path, std::string_view place) {
  if (std::exchange(moves_, path) == path) return;
  moving.GetObject().DestroyChildren();
  if (path.empty()) return;
  const auto [position, scale] = ReadPicturePlace(place);
  Object& object = GetApp().scenes.Instantiate(path, &moving.GetObject());
  object.area.position = {float(position[0]), float(position[1])};
  object.scale = {float(scale[0]), float(scale[1]), 1};
}

void ActivityBanner::ShowTime(std::string_view text) {
  time.Set(text);
  for (Widget* part : std::initializer_list<Widget*>{&timePlate, &time}) part->Show(!text.empty());
}
REGISTER_COMPONENT(ActivityBanner);

void BannerPanel::OnCreate() {
  ActivityPanel::OnCreate();
  banner.GetObject().area = {{0, 1}, {1, 1}, {0.5f, 1}, {0, 0}, {0, ActivityBanner::kHeight}};
}

void BannerPanel::ShowBanner(std::string_view titleText, std::string_view infoText) {
  banner->Show(Row(), titleText, infoText);
  ShowTime();
}

std::string BannerPanel::TimeText() const {
  const TimeSpan left = TimeManager::Instance().GetLeftTimeSpan(EndTime());
  return EndTime() == kNoEnd || left <= TimeSpan() ? std::string() : ActivityTimeText(left);
}

std::string BannerPanel::TimeTextOrZero() const {
  const std::string text = BannerPanel::TimeText();
  return text.empty() ? std::string(kTimeIsOver) : text;
}

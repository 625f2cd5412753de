#include "session/servant_walk.h"

#include "base/log.h"
#include "config/cells.h"
#include "config/tables/herowalkline.h"
#include "engine/app.h"
#include "engine/clip.h"

namespace {
constexpr float kClipSpeed = 0.5f;  // they have time
constexpr float kNear = 0.1f;
}  // namespace

REGISTER_COMPONENT(ServantRoleWalkCtrl);

void ServantRoleWalkCtrl::InitData(int walkLineId, const std::function<const Vec2f*(int)>& pointOf) {
  const auto line = GetConfigDic<HerowalklineData>().Find(walkLineId);
  if (!line) return Log::Error("Not found walk line ID: {0}", walkLineId);
  speed_ = line->speed;
  for (const auto& [point, seconds] : CellList<std::array<double, 2>>(line->point)) {
    if (const Vec2f* place = pointOf(int(point))) stops_.push_back({*place, float(seconds)});
  }
  if (stops_.empty()) return Log::Error("The walk line {0} leads nowhere.", walkLineId);
  GetObject().SetLocalPosition(stops_.front().place);
  if (const auto clips = Get<ClipPlayer>()) clips->SetSpeed("move", kClipSpeed);
}

void ServantRoleWalkCtrl::Show(std::string_view clip) {
  const auto clips = Get<ClipPlayer>();
  if (clips && !clips->IsPlaying(clip)) clips->Play(clip);
}

void ServantRoleWalkCtrl::OnFrame() {
  if (!isWalking_) return;
  const float seconds = GetApp().clock.delta;
  const Stop& stop = stops_[next_];
  const Vec2f place = GetObject().LocalPosition().Flat(), way = stop.place - place;
  if (way.Length() > kNear) {
    Show("move");
    GetObject().SetLocalPosition(place + way * std::min(1.f, speed_ * seconds / way.Length()));
    GetObject().angles.y = way.x < 0 ? 180 : 0;
    return;
  }
  Show("stand");
  rested_ += seconds;
  if (rested_ < stop.staySeconds) return;
  rested_ = 0;
  next_ = (next_ + 1) % stops_.size();
}

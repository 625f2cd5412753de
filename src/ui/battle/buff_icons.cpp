#include "ui/battle/buff_icons.h"

#include <algorithm>

#include "battle/buff/base_behaviour.h"
#include "battle/entity/components/buff_mgr.h"
#include "config/tables/battlebufficon.h"
#include "engine/app.h"
#include "engine/ui/kit.h"

REGISTER_COMPONENT(BuffIcons);

void BuffIcons::Show(const BuffMgr& buffs, int frame) {
  constexpr Color kGood = Color::Hex(0x7fe08a), kBad = Color::Hex(0xff6b6b);
  constexpr int kDebuff = 2;
  int shown = 0;
  for (const auto& buff : buffs.buffs()) {
    const auto row = GetConfigDic<BattlebufficonData>().Find(buff->curUnitData().behaviourBattleIcon());
    if (!row || buff->IsEnd() || shown == kMost) continue;
    Icon& icon = At(shown++);
    if (std::exchange(icon.buff, buff->uid()) != buff->uid()) {
      icon.picture->sprite = GetApp().assets.LoadSprite(row->iconPath);
      icon.left->color = row->type == kDebuff ? kBad : kGood;
      icon.object->scale = {1.5f, 1.5f, 1};
      GetApp().tweens.Play(ScaleTo(*icon.object, {1, 1, 1}, 0.2f));
    }
    const int time = buff->GetBuffLifeTime();
    icon.left->share = time > 0 ? 1 - std::min(float(frame - buff->startTime()) / float(time), 1.0f) : 1;
    icon.stacks->text = buff->stackTimes() > 1 ? std::to_string(buff->stackTimes()) : "";
    icon.object->SetActive(true);
  }
  for (size_t i = size_t(shown); i < icons_.size(); ++i) {
    icons_[i].object->SetActive(false);
    icons_[i].buff = -1;
  }
}

BuffIcons::Icon& BuffIcons::At(int place) {
  if (place < int(icons_.size())) return icons_[size_t(place)];
  const float size = GetObject().Size().y;
  const Vec2f middle{size / 2 + float(place) * (size + 8), 0};
  Object& object =
      Kit::AddDrawing(GetObject(), "Buff", "disc", {{0, 0.5f}, {0, 0.5f}, {0.5f, 0.5f}, middle, {size, size}});
  Object& picture = Kit::AddDrawing(object, "Icon", {}, Area::Fill(size * 0.16f));
  Object& left = object.NewChild("Left");
  left.area = Area::Fill();
  left.Add<RingWidget>().breadth = 0.16f;
  Object& stacks = Kit::AddText(object, "Stacks", "", 22);
  stacks.area = Area::At({1, 0}, {6, -6}, {size / 2, size / 2});
  stacks.Get<TextWidget>()->style.outline = 3;
  return icons_.emplace_back(
      Icon{&object, picture.Get<ImageWidget>(), left.Get<RingWidget>(), stacks.Get<TextWidget>()});
}

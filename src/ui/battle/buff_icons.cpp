#include "ui/battle/buff_icons.h"

#include <algorithm>

#include "battle/buff/base_behaviour.h"
#include "battle/entity/components/buff_mgr.h"
#include "config/tables/battlebufficon.h"
#include "config/text_reference.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "engine/ui/pointer.h"
#include "ui/battle/hud_tip.h"

REGISTER_COMPONENT(BuffIcons);

void BuffIcons::Show(const BuffMgr& buffs, int frame) {
  std::vector<std::pair<const BaseBehaviour*, const BattlebufficonData*>> shown;
  for (const auto& buff : buffs.buffs()) {
    const auto row = GetConfigDic<BattlebufficonData>().Find(buff->curUnitData().behaviourBattleIcon());
    if (row && !buff->IsEnd()) shown.emplace_back(&*buff, row.get());
  }
  const auto isTold = [this](const auto& each) { return each.first->uid() == told_; };
  if (told_ >= 0 && std::ranges::none_of(shown, isTold)) {
    told_ = -1;
    HideHudTipBeside(*toldBeside_);
  }
  const int count = int(shown.size());
  inMoreState_ &= count > kMost;
  const int open = isShort && !inMoreState_ ? std::min(count, kMost) : count;
  std::vector<int> known;  // those behind one that has ended only move up
  for (const Icon& icon : icons_) known.push_back(icon.buff);
  for (int i = 0; i < open; ++i) {
    const auto& [buff, row] = shown[i];
    Icon& icon = At(i);
    if (std::exchange(icon.buff, buff->uid()) != buff->uid()) {
      Fill(icon, *row);
      if (std::ranges::find(known, buff->uid()) == known.end()) Pop(*icon.object);
    }
    const int time = buff->GetBuffLifeTime();
    icon.left->share = time > 0 ? 1 - std::min(float(frame - buff->startTime()) / float(time), 1.0f) : 1;
    icon.stacks->text = buff->stackTimes() > 1 ? std::to_string(buff->stackTimes()) : "";
    icon.object->SetActive(true);
  }
  for (std::size_t i = std::size_t(open); i < icons_.size(); ++i) {
    icons_[i].object->SetActive(false);
    icons_[i].buff = -1;
  }
  ShowMore(open, isShort ? count - kMost : 0);
}

void BuffIcons::Pop(Object& icon) {
  icon.scale = {1.5f, 1.5f, 1};
  GetApp().tweens.Play(ScaleTo(icon, {1, 1, 1}, 0.2f));
}

void BuffIcons::Fill(Icon& icon, const BattlebufficonData& row) {
  constexpr Color kGood = Color::Hex(0x7fe08a), kBad = Color::Hex(0xff6b6b);
  constexpr int kDebuff = 2;
  icon.picture->sprite = GetApp().assets.LoadSprite(row.iconPath);
  icon.left->color = row.type == kDebuff ? kBad : kGood;
  icon.object->GetOrAdd<ClickListener>().onClick = [this, object = icon.object, buff = icon.buff,
                                                    &row](const PointerEvent&) {
    told_ = buff;
    toldBeside_ = object;
    ShowHudTip(*object, Utility::GetLangValueByLine(row.nameTextPath), Utility::GetLangValueByLine(row.infoTextPath));
  };
}

// Rows as long as the short one with its number.
Area BuffIcons::PlaceOf(int place) const {
  constexpr float kGap = 8;
  constexpr int kInRow = kMost + 1;
  const float size = GetObject().Size().y, step = size + kGap;
  const int column = isShort ? place % kInRow : place, row = isShort ? place / kInRow : 0;
  return {{0, 1}, {0, 1}, {0.5f, 0.5f}, {size / 2 + float(column) * step, -size / 2 - float(row) * step}, {size, size}};
}

void BuffIcons::ShowMore(int place, int others) {
  if (others <= 0 && !more_) return;
  if (!more_) {
    more_ = &Kit::AddImage(GetObject(), "More", "disc");
    Kit::AddText(*more_, "Text", "", Kit::kSmallText).area = Area::Fill();
    more_->Add<ClickListener>().onClick = [this](const PointerEvent&) { inMoreState_ = !inMoreState_; };
  }
  more_->SetActive(others > 0);
  more_->area = PlaceOf(place);
  more_->Find("Text")->Get<TextWidget>()->text = inMoreState_ ? "-" : "+" + std::to_string(others);
}

BuffIcons::Icon& BuffIcons::At(int place) {
  if (place < int(icons_.size())) return icons_[place];
  const float size = GetObject().Size().y;
  Object& object = Kit::AddImage(GetObject(), "Buff", "disc");  // takes the finger
  object.area = PlaceOf(place);
  Object& picture = Kit::AddDrawing(object, "Icon", {}, Area::Fill(size * 0.16f));
  Object& left = object.NewChild("Left");
  left.area = Area::Fill();
  left.Add<RingWidget>().breadth = 0.16f;
  Object& stacks = Kit::AddText(object, "Stacks", "", Kit::kSmallText);
  stacks.area = Area::At({1, 0}, {8, -8}, {40, 36});
  stacks.Get<TextWidget>()->style.outline = 3;
  return icons_.emplace_back(
      Icon{&object, picture.Get<ImageWidget>(), left.Get<RingWidget>(), stacks.Get<TextWidget>()});
}

#include <algorithm>
#include <cmath>

#include "base/messages/mainroguepvemsg.h"
#include "config/cells.h"
#include "config/tables/npcwheel.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "ui/framework/back_button.h"
#include "ui/parts/free_by_advert.h"
#include "ui/rewards/reward_light.h"
#include "ui/rogue/run_pop.h"

namespace {
constexpr float kStepAngle = 45;  // degrees from slot to slot
constexpr float kTurns = 3600, kSpinSeconds = 3;
constexpr int kLamps = 24;

Vec2f At(float degrees, float radius) {  // clockwise from the top
  const float angle = degrees * 3.14159265f / 180;
  return {std::sin(angle) * radius, std::cos(angle) * radius};
}
}  // namespace

// A wheel of prizes. Where it stops is known before it turns: the server has drawn the prize. RunEvents has the offer.
class RogueTurnableView final : public OfferPop {
 public:
  Text title{*this, "title", Lang::BattlePve::WheelTitle};
  Button closeBtn{*this, "close", &RogueTurnableView::GoAway};
  Node wheel{*this, "wheel"};
  Picture arrow{*this, "wheel/arrow", "RunWheel|arrow"};
  Button start{*this, "start", Lang::BattlePve::WheelStart, &RogueTurnableView::RotateArrow};
  Text hint{*this, "hint", Lang::BattlePve::WheelPanelTitle};
  Node prize{*this, "prize"};
  Picture plate{*this, "prize/plate", "Ui|glass"};
  Picture itemIcon{*this, "prize/itemIcon"};
  Text itemName{*this, "prize/itemName"};
  Text itemInfo{*this, "prize/itemInfo"};
  Button confirm{*this, "prize/confirm", Lang::BattlePve::WheelConfirm, &RogueTurnableView::Confirm};
  FreeByAdvert restart{*this, "prize/restart", Lang::BattlePve::WheelRestart, &RogueTurnableView::DealAgain};
  On refreshed{*this, MainRoguePveMsg::WheelRefresh::kId, &RogueTurnableView::OnRefreshed};

  RogueTurnableView() { backdrop = Backdrop::World; }
  void OnCreate() override;
  void OnFrame() override;

 private:
  void ShowOffer() override;
  void ShowSlots(const RunOffer& offer);
  int SlotOfPrize(const RunOffer& offer) const;
  void RotateArrow();
  void ShowPrize();
  void Confirm();
  void OnRefreshed();
  void GoAway();

  std::vector<Weak<Object>> lamps_, slots_;
  bool isSpinning_ = false;
  int lastSlot_ = 0;
};
REGISTER_VIEW(RogueTurnableView);

void RogueTurnableView::OnCreate() {
  View::OnCreate();
  Object& root = wheel.GetObject();
  Object& disc = Kit::AddSprite(root, "Disc", "RunWheel|disc");
  disc.SetSiblingIndex(0);
  for (int i = 0; i < kLamps; ++i) {
    lamps_.emplace_back(&Kit::AddSprite(root, "Lamp", "RunWheel|lamp", At(360.f / kLamps * float(i), 372)));
  }
  arrow.GetObject().SetAsLastSibling();
  RewardLight::Add(prize.GetObject(), 900, Kit::kAccent).GetObject().SetSiblingIndex(0);
}

void RogueTurnableView::ShowOffer() {
  isSpinning_ = false;
  prize.Hide();
  wheel.GetObject().GetOrAdd<CanvasGroup>().alpha = 1;
  start.Show();
  hint.Show();
  closeBtn.Show();
  arrow.GetObject().SetAngle(0);
  ShowSlots(*Offer());
  PopIn(wheel.GetObject());
}

void RogueTurnableView::ShowSlots(const RunOffer& offer) {
  constexpr int kItems = 1;  // a prize that is counted
  for (const Weak<Object>& slot : slots_) slot->Destroy();
  slots_.clear();
  for (int i = 0; i < int(offer.cards.size()); ++i) {
    const auto row = GetConfigDic<NpcwheelData>().Find(offer.cards[i].id);
    Object& slot = wheel.GetObject().NewChild("slot" + std::to_string(i + 1));
    slot.area.position = At(kStepAngle * float(i), 262);
    slots_.emplace_back(&slot);
    if (!row) continue;
    Kit::AddSprite(slot, "Icon", row->icon).scale = {0.82f, 0.82f, 1};
    if (row->type != kItems) continue;
    Object& count = Kit::AddText(slot, "Count", CellFields<std::string_view, 2>(row->param)[1], Kit::kSmallText);
    count.area = Area::At({0.5f, 0.5f}, {0, -46}, {140, 40});
    count.Get<TextWidget>()->style.bold = true;
    count.Get<TextWidget>()->style.outline = 3;
  }
  arrow.GetObject().SetAsLastSibling();
}

int RogueTurnableView::SlotOfPrize(const RunOffer& offer) const {
  int slot = 0;
  for (int i = 0; i < int(offer.cards.size()); ++i) {
    if (offer.cards[i].id == offer.choose) slot = i;
  }
  return slot;
}

void RogueTurnableView::RotateArrow() {
  const RunOffer* offer = Offer();
  if (!offer || std::exchange(isSpinning_, true)) return;
  start.Hide();
  hint.Hide();
  closeBtn.Hide();
  GetObject().GetOrAdd<UiBackButtonNode>().canBeClose = false;
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_Casino");
  Object& needle = arrow.GetObject();
  needle.SetAngle(0);
  const float goal = -kTurns - kStepAngle * float(SlotOfPrize(*offer));
  GetApp().tweens.Play(TurnTo(needle, goal, kSpinSeconds).SetEase(Ease::OutCubic).OnDone([this] {
    isSpinning_ = false;
    GetObject().GetOrAdd<UiBackButtonNode>().canBeClose = true;
    ShowPrize();
  }));
}

// Lamps run around, and the prize under the needle is larger.
void RogueTurnableView::OnFrame() {
  const float time = float(GetApp().clock.time);
  const int lit = int(time * (isSpinning_ ? 30.f : 5.f));
  for (int i = 0; i < int(lamps_.size()); ++i) {
    lamps_[i]->Get<ImageWidget>()->color = Color{1, 1, 1, (i + lit) % 3 == 0 ? 1.f : 0.35f};
  }
  if (slots_.empty()) return;
  const float angle = -arrow.GetObject().angles.z;
  const int count = int(slots_.size()), under = ((int(std::lround(angle / kStepAngle)) % count) + count) % count;
  for (int i = 0; i < count; ++i) {
    const float size = i == under ? 1.22f : 1.f;
    slots_[i]->scale = {size, size, 1};
  }
  if (std::exchange(lastSlot_, under) != under && isSpinning_) {
    AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Click", false, 0.4f);
  }
}

void RogueTurnableView::ShowPrize() {
  const RunOffer* offer = Offer();
  const auto row = offer ? GetConfigDic<NpcwheelData>().Find(offer->choose) : nullptr;
  if (!row) return;
  itemIcon.Set(GetApp().assets.LoadSprite(row->icon));
  itemName.Set(Utility::GetLangValueByLine(row->name));
  itemInfo.Set(Utility::GetLangValueByLine(row->info));
  restart.Show(offer->resetsLeft > 0);
  GetApp().tweens.Play(FadeTo(wheel.GetObject().GetOrAdd<CanvasGroup>(), 0.3f, 0.25f));
  prize.Show();
  prize.GetObject().SetAsLastSibling();
  PopIn(prize.GetObject());
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Reward");
}

void RogueTurnableView::OnRefreshed() {
  const RunOffer* offer = Offer();
  if (!offer) return;
  arrow.GetObject().SetAngle(-kStepAngle * float(SlotOfPrize(*offer)));
  ShowPrize();
}

void RogueTurnableView::Confirm() {
  HideView();
  Choose(0);
}

void RogueTurnableView::GoAway() {
  if (!isSpinning_) Leave();
}

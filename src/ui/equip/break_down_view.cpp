#include <algorithm>
#include <utility>

#include "base/messages/heroviewmsg.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/equiphandletype.h"
#include "config/texts/heroinfo.h"
#include "config/texts/smithy.h"
#include "core/audio_mgr.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/item.h"
#include "net/messages/item.pb.h"
#include "player/rules/equipment.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/page.h"
#include "ui/rewards/rewards.h"

// Breaks spare equipment down into materials. Pieces are marked one by one, or all up to a quality.
class SmithyResolveView final : public View {
 public:
  Button back{*this, "back", &SmithyResolveView::HideView};
  Text heading{*this, "heading", Lang::Smithy::DecomposeTitle};
  GridList<PropsItem> pieces{*this, "pieces"};
  Picture side{*this, "side", "Ui|glass"};
  Text yieldTitle{*this, "side/yieldTitle", Lang::Smithy::DecomposeYield};
  Text count{*this, "side/count"};
  ItemCells yield{*this, "side/yield", {132, 132}};
  Text hint{*this, "side/hint", Lang::Smithy::DecomposeNothing};
  Text quickTitle{*this, "side/quickTitle", Lang::Smithy::DecomposeQuickMark};
  Toggle upToGreen{*this, "side/upToGreen", Lang::Smithy::MarkUpToGreen, &SmithyResolveView::MarkUpTo<0>};
  Toggle upToBlue{*this, "side/upToBlue", Lang::Smithy::MarkUpToBlue, &SmithyResolveView::MarkUpTo<1>};
  Toggle upToPurple{*this, "side/upToPurple", Lang::Smithy::MarkUpToPurple, &SmithyResolveView::MarkUpTo<2>};
  Button breakDown{*this, "side/breakDown", Lang::Smithy::DecomposeButton, &SmithyResolveView::BreakDown};

  SmithyResolveView() {
    backdrop = Backdrop::Room;
    moneyTopInfo_ = {{MoneyType::Coin}, {false}};
  }
  void BeginShow(const Args&) override { MarkNothing(); }
  void Renew() override;
  void HideView() override {
    View::HideView();
    Tell(HeroViewMsg::HeroEquipHandle{.change = EquipHandleType::Lock});
  }

 private:
  static std::size_t Most() { return static_cast<std::size_t>(Int(Arg(ForgeRoomArg::kEquipApartMaxLimit))); }
  bool IsMarked(const Weak<Item>& piece) const { return std::ranges::find(marked_, piece) != marked_.end(); }

  void MarkNothing();
  void Mark(Item& piece);
  template <int kToggle>
  void MarkUpTo(bool isOn);
  void BreakDown();
  void SendMarked();
  void OnBrokenDown(const EquipApartResponse& reply);

  std::vector<Weak<Item>> shown_, marked_;
};
REGISTER_VIEW(SmithyResolveView);

void SmithyResolveView::Renew() {
  const std::vector<Item*> all = PiecesToBreakDown();
  shown_.assign(all.begin(), all.end());
  std::erase_if(marked_, [this](const Weak<Item>& piece) { return std::ranges::find(shown_, piece) == shown_.end(); });
  pieces.emptyText = Lang::HeroInfo::NoGear;
  pieces.Renew(static_cast<int>(shown_.size()), [this](PropsItem& cell, int i) {
    const Weak<Item>& piece = shown_[i];
    if (!piece) return;
    cell.SetData({.item = piece, .showCheckSign = IsMarked(piece), .showLevelLimit = true});
    cell.onClickItem = [this](Item& touched) { Mark(touched); };
  });
  std::vector<Item*> marked;
  for (const Weak<Item>& piece : marked_) marked.push_back(piece.get());
  const bool isAny = !marked.empty();
  count.Set(isAny ? Format("{0}/{1}", marked.size(), Most()) : "");
  yield.Show(isAny);
  if (isAny) yield.ShowItems(YieldOf(marked));
  hint.Show(!isAny);
  breakDown.Show(isAny);
}

void SmithyResolveView::MarkNothing() {
  marked_.clear();
  for (Toggle* toggle : {&upToGreen, &upToBlue, &upToPurple}) (*toggle)->SetOnQuietly(false);
}

void SmithyResolveView::Mark(Item& piece) {
  const Weak<Item> touched = &piece;
  if (IsMarked(touched)) {
    std::erase(marked_, touched);
  } else if (marked_.size() < Most()) {
    marked_.push_back(touched);
  } else {
    return ScreenManager::Instance().ShowTip(Lang::Smithy::DecomposeLimit.Get());
  }
  RenewSoon();
}

// Turned off, it takes all marks away; turned on, those of better pieces.
template <int kToggle>
void SmithyResolveView::MarkUpTo(bool isOn) {
  if (shown_.empty()) return;
  Toggle* const toggles[] = {&upToGreen, &upToBlue, &upToPurple};
  for (Toggle* toggle : toggles) {
    if (toggle != toggles[kToggle]) (*toggle)->SetOnQuietly(false);
  }
  const int quality = IntList(Arg(ForgeRoomArg::kEquipApartAuto))[2 - kToggle];
  std::erase_if(marked_,
                [&](const Weak<Item>& piece) { return !isOn || !piece || piece->tplConfig->quality > quality; });
  for (const Weak<Item>& piece : shown_) {
    const bool fits = isOn && piece && piece->tplConfig->quality <= quality && marked_.size() < Most();
    if (fits && !IsMarked(piece)) marked_.push_back(piece);
  }
  RenewSoon();
}

void SmithyResolveView::BreakDown() {
  if (marked_.empty()) return;
  const int limit = Int(Arg(ForgeRoomArg::kEquipRecycleQualityLimit));
  const bool isGood = std::ranges::any_of(
      marked_, [&](const Weak<Item>& piece) { return piece && piece->tplConfig->quality >= limit; });
  if (!isGood) return SendMarked();
  ScreenManager::Instance().ShowDialog(Lang::Smithy::DecomposeQuestion.Get(),
                                       Bind<&SmithyResolveView::SendMarked>(this));
}

void SmithyResolveView::SendMarked() {
  EquipApartRequest request;
  for (const Weak<Item>& piece : marked_) {
    if (piece) request.add_idlist(piece->dataId);
  }
  Send<EquipApart>(std::move(request), &SmithyResolveView::OnBrokenDown);
}

void SmithyResolveView::OnBrokenDown(const EquipApartResponse& reply) {
  RewardItems rewards;
  AddKnown(rewards.items, reply.itemadd());
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
  MarkNothing();
  ShowRewardListAfter(0.5f, GetObject(), std::move(rewards));
}

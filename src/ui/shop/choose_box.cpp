#include <vector>

#include "config/cells.h"
#include "config/tables/choosebox.h"
#include "config/texts/smithy.h"
#include "core/common/screens/chooseboxselectview.h"
#include "core/common/screens/chooseboxview.h"
#include "net/commands/item.h"
#include "net/messages/item.pb.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/props_tip_view.h"
#include "ui/rewards/rewards.h"

// A box from which the player takes one of several things.

namespace {
std::vector<Ref<const ChooseboxData>> ChoicesOf(const Item& box) {
  std::vector<Ref<const ChooseboxData>> choices;
  const int group = Int(box.tplConfig->forgeDrawArg);
  for (const ChooseboxData& row : GetConfigDic<ChooseboxData>()) {
    if (row.groupId == group) choices.push_back(GetConfigDic<ChooseboxData>().Find(row.id));
  }
  return choices;
}

std::vector<Item> ItemsOf(const std::vector<Ref<const ChooseboxData>>& choices) {
  std::vector<Item> items;
  for (const auto& choice : choices) {
    const ItemCount shown = SingleItem(choice->rewardShow);
    items.emplace_back(shown.item, static_cast<std::uint64_t>(shown.count));
  }
  return items;
}

OpenChooseBoxRequest RequestFor(std::uint64_t box, const ChooseboxData& choice) {
  OpenChooseBoxRequest request;
  request.set_boxid(box);
  request.set_rewardid(choice.id);
  return request;
}
void ShowWon(const OpenChooseBoxResponse& reply) {
  RevealRewards(reply.reward());
  CloseScreen(Screens::ChooseBoxView());
  CloseScreen(Screens::ChooseBoxSelectView());
}
}  // namespace

// What is in it. Arguments: the Item, and whether it is in the bag, from where it can be opened; there is no choice to
// be made where just one thing is in it.
class ChooseBoxView final : public View {
 public:
  Button back{*this, "back", &ChooseBoxView::HideView};
  PanelOf<PropsTipsPanel> details{*this, "details"};
  Text label{*this, "label", Lang::Smithy::ChooseBoxTitle};
  ItemCells rewards{*this, "rewards"};

  void BeginShow(const Args& args) override {
    const Screens::ChooseBoxView opened = args;
    box_ = opened.box;
    choices_ = ChoicesOf(*box_);
    details->InitPanel(*box_, opened.isBag);
    details->onUse = [this] { Use(); };
    label.Show(choices_.size() > 1);
    rewards.ShowItems(ItemsOf(choices_));
  }

 private:
  void Use() {
    if (choices_.size() != 1) return OpenScreen(Screens::ChooseBoxSelectView{.box = box_.get()});
    Send<OpenChooseBox>(RequestFor(box_->dataId, *choices_[0]), &ChooseBoxView::OnOpened);
  }
  void OnOpened(const OpenChooseBoxResponse& reply) { ShowWon(reply); }

  Weak<Item> box_;
  std::vector<Ref<const ChooseboxData>> choices_;
};
REGISTER_VIEW(ChooseBoxView);

// Takes one of its things.
class ChooseBoxSelectView final : public View {
 public:
  Text title{*this, "title", Lang::Smithy::ChooseBoxHint};
  Button back{*this, "back", &ChooseBoxSelectView::HideView};
  GridList<PropsItem> rewards{*this, "rewards", {160, 160}, 24};
  PanelOf<PropsTipsPanel> details{*this, "details"};
  Button sure{*this, "sure", Lang::Smithy::ChooseBoxConfirm, &ChooseBoxSelectView::Open};

  void BeginShow(const Args& args) override {
    const Screens::ChooseBoxSelectView opened = args;
    box_ = opened.box->dataId;
    choices_ = ChoicesOf(*opened.box);
    items_ = ItemsOf(choices_);
    rewards.centred = true;
    Choose(0);
  }
  void Renew() override {
    rewards.Renew(static_cast<int>(items_.size()), [this](PropsItem& cell, int i) {
      cell.SetData({.item = &items_[i], .showCheckSign = i == chosen_});
      cell.onClickItem = [this, i](Item&) { Choose(i); };
    });
  }

 private:
  void Choose(int index) {
    chosen_ = index;
    RenewSoon();
    if (index < static_cast<int>(items_.size())) details->InitPanel(items_[index], false);
  }

  void Open() {
    if (chosen_ >= static_cast<int>(choices_.size())) return;
    Send<OpenChooseBox>(RequestFor(box_, *choices_[chosen_]), &ChooseBoxSelectView::OnOpened);
  }
  void OnOpened(const OpenChooseBoxResponse& reply) { ShowWon(reply); }

  std::uint64_t box_ = 0;
  std::vector<Ref<const ChooseboxData>> choices_;
  std::vector<Item> items_;
  int chosen_ = 0;
};
REGISTER_VIEW(ChooseBoxSelectView);

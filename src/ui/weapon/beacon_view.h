#pragma once
#include <functional>
#include <vector>

#include "base/messages/beaconviewmsg.h"
#include "config/texts/randombeacon.h"
#include "player/item.h"
#include "ui/parts/help_view.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/page.h"

namespace Messages {
class BeaconMergeResponse;
class BeaconShuffleResponse;
}  // namespace Messages

// The pages behind the tabs of the beacons' screen. Two of them choose from the bag, which the screen shows beside
// them.

// Which beacons the bag offers to a page, which of them are marked, and what a touch does.
class BeaconPage : public UiPart {
 public:
  virtual void InitPage() = 0;  // each time its tab is chosen
  virtual bool Offers(const Item&) const { return true; }
  virtual bool IsMarked(const Item&) const { return false; }
  virtual void Touch(Item& beacon) = 0;

  std::function<void()> onChange;  // the bag has to be shown anew
};

// Somewhere to go: a touch on a beacon tells where it leads, and the fight begins there.
class BeaconLookPanel final : public BeaconPage {
 public:
  PanelOf<PageStage> stage{*this, "stage"};
  Text hint{*this, "hint", Lang::RandomBeacon::ChooseForFight};
  On returned{*this, BeaconViewMsg::CloseBeaconInfoView::kId, &BeaconLookPanel::Unmark};

  void InitPage() override;
  bool IsMarked(const Item& beacon) const override { return beacon.dataId == looked_; }
  void Touch(Item& beacon) override;

 private:
  void Unmark();

  std::uint64_t looked_ = 0;
};

// Makes a better beacon of several: one that counts, and others that fit it.
class BeaconSynthesisPanel final : public BeaconPage {
 public:
  static constexpr int kSlots = 5;

  HelpButton help{*this, "help", Lang::RandomBeacon::MergeHelp, Lang::RandomBeacon::MergeHelpTitle};
  Text title{*this, "title", Lang::RandomBeacon::MergeTitle};
  PanelOf<PageStage> stage{*this, "stage"};
  Picture mainFrame{*this, "mainFrame", "Ui|cell0"};
  ItemCell main{*this, "main"};
  Node frames{*this, "frames"};
  Node materials{*this, "materials"};
  Text hint{*this, "hint", Lang::RandomBeacon::ChooseToMerge};
  Picture costIcon{*this, "costIcon"};
  Text cost{*this, "cost"};
  Button merge{*this, "merge", Lang::RandomBeacon::Merge, &BeaconSynthesisPanel::Merge};
  On selected{*this, &BeaconSynthesisPanel::Select};
  On takenOff{*this, &BeaconSynthesisPanel::TakeOff};

  void OnCreate() override;
  void InitPage() override;
  void Renew() override;
  bool Offers(const Item& beacon) const override;
  bool IsMarked(const Item& beacon) const override;
  void Touch(Item& beacon) override;

 private:
  void Select(const BeaconViewMsg::SelectBeacon& message);
  void TakeOff(const BeaconViewMsg::TakeoffBeacon& message);
  bool CanPay() const;
  void Merge();
  void OnMerged(const Messages::BeaconMergeResponse& reply);

  Weak<Item> main_;
  std::vector<Weak<Item>> materials_;  // a place for each that is needed
};

// A feature of a beacon, and whether it stays when the others are drawn anew.
class BeaconResetTextCell final : public UiPart {
 public:
  Text text{*this, "text"};
  Picture lock{*this, "lock", "Ui|lock"};
};

// Draws the random features of a beacon anew. The player keeps them or the old ones.
class BeaconResetPanel final : public BeaconPage {
 public:
  HelpButton help{*this, "help", Lang::RandomBeacon::RerollHelp, Lang::RandomBeacon::RerollHelpTitle};
  Text title{*this, "title", Lang::RandomBeacon::RerollTitle};
  PanelOf<PageStage> stage{*this, "stage"};
  ItemCell cell{*this, "cell"};
  Text hint{*this, "hint", Lang::RandomBeacon::ChooseToReroll};
  Text featuresLabel{*this, "featuresLabel", Lang::RandomBeacon::Affixes};
  RowList<BeaconResetTextCell> features{*this, "features", 84};
  Text left{*this, "left"};
  Picture costIcon{*this, "costIcon"};
  Text cost{*this, "cost"};
  Button reset{*this, "reset", Lang::RandomBeacon::Reroll, &BeaconResetPanel::Reset};
  Button cancel{*this, "cancel", Lang::RandomBeacon::Cancel, &BeaconResetPanel::Decide};
  Button save{*this, "save", Lang::RandomBeacon::Keep, &BeaconResetPanel::Save};

  void InitPage() override { Choose(nullptr); }
  void Renew() override;
  bool IsMarked(const Item& beacon) const override { return beacon_.get() == &beacon; }
  void Touch(Item& beacon) override;

 private:
  ItemCount Price() const;
  void Choose(Item* beacon);
  void Decide() {  // between what was drawn and what there was
    drawn_.clear();
    RenewSoon();
  }
  void Reset();
  void OnReset(const Messages::BeaconShuffleResponse& reply);
  void Save();

  Weak<Item> beacon_;
  std::vector<std::int32_t> drawn_;  // features that the player may keep
};

// "12/5" of a price, red where the player lacks some.
void ShowBeaconPrice(Picture& icon, Text& text, const ItemCount& price);

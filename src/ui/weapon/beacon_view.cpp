/*
 * Shows the player's beacons in a bag beside the page of the chosen tab. ShowTab sets page_, and
 * that page decides which beacons the bag offers, which are marked and what a touch does. Renew
 * filters, sorts and shows them, and the pages ask for it through onChange. The search tab has no
 * such page: the bag is hidden and Renew does nothing.
 */
#include "ui/weapon/beacon_view.h"

#include <algorithm>
#include <array>

#include "config/texts/chapter.h"
#include "config/texts/randombeacon.h"
#include "player/rules/beacons.h"
#include "player/rules/sort_orders.h"
#include "player/user_info_manager.h"
#include "ui/framework/tab_group.h"
#include "ui/weapon/beacon_search.h"

// The player's beacons, each of which leads to a place that can be fought for once: to look at, to merge, to change,
// and the teams of others who look for help.
class BeaconView final : public View {
 public:
  PanelOf<BeaconLookPanel> look{*this, "look"};
  Button back{*this, "back", &BeaconView::HideView};
  Text heading{*this, "heading", Lang::Chapter::Beacons};
  Tabs tabs{*this, "tabs", &BeaconView::ShowTab};
  PanelOf<BeaconSearchPanel> search{*this, "search"};
  PanelOf<BeaconSynthesisPanel> synthesis{*this, "synthesis"};
  PanelOf<BeaconResetPanel> reset{*this, "reset"};
  Picture side{*this, "side", "Ui|glass"};
  DropDown element{*this, "element"};
  DropDown kind{*this, "kind"};
  GridList<PropsItem> bag{*this, "bag", {196, 196}, 14};

  BeaconView() {
    backdrop = Backdrop::Room;
    moneyTopInfo_ = {{MoneyType::Action}, {true}};
  }
  void OnCreate() override;
  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  // The order is that of the titles in BeginShow and of the pages in ShowTab; a new tab has to be
  // added to all three.
  enum { kLook, kSearch, kSynthesis, kReset };

  void ShowTab(int tab);
  void ShowOthers() {
    bag->ShowStart();
    RenewSoon();
  }
  bool Passes(const Item& beacon) const;

  BeaconPage* page_ = nullptr;  // none: nothing to choose from
  // Weak, because a beacon can leave the player's items, by merging for instance, while the bag
  // still lists it.
  std::vector<Weak<Item>> shown_;
};
REGISTER_VIEW(BeaconView);

void BeaconView::OnCreate() {
  View::OnCreate();
  element->SetOptions(
      {Lang::RandomBeacon::AllElements, Lang::RandomBeacon::Fire, Lang::RandomBeacon::Water, Lang::RandomBeacon::Wind});
  kind->SetOptions({Lang::RandomBeacon::AllRewards, Lang::RandomBeacon::Materials, Lang::RandomBeacon::Gear,
                    Lang::RandomBeacon::SkillBooks});
  element->onChange = kind->onChange = [this](int) { ShowOthers(); };
  bag.emptyText = Lang::RandomBeacon::NoBeacons;
  look->onChange = synthesis->onChange = reset->onChange = [this] { RenewSoon(); };
}

void BeaconView::BeginShow(const Args&) {
  tabs->InitTabGroup({Lang::RandomBeacon::View, Lang::RandomBeacon::Assist, Lang::RandomBeacon::MergeTab,
                      Lang::RandomBeacon::RerollTab},
                     kLook);
}

void BeaconView::ShowTab(int tab) {
  look.Show(tab == kLook);
  search.Show(tab == kSearch);
  synthesis.Show(tab == kSynthesis);
  reset.Show(tab == kReset);
  const std::array<BeaconPage*, 4> pages{&*look, nullptr, &*synthesis, &*reset};
  // A number outside the four tabs throws here instead of reading past the array.
  page_ = pages.at(static_cast<std::size_t>(tab));
  element->SetValueQuietly(0);
  kind->SetValueQuietly(0);
  // The pointer serves as a condition: without a page, the bag, its background and its filters are
  // hidden.
  for (Widget* part : std::initializer_list<Widget*>{&side, &element, &kind, &bag}) part->Show(page_);
  if (!page_) return search->InitPage();
  page_->InitPage();
  // Comes after InitPage, so that the bag is drawn from the page's fresh state.
  ShowOthers();
}

bool BeaconView::Passes(const Item& beacon) const {
  // The option is compared with the element's number itself, so the order in OnCreate must follow
  // those numbers: Fire, as option 1, lets through beacons of element 1.
  if (element->Value() != 0 && beacon.tplConfig->weaponElement != element->Value()) return false;
  const BeaconFeatures features = FeaturesOf(beacon);
  // One feature with the chosen tag is enough. A beacon without features passes only with option
  // 0.
  return kind->Value() == 0 ||
         std::ranges::any_of(features, [this](const auto& feature) { return feature->tag == kind->Value(); });
}

void BeaconView::Renew() {
  if (!page_) return;
  std::vector<Item*> beacons;
  for (const auto& item : User().items.items()) {
    if (item->itemType() == ItemType::Beacon && page_->Offers(*item) && Passes(*item)) beacons.push_back(item.get());
  }
  // Stable, so that beacons of equal rank keep the order of the player's items and don't change
  // places from one Renew to the next.
  std::ranges::stable_sort(beacons, kBeaconOrder);
  shown_.assign(beacons.begin(), beacons.end());
  bag.Renew(static_cast<int>(shown_.size()), [this](PropsItem& cell, int i) {
    const Weak<Item>& beacon = shown_[i];
    if (!beacon) return;
    cell.SetData({.item = beacon, .showCheckSign = page_->IsMarked(*beacon)});
    cell.onClickItem = [this](Item& item) { page_->Touch(item); };
  });
}

/*
 * Two screens for weapon parts: one to fit, remove or improve a part that the player owns, one to
 * activate a part for its price. Each keeps just the id of its part and looks up the rest when
 * needed. Removing, improving and activating send a request first; the handler of the reply then
 * changes the player's own list and tells other screens by a message. The popup for stars only
 * chooses between two prices and gives the choice back through onPay.
 */
#include <algorithm>

#include "base/messages/weaponpartsviewmsg.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/partsstarup.h"
#include "config/tables/spell.h"
#include "config/tables/weaponparts.h"
#include "config/text_reference.h"
#include "config/texts/parts.h"
#include "config/texts/weapontalent.h"
#include "core/audio_mgr.h"
#include "core/common/screens/weaponpartsactivepopview.h"
#include "core/common/screens/weaponpartsselectview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/framework/popup.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/reward_light.h"
#include "ui/weapon/part_cell.h"

// The two prices of the next star; either will do.
class PartStarPanel final : public UiPart {
 public:
  Text title{*this, "title", Lang::Parts::StarUp};
  Text cost1{*this, "cost1", Lang::Parts::Cost};
  ItemCells price1{*this, "price1"};
  Button pay1{*this, "pay1", Lang::Parts::StarUp, &PartStarPanel::Pay<1>};
  Text cost2{*this, "cost2", Lang::Parts::Cost};
  ItemCells price2{*this, "price2"};
  Button pay2{*this, "pay2", Lang::Parts::StarUp, &PartStarPanel::Pay<2>};
  Button close{*this, "close", &PartStarPanel::Close};

  // Must be set before a price can be paid, since calling an empty function throws. OfferStar sets
  // it before it calls Show.
  std::function<void(int price)> onPay;

  void Show(const PartsstarupData& step) {
    step_ = &step;
    price1.ShowPrice(step.upCost1);
    price2.ShowPrice(step.upCost2);
    RenewSoon();
  }
  void Renew() override {
    // Nothing to compare until Show has given a step.
    if (!step_) return;
    // At most one button stands out: the first if its price can be paid, otherwise the second if
    // that one can, otherwise neither.
    const bool isFirstBest = CanPay(step_->upCost1);
    Kit::SetLook(*pay1, isFirstBest ? Kit::Look::Accent : Kit::Look::Normal);
    Kit::SetLook(*pay2, !isFirstBest && CanPay(step_->upCost2) ? Kit::Look::Accent : Kit::Look::Normal);
  }
  void Close() { GetObject().SetActive(false); }

 private:
  template <int kPrice>
  void Pay() {
    // Lack of materials changes only the look of a button, not whether it can be pressed, so the
    // price is checked again here.
    if (!CanPay(kPrice == 1 ? step_->upCost1 : step_->upCost2)) {
      return ScreenManager::Instance().ShowTip(Lang::Parts::NotEnoughMaterials.Get());
    }
    onPay(kPrice);
  }

  const PartsstarupData* step_ = nullptr;
};
REGISTER_COMPONENT(PartStarPanel);

// A part that the player owns.
class WeaponPartsSelectView final : public View {
 public:
  PanelOf<PartCell> part{*this, "part"};
  Text info{*this, "info"};
  Picture arrow{*this, "arrow", "Ui|down"};
  Text next{*this, "next"};
  Button wear{*this, "wear", Lang::Parts::Fit, &WeaponPartsSelectView::Wear};
  Button takeOff{*this, "takeOff", Lang::Parts::Remove, &WeaponPartsSelectView::TakeOff};
  Button levelUp{*this, "levelUp", Lang::Parts::StarUp, &WeaponPartsSelectView::OfferStar};
  Text most{*this, "most", Lang::WeaponTalent::MaxLevel};
  Button close{*this, "close", &WeaponPartsSelectView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::WeaponPartsSelectView opened = args;
    part_ = opened.part;
  }
  void Renew() override;

 private:
  // Needs a part that the player owns; Renew makes sure of that before it calls this.
  WeaponPartsData& Part() const { return *FindWeaponPart(part_); }  // anew each time: the list may have grown
  // The star is the index into the spells, from 0. With three spells, star 2 reads the last and
  // star 3 gives an empty text, as does a spell that the table doesn't know.
  std::string_view SkillAt(int star) const {
    const IntList spells(ConfigUtility::GetWeaponpartsData(part_)->spellId);
    const auto spell = star < spells.size() ? GetConfigDic<SpellData>().Find(spells[star]) : nullptr;
    return spell ? Utility::GetLangValueByLine(spell->infoTextPath) : std::string_view();
  }

  // Sends nothing to the server: the view closes, and the choice of a place is left to whoever
  // hears the message.
  void Wear() {
    const int part = part_;
    HideView();
    Tell(WeaponPartsViewMsg::ShowWearPanel{.part = part});
  }

  void TakeOff() {
    WeaponPartsTakeOffRequest request;
    request.set_tplid(part_);
    Send<WeaponPartsTakeOff>(std::move(request), &WeaponPartsSelectView::OnTakenOff);
  }
  // Only here, with the reply, does the player's state change. The leading colons pick the
  // function for the player's state, which the method of the same name would otherwise hide. The
  // message goes out last, so that those who hear it find the part already removed.
  void OnTakenOff() {
    ::TakeOff(Part());
    HideView();
    Tell(WeaponPartsViewMsg::Refresh());
  }

  void OfferStar() {
    const int group = ConfigUtility::GetWeaponpartsData(part_)->starUpGroup, star = static_cast<int>(Part().starLevel);
    for (const PartsstarupData& step : GetConfigDic<PartsstarupData>()) {
      // The row for the present star holds the price of the next: a part with 2 stars needs the
      // row with starLevel 2 in its group. If there is none, no popup opens.
      if (step.groupId != group || step.starLevel != star) continue;
      PartStarPanel& panel = ShowPopup<PartStarPanel>(GetObject());
      panel.onPay = [this](int price) { RaiseStar(price); };
      return panel.Show(step);
    }
  }
  void RaiseStar(int price) {
    WeaponPartsStarUpRequest request;
    request.set_tplid(part_);
    // 1 or 2, the number of the button that was pressed in the popup.
    request.set_costindex(price);
    Send<WeaponPartsStarUp>(std::move(request), &WeaponPartsSelectView::OnStar);
  }
  void OnStar() {
    // Raised before the message below, so that screens which draw themselves anew read the new
    // star.
    ++Part().starLevel;
    // The view keeps no reference to the popup, so it asks for it again just to switch it off.
    ShowPopup<PartStarPanel>(GetObject()).Close();
    PopIn(part->GetObject());
    AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
    Tell(WeaponPartsViewMsg::Refresh());
  }

  int part_ = 0;
};
REGISTER_VIEW(WeaponPartsSelectView);

void WeaponPartsSelectView::Renew() {
  // Everything below reads the part through Part(), which can't do without an owned one.
  if (!FindWeaponPart(part_)) return HideViewSoon();
  const WeaponPartsData& own = Part();
  const int star = static_cast<int>(own.starLevel);
  // If 5 is the most, a part with 5 stars is full, while one with 4 still shows the skill of star
  // 5 as the next.
  const bool isFull = star >= Int(Arg(HeroArg::kMaxPartStar));
  part->Show(own);
  info.Set(SkillAt(star));
  for (Widget* of : std::initializer_list<Widget*>{&arrow, &next, &levelUp}) of->Show(!isFull);
  if (!isFull) next.Set(SkillAt(star + 1));
  most.Show(isFull);
  // Exactly one of the two buttons shows, depending on whether the part is worn.
  wear.Show(!own.isWear);
  takeOff.Show(own.isWear);
  // Improving stands out only for a part that is in use.
  Kit::SetLook(*levelUp, own.isWear ? Kit::Look::Accent : Kit::Look::Normal);
}

// A part that the player can have for its price.
class WeaponPartsActivePopView final : public View {
 public:
  Text title{*this, "title", Lang::Parts::ActivateTitle};
  PanelOf<PartCell> part{*this, "part"};
  ItemCells price{*this, "price"};
  Button activate{*this, "activate", Lang::Parts::Activate, &WeaponPartsActivePopView::Activate};
  Button close{*this, "close", &WeaponPartsActivePopView::HideView};

  // All that is shown comes from the row of the part in the table, so it is drawn once here. The
  // id has to be in that table.
  void BeginShow(const Args& args) override {
    const Screens::WeaponPartsActivePopView opened = args;
    part_ = opened.part;
    const auto row = ConfigUtility::GetWeaponpartsData(part_);
    part->ShowReady(*row);
    price.ShowPrice(row->activateCost);
  }

 private:
  void Activate() {
    ActiveWeaponPartsRequest request;
    request.set_tplid(part_);
    Send<ActiveWeaponParts>(std::move(request), &WeaponPartsActivePopView::OnActivated);
  }
  void OnActivated() {
    // The new entry is built here from the id and the table's first star level; the other fields
    // keep their defaults.
    WeaponPartsData part;
    part.tplId = part_;
    part.starLevel = static_cast<std::uint32_t>(ConfigUtility::GetWeaponpartsData(part_)->star);
    // May move the whole list, so pointers from FindWeaponPart don't outlive this line.
    User().playerInfo.ownWeaponPartsList.push_back(part);
    AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
    // Told after the part is in the list, so that whoever hears it can already find it there.
    Tell(WeaponPartsViewMsg::ActiveParts{.part = part_});
    HideView();
  }

  int part_ = 0;
};
REGISTER_VIEW(WeaponPartsActivePopView);

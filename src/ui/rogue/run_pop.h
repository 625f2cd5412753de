#pragma once
#include "core/common/screens/rogueturnableview.h"
#include "session/battle_manager.h"
#include "ui/framework/view.h"

void HoldBattle(int change);  // by so many screens more, or less

// A screen of a run. The battle stands as long as one of them is open.
class RunPop : public View {
 public:
  void OnEnable() override {
    View::OnEnable();
    if (!std::exchange(isHolding_, true)) HoldBattle(1);
  }
  void OnDisable() override {
    if (std::exchange(isHolding_, false)) HoldBattle(-1);
    View::OnDisable();
  }

 private:
  bool isHolding_ = false;
};

// One that shows what the run offers, as RunEvents has it. Argument: the RunOffer of somebody else, to look at.
class OfferPop : public RunPop {
 public:
  void BeginShow(const Args& args) override {
    const Screens::RogueTurnableView opened = args;  // the others open with the same
    given_ = opened.offer;
    Offer() ? ShowOffer() : HideView();
  }
  void UpdateView(const Args& args) override { BeginShow(args); }

 protected:
  virtual void ShowOffer() = 0;

  const RunOffer* Offer() const {  // null: it is no more
    if (given_) return given_.get();
    const auto events = BattleManager::Instance().runEvents();
    const RunOffer* offer = events ? events->Open() : nullptr;
    return offer && offer->screen == viewType() ? offer : nullptr;
  }
  void Choose(int card) const {
    if (const auto events = BattleManager::Instance().runEvents()) events->Choose(card);
  }
  void DealAgain() {
    if (const auto events = BattleManager::Instance().runEvents()) events->Reset();
  }
  void Leave() {
    HideView();
    if (const auto events = BattleManager::Instance().runEvents()) events->Close();
  }

 private:
  Ref<const RunOffer> given_;
};

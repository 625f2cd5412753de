#include "config/arguments.h"
#include "config/tables/npcreward.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "config/texts/chapter.h"
#include "engine/app.h"
#include "ui/parts/card_choice.h"
#include "ui/parts/free_by_advert.h"
#include "ui/rogue/run_pop.h"

// Supplies, of which one may be taken. RunEvents has the offer.
class RogueSelectSupplyPopView final : public OfferPop {
 public:
  Text title{*this, "title", Lang::BattlePve::SupplyPointTitle};
  Text hint{*this, "hint", Lang::BattlePve::ChooseSupplyHint};
  Button closeBtn{*this, "close", &RogueSelectSupplyPopView::Leave};
  PanelOf<CardChoice> cards{*this, "cards"};
  FreeByAdvert adBtn{*this, "adBtn", Lang::Chapter::AdRefresh, &RogueSelectSupplyPopView::DealAgain};
  FreeByAdvert heal{*this, "heal", Lang::Chapter::AdRefresh, &RogueSelectSupplyPopView::Heal};
  Picture healIcon{*this, "heal/icon"};
  Text healInfo{*this, "heal/info"};

  RogueSelectSupplyPopView() {
    backdrop = Backdrop::World;
    heal.advert = "50001";
  }

 private:
  void ShowOffer() override;
  void Heal();
};
REGISTER_VIEW(RogueSelectSupplyPopView);

void RogueSelectSupplyPopView::ShowOffer() {
  constexpr int kRarity = 3;
  const RunOffer* offer = Offer();
  std::vector<ChoiceCard> shown;
  std::vector<int> places;  // in the offer; a supply that nobody knows has no card
  for (std::size_t i = 0; i < offer->cards.size(); ++i) {
    const auto row = GetConfigDic<NpcrewardData>().Find(offer->cards[i].id);
    if (!row) continue;
    places.push_back(int(i));
    shown.push_back({.icon = std::string(row->icon),
                     .name = std::string(Utility::GetLangValueByLine(row->name)),
                     .text = std::string(Utility::GetLangValueByLine(row->info)),
                     .rarity = kRarity});
  }
  adBtn.Show(offer->resetsLeft > 0);
  heal.SetText(Utility::GetLangValueByLine(Arg(MainRogueArg::kAdvertSupplyName)));
  healIcon.Set(GetApp().assets.LoadSprite(Arg(MainRogueArg::kAdvertSupplyIcon)));
  healInfo.Set(Utility::GetLangValueByLine(Arg(MainRogueArg::kAdvertSupplyInfo)));
  heal.Show(!offer->isHealTaken);
  cards->onChosen = [this, places](int card) {
    HideView();
    Choose(places[card]);
  };
  cards->Show(std::move(shown), [this] { return GetApp().renderer.ScreenSize() / 2; });
}

void RogueSelectSupplyPopView::Heal() {
  HideView();
  if (const auto events = BattleManager::Instance().runEvents()) events->TakeHeal();
}

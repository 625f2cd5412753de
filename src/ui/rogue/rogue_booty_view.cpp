#include "config/texts/battlepve.h"
#include "ui/parts/item_cells.h"
#include "ui/rogue/run_pop.h"

// What the run brought so far.
class RogueBootyView final : public RunPop {
 public:
  Text title{*this, "title", Lang::BattlePve::BootyTitle};
  Button closeBtn{*this, "close", &RogueBootyView::HideView};
  ItemCells items{*this, "items", {150, 150}, 20};

  void BeginShow(const Args&) override {
    items.emptyText = Lang::BattlePve::EmptyLoot.Get();
    const auto events = BattleManager::Instance().runEvents();
    items.ShowItems(events ? events->Loot() : std::vector<Item>());
    items.PopInAll(0.1f);
  }
};
REGISTER_VIEW(RogueBootyView);

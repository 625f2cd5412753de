#include "app/page_samples.h"

#include <algorithm>

#include "config/text_reference.h"
#include "player/battle_player.h"
#include "player/rules/fight_value.h"
#include "player/rules/sort_orders.h"
#include "player/user_info_manager.h"

void StagePanel::OnCreate() {
  UiPart::OnCreate();
  stage->onFight = stage->onSweep = [] { ScreenManager::Instance().ShowTip("Off into the fight"); };
  stage->Show({.name = "Old Bridge",
               .text = "Whoever crosses it at night pays a toll.",
               .picture = "StageView|woods",
               .monsters = IntList("1001,1002,1003"),
               .rewards = "200000002,500|308010001,1",
               .energy = 10,
               .power = 20000,
               .canSweep = true});
  const auto& items = User().items.items();
  const auto isBook = [](const auto& item) { return item->skillBookData.has_value(); };
  book->Show(**std::ranges::find_if(items, isBook));
}

void SamplePage::OnCreate() {
  FigurePage::OnCreate();
  kinds->InitTabGroup({"Weapons", "Coats"}, 0);
  for (int i = 0; i < 2; ++i) {
    kinds->GetTab(i)->SetIcon(GetApp().assets.LoadSprite(i == 0 ? "Ui|sword" : "Ui|shield"));
  }
}

void SamplePage::OnKind(int kind) {
  const int position = kind == 0 ? 1 : 5;
  std::vector<Item*> pieces;
  for (const auto& item : User().items.items()) {
    if (item->itemType() == ItemType::Equip && item->tplConfig->equipPosType == position) pieces.push_back(item.get());
  }
  std::ranges::stable_sort(pieces, kEquipQualityOrder);
  Choose(*pieces.front());
  gear.Show(static_cast<int>(pieces.size()), [this, pieces](PropsItem& cell, int i) {
    cell.SetData({.item = pieces[i]});
    cell.onClickItem = [this](Item& item) { Choose(item); };
  });
}

void SamplePage::Choose(Item& item) {
  const BattlePlayerData player = BattlePlayerOf(*User().playerInfo.selectAvatar());
  stage->SetFigure(item.tplConfig->iconPath, {300, 300});
  stage->Hop();
  ShowDetails(true);
  details->Show(
      {.name = std::string(Utility::GetLangValueByLine(item.tplConfig->nameTextPath)),
       .quality = item.tplConfig->quality,
       .picture = GetApp().assets.LoadSprite(item.tplConfig->iconPath),
       .changeName = "Power",
       .change = FightValueChange(player, item),
       .lines = {{"Attack", std::to_string(AttackScore(player, 1)), float(AttackScoreChange(player, item))},
                 {"Defence", std::to_string(DefenseScore(player, 1)), float(DefenseScoreChange(player, item))}}});
}

REGISTER_COMPONENT(StagePanel);
REGISTER_COMPONENT(SamplePage);

#include "ui/parts/props_tip_view.h"

#include "config/cells.h"
#include "config/rules/smithy.h"
#include "config/tables/production.h"
#include "config/text_reference.h"
#include "config/texts/iteminfo.h"
#include "core/scene_load_manager.h"
#include "engine/app.h"
#include "player/user_info_manager.h"
#include "ui/framework/navigation.h"

void NavigationItem::InitItem(int productionId) {
  row_ = ConfigUtility::GetProductionData(productionId);
  if (!row_) return;
  icon.Set(GetApp().assets.LoadSprite(row_->iconPath));
  title.Set(Utility::GetLangValueByLine(row_->nameText));
  go.Show(row_->isLoad == 2);
  look.Show(row_->isLoad == 1);
}

void NavigationItem::Look() {
  OpenScreen(ViewType::HelpPopView, Utility::GetLangValueByLine(row_->infoText),
             Utility::GetLangValueByLine(row_->nameText));
}

void NavigationItem::Go() { FollowProduction(*row_); }

REGISTER_COMPONENT(NavigationItem);

void PropsTipsPanel::InitPanel(Item& item, bool isBag) {
  item_ = &item;
  const ItemData& row = *item.tplConfig;
  cell.Set(item);
  name.Set(Utility::GetLangValueByLine(row.nameTextPath));
  brief.Set(Utility::GetLangValueByLine(row.briefTextPath));
  info.Set(Utility::GetLangValueByLine(row.infoTextPath));
  id_ = row.id;
  RenewSoon();
  use.Show(isBag);

  const CellList<int> production(row.production);
  const bool hasWays = !production.empty() && SceneLoadManager::Instance().GetCurSceneName() != kBattleScene;
  ways.Show(hasWays);
  if (!hasWays) return;
  ways.Show(int(production.size()), [production](NavigationItem& way, int i) { way.InitItem(production[i]); });
}

void PropsTipsPanel::Renew() { owned.Set(Format(Lang::ItemInfo::OwnedCount.Get(), User().items.GetItemNum(id_))); }

void PropsTipsPanel::Use() { OpenScreen(ViewType::ChooseBoxSelectView, item_.get()); }

REGISTER_COMPONENT(PropsTipsPanel);

void PropsTipView::BeginShow(const Args& args) {
  if (args.empty()) return;
  item_ = args[0].As<Item*>();
  isBag_ = args.size() > 1 && args[1].As<bool>();
  details->InitPanel(*item_, false);
  servant.Show(item_->itemType() == ItemType::ServantShow);
  compose.Show(isBag_ && PiecesNeeded(*item_->tplConfig) > 0);
}

void PropsTipView::ShowServant() {
  ServantData servantData;
  servantData.tplId = Int(item_->tplConfig->forgeDrawArg);
  servantData.level = 1;
  OpenScreen(ViewType::ServantTipView, &servantData);
}

void PropsTipView::Compose() {
  HideView();
  OpenScreen(ViewType::UseTipsView, item_.get());
}

REGISTER_VIEW(PropsTipView);

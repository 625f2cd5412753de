#include "ui/parts/props_tip_view.h"

#include "config/cells.h"
#include "config/rules/smithy.h"
#include "config/tables/production.h"
#include "config/text_reference.h"
#include "config/texts/iteminfo.h"
#include "core/common/screens/helppopview.h"
#include "core/common/screens/propstipview.h"
#include "core/common/screens/servanttipview.h"
#include "core/common/screens/usetipsview.h"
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
  OpenScreen(Screens::HelpPopView{.text = Utility::GetLangValueByLine(row_->infoText),
                                  .title = Utility::GetLangValueByLine(row_->nameText)});
}

void NavigationItem::Go() { FollowProduction(*row_); }

REGISTER_COMPONENT(NavigationItem);

void PropsTipsPanel::InitPanel(Item& item, bool isBag) {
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

REGISTER_COMPONENT(PropsTipsPanel);

void PropsTipView::BeginShow(const Args& args) {
  const Screens::PropsTipView opened = args;
  item_ = opened.item;
  isBag_ = opened.isBag;
  details->InitPanel(*item_, false);
  servantId_ = item_->itemType() == ItemType::ServantShow ? Int(item_->tplConfig->forgeDrawArg) : 0;
  servant.Show(servantId_ != 0);
  compose.Show(isBag_ && PiecesNeeded(*item_->tplConfig) > 0);
}

void PropsTipView::ShowServant() {
  ServantData servantData;
  servantData.tplId = servantId_;
  servantData.level = 1;
  OpenScreen(Screens::ServantTipView{.servant = &servantData});
}

void PropsTipView::Compose() {
  HideView();
  OpenScreen(Screens::UseTipsView{.item = item_.get()});
}

REGISTER_VIEW(PropsTipView);

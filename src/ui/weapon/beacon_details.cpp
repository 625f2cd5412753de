#include <utility>
#include <vector>

#include "base/messages/beaconviewmsg.h"
#include "base/messages/viewmsg.h"
#include "config/cells.h"
#include "config/enums/chaptershowtype.h"
#include "config/tables/map.h"
#include "config/tables/mapbuff.h"
#include "config/tables/monster.h"
#include "config/text_reference.h"
#include "config/texts/growthability.h"
#include "config/texts/heroinfo.h"
#include "config/texts/randombeacon.h"
#include "core/common/screens/beaconmanagerview.h"
#include "core/common/screens/beacontipview.h"
#include "core/common/screens/chapterview.h"
#include "core/scene_load_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "player/rules/abilities.h"
#include "player/rules/beacons.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/map_info.h"
#include "ui/parts/props_tip_view.h"
#include "ui/parts/text_page.h"

// A beacon in full: where it leads, what waits there, what it brings.
class BeaconPanel final : public UiPart {
 public:
  ItemCell cell{*this, "cell"};
  Text name{*this, "name"};
  Text ability{*this, "ability"};
  Button buffs{*this, "buffs", " ", &BeaconPanel::OpenBuffs};
  Text buffsLabel{*this, "buffs/label", Lang::RandomBeacon::MapEffects};
  Text noBuffs{*this, "buffs/none", Lang::HeroInfo::Nothing};
  Picture buffIcons[4]{{*this, "buffs/1"}, {*this, "buffs/2"}, {*this, "buffs/3"}, {*this, "buffs/4"}};
  Button monsters{*this, "monsters", " ", &BeaconPanel::OpenMonsters};
  Text monstersLabel{*this, "monsters/label", Lang::RandomBeacon::Monsters};
  Picture monsterIcons[4]{{*this, "monsters/1"}, {*this, "monsters/2"}, {*this, "monsters/3"}, {*this, "monsters/4"}};
  TextPage content{*this, "content"};
  Text rewardsLabel{*this, "rewardsLabel", Lang::RandomBeacon::Rewards};
  ItemCells rewards{*this, "rewards", {124, 124}, 12};

  void Show(Item& item);

 private:
  void ShowMap();
  void OpenBuffs() { ShowMapFeatures(buffIds_); }
  void OpenMonsters() { ShowMapMonsters(beacon_->mapId); }

  Ref<const RandombeaconmainData> beacon_;
  std::vector<int> buffIds_;
};
REGISTER_COMPONENT(BeaconPanel);

void BeaconPanel::Show(Item& item) {
  beacon_ = item.beaconTplConfig;
  buffIds_ = MapBuffsOf(item);
  cell.Set(item);
  cell->name.Hide();  // it stands beside the cell, which the icon has for itself
  cell->icon.GetObject().area = Area::Fill(18);
  name.Set(Utility::GetLangValueByLine(item.tplConfig->nameTextPath));
  ability.Set(Format("{0} {1}", Lang::GrowthAbility::AreaAbility.Get(), NeededAbility(beacon_->abilityParam)));
  buffs.Show(!FeatureIds(item).empty());
  ShowMap();
  content.Set(BeaconText(item));
  rewards.ShowItems(beacon_->rewardShow);
}

void BeaconPanel::ShowMap() {
  Assets& assets = GetApp().assets;
  noBuffs.Show(buffIds_.empty());
  for (std::size_t i = 0; i < std::size(buffIcons); ++i) {
    const auto buff = i < buffIds_.size() ? GetConfigDic<MapbuffData>().Find(buffIds_[i]) : nullptr;
    buffIcons[i].Show(bool(buff));
    if (buff) buffIcons[i].Set(assets.LoadSprite(buff->icon));
  }
  const auto map = GetConfigDic<MapData>().Find(beacon_->mapId);
  const IntList ids(map ? map->monsterShow : std::string_view());
  for (int i = 0; i < static_cast<int>(std::size(monsterIcons)); ++i) {
    const auto monster = GetConfigDic<MonsterData>().Find(ids[i]);
    monsterIcons[i].Show(bool(monster));
    if (monster) monsterIcons[i].Set(assets.LoadSprite(monster->headIconPath));
  }
}

// Explains a beacon wherever one is shown, and tells where to get and to use one.
class BeaconTipView final : public View {
 public:
  PanelOf<BeaconPanel> beacon{*this, "beacon"};
  Text waysLabel{*this, "waysLabel", Lang::RandomBeacon::HowToGet};
  RowList<NavigationItem> ways{*this, "ways"};
  Button use{*this, "use", Lang::RandomBeacon::UseBeacon, &BeaconTipView::GoToTrial};
  Button close{*this, "close", &BeaconTipView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::BeaconTipView opened = args;
    Item& item = *opened.beacon;
    if (!item.beaconTplConfig) return HideView();
    beacon->Show(item);
    ShowWays(CellList<int>(item.tplConfig->production));
  }

 private:
  void GoToTrial() {
    Tell(ViewMsg::HideAllViews());
    OpenScreen(Screens::ChapterView{.page = ChapterShowType::Beacon});
  }
  void ShowWays(const CellList<int>& production) {
    const bool isInHall = SceneLoadManager::Instance().GetCurSceneName() != kBattleScene;
    const bool hasWays = !production.empty() && isInHall;
    use.Show(isInHall);
    waysLabel.Show(hasWays);
    ways.Widget::Show(hasWays);
    if (!hasWays) return;
    ways.Renew(static_cast<int>(production.size()),
               [production](NavigationItem& way, int i) { way.InitItem(production[i]); });
  }
};
REGISTER_VIEW(BeaconTipView);

// A beacon that goes into a merge, or comes out of it. Arguments: the Item, and whether it can be taken or put back.
class BeaconManagerView final : public View {
 public:
  PanelOf<BeaconPanel> beacon{*this, "beacon"};
  Button select{*this, "select", Lang::RandomBeacon::Select, &BeaconManagerView::Select};
  Button takeOff{*this, "takeOff", Lang::RandomBeacon::TakeOut, &BeaconManagerView::TakeOff};
  Button close{*this, "close", &BeaconManagerView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::BeaconManagerView opened = args;
    if (!opened.beacon) return HideView();
    item_ = opened.beacon;
    if (!item_->beaconTplConfig) return HideView();
    constexpr int kSelect = 1;
    const bool isLoose = opened.way == kSelect;
    select.Show(isLoose);
    takeOff.Show(!isLoose);
    beacon->Show(*item_);
  }

 private:
  void Select() {
    if (!item_) return HideView();
    if (item_->isLock) return ScreenManager::Instance().ShowTip(Lang::RandomBeacon::Locked.Get());
    Tell(BeaconViewMsg::SelectBeacon{.beacon = item_.get()});
    HideView();
  }
  void TakeOff() {
    if (item_) Tell(BeaconViewMsg::TakeoffBeacon{.beacon = item_.get()});
    HideView();
  }

  Weak<Item> item_;
};
REGISTER_VIEW(BeaconManagerView);

#include <utility>
#include <vector>

#include "config/cells.h"
#include "config/tables/map.h"
#include "config/tables/mapbuff.h"
#include "config/tables/monster.h"
#include "config/tables/randombeaconfix.h"
#include "config/text_reference.h"
#include "core/scene_load_manager.h"
#include "engine/app.h"
#include "player/rules/abilities.h"
#include "ui/chapter/map_info.h"
#include "ui/framework/props_tip_view.h"
#include "ui/framework/text_page.h"

// Explains a beacon: where it leads, what waits there, what it brings and where to get one. Argument: the Item.
class BeaconTipView final : public View<ViewType::BeaconTipView> {
 public:
  Button close{*this, "close", &BeaconTipView::HideView};
  ItemCell cell{*this, "cell"};
  Text name{*this, "name"};
  Text ability{*this, "ability"};
  Button buffs{*this, "buffs", " ", &BeaconTipView::OpenBuffs};
  Text buffsLabel{*this, "buffs/label", Lang::Randombeacon(1)};
  Picture buffIcons[4]{{*this, "buffs/1"}, {*this, "buffs/2"}, {*this, "buffs/3"}, {*this, "buffs/4"}};
  Button monsters{*this, "monsters", " ", &BeaconTipView::OpenMonsters};
  Text monstersLabel{*this, "monsters/label", Lang::Randombeacon(2)};
  Picture monsterIcons[4]{{*this, "monsters/1"}, {*this, "monsters/2"}, {*this, "monsters/3"}, {*this, "monsters/4"}};
  TextPage content{*this, "content"};
  Text rewardsLabel{*this, "rewardsLabel", Lang::Randombeacon(3)};
  GridList<PropsItem> rewards{*this, "rewards", {124, 124}, 12};
  Text waysLabel{*this, "waysLabel", Lang::Randombeacon(4)};
  RowList<NavigationItem> ways{*this, "ways"};

  void BeginShow(const Args& args) override;

 private:
  using Affixes = std::vector<Ref<const RandombeaconfixData>>;
  void ShowMap(const Affixes& affixes);
  void ShowContent(const Affixes& affixes);
  void ShowRewards();
  void ShowWays();
  void OpenBuffs() { ShowMapFeatures(buffIds_); }
  void OpenMonsters() { ShowMapMonsters(beacon_->mapId); }

  Weak<Item> item_;
  Ref<const RandombeaconmainData> beacon_;
  std::vector<int> buffIds_;
  std::vector<Item> rewards_;
};

void BeaconTipView::BeginShow(const Args& args) {
  ViewBase::BeginShow(args);
  if (args.empty()) return;
  item_ = args[0].As<Item*>();
  beacon_ = item_->beaconTplConfig;
  if (!beacon_) return HideView();
  Affixes affixes;
  for (const std::vector<std::int32_t>* ids : {&item_->baseFixTplIds, &item_->randomFixTplIds}) {
    for (const std::int32_t id : *ids) {
      if (const auto row = GetConfigDic<RandombeaconfixData>().Find(id)) affixes.push_back(row);
    }
  }
  cell.Set(*item_);
  cell->name.Hide();  // it stands beside the cell
  name.Set(Utility::GetLangValueByLine(item_->tplConfig->nameTextPath));
  ability.Set(Format("{0} {1}", Lang::Growthability(6).Get(), NeededAbility(beacon_->abilityParam)));
  ShowMap(affixes);
  ShowContent(affixes);
  ShowRewards();
  ShowWays();
  LoadViewEnd();
}

void BeaconTipView::ShowMap(const Affixes& affixes) {
  Assets& assets = GetApp().assets;
  buffIds_.clear();
  for (const auto& affix : affixes) {
    for (const int id : IntList(affix->mapBuff)) buffIds_.push_back(id);
  }
  buffs.Show(!affixes.empty());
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

void BeaconTipView::ShowContent(const Affixes& affixes) {
  std::string text;
  for (const auto& affix : affixes) {
    text += Format(Lang::Randombeacon(5).Get(), Utility::GetLangValueByLine(affix->name),
                   Utility::GetLangValueByLine(affix->info));
    text += "\r\n";
  }
  content.Set(affixes.empty() ? std::string(Utility::GetLangValueByLine(item_->tplConfig->infoTextPath)) : text);
}

void BeaconTipView::ShowRewards() {
  rewards_.clear();
  for (const ItemCount& reward : ItemList(beacon_->rewardShow)) {
    rewards_.emplace_back(reward.item, static_cast<std::uint64_t>(reward.count));
  }
  rewards.Show(static_cast<int>(rewards_.size()),
               [this](PropsItem& shown, int i) { shown.SetData({.item = &rewards_[static_cast<std::size_t>(i)]}); });
}

void BeaconTipView::ShowWays() {
  const CellList<int> production(item_->tplConfig->production);
  const bool hasWays = !production.empty() && SceneLoadManager::Instance().GetCurSceneName() != kBattleScene;
  waysLabel.Show(hasWays);
  ways.Widget::Show(hasWays);
  if (!hasWays) return;
  ways.Show(static_cast<int>(production.size()),
            [production](NavigationItem& way, int i) { way.InitItem(production[i]); });
}

REGISTER_VIEW(BeaconTipView);

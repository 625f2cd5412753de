#include <vector>

#include "config/cells.h"
#include "config/tables/battlearenamapfix.h"
#include "config/tables/map.h"
#include "config/tables/mapbuff.h"
#include "config/tables/monster.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "core/common/screens/fightracebufftipview.h"
#include "core/common/screens/mapfeaturespopview.h"
#include "core/common/screens/mapmonsterpopview.h"
#include "engine/app.h"
#include "ui/framework/ui_config.h"
#include "ui/framework/view.h"
#include "ui/parts/map_info.h"

void ShowMapFeatures(const std::vector<std::int32_t>& mapBuffs) {
  OpenScreen(Screens::MapFeaturesPopView{.buffs = &mapBuffs});
}

void ShowMapMonsters(int mapId) { OpenScreen(Screens::MapMonsterPopView{.map = mapId}); }
void ShowMonsters(std::string_view monsters) { OpenScreen(Screens::MapMonsterPopView{.map = 0, .monsters = monsters}); }

// ---------------------------------------------------------------------------------------------------------------------

REGISTER_COMPONENT(MapInfoRow);

// What is special about a map.
class MapFeaturesPopView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::MapFeaturesTitle};
  Button close{*this, "close", &MapFeaturesPopView::HideView};
  RowList<MapInfoRow> rows{*this, "rows", MapInfoRow::kHeight};

  void BeginShow(const Args& args) override {
    const Screens::MapFeaturesPopView opened = args;
    std::vector<Ref<const MapbuffData>> buffs;
    for (const int id : *opened.buffs) {
      if (const auto row = GetConfigDic<MapbuffData>().Find(id)) buffs.push_back(row);
    }
    rows.Show(static_cast<int>(buffs.size()), [buffs](MapInfoRow& row, int i) {
      const MapbuffData& buff = *buffs[i];
      row.Show(buff.icon, buff.name, buff.info);
    });
  }
};
REGISTER_VIEW(MapFeaturesPopView);

// Who waits on a map, or a list of monsters.
class MapMonsterPopView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::Monsters};
  Button close{*this, "close", &MapMonsterPopView::HideView};
  RowList<MapInfoRow> rows{*this, "rows", MapInfoRow::kHeight};

  void BeginShow(const Args& args) override {
    const Screens::MapMonsterPopView opened = args;
    if (!opened.monsters.empty()) {
      ShowList(opened.monsters);
    } else if (const auto map = GetConfigDic<MapData>().Find(opened.map)) {
      ShowList(map->monsterShow);
    }
  }

 private:
  void ShowList(std::string_view ids) {
    std::vector<Ref<const MonsterData>> monsters;
    for (const int id : IntList(ids)) {
      if (const auto row = GetConfigDic<MonsterData>().Find(id)) monsters.push_back(row);
    }
    rows.Show(static_cast<int>(monsters.size()), [monsters](MapInfoRow& row, int i) {
      const MonsterData& monster = *monsters[i];
      row.Show(monster.headIconPath, monster.nameTextPath, monster.infoTextPath);
      row.ShowElement(monster.element);
    });
  }
};
REGISTER_VIEW(MapMonsterPopView);

// One thing that is special about the map of a race. Argument: its row of the table battleArenaMapFix.
class FightRaceBuffTipView final : public View {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};
  Button close{*this, "close", &FightRaceBuffTipView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::FightRaceBuffTipView opened = args;
    if (opened.buff == 0) return;
    const auto row = GetConfigDic<BattlearenamapfixData>().Find(opened.buff);
    const auto buff = row ? GetConfigDic<MapbuffData>().Find(row->mapBuff) : nullptr;
    if (!buff) return HideView();
    icon.Set(GetApp().assets.LoadSprite(buff->icon));
    name.Set(Utility::GetLangValueByLine(buff->name));
    info.Set(Utility::GetLangValueByLine(buff->info));
  }
};
REGISTER_VIEW(FightRaceBuffTipView);

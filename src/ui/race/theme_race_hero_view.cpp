#include <algorithm>

#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"
#include "config/tables/spell.h"
#include "config/tables/spellgrouplist.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/themerace.h"
#include "core/common/screens/equipskillpopview.h"
#include "core/common/screens/equiptipview.h"
#include "core/common/screens/themeraceheroview.h"
#include "core/common/screens/themeracetalentpopview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/rules/skill_entries.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/ui_config.h"
#include "ui/hero/skill_books.h"
#include "ui/parts/hero_model.h"
#include "ui/parts/item_cells.h"
#include "ui/race/theme_race.h"

// A part of a hero's build as a picture, with its level where it has one; a touch tells more.
class RaceBuildCell final : public UiPart {
 public:
  static constexpr Vec2f kSize{156, 156};

  Picture frame{*this, "frame", "Ui|card"};
  Picture icon{*this, "icon"};
  Text level{*this, "level"};
  Text name{*this, "name"};

  void Show(std::string_view sprite, std::string_view called, int number, std::function<void()> onClick) {
    icon.Set(GetApp().assets.LoadSprite(sprite));
    name.Set(called);
    level.Set(number > 0 ? std::to_string(number) : std::string());
    GetObject().GetOrAdd<ButtonWidget>().onClick = [onClick = std::move(onClick)](const PointerEvent&) { onClick(); };
  }
};
REGISTER_COMPONENT(RaceBuildCell);

// A hero of the theme race, to look at. Arguments: his BattlePlayerData and, where it is given, what follows when the
// player closes it.
class ThemeRaceHeroView final : public View {
 public:
  Text title{*this, "title", Lang::ThemeRace::HeroInfoTitle};
  Button close{*this, "close", &ThemeRaceHeroView::HideView};
  Node hero{*this, "hero"};
  Text gearLabel{*this, "gearLabel", Lang::ThemeRace::Gear};
  ItemCells gear{*this, "gear", {104, 104}, 10};
  Text bookLabel{*this, "bookLabel", Lang::ThemeRace::SkillBooks};
  GridList<RaceBuildCell> books{*this, "books", RaceBuildCell::kSize, 18};
  Tabs weapons{*this, "weapons", &ThemeRaceHeroView::ShowWeapon};
  Text morphLabel{*this, "morphLabel", Lang::ThemeRace::TransformServant};
  GridList<RaceBuildCell> morph{*this, "morph", RaceBuildCell::kSize, 12};
  Text shieldLabel{*this, "shieldLabel", Lang::ThemeRace::ShieldServants};
  GridList<RaceBuildCell> shields{*this, "shields", RaceBuildCell::kSize, 12};
  Text talentLabel{*this, "talentLabel", Lang::ThemeRace::WeaponTalents};
  GridList<RaceBuildCell> talents{*this, "talents", RaceBuildCell::kSize, 30};
  Text entryLabel{*this, "entryLabel", Lang::ThemeRace::SkillTraits};
  GridList<RaceBuildCell> entries{*this, "entries", RaceBuildCell::kSize, 30};

  void OnCreate() override {
    View::OnCreate();
    gear.onClickItem = [this](Item& piece) {
      OpenScreen(Screens::EquipTipView{.piece = &piece, .wearer = &player_.avatarData});
    };
    morph.emptyText = shields.emptyText = Lang::ThemeRace::NoServants;
    talents.emptyText = Lang::ThemeRace::NoTalents;
    entries.emptyText = Lang::ThemeRace::NoTraits;
  }

  void BeginShow(const Args& args) override {
    const Screens::ThemeRaceHeroView opened = args;
    player_ = *opened.player;
    onClose_ = opened.onClose ? *opened.onClose : std::function<void()>();
    // Servants of a weapon that isn't there do nothing.
    std::erase_if(player_.servantDatas, [this](const BattleServantData& servant) { return !Weapon(servant.equipPos); });
    HeroModel& model = ThemeRace::ModelIn(hero);
    model.Show(player_.avatarData);
    model.ShowSeries(player_.servantDatas);
    std::vector<Item> items;
    for (const EquipInfoData& worn : player_.avatarData.equipDatas) {
      if (worn.equipId != 0) items.push_back(ThemeRace::PieceOf(worn));
    }
    gear.ShowItems(std::move(items));
    ShowBooks();
    weapons->InitTabGroup({Lang::ThemeRace::WeaponOne, Lang::ThemeRace::WeaponTwo}, 0);
  }
  void HideView() override {
    const auto onClose = std::exchange(onClose_, nullptr);
    View::HideView();
    if (onClose) onClose();
  }

 private:
  static std::string_view NameOf(const Ref<const SpellData>& spell) {
    return spell ? Utility::GetLangValueByLine(spell->nameTextPath) : std::string_view();
  }
  const EquipInfoData* Weapon(int position) const {
    const auto& worn = player_.avatarData.equipDatas;
    const auto weapon = std::ranges::find(worn, std::uint32_t(position), &EquipInfoData::curPos);
    return weapon == worn.end() ? nullptr : &*weapon;
  }

  void ShowBooks() {
    const auto& held = player_.avatarData.avatarBookSkillDatas;
    books.Show(int(held.size()), [this](RaceBuildCell& cell, int i) {
      const AvatarBookSkillData& book = player_.avatarData.avatarBookSkillDatas[i];
      const auto row = GetConfigDic<ItemData>().Find(book.tplId);
      cell.Show(row ? row->iconPath : std::string_view(),
                row ? Utility::GetLangValueByLine(row->nameTextPath) : std::string_view(), int(book.level),
                [this, book] {
                  book_.emplace(ThemeRace::BookOf(book));
                  ShowSkillBook({.item = &*book_, .onlyShow = true});
                });
    });
  }

  void ShowWeapon(int tab) {
    const int position = tab + 1;
    ShowServants(morph, ServantType::Morph, position);
    ShowServants(shields, ServantType::Shield, position);

    const EquipInfoData* weapon = Weapon(position);
    const auto row = weapon ? GetConfigDic<ItemData>().Find(weapon->equipId) : nullptr;
    const std::vector<std::int32_t> spells =
        row ? player_.avatarData.GetWeaponTalentSpellIds(row->weaponSubType) : std::vector<std::int32_t>();
    talents.Show(int(spells.size()), [spells](RaceBuildCell& cell, int i) {
      const auto spell = GetConfigDic<SpellData>().Find(spells[i]);
      cell.Show(spell ? spell->iconPath : std::string_view(), NameOf(spell), 0, [spell] {
        if (!spell) return;
        const SpellData* shown = &*spell;
        OpenScreen(Screens::ThemeRaceTalentPopView{.spell = shown});
      });
    });

    const std::vector<SkillEntry> found = Entries(position);
    entries.Show(int(found.size()), [found](RaceBuildCell& cell, int i) {
      const SkillEntry& entry = found[i];
      const auto& all = GetConfigDic<SpellData>();
      const auto spell = std::ranges::find(all, entry.groupId, &SpellData::groupId);
      const auto row = spell == all.end() ? nullptr : GetConfigDic<SpellData>().Find((*spell).id);
      cell.Show(row ? row->iconPath : std::string_view(), NameOf(row), entry.level,
                [entry] { OpenScreen(Screens::EquipSkillPopView{.group = entry.groupId, .level = entry.level}); });
    });
  }

  void ShowServants(GridList<RaceBuildCell>& list, ServantType type, int position) {
    std::vector<BattleServantData> found;
    std::ranges::copy_if(player_.servantDatas, std::back_inserter(found), [&](const BattleServantData& servant) {
      return servant.type == type && servant.equipPos == position;
    });
    if (type == ServantType::Morph && found.size() > 1) found.resize(1);
    list.Show(int(found.size()), [found](RaceBuildCell& cell, int i) {
      const BattleServantData& servant = found[i];
      const auto row = GetConfigDic<HeroicsoulData>().Find(servant.tplId);
      cell.Show(row ? row->transformHeadIcon : std::string_view(),
                row ? Utility::GetLangValueByLine(row->name) : std::string_view(), 0,
                [servant] { ThemeRace::Explain(servant); });
    });
  }

  // What the race added counts, too.
  std::vector<SkillEntry> Entries(int position) const {
    std::vector<SkillEntry> found = SkillEntriesOf(player_, position);
    for (const int id : player_.buffIds) {
      const auto spell = GetConfigDic<SpellData>().Find(id);
      if (!spell || spell->groupId == 0) continue;
      auto entry = std::ranges::find(found, spell->groupId, &SkillEntry::groupId);
      if (entry == found.end()) entry = found.insert(entry, SkillEntry{.groupId = spell->groupId});
      const auto group = GetConfigDic<SpellgrouplistData>().Find(spell->groupId);
      entry->level += spell->level;
      if (group) entry->level = std::min(entry->level, group->Lvlimit);
    }
    SortByWorth(found);
    return found;
  }

  BattlePlayerData player_;  // a copy: looking changes nothing in a battle that goes on
  std::function<void()> onClose_;
  std::optional<Item> book_;
};
REGISTER_VIEW(ThemeRaceHeroView);

// A skill of a weapon's talent.
class ThemeRaceTalentPopView final : public View {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text level{*this, "level"};
  Text info{*this, "info"};
  Button close{*this, "close", &ThemeRaceTalentPopView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::ThemeRaceTalentPopView opened = args;
    const SpellData& spell = *opened.spell;
    const auto group = spell.groupId == 0 ? nullptr : GetConfigDic<SpellgrouplistData>().Find(spell.groupId);
    icon.Set(GetApp().assets.LoadSprite(spell.iconPath));
    name.Set(Utility::GetLangValueByLine(spell.nameTextPath));
    name->color = group ? UiConfig::SkillGroupColor(group->quality) : Kit::kBright;
    level.Show(spell.groupId != 0);
    level.Set(std::string(Lang::HeroInfo::LevelPrefix) + std::to_string(spell.level));
    info.Set(Utility::GetLangValueByLine(spell.infoTextPath));
  }
};
REGISTER_VIEW(ThemeRaceTalentPopView);

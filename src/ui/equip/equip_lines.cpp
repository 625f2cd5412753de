#include "ui/equip/equip_lines.h"

#include <algorithm>

#include "battle/data/build/build_spells.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/rules/smithy.h"
#include "config/tables/equipaffixdrop.h"
#include "config/tables/equipstartext.h"
#include "config/tables/spell.h"
#include "config/tables/spellgrouplist.h"
#include "config/tables/suit.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "core/common/screens/equipskillpopview.h"
#include "core/common/screens/equipstarpopview.h"
#include "core/common/screens/equipsuitpopview.h"
#include "engine/app.h"
#include "player/hero_build.h"
#include "player/user_info_manager.h"
#include "ui/equip/weapon_panel.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/props_item.h"

void EquipLine::Show(const EquipInfo& info) {
  constexpr float kMargin = 14, kIcon = 56;
  const float left = info.icon.empty() ? kMargin : kIcon;
  icon.Widget::Show(!info.icon.empty());
  if (!info.icon.empty()) icon.Set(GetApp().assets.LoadSprite(info.icon));
  name.GetObject().area = {{0, 0}, {1, 1}, {0.5f, 0.5f}, {(left - kIcon) / 2, 0}, {-left - kIcon, 0}};
  name.Set(info.name);
  name->color = info.color;
  value.Set(info.value);
  more.Show(static_cast<bool>(info.onClick));
  ClickListener& touch = GetObject().GetOrAdd<ClickListener>();
  touch.SetEnabled(bool(info.onClick));  // or the finger means what lies below
  touch.onClick = [onClick = info.onClick](const PointerEvent&) { onClick(); };
}
REGISTER_COMPONENT(EquipLine);

void EquipLines::Renew(std::vector<EquipInfo> lines) {
  const int count = static_cast<int>(lines.size());
  Renew(count, [lines = std::move(lines)](EquipLine& line, int i) { line.Show(lines[i]); });
}

namespace {
using Lines = std::vector<EquipInfo>;

// Guns that take the same kind share what lies outside of their magazines. Some take none of the three: they never run
// out.
std::string_view AmmunitionSign(const EquipInfoData& gun) {
  constexpr std::string_view kSigns[] = {"", "2023PointIcon|ItemIcon__Bullet01", "2023PointIcon|ItemIcon__Bullet02",
                                         "2023PointIcon|ItemIcon__Bullet03"};
  return kSigns[std::clamp(ConfigUtility::GetItemData(gun.equipId)->weaponBulletColor, 0, 3)];
}

std::string NameOf(std::string_view reference) { return std::string(Utility::GetLangValueByLine(reference)); }

// "12", or "12→14" where it would grow.
std::string Growing(const std::string& now, const std::string& then, bool grows) {
  return grows ? Format(Lang::HeroInfo::ValueChange.Get(), now, then) : now;
}

void TellValues(Lines& lines, const EquipInfoData& now, const EquipInfoData& then, const AvatarData& hero,
                Assets& assets) {
  const auto add = [&](LangText name, AttrType type) {
    const std::int64_t value = GetEquipAttr(now, hero, type), grown = GetEquipAttr(then, hero, type);
    lines.push_back({name, Growing(std::to_string(value), std::to_string(grown), grown > value)});
  };
  switch (static_cast<EquipPos>(now.curPos)) {
    case EquipPos::Weapon1:
    case EquipPos::Weapon2: {
      const WeaponPanel weapon(now, hero, assets), grown(then, hero, assets);
      const float dps = weapon.DamagePerSecond(), more = grown.DamagePerSecond();
      lines.push_back(
          {Lang::HeroInfo::DamagePerSecond, Growing(Format("{0:F2}", dps), Format("{0:F2}", more), more > dps)});
      lines.push_back({Lang::HeroInfo::DamageRange,
                       Growing(weapon.DamageText(), grown.DamageText(),
                               grown.minDamage > weapon.minDamage || grown.maxDamage > weapon.maxDamage)});
      lines.push_back({Lang::HeroInfo::AttackSpeed, Format("{0:F2}", weapon.attackSpeed)});
      lines.push_back({Lang::HeroInfo::AttackRange, Format("{0}", weapon.attackRange)});
      lines.push_back({.name = std::string(Lang::HeroInfo::Ammunition),
                       .value = weapon.MagazineText(),
                       .icon = AmmunitionSign(now)});
      const bool isTold = ConfigUtility::GetItemData(now.equipId)->starTextGroup != 0;  // by the text of its star
      if (now.equipStar > 0 && !isTold) {
        lines.push_back({Lang::HeroInfo::StarAttackRate, Format("{0}%", weapon.attackRate / 10)});
      }
      return;
    }
    case EquipPos::Helmet:
    case EquipPos::Chest:
    case EquipPos::Boot:
      add(Lang::HeroInfo::Health, AttrType::AT_HP);
      return add(Lang::HeroInfo::Defence, AttrType::AT_DEF);
    case EquipPos::Glove:
    case EquipPos::Necklace:
    case EquipPos::Ring:
      add(Lang::HeroInfo::Attack, AttrType::AT_ATK_MAX);
      return add(Lang::HeroInfo::Defence, AttrType::AT_DEF);
    default:
      return;
  }
}

// What its last star gave.
void TellStars(Lines& lines, Item& piece) {
  const ItemData& row = *piece.tplConfig;
  const auto [slots, qualities] = CellFields<IntList, 2, '|'>(Arg(ItemArg::kStarUpLimit));
  if (!slots.Contains(row.equipPosType) || !qualities.Contains(row.quality)) return;
  EquipInfo line{Lang::HeroInfo::NoStarEffect};
  std::uint32_t star = 0;
  for (const EquipstartextData& text : GetConfigDic<EquipstartextData>()) {
    if (text.groupId != row.starTextGroup || ++star != piece.star) continue;
    line.name = NameOf(text.starInfoText);
    line.color = Kit::kAccent;
  }
  line.onClick = [piece = Weak<Item>(&piece)] {
    if (piece) OpenScreen(Screens::EquipStarPopView{.piece = piece.get()});
  };
  lines.push_back(std::move(line));
}

// The affix that a group of random ones gives first.
Ref<const SpellData> FirstAffix(int randomGroup, const Item& piece) {
  Ref<const EquipaffixdropData> first;
  for (const EquipaffixdropData& row : GetConfigDic<EquipaffixdropData>()) {
    if (row.affixRandomGroup == randomGroup && (!first || row.id < first->id)) first = &row;
  }
  return first ? GetConfigDic<SpellData>().Find(AffixOf(first->affixGroup, static_cast<int>(piece.tier))) : nullptr;
}

void TellAffixes(Lines& lines, const Item& piece, bool expects) {
  std::vector<Ref<const SpellData>> spells;
  for (const int id : piece.equipSkillIds) {
    if (const auto spell = GetConfigDic<SpellData>().Find(id)) spells.push_back(spell);
  }
  // Loose ones first, then group by group.
  std::ranges::stable_sort(spells, {}, [](const Ref<const SpellData>& spell) { return spell->groupId; });
  for (const auto& spell : spells) lines.push_back(TellSkill(*spell));
  if (!spells.empty() || !expects) return;

  const ItemData& row = *piece.tplConfig;
  const IntList known(row.showEquipAffix), groups(row.equipAffixRandomGroup);
  const int count = CellList<std::string_view, ','>(row.equipAffixRandomGroupSet).size();
  if (count > 0) lines.push_back({Format(Lang::HeroInfo::RandomAffixes.Get(), count - known.size())});
  for (const int place : known) {
    if (const auto spell = FirstAffix(groups[place - 1], piece)) lines.push_back({NameOf(spell->nameTextPath)});
  }
}

void TellSuit(Lines& lines, const Item& piece, const AvatarData& hero) {
  const auto suit = SuitOf(piece, hero);
  const auto row = suit ? GetConfigDic<SuitData>().Find(suit->suitId) : nullptr;
  if (!row) return;
  const IntList needed(row->needNum);
  const int worn = static_cast<int>(suit->equipIds.size()), all = needed[needed.size() - 1];
  const std::string name = NameOf(row->nameTextPath);
  lines.push_back({(worn < all ? name : Format(Lang::HeroInfo::SuitComplete.Get(), name)) +
                       Format(Lang::HeroInfo::SuitCount.Get(), worn, all),
                   {},
                   Kit::kBright,
                   [suit = *suit, &hero] { OpenScreen(Screens::EquipSuitPopView{.hero = &hero, .suit = &suit}); }});
}

void TellBooks(Lines& lines, const Item& piece) {
  for (const std::uint64_t id : piece.weaponSkillBookIds) {
    Item* book = id ? User().items.GetItemByDataId(id) : nullptr;
    if (!book || !book->skillBookData) continue;
    lines.push_back({NameOf(book->tplConfig->nameTextPath),
                     Format(Lang::HeroInfo::BookLevel.Get(), book->skillBookData->level),
                     UiConfig::QualityColor(book->tplConfig->quality), [book = Weak<Item>(book)] {
                       if (book) ShowItemTip(*book);
                     }});
  }
}
}  // namespace

EquipInfo TellSkill(const SpellData& spell) {
  EquipInfo line{.name = NameOf(spell.nameTextPath), .color = Kit::kBright, .icon = spell.iconPath};
  if (spell.groupId == 0) return line;
  line.value = std::string(Lang::HeroInfo::LevelPrefix) + std::to_string(spell.level);
  if (const auto group = GetConfigDic<SpellgrouplistData>().Find(spell.groupId)) {
    line.color = UiConfig::SkillGroupColor(group->quality);
  }
  line.onClick = [&spell] { OpenScreen(Screens::EquipSkillPopView{.group = spell.groupId, .level = spell.level}); };
  return line;
}

std::optional<AttrSuitData> SuitOf(const Item& piece, const AvatarData& hero) {
  const EquipInfoData own = HeroBuild::FromItem(piece, &hero);
  const auto alone = BuildRules::GetSuitSkillIds({&own, 1});
  if (alone.empty()) return {};
  for (const AttrSuitData& suit : BuildRules::GetSuitSkillIds(hero.equipDatas)) {
    if (suit.suitId == alone.front().suitId) return suit;
  }
  AttrSuitData none = alone.front();  // it tells what the set would do
  none.equipIds.clear();
  none.totalLevel = 0;
  return none;
}

void EquipLines::ShowPiece(Item& piece, const AvatarData& hero, bool expects, const std::optional<SlotGain>& gain) {
  const EquipInfoData now = HeroBuild::FromItem(piece, &hero);
  EquipInfoData then = now;
  if (gain) {
    then.equipLevel = std::max(then.equipLevel, gain->level);
    then.addQuality = gain->quality;
  }
  Lines lines;
  TellValues(lines, now, then, hero, GetObject().GetApp().assets);
  TellStars(lines, piece);
  TellAffixes(lines, piece, expects);
  TellSuit(lines, piece, hero);
  TellBooks(lines, piece);
  Renew(std::move(lines));
}

#include <algorithm>
#include <tuple>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/equipstartext.h"
#include "config/tables/herospellex.h"
#include "config/tables/spell.h"
#include "config/tables/suit.h"
#include "config/text_reference.h"
#include "player/hero_build.h"
#include "player/user_info_manager.h"
#include "ui/equip/equip_lines.h"
#include "ui/equip/weapon_panel.h"
#include "ui/framework/props_item.h"
#include "ui/framework/ui_config.h"

// A skill book that is set into the weapon. A click on it tells more.
class WeaponBookCell final : public UiPart {
 public:
  ItemCell cell{*this, "item"};
  Text name{*this, "name"};
  Text effects{*this, "effects"};

  void InitCell(Item& book) {
    cell.Set(book);
    name.Set(Utility::GetLangValueByLine(book.tplConfig->nameTextPath));
    std::string extras;
    for (const int id : book.skillBookData->exEffectIds) {
      const auto extra = ConfigUtility::GetHerospellexData(id);
      const auto spell = extra ? ConfigUtility::GetSpellData(extra->spellId) : nullptr;
      if (!spell) continue;
      if (!extras.empty()) extras += "  ";
      extras += Utility::GetLangValueByLine(spell->nameTextPath);
    }
    effects.Set(extras);
  }
};
REGISTER_COMPONENT(WeaponBookCell);

// Explains a piece of equipment. Arguments: the Item and, where the count of its suit matters, the hero who wears it.
class EquipTipView final : public View<ViewType::EquipTipView> {
 public:
  Button close{*this, "close", &EquipTipView::HideView};
  ItemCell cell{*this, "item"};
  Text name{*this, "name"};
  Picture bulletSign{*this, "bulletSign"};
  Text brief{*this, "brief"};
  Text info{*this, "info"};
  Text starEffect{*this, "starEffect"};
  Button starLook{*this, "starLook", "?", &EquipTipView::ShowStars};
  RowList<EquipAttributesCell> attributes{*this, "attributes", 48};
  RowList<EquipAddAttributesCell> affixes{*this, "Lines/affixes", 56};
  RowList<WeaponBookCell> books{*this, "Lines/books", 120};
  Button suit{*this, "suit", &EquipTipView::ShowSuit};

  void BeginShow(const Args& args) override;

 private:
  void InitStarSign();
  void InitBaseAttr();
  void InitSpecialAttr();
  void InitRandomAttr();
  void InitSuitInfo();
  void SetupSkillBookInfo();
  void ShowStars();
  void ShowSuit();

  Weak<Item> item_;
  const AvatarData* hero_ = nullptr;
};

void EquipTipView::BeginShow(const Args& args) {
  ViewBase::BeginShow(args);
  if (args.empty()) return;
  item_ = args[0].As<Item*>();
  hero_ = args.size() > 1 ? args[1].As<AvatarData*>() : nullptr;
  const ItemData& row = *item_->tplConfig;
  cell.Set(*item_);
  name.Set(Utility::GetLangValueByLine(row.nameTextPath));
  name->color = UiConfig::QualityColor(row.quality);
  brief.Set(Utility::GetLangValueByLine(row.briefTextPath));
  info.Set(Utility::GetLangValueByLine(row.infoTextPath));
  InitStarSign();
  InitBaseAttr();
  InitSpecialAttr();
  InitSuitInfo();
  SetupSkillBookInfo();
  LoadViewEnd();
}

void EquipTipView::InitStarSign() {
  const ItemData& row = *item_->tplConfig;
  const auto [slots, qualities] = CellFields<IntList, 2, '|'>(Arg(ItemArg::kStarUpLimit));
  const bool hasStars = slots.Contains(row.equipPosType) && qualities.Contains(row.quality);
  starEffect.Show(hasStars);
  starLook.Show(hasStars);
  if (!hasStars) return;
  starEffect.Set(item_->star ? std::string() : std::string(Lang::Heroinfo(193)));
  std::uint32_t star = 0;
  for (const EquipstartextData& text : GetConfigDic<EquipstartextData>()) {
    if (text.groupId != row.starTextGroup || ++star != item_->star) continue;
    starEffect.Set(Utility::GetLangValueByLine(text.starInfoText));
  }
}

void EquipTipView::InitBaseAttr() {
  using Line = std::pair<LangText, std::string>;
  const AvatarData* wearer = hero_ ? hero_ : UserInfoManager::Instance().playerInfo.selectAvatar();
  const EquipInfoData equip = HeroBuild::FromItem(*item_, wearer);
  const AvatarData& build = wearer ? *wearer : AvatarData();
  const auto attribute = [&](int lang, AttrType type) {
    return Line{Lang::Heroinfo(lang), std::to_string(GetEquipAttr(equip, build, type))};
  };

  std::vector<Line> lines;
  bulletSign.Hide();
  switch (static_cast<EquipPos>(equip.curPos)) {
    case EquipPos::Weapon1:
    case EquipPos::Weapon2: {
      const WeaponPanel weapon(equip, build, GetApp().assets);
      lines = {{Lang::Heroinfo(18), Format("{0:F2}", weapon.DamagePerSecond())},
               {Lang::Heroinfo(29), weapon.DamageText()},
               {Lang::Heroinfo(30), Format("{0:F2}", weapon.attackSpeed)},
               {Lang::Heroinfo(31), Format("{0}", weapon.attackRange)},
               {Lang::Heroinfo(32), Format("{0}/{1}", weapon.magazine, weapon.reserve)},
               {Lang::Heroinfo(111), Format("{0}%", weapon.attackRate / 10)}};
      bulletSign.Show();
      bulletSign.Set(
          GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kBulletSign, item_->tplConfig->weaponBulletColor)));
      break;
    }
    case EquipPos::Helmet:
    case EquipPos::Chest:
    case EquipPos::Boot:
      lines = {attribute(94, AttrType::AT_HP), attribute(19, AttrType::AT_DEF)};
      break;
    case EquipPos::Glove:
    case EquipPos::Necklace:
    case EquipPos::Ring:
      lines = {attribute(95, AttrType::AT_ATK_MAX), attribute(19, AttrType::AT_DEF)};
      break;
    default:
      break;
  }
  attributes.Show(static_cast<int>(lines.size()), [lines](EquipAttributesCell& line, int i) {
    const auto& [title, value] = lines[static_cast<std::size_t>(i)];
    line.InitCell(title, value);
  });
}

void EquipTipView::InitSpecialAttr() {
  std::vector<Ref<const SpellData>> spells;
  for (const int id : item_->equipSkillIds) {
    if (const auto spell = ConfigUtility::GetSpellData(id)) spells.push_back(spell);
  }
  if (spells.empty()) return InitRandomAttr();
  // Loose skills first, then group by group.
  std::ranges::stable_sort(spells, {}, [](const Ref<const SpellData>& spell) {
    return std::pair(spell->groupId, spell->groupId ? 0 : spell->id);
  });
  affixes.Show(static_cast<int>(spells.size()),
               [spells](EquipAddAttributesCell& line, int i) { line.InitCell(*spells[static_cast<std::size_t>(i)]); });
}

// What a new one can expect: some of its affixes are known before.
void EquipTipView::InitRandomAttr() {
  const ItemData& row = *item_->tplConfig;
  const IntList known(row.showEquipAffix), groups(row.equipAffixRandomGroup);
  const int count = CellList<std::string_view, ','>(row.equipAffixRandomGroupSet).size();
  affixes.Show(count ? 1 + known.size() : 0, [this, known, groups, count](EquipAddAttributesCell& line, int i) {
    if (i == 0) {
      line.InitRandomCellNums(count - known.size());
    } else {
      line.InitRandomCell(*item_, groups[known[i - 1] - 1]);
    }
  });
}

void EquipTipView::InitSuitInfo() {
  const int suitId = item_->tplConfig->suitId;
  const auto row = suitId > 0 ? ConfigUtility::GetSuitData(suitId) : nullptr;
  suit.Show(bool(row));
  if (!row) return;
  const auto isOfSuit = [suitId](const EquipInfoData& equip) {
    const auto worn = ConfigUtility::GetItemData(equip.equipId);
    return worn && worn->suitId == suitId;
  };
  const std::ptrdiff_t count = hero_ ? std::ranges::count_if(hero_->equipDatas, isOfSuit) : 0;
  const IntList needed(row->needNum);
  suit.SetText(std::string(Utility::GetLangValueByLine(row->nameTextPath)) +
               Format(Lang::Heroinfo(35).Get(), count, needed[needed.size() - 1]));
}

void EquipTipView::SetupSkillBookInfo() {
  std::vector<Weak<Item>> set;
  for (const std::uint64_t id : item_->weaponSkillBookIds) {
    Item* book = id ? UserInfoManager::Instance().items.GetItemByDataId(id) : nullptr;
    if (book && book->skillBookData) set.emplace_back(book);
  }
  books.Show(!set.empty());
  if (set.empty()) return;
  books.Show(static_cast<int>(set.size()),
             [set](WeaponBookCell& cell, int i) { cell.InitCell(*set[static_cast<std::size_t>(i)]); });
}

void EquipTipView::ShowStars() {
  MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::EquipStarPopView, nullptr, item_.get());
  HideView();
}

void EquipTipView::ShowSuit() {
  const AvatarData* hero = hero_ ? hero_ : UserInfoManager::Instance().playerInfo.selectAvatar();
  MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::EquipSuitPopView, nullptr, hero, item_.get());
}

REGISTER_VIEW(EquipTipView);

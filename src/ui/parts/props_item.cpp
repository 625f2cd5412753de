#include "ui/parts/props_item.h"

#include <algorithm>

#include "config/rules/smithy.h"
#include "config/tables/herospellex.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/iteminfo.h"
#include "config/texts/synthetic.h"
#include "core/common/numbers.h"
#include "core/common/screens/beacontipview.h"
#include "core/common/screens/chooseboxview.h"
#include "core/common/screens/equiptipview.h"
#include "core/common/screens/propstipview.h"
#include "core/common/screens/runeinfopopview.h"
#include "core/common/screens/skillbooktipview.h"
#include "core/resource_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "player/rules/equipment.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"

namespace {
constexpr float kSize = 150;
constexpr int kSkillBookSigns = 4;

bool IsWeapon(const Item& item) { return item.itemType() == ItemType::Equip && item.tplConfig->subType == 1; }
bool HasElement(const Item& item) {
  const bool canHave = IsWeapon(item) || item.itemType() == ItemType::SkillBook || item.itemType() == ItemType::Beacon;
  return canHave && item.tplConfig->weaponElement != 0;
}
}  // namespace

void PropsItem::OnCreate() {
  UiPart::OnCreate();
  onClickItem = ShowItemTip;
  GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) {
    if (data_.item && onClickItem) onClickItem(*data_.item);
  };
}

void PropsItem::FitContent() {
  const Weak<Object> content = Find("Content");
  if (!content) return;
  const Vec2f size = GetObject().Size();
  const float scale = std::min(size.x, size.y) / kSize;
  content->scale = {scale, scale, 1};
  // Its texts don't shrink below what can be read on a phone.
  const auto keep = [scale](Text& text, float size) {
    constexpr float kLeast = 22;  // of a count that is too long for its cell
    text->style.size = std::max(size, Kit::kSmallText / scale);
    text->style.fitDownTo = kLeast / scale;
    return text->style.size * 1.2f;  // the height of a line
  };
  keep(name, Kit::kSmallText);
  keep(levelLimit, Kit::kSmallText);
  count.GetObject().area.size.y = keep(count, Kit::kText);
  for (Text* text : {&level, &quality}) text->GetObject().area.size.y = keep(*text, Kit::kSmallText);
}

void PropsItem::SetData(const PropsItemData& data) {
  data_ = data;
  FitContent();
  const Item& item = *data.item;
  const ItemData& row = *item.tplConfig;
  Assets& assets = GetApp().assets;
  const ItemType type = item.itemType();
  // In a list, guides and plays find it by what it shows.
  if (GetObject().Parent()->Get<GridRow>()) GetObject().name = Format("item{0}", row.id);

  background.Set(assets.LoadSprite(UiConfig::SpriteOf(
      data.showBigWeaponBg ? UiConfig::kBigWeaponQualityFrame : UiConfig::kItemQualityFrame, row.quality)));
  icon.Set(assets.LoadSprite(row.iconPath));
  name.Set(Utility::GetLangValueByLine(row.nameTextPath));
  // What has no number has room for its name inside, where a list doesn't cut it off. Its icon stands above.
  constexpr float kNameBelow = 76;  // two lines
  constexpr float kMargin = 10, kNameHeight = 60, kNamedIcon = kSize - kNameHeight - 2 * kMargin;
  const bool isNamedInside = !data.showName && (type == ItemType::Beacon || type == ItemType::Rune);
  name.Show(data.showName || isNamedInside);
  name.GetObject().area = isNamedInside ? Area::At({0.5f, 0}, {0, kMargin}, {kSize - 2 * kMargin, kNameHeight})
                                        : Area::At({0.5f, 0}, {0, -kNameBelow}, {kSize + 60, kNameBelow});
  name->style.down = isNamedInside ? TextStyle::Down::Bottom : TextStyle::Down::Top;
  icon.GetObject().area = isNamedInside ? Area::At({0.5f, 1}, {0, -kMargin}, {kNamedIcon, kNamedIcon}) : Area::Fill(18);
  pieceSign.Show(PiecesNeeded(row) > 0);
  checkSign.Show(data.showCheckSign);  // in the lower corner without a number
  checkSign.GetObject().area =
      IsStack(type) ? Area::At({0, 0}, {-10, -10}, {64, 64}) : Area::At({1, 0}, {10, -10}, {64, 64});
  redSign.Show(data.showRedSign);
  wearing.Show(data.showWearing && type == ItemType::Equip);

  const std::uint32_t tag =
      type == ItemType::Equip ? item.tier : static_cast<std::uint32_t>(std::max(row.equipQualityTag, 0));
  quality.Set(Format(Lang::ItemInfo::TierTag.Get(), tag));
  quality.Show(tag != 0);
  property.Show(HasElement(item));
  if (property.Shown()) {
    property.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kWeaponProperty, row.weaponElement)));
  }
  weaponSign.Show(IsWeapon(item));
  if (weaponSign.Shown()) {
    weaponSign.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kWeaponPosSign, row.equipPosType)));
  }
  ShowSkillBook(item);
  Renew();
}

// What changes of an item while a cell shows it. Which one that is stays up to whoever gave it.
void PropsItem::Renew() {
  if (!data_.item) return;
  const Item& item = *data_.item;
  const bool isEquip = item.itemType() == ItemType::Equip;
  const AvatarData* hero = User().playerInfo.selectAvatar();
  newSign.Show(item.isNew && data_.canShowNewSign && !data_.showRedSign);
  lockSign.Show(item.isLock || (item.skillBookData && item.skillBookData->isLock));
  star.Show(isEquip);
  if (isEquip) {
    star.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kEquipStar, static_cast<int>(item.star))));
  }
  const std::uint32_t itemLevel = item.skillBookData ? item.skillBookData->level : isEquip ? item.LevelOn(hero) : 0;
  level.Set(itemLevel ? "LV." + std::to_string(itemLevel) : "");
  levelLimit.Show(data_.showLevelLimit && isEquip && hero && IsSlotTooLow(*hero, item));
  levelLimit.Set(Format(Lang::HeroInfo::RequiredLevel.Get(), item.tplConfig->requireGroup));
  icon->color = levelLimit.Shown() ? Color::Hex(0x59607c) : Color();
  ShowCount(item);
}

void PropsItem::ShowSkillBook(const Item& item) {
  const std::size_t effects = item.skillBookData ? item.skillBookData->exEffectIds.size() : 0;
  const std::vector<Object*> signs = skillBookSigns.GetObject().Children();
  for (std::size_t i = 0; i < signs.size(); ++i) {
    signs[i]->SetActive(i < effects);
    if (i >= effects) continue;
    const auto effect = ConfigUtility::GetHerospellexData(item.skillBookData->exEffectIds[i]);
    signs[i]->Get<ImageWidget>()->sprite =
        GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kSkillBookSpellQuality, effect->quality));
  }
}

void PropsItem::ShowCount(const Item& item) {
  const bool isShown = IsStack(item.itemType()) && (data_.showOwnCostNum || (item.num() != 0 && data_.showItemNum));
  count.Show(isShown);
  if (!isShown) return;
  if (!data_.showOwnCostNum) {
    return count.Set(Utility::DigitalConversion(static_cast<std::int64_t>(item.num())));
  }
  const std::uint64_t owned = User().items.GetItemNum(item.tplId());
  const LangText format = owned >= item.num() ? Lang::Synthetic::CountEnough : Lang::Synthetic::CountShort;
  count.Set(Format(format.Get(), Utility::DigitalConversion(static_cast<std::int64_t>(owned)),
                   Utility::PriceConversion(static_cast<std::int64_t>(item.num()))));
}

REGISTER_COMPONENT(PropsItem);

bool IsStack(ItemType type) {
  return type == ItemType::Currency || type == ItemType::Exp || type == ItemType::Material ||
         type == ItemType::ServantShow || type == ItemType::Expendable;
}

PropsItem& AddPropsItem(Object& parent, std::string_view name) {
  Object& root = parent.NewChild(name);
  root.area.size = {kSize, kSize};
  Object& cell = root.NewChild("Content");
  cell.area.size = {kSize, kSize};
  const auto picture = [&cell](std::string_view part, const Area& area, bool touchable = false) {
    Object& object = Kit::AddImage(cell, part);
    object.area = area;
    object.Get<ImageWidget>()->keepShape = true;
    object.Get<ImageWidget>()->touchable = touchable;
  };
  const auto text = [&cell](std::string_view part, const Area& area, float size, TextStyle::Across across) {
    Object& object = Kit::AddText(cell, part, "", size);
    object.area = area;
    object.Get<TextWidget>()->style.across = across;
    object.Get<TextWidget>()->style.outline = 3;
  };
  using enum TextStyle::Across;
  picture("Bg", Area::Fill(), true);
  picture("Icon", Area::Fill(18));
  picture("Star", Area::At({0.5f, 0}, {0, 42}, {100, 24}));
  picture("Property", Area::At({1, 1}, {-6, -6}, {34, 34}));
  picture("WeaponSign", Area::At({0, 1}, {6, -6}, {34, 34}));
  picture("LockSign", Area::At({1, 0}, {-10, 70}, {30, 30}));
  picture("PieceSign", Area::At({0, 1}, {4, -4}, {40, 40}));
  picture("Wearing", Area::At({1, 0}, {-4, 4}, {44, 44}));
  picture("CheckSign", {});
  picture("NewSign", Area::At({1, 1}, {2, 2}, {26, 26}));
  picture("RedSign", Area::At({1, 1}, {2, 2}, {26, 26}));
  text("Level", Area::At({0, 0}, {10, 9}, {100, 34}), Kit::kSmallText, Left);
  text("ItemNum", Area::At({1, 0}, {-4, 8}, {kSize - 4, 38}), Kit::kText, Right);
  text("Quality", Area::At({0, 1}, {9, -38}, {70, 34}), Kit::kSmallText, Left);  // below the frame's jewels
  text("ItemName", {}, Kit::kSmallText, Center);
  text("LevelLimit", Area::At({0.5f, 0.5f}, {}, {kSize - 12, 64}), Kit::kSmallText, Center);
  Object& signs = cell.NewChild("SkillBookSigns");
  signs.area = Area::Fill();
  for (int i = 0; i < kSkillBookSigns; ++i) {
    Object& sign = Kit::AddImage(signs, "Sign");
    sign.area = Area::At({0, 1}, {6, -40 - 24 * float(i)}, {22, 22});
    sign.Get<ImageWidget>()->touchable = false;
  }
  return root.Add<PropsItem>();
}

void ShowItemTip(Item& item) {
  switch (item.itemType()) {
    case ItemType::Equip:
      return OpenScreen(Screens::EquipTipView{.piece = &item});
    case ItemType::SkillBook:
      return OpenScreen(Screens::SkillBookTipView{.book = &item});
    case ItemType::Beacon:
      return OpenScreen(Screens::BeaconTipView{.beacon = &item});
    case ItemType::Rune:
      return OpenScreen(Screens::RuneInfoPopView{.rune = item.tplId()});
    case ItemType::Expendable:
      if (item.tplConfig->subType == 2) return OpenScreen(Screens::ChooseBoxView{.box = &item});
      [[fallthrough]];
    default:
      return OpenScreen(Screens::PropsTipView{.item = &item});
  }
}

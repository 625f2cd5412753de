#include "checks/item_check.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <set>

#include "base/text.h"
#include "checks/text_of.h"
#include "config/arguments.h"
#include "config/cell_syntax.h"
#include "config/enums/itemtype.h"
#include "config/tables/item.h"

namespace {
struct Meant {
  std::int32_t item;
  std::string_view reason;
};

// A reason that is no longer true is told, too.
constexpr Meant kNotGiven[] = {
    {101010000, "the hero begins with it"},           {313010001, "the hero begins with it"},
    {313040001, "the hero begins with it"},           {313010002, "every player begins with it"},
    {313040002, "every player begins with it"},       {311010001, "the rune board begins with it"},
    {301000001, "the sign of the pass's experience"}, {301000002, "the sign of a guild's experience"},
    {301000003, "the sign of a guild's funds"},       {400000001, "each won fight teaches it"},
};
constexpr Meant kNotTaken[] = {
    {301000001, "the sign of the pass's experience"},
    {301000002, "the sign of a guild's experience"},
    {301000003, "the sign of a guild's funds"},
};

// What takes items is called a cost, but for these.
constexpr std::string_view kTakes[] = {
    "basicTransform.inItem", "forgeEquip.rarityItem",  "specialEventGroup.quickFinish",
    "rogueControl.unClock",  "equipPosGrade.weapon1",  "equipPosGrade.weapon2",
    "equipPosGrade.helmet",  "equipPosGrade.armor",    "equipPosGrade.glove",
    "equipPosGrade.shoe",    "equipPosGrade.necklace", "equipPosGrade.ring",
    "equipPosLv.weapon1",    "equipPosLv.weapon2",     "equipPosLv.helmet",
    "equipPosLv.armor",      "equipPosLv.glove",       "equipPosLv.shoe",
    "equipPosLv.necklace",   "equipPosLv.ring",        "vip.exp"};
// These name items and neither give nor take them, as all that only shows what a reward brings.
constexpr std::string_view kOnlyNames[] = {
    "suit.suitEquipId",    "autoAddMode.equipList",    "dressEquip.weaponID",
    "presetEquip.equipId", "presetSpell.itemId",       "hero.defaultWeapon",
    "heroicSoul.showItem", "itemTransBasic.transItem", "guardianLevel.talentTransformItem"};

// Cells that the local game server alone takes apart, so that no syntax says what they hold.
constexpr std::string_view kGives[] = {"gacha.gachaDrop",
                                       "heroicSoul.turnInto",
                                       "randomBeaconMerge.beaconId",
                                       "rechargeGoods.payVipExp",
                                       "battleArenaRankTop.perTopReward",
                                       "basicTransform.outItemShow"};

template <class T, std::size_t kSize>
bool Has(const T (&list)[kSize], const T& value) {
  return std::ranges::find(list, value) != std::end(list);
}

// Whether cells of that syntax name items, maybe behind a name that is short for it.
bool NamesItems(std::string_view syntax) {
  constexpr std::string_view kReference = "@item";
  for (std::size_t at = syntax.find(kReference); at != syntax.npos; at = syntax.find(kReference, at + 1)) {
    const std::string_view rest = syntax.substr(at + kReference.size());
    if (rest.empty() || !std::isalnum(static_cast<unsigned char>(rest[0]))) return true;
  }
  for (std::size_t start = 0; start < syntax.size();) {
    std::size_t end = start;
    while (end < syntax.size() && std::isalnum(static_cast<unsigned char>(syntax[end]))) ++end;
    const auto named = std::ranges::find(NamedSyntaxes(), syntax.substr(start, end - start), &NamedSyntax::name);
    const bool isReference = start > 0 && (syntax[start - 1] == '@' || syntax[start - 1] == '.');
    if (!isReference && named != NamedSyntaxes().end() && NamesItems(named->syntax)) return true;
    start = end + 1;
  }
  return false;
}

class ItemCheck {
 public:
  explicit ItemCheck(const GameData& data) : data_(data), tables_(data.Tables()) {}

  std::vector<std::string> Run() {
    for (const ConfigInfo& info : ConfigTables()) {
      for (const Column& column : info.columns) CollectColumn(info, column);
    }
    for (const ArgumentInfo& argument : Arguments()) {
      const void* row = tables_.GetConfigDicByType(argument.table).Find(argument.row);
      if (!row || !NamesItems(argument.syntax)) continue;
      const Column& column = *ConfigUtility::GetConfigInfoByType(argument.table).FindColumn("arg");
      Collect(ReadField(row, column), argument.syntax == "costChoice" ? taken_ : given_);
    }
    tables_.SetLanguage(LanguageTypeEnum::EN);
    std::vector<std::string> lines;
    for (const ItemData& item : Items()) {
      const auto tell = [&](std::string_view what) {
        lines.push_back(Format("item {0}: {1} (\"{2}\")", item.id, what, TextOf(tables_, item.nameTextPath)));
      };
      const auto isMeant = [&](const Meant& meant) { return meant.item == item.id; };
      const bool isGiven = given_.contains(item.id), isTaken = taken_.contains(item.id) || HasOwnUse(item);
      if (isGiven == std::ranges::any_of(kNotGiven, isMeant)) {
        tell(isGiven ? "something gives it, so it needs no reason here" : "nothing gives it");
      }
      if (isGiven && item.production.empty()) tell("it doesn't say how to get it");
      if (isTaken == std::ranges::any_of(kNotTaken, isMeant)) {
        tell(isTaken ? "something takes it, so it needs no reason here" : "nothing takes it");
      }
      // The hero's page shows the gun that he holds by the name of its icon.
      std::string_view picture = item.iconPath;
      NextPart(picture, '|');
      if (!item.weaponJson.empty() && !data_.HasSprite("HeroModelWeapon", picture)) {
        tell(Format("the hero's page needs the picture \"HeroModelWeapon|{0}\"", picture));
      }
    }
    return lines;
  }

 private:
  ConfigRows<ItemData> Items() { return ConfigRows<ItemData>(tables_.GetConfigDicByType(ItemData::kTable)); }

  void CollectColumn(const ConfigInfo& info, const Column& column) {
    const std::string name = Format("{0}.{1}", info.fileName, column.name);
    const bool isGiven = Has(kGives, std::string_view(name));
    if (info.id == ItemData::kTable || (!isGiven && !NamesItems(column.syntax))) return;
    const auto has = [&](std::string_view word) { return name.find(word) != name.npos; };
    const bool isTaken = has("cost") || has("Cost") || Has(kTakes, std::string_view(name));
    const bool onlyNames = has("Show") || has("show") || Has(kOnlyNames, std::string_view(name));
    if (!isTaken && !isGiven && onlyNames) return;
    const ConfigTable& table = tables_.GetConfigDicByType(info.id);
    for (int i = 0; i < table.Size(); ++i) Collect(ReadField(table.Row(i), column), isTaken ? taken_ : given_);
  }

  // All numbers of the cell that are items: no count is as high.
  void Collect(const FieldValue& cell, std::set<std::int32_t>& items) {
    const auto add = [&](std::int64_t number) {
      const auto id = static_cast<std::int32_t>(number);
      if (Items().Find(id)) items.insert(id);
    };
    if (const auto* number = std::get_if<std::int64_t>(&cell)) add(*number);
    const auto* text = std::get_if<std::string_view>(&cell);
    if (!text) return;
    constexpr std::string_view kDigits = "0123456789";
    for (std::size_t at = text->find_first_of(kDigits); at != text->npos; at = text->find_first_of(kDigits, at)) {
      const std::size_t end = std::min(text->find_first_not_of(kDigits, at), text->size());
      add(ToInt(text->substr(at, end - at)));
      at = end;
    }
  }

  // Worn, read, opened, fed to something, or made into something else.
  static bool HasOwnUse(const ItemData& item) {
    constexpr ItemType kUsed[] = {ItemType::Equip,     ItemType::ServantShow, ItemType::SkillBook, ItemType::Beacon,
                                  ItemType::HeadFrame, ItemType::HeroDress,   ItemType::Rune};
    return Has(kUsed, ItemType(item.type)) || !item.forgeDrawArg.empty() || item.spellExp > 0;
  }

  const GameData& data_;
  ConfigManager tables_;
  std::set<std::int32_t> given_, taken_;
};
}  // namespace

std::vector<std::string> CheckItems(const GameData& data) { return ItemCheck(data).Run(); }

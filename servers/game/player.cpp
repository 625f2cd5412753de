#include "servers/game/player.h"

#include <algorithm>
#include <string>
#include <utility>

#include "base/text.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/equippos.h"
#include "config/enums/guidelevelp.h"
#include "config/enums/itemtype.h"
#include "config/marks.h"
#include "config/rules/costs.h"
#include "config/tables/equipaffixlevel.h"
#include "config/tables/framehead.h"
#include "config/tables/growthability.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/guidelevel.h"
#include "config/tables/head.h"
#include "config/tables/hero.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/herolevel.h"
#include "config/tables/item.h"
#include "config/tables/randombeaconmain.h"
#include "config/text_reference.h"
#include "servers/game/affixes.h"
#include "servers/game/behaviours.h"

static void TeachHero(Player& player, std::uint32_t experience);

namespace {
// Diamonds, coins, what the first levels of equipment cost, and a chest of choice.
constexpr std::string_view kFirstItems =
    "200000001,1000|200000002,10000|301010001,20|301020001,20|306030001,1|312010104,40";
constexpr int kFirstBeacons[] = {308010001, 308010001, 308010002, 308010001};
constexpr int kSpareWeapon = 101012001;
constexpr int kFirstServants[] = {1, 2};
constexpr int kSpareDresses[] = {313010002, 313040002};
constexpr int kLentHead = 5;
constexpr int kGuideBytes = 64;                         // a bit for each guide of the tutorial
constexpr int kShopLesson = 7, kOldShopLesson = 1;      // of them
constexpr int kPositions[] = {1, 2, 4, 5, 6, 7, 8, 9};  // of equipment

void Wear(google::protobuf::RepeatedPtrField<Messages::headPic>& list, GameArg argument) {
  Messages::headPic& worn = *list.Add();
  worn.set_tplid(Int(Arg(argument)));
  worn.set_iswear(true);
}

// A byte for each red mark of the hall, also for players who were saved when there were fewer.
std::string& TipsOf(Player& player) {
  std::string& tips = *player.mutable_tips();
  tips.resize(std::max(tips.size(), std::size_t{kMarks}), '\0');
  return tips;
}

// An affix that nothing gives any more is drawn anew.
void RenewAffixes(Messages::EquipItem& piece) {
  const auto item = ConfigUtility::GetItemData(piece.tplid());
  if (!item) return;
  const IntList groups(item->equipAffixRandomGroup);
  Random random(static_cast<std::uint32_t>(piece.id()));
  for (int i = 0; i < std::min(piece.skillids_size(), static_cast<int>(groups.size())); ++i) {
    const auto skill = static_cast<int>(piece.skillids(i));
    const bool isGiven = std::ranges::any_of(GetConfigDic<EquipaffixlevelData>(),
                                             [skill](const EquipaffixlevelData& row) { return row.spellId == skill; });
    if (!isGiven) piece.set_skillids(i, DrawAffix(random, groups[i], static_cast<int>(piece.quality())));
  }
}

// Two books of a kind would leave the hero without a button for either.
void PutAwayRepeatedBook(const Player& player, Messages::Hero& hero) {
  if (hero.skillbookidlist_size() < 2) return;
  const auto at = [&](int slot) {
    return FindIn(player.skillbooklist(), &Messages::SkillBook::id, hero.skillbookidlist(slot));
  };
  if (at(0) && at(1) && at(0)->tplid() == at(1)->tplid()) hero.set_skillbookidlist(1, 0);
}

// Heroes learn since a later version: whoever fought before has what the guardian learnt in these fights.
void TeachOldHero(Player& player) {
  if (std::ranges::any_of(player.herolist(), [](const Messages::Hero& hero) { return hero.exp() > 0; })) return;
  std::int64_t learnt = CountOf(player, kGuardianExperience);
  for (const GuardianlevelData& row : GetConfigDic<GuardianlevelData>()) {
    if (row.id < int(player.guardianlevel())) learnt += ItemList(row.cost)[0].count;
  }
  TeachHero(player, std::uint32_t(learnt));
}

// What every client counts on, also for players whose files are older than these features.
void CompletePlayer(Player& player) {
  TeachOldHero(player);
  for (Messages::EquipItem& piece : *player.mutable_equipitemlist()) RenewAffixes(piece);
  for (Messages::Hero& hero : *player.mutable_herolist()) PutAwayRepeatedBook(player, hero);
  TipsOf(player);
  if (player.noviceflags().size() < kGuideBytes) player.mutable_noviceflags()->resize(kGuideBytes, '\0');
  char& firstLessons = player.mutable_noviceflags()->front();
  if (firstLessons >> kOldShopLesson & 1) firstLessons = char(firstLessons | 1 << kShopLesson);
  if (player.wildbosslist().empty()) player.add_wildbosslist()->set_grade(1);
  for (const GrowthabilityData& row : GetConfigDic<GrowthabilityData>()) {
    const auto id = static_cast<std::uint32_t>(row.id);
    if (!FindIn(player.abilitylist(), &Messages::Ability::tplid, id)) player.add_abilitylist()->set_tplid(id);
  }
}
}  // namespace

std::string FirstName() { return std::string(Utility::GetLangValueByLine("Guardiannamelang|title2")); }

Player NewPlayer(std::uint64_t now) {
  Player player;
  player.set_name(FirstName());
  player.set_level(1);
  player.set_startservertime(now);
  player.set_guardianlevel(1);
  player.set_guardiangrade(1);
  CompletePlayer(player);
  Wear(*player.mutable_piclist(), GameArg::kDefaultHead);
  Wear(*player.mutable_headframelist(), GameArg::kDefaultHeadFrame);
  Wear(*player.mutable_dresslist(), GameArg::kDefaultDressBodyId);
  Wear(*player.mutable_dresslist(), GameArg::kDefaultRunEffectId);
  for (const int dress : kSpareDresses) player.add_dresslist()->set_tplid(dress);
  Messages::headPic& lent = *player.add_piclist();
  lent.set_tplid(kLentHead);
  lent.set_endtime(static_cast<std::uint32_t>(now + 3600));

  GiveReward(player, kFirstItems);
  Give(player, kEnergy, static_cast<std::uint32_t>(ConfigUtility::GetGuardianlevelData(1)->apMax));
  Messages::RecoverItem& energy = *player.add_recoveritemlist();
  energy.set_tplid(kEnergy);
  energy.set_curtime(now);
  RecoverEnergy(player, now);

  const Ref<const HeroData> data = ConfigUtility::GetHeroData(Int(Arg(GameArg::kDefaultHero)));
  Messages::Hero& hero = *player.add_herolist();
  hero.set_isusing(true);
  hero.set_tplid(data->id);
  hero.set_level(1);
  hero.set_quality(1);
  hero.set_skinid(data->defaultSkinId);
  hero.add_skinids(data->defaultSkinId);
  for (const int position : kPositions) {
    Messages::EquipPos& equipPos = *hero.add_equipposlist();
    equipPos.set_pos(static_cast<std::uint32_t>(position));
    equipPos.set_grade(1);
    equipPos.set_level(1);
  }
  Messages::Equip& worn = *hero.add_equips();
  worn.set_pos(static_cast<std::uint32_t>(ConfigUtility::GetItemData(data->defaultWeapon)->equipPosType));
  worn.set_id(GiveEquip(player, data->defaultWeapon).id());
  GiveEquip(player, kSpareWeapon);
  for (const int beacon : kFirstBeacons) GiveBeacon(player, beacon);
  Messages::AllReward untold;
  for (const int id : kFirstServants) GiveServant(player, id, untold);
  return player;
}

std::uint64_t NewId(const Player& player) {
  constexpr std::uint64_t kPerSecond = 10000;
  std::uint64_t last = player.servertime() * kPerSecond;
  const auto pass = [&](const auto& list) {
    for (const auto& element : list) last = std::max(last, element.id());
  };
  pass(player.itemlist());
  pass(player.equipitemlist());
  pass(player.skillbooklist());
  pass(player.beaconlist());
  pass(player.runelist());
  return last + 1;
}

int Worn(const google::protobuf::RepeatedPtrField<Messages::headPic>& list) {
  const auto* worn = FindIn(list, &Messages::headPic::iswear, true);
  return worn ? worn->tplid() : 0;
}

void SetTip(Player& player, TipPlace place, bool isSet) { TipsOf(player)[std::size_t(place)] = isSet ? '\1' : '\0'; }

void RecoverEnergy(Player& player, std::uint64_t now) {
  auto* energy = FindIn(*player.mutable_recoveritemlist(), &Messages::RecoverItem::tplid, kEnergy);
  if (!energy) return;
  std::string_view argument = Arg(GameArg::kStaminaRecovery);
  NextPart(argument, '|');
  const auto seconds = static_cast<std::uint64_t>(std::max(1, Int(argument)));
  const auto most =
      static_cast<std::uint32_t>(ConfigUtility::GetGuardianlevelData(static_cast<int>(player.guardianlevel()))->apMax);

  const std::uint32_t held = CountOf(player, kEnergy);
  const std::uint64_t grown = now > energy->curtime() ? (now - energy->curtime()) / seconds : 0;
  const bool isFull = held + grown >= most;
  if (held < most) Give(player, kEnergy, isFull ? most - held : static_cast<std::uint32_t>(grown));
  energy->set_curtime(isFull ? now : energy->curtime() + grown * seconds);
  energy->set_count(CountOf(player, kEnergy));
}

std::uint32_t CountOf(const Player& player, int item) {
  const auto* held = FindIn(player.itemlist(), &Messages::Item::tplid, item);
  return held ? held->count() : 0;
}

// The hero in use learns as the guardian does; a row tells the experience of all fights with which its level ends.
static void TeachHero(Player& player, std::uint32_t experience) {
  auto* hero = FindIn(*player.mutable_herolist(), &Messages::Hero::isusing, true);
  if (!hero) return;
  hero->set_exp(hero->exp() + experience);
  const auto& levels = GetConfigDic<HerolevelData>();
  for (auto row = levels.Find(int(hero->level())); row && hero->exp() >= std::uint32_t(row->needHeroExp);) {
    row = levels.Find(row->id + 1);
    if (row) hero->set_level(std::uint32_t(row->id));
  }
}

void Give(Player& player, int item, std::uint32_t count) {
  if (count == 0) return;
  if (item == kGuardianExperience) TeachHero(player, count);
  Messages::Item* held = FindIn(*player.mutable_itemlist(), &Messages::Item::tplid, item);
  if (!held) {
    const std::uint64_t id = NewId(player);
    held = player.add_itemlist();
    held->set_id(id);
    held->set_tplid(item);
  }
  held->set_count(held->count() + std::min(count, UINT32_MAX - held->count()));
}

void GiveExperience(Player& player, int energy) {
  constexpr int kForEach = 6;
  Give(player, kGuardianExperience, std::uint32_t(kForEach * energy));
}

// An item for a portrait or a frame names its row. What is only lent can be worn for a week.
static void GiveLook(Player& player, int item) {
  constexpr int kPortrait = 1;
  constexpr std::uint64_t kLentFor = 7 * 86400;
  const auto row = ConfigUtility::GetItemData(item);
  const bool isPortrait = row->subType == kPortrait;
  const int look = Int(row->forgeDrawArg);
  const bool isLent =
      (isPortrait ? ConfigUtility::GetHeadData(look)->time : ConfigUtility::GetFrameheadData(look)->time) > 0;
  auto& owned = *(isPortrait ? player.mutable_piclist() : player.mutable_headframelist());
  Messages::headPic* held = FindIn(owned, &Messages::headPic::tplid, look);
  if (!held) (held = owned.Add())->set_tplid(look);
  held->set_endtime(isLent ? static_cast<std::uint32_t>(player.servertime() + kLentFor) : 0);
}

void GiveReward(Player& player, std::string_view reward) {
  Messages::AllReward untold;
  GiveReward(player, reward, untold);
}

void GiveReward(Player& player, std::string_view reward, Messages::AllReward& told, int gearLevel) {
  for (const auto& [id, count] : ItemList(reward)) {
    const auto each = [&, id = id, count = count](auto& list, auto give) {
      for (int i = 0; i < count; ++i) *list.Add() = give(player, id);
    };
    const auto type = ItemType(ConfigUtility::GetItemData(id)->type);
    switch (type) {
      case ItemType::Equip:
        each(*told.mutable_equipitemlist(),
             [gearLevel](Player& owner, int item) { return GiveEquip(owner, item, gearLevel); });
        break;
      case ItemType::SkillBook:
        each(*told.mutable_skillbooklist(), GiveSkillBook);
        break;
      case ItemType::Beacon:
        each(*told.mutable_beaconlist(), GiveBeacon);
        break;
      case ItemType::Rune:
        each(*told.mutable_runelist(), GiveRune);
        break;
      default:
        if (type == ItemType::HeroDress) {
          if (!FindIn(player.dresslist(), &Messages::headPic::tplid, id)) player.add_dresslist()->set_tplid(id);
        } else if (type == ItemType::HeadFrame) {
          GiveLook(player, id);
        } else {
          Give(player, id, static_cast<std::uint32_t>(count));
        }
        Messages::Item& item = *told.add_itemlist();
        item.set_tplid(id);
        item.set_count(static_cast<std::uint32_t>(count));
    }
  }
}

bool Pay(Player& player, std::string_view cost) {
  const ItemList parts(cost);
  return Pay(player, std::vector<ItemCount>(parts.begin(), parts.end()));
}

bool Pay(Player& player, const std::vector<ItemCount>& cost) {
  std::vector<ItemCount> price;  // an item that is named twice has to be there for both
  for (const ItemCount& part : cost) {
    if (part.count < 0) return false;
    AddItem(price, part);
  }
  for (const auto& [item, count] : price) {
    if (CountOf(player, item) < count) return false;
  }
  auto& items = *player.mutable_itemlist();
  for (const auto& [item, count] : price) {
    if (count == 0) continue;
    Messages::Item& held = *FindIn(items, &Messages::Item::tplid, item);
    held.set_count(held.count() - static_cast<std::uint32_t>(count));
  }
  items.erase(std::remove_if(items.begin(), items.end(), [](const auto& item) { return item.count() == 0; }),
              items.end());
  return true;
}

bool Pay(Player& player, const ItemCount& cost) { return Pay(player, std::vector{cost}); }

bool PayFor(Player& player, std::string_view price, std::uint32_t number) {
  const ItemCount one = SingleItem(price);
  return one.count <= UINT32_MAX / number && Pay(player, {one.item, one.count * number});
}

bool PayOneOf(Player& player, std::string_view prices) {
  for (const std::string_view price : Split(prices, '|')) {
    if (Pay(player, price)) return true;
  }
  return false;
}

bool PayRevival(Player& player) { return PayOneOf(player, Arg(GameArg::kRebirthCost)); }

Messages::EquipItem& GiveEquip(Player& player, int item, int level) {
  const std::uint64_t id = NewId(player);
  Messages::EquipItem& equip = *player.add_equipitemlist();
  equip.set_id(id);
  equip.set_tplid(item);
  equip.set_level(static_cast<std::uint32_t>(std::max(level, 1)));
  Random random(static_cast<std::uint32_t>(item + player.equipitemlist_size()));
  for (const int group : IntList(ConfigUtility::GetItemData(item)->equipAffixRandomGroup)) {
    equip.add_skillids(DrawAffix(random, group, 0));
  }
  return equip;
}

Messages::SkillBook& GiveSkillBook(Player& player, int item) {
  const std::uint64_t id = NewId(player);
  Messages::SkillBook& book = *player.add_skillbooklist();
  book.set_id(id);
  book.set_tplid(static_cast<std::uint32_t>(item));
  book.set_level(1);
  book.set_grade(1);
  return book;
}

Messages::Beacon& GiveBeacon(Player& player, int item) {
  const std::uint64_t id = NewId(player);
  Messages::Beacon& beacon = *player.add_beaconlist();
  beacon.set_id(id);
  beacon.set_tplid(item);
  const auto row = ConfigUtility::GetRandombeaconmainData(item);
  for (const int effect : IntList(row->setFix)) beacon.add_baseattr(effect);
  for (const int effect : IntList(row->randomFix)) beacon.add_randomattr(effect);
  return beacon;
}

Messages::Rune& GiveRune(Player& player, int item) {
  const std::uint64_t id = NewId(player);
  Messages::Rune& rune = *player.add_runelist();
  rune.set_id(id);
  rune.set_tplid(item);
  return rune;
}

void GiveServant(Player& player, int servant, Messages::AllReward& told) {
  const auto id = static_cast<std::uint32_t>(servant);
  Messages::ServantItemDrop& drop = *told.add_servantitemlist();
  drop.set_tplid(id);
  if (FindIn(player.servantlist(), &Messages::Servant::tplid, id)) {
    drop.set_isconvert(true);
    Messages::AllReward rest;
    GiveReward(player, ConfigUtility::GetHeroicsoulData(servant)->turnInto, rest);
    drop.mutable_itemlist()->Swap(rest.mutable_itemlist());
    return;
  }
  Messages::Servant& gained = *player.add_servantlist();
  gained.set_tplid(id);
  gained.set_starlevel(1);
  gained.set_grade(1);
  gained.set_level(1);
  *drop.mutable_servant() = gained;
}

MainLine BestRun(const Player& player) {
  return {static_cast<int>(player.roguerecord().grade()), static_cast<int>(player.roguerecord().stage())};
}

bool IsFunctionOpen(const Player& player, GuideLevelP function) {
  const auto row = GetConfigDic<GuidelevelData>().Find(static_cast<int>(function));
  return !row ||
         (static_cast<int>(player.guardianlevel()) >= row->level && MainLinePosition(row->recordId) <= BestRun(player));
}

Messages::Hero* FindHero(Player& player, int hero) {
  return FindIn(*player.mutable_herolist(), &Messages::Hero::tplid, hero);
}

static const Feature everyPlayer([](Behaviours& on) {
  on.Always([](Caller& caller) {
    RecoverEnergy(caller.player, caller.now);
    CompletePlayer(caller.player);
  });
  // Set while the gifts of the day and the week are to be had.
  on.NewDay([](Caller& caller) { caller.player.set_vipdailyflag(true); });
  on.NewWeek([](Caller& caller) { caller.player.set_vipweeklyflag(true); });
});

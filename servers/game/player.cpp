#include "servers/game/player.h"

#include <algorithm>
#include <string>
#include <utility>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/hero.h"
#include "config/tables/item.h"

namespace {
// Diamonds, coins, and what the first levels of equipment cost.
constexpr std::string_view kFirstItems = "200000001,1000|200000002,10000|301010001,20|301020001,20";
constexpr int kSpareWeapon = 101012001;
constexpr int kFirstServants[] = {1, 2, 3};
constexpr int kTips = 18;                               // red points of the lobby
constexpr int kGuideBytes = 32;                         // a bit for each guide of the tutorial
constexpr int kPositions[] = {1, 2, 4, 5, 6, 7, 8, 9};  // of equipment

template <class List, class Key, class Value>
auto* FindIn(List& list, Key key, Value value) {
  const auto found =
      std::find_if(list.begin(), list.end(), [&](const auto& element) { return (element.*key)() == value; });
  return found == list.end() ? nullptr : &*found;
}

// No two things that a player owns have the same id.
std::uint64_t NewId(const Player& player) {
  std::uint64_t last = 0;
  for (const auto& item : player.itemlist()) last = std::max(last, item.id());
  for (const auto& equip : player.equipitemlist()) last = std::max(last, equip.id());
  return last + 1;
}

void Wear(google::protobuf::RepeatedPtrField<Messages::headPic>& list, GameArg argument) {
  Messages::headPic& worn = *list.Add();
  worn.set_tplid(Int(Arg(argument)));
  worn.set_iswear(true);
}

int Worn(const google::protobuf::RepeatedPtrField<Messages::headPic>& list) {
  const auto* worn = FindIn(list, &Messages::headPic::iswear, true);
  return worn ? worn->tplid() : 0;
}

// Calls `changed` for each element of `after` that is new or differs, and `removed` for each that is gone.
template <class List, class Key, class Changed, class Removed>
void Compare(const List& before, const List& after, Key key, Changed changed, Removed removed) {
  for (const auto& element : after) {
    const auto* old = FindIn(before, key, (element.*key)());
    if (!old || old->SerializeAsString() != element.SerializeAsString()) changed(element, !old);
  }
  for (const auto& element : before) {
    if (!FindIn(after, key, (element.*key)())) removed(element);
  }
}

void WriteHero(const Messages::Hero& hero, Messages::PlayerAttrUpdate::UpdateHero& update) {
  update.set_tplid(hero.tplid());
  update.set_level(static_cast<int>(hero.level()));
  update.set_exp(static_cast<int>(hero.exp()));
  update.set_skinid(hero.skinid());
  *update.mutable_skinids() = hero.skinids();
  *update.mutable_equips() = hero.equips();  // all of them: they replace the client's list
  *update.mutable_equipposlist() = hero.equipposlist();
  *update.mutable_equipposmaxlist() = hero.equipposmaxlist();
  update.set_weapontalentlevel(hero.weapontalentlevel());
  update.set_weapontalentexp(hero.weapontalentexp());
  update.set_runegridweapon1(hero.runegridweapon1());
  update.set_runegridweapon2(hero.runegridweapon2());
}
}  // namespace

Player NewPlayer(std::uint64_t now) {
  Player player;
  player.set_name("Guardian");
  player.set_level(1);
  player.set_startservertime(now);
  player.set_guardianlevel(1);
  player.set_guardiangrade(1);
  player.set_noviceprogress(1);
  player.set_noviceflags(std::string(kGuideBytes, '\0'));
  player.set_tips(std::string(kTips, '\0'));
  Wear(*player.mutable_piclist(), GameArg::kDefaultHead);
  Wear(*player.mutable_headframelist(), GameArg::kDefaultHeadFrame);
  Wear(*player.mutable_dresslist(), GameArg::kDefaultDressBodyId);
  Wear(*player.mutable_dresslist(), GameArg::kDefaultRunEffectId);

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
  for (const int id : kFirstServants) {
    Messages::Servant& servant = *player.add_servantlist();
    servant.set_tplid(id);
    servant.set_starlevel(1);
    servant.set_grade(1);
    servant.set_level(1);
  }
  return player;
}

Player GrownPlayer(std::uint64_t now) {
  constexpr int kLevel = 25, kGearLevel = 12;
  Player player = NewPlayer(now);
  player.set_name("Veteran");
  player.set_guardianlevel(kLevel);
  Messages::Hero& hero = *player.mutable_herolist(0);
  for (Messages::EquipPos& position : *hero.mutable_equipposlist()) {
    position.set_grade(2);
    position.set_level(kGearLevel);
  }
  for (const ItemData& row : GetConfigDic<ItemData>()) {
    if (row.type == 3) Give(player, row.id, 999);
    if (row.type != 1) continue;
    const std::uint64_t id = GiveEquip(player, row.id).id();
    const auto position = static_cast<std::uint32_t>(row.equipPosType);
    // Plain gear, but for two pieces of a suit.
    const bool isOfSuit = row.equipPosType == Number(EquipPos::Glove) || row.equipPosType == Number(EquipPos::Boot);
    if (FindIn(hero.equips(), &Messages::Equip::pos, position) || isOfSuit != (row.suitId != 0)) continue;
    Messages::Equip& worn = *hero.add_equips();
    worn.set_pos(position);
    worn.set_id(id);
  }
  Give(player, kCoin, 500000);
  player.mutable_roguerecord()->set_grade(3);
  player.mutable_roguerecord()->set_stage(5);
  for (const int servant : {1, 2, 4}) {
    Messages::Servant& own = *player.add_servantlist();
    own.set_tplid(servant);
    own.set_starlevel(1);
    own.set_grade(1);
    own.set_level(kGearLevel);
  }
  return player;
}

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

void Give(Player& player, int item, std::uint32_t count) {
  if (count == 0) return;
  Messages::Item* held = FindIn(*player.mutable_itemlist(), &Messages::Item::tplid, item);
  if (!held) {
    const std::uint64_t id = NewId(player);
    held = player.add_itemlist();
    held->set_id(id);
    held->set_tplid(item);
  }
  held->set_count(held->count() + std::min(count, UINT32_MAX - held->count()));
}

void GiveReward(Player& player, std::string_view reward) {
  for (const auto& [item, count] : ItemList(reward)) Give(player, item, static_cast<std::uint32_t>(count));
}

bool Pay(Player& player, std::string_view cost) {
  for (const auto& [item, count] : ItemList(cost)) {
    if (count < 0 || CountOf(player, item) < static_cast<std::uint32_t>(count)) return false;
  }
  auto& items = *player.mutable_itemlist();
  for (const auto& [item, count] : ItemList(cost)) {
    if (count == 0) continue;
    Messages::Item& held = *FindIn(items, &Messages::Item::tplid, item);
    held.set_count(held.count() - static_cast<std::uint32_t>(count));
  }
  items.erase(std::remove_if(items.begin(), items.end(), [](const auto& item) { return item.count() == 0; }),
              items.end());
  return true;
}

Messages::EquipItem& GiveEquip(Player& player, int item) {
  const std::uint64_t id = NewId(player);
  Messages::EquipItem& equip = *player.add_equipitemlist();
  equip.set_id(id);
  equip.set_tplid(item);
  equip.set_level(1);
  return equip;
}

Messages::Hero* FindHero(Player& player, int hero) {
  return FindIn(*player.mutable_herolist(), &Messages::Hero::tplid, hero);
}

void WriteChanges(const Player& before, const Player& after, Messages::PlayerAttrUpdate& update) {
  // An absent number would be taken as 0; -1 says that nothing changed.
  const auto changed = [](std::uint32_t old, std::uint32_t now) { return old == now ? -1 : static_cast<int>(now); };
  update.set_guardianlevel(changed(before.guardianlevel(), after.guardianlevel()));
  update.set_guardiangrade(changed(before.guardiangrade(), after.guardiangrade()));
  update.set_roguerecordgrade(changed(before.roguerecord().grade(), after.roguerecord().grade()));
  update.set_roguerecordstage(changed(before.roguerecord().stage(), after.roguerecord().stage()));
  update.set_warriorcurgroupid(-1);
  update.set_warriorcursort(-1);
  update.set_noticeshowtime(-1);
  update.set_chatbanendtime(-1);
  update.set_guildid(-1);

  // These are applied every time.
  update.set_totalrecharge(after.totalrecharge());
  update.set_openidrecharge(after.openidrecharge());
  update.set_vipdailyflag(after.vipdailyflag());
  update.set_vipweeklyflag(after.vipweeklyflag());
  *update.mutable_schedulelist() = after.schedulelist();
  *update.mutable_dayscardlist() = after.dayscardlist();

  if (before.level() != after.level()) update.set_level(static_cast<int>(after.level()));
  if (before.tips() != after.tips()) update.set_tips(after.tips());
  update.set_wearpic(Worn(after.piclist()));
  update.set_wearheadframe(Worn(after.headframelist()));

  const auto nothing = [](const auto&) {};
  Compare(
      before.itemlist(), after.itemlist(), &Messages::Item::id,
      [&](const auto& item, bool) { *update.add_itemlist() = item; },
      [&](const auto& item) {  // a count of 0 takes it out of the client's bag
        Messages::Item& gone = *update.add_itemlist();
        gone.set_id(item.id());
        gone.set_tplid(item.tplid());
      });
  Compare(
      before.recoveritemlist(), after.recoveritemlist(), &Messages::RecoverItem::tplid,
      [&](const auto& item, bool) { *update.add_recoveritemlist() = item; }, nothing);
  Compare(
      before.equipitemlist(), after.equipitemlist(), &Messages::EquipItem::id,
      [&](const auto& equip, bool) { *update.add_equipitemlist() = equip; },
      [&](const auto& equip) { update.add_removeequipitemidlist(equip.id()); });
  Compare(
      before.herolist(), after.herolist(), &Messages::Hero::tplid,
      [&](const auto& hero, bool isNew) {
        if (isNew) {
          *update.add_addherolist() = hero;
        } else {
          WriteHero(hero, *update.add_updateherolist());
        }
      },
      nothing);
  update.set_isupdatefightvalue(update.updateherolist_size() > 0 ? 1 : -1);
}

#include <algorithm>
#include <string>

#include "servers/game/player.h"

namespace {
// Calls `changed` for each element of `after` that is new or differs, and `removed` for each that is gone.
template <class List, class Key, class Changed, class Removed>
void Compare(const List& before, const List& after, Key key, Changed changed, Removed removed) {
  int place = 0;  // where most elements stood before, too
  for (const auto& element : after) {
    const auto* old = place < before.size() ? &before[place] : nullptr;
    if (!old || (old->*key)() != (element.*key)()) old = FindIn(before, key, (element.*key)());
    if (!old || old->SerializeAsString() != element.SerializeAsString()) changed(element, !old);
    ++place;
  }
  place = 0;
  for (const auto& element : before) {
    const bool hasStayed = place < after.size() && (after[place].*key)() == (element.*key)();
    if (!hasStayed && !FindIn(after, key, (element.*key)())) removed(element);
    ++place;
  }
}

const auto kNothing = [](const auto&) {};

template <class List>
auto AddTo(List* list) {
  return [list](const auto& element, bool) { *list->Add() = element; };
}

template <class List>
auto AddNewTo(List* list) {
  return [list](const auto& element, bool isNew) {
    if (isNew) *list->Add() = element;
  };
}

template <class List, class Key>
auto AddKeyTo(List* list, Key key) {
  return [list, key](const auto& element) { list->Add((element.*key)()); };
}

template <class List>
bool Differ(const List& before, const List& after) {
  const auto isSame = [](const auto& a, const auto& b) { return a.SerializeAsString() == b.SerializeAsString(); };
  return !std::equal(before.begin(), before.end(), after.begin(), after.end(), isSame);
}

// Elements without a key of one number: all of them, if anything differs.
template <class List>
void CopyIfChanged(const List& before, const List& after, List& list) {
  if (Differ(before, after)) list = after;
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

// Also of a hero whose gear has changed: the client makes its build anew from the bag.
void WriteHeroes(const Player& before, const Player& after, Messages::PlayerAttrUpdate& update) {
  const auto hasChanged = [&update](const Messages::Equip& worn) {
    return FindIn(update.equipitemlist(), &Messages::EquipItem::id, worn.id()) != nullptr;
  };
  for (const Messages::Hero& hero : after.herolist()) {
    const Messages::Hero* old = FindIn(before.herolist(), &Messages::Hero::tplid, hero.tplid());
    if (!old) {
      *update.add_addherolist() = hero;
    } else if (old->SerializeAsString() != hero.SerializeAsString() || std::ranges::any_of(hero.equips(), hasChanged)) {
      WriteHero(hero, *update.add_updateherolist());
    }
  }
}

void WriteBag(const Player& before, const Player& after, Messages::PlayerAttrUpdate& update) {
  Compare(before.itemlist(), after.itemlist(), &Messages::Item::id, AddTo(update.mutable_itemlist()),
          [&](const auto& item) {  // a count of 0 takes it out of the client's bag
            Messages::Item& gone = *update.add_itemlist();
            gone.set_id(item.id());
            gone.set_tplid(item.tplid());
          });
  Compare(before.recoveritemlist(), after.recoveritemlist(), &Messages::RecoverItem::tplid,
          AddTo(update.mutable_recoveritemlist()), kNothing);
  auto* removed = update.mutable_removeequipitemidlist();  // of books, too
  Compare(before.equipitemlist(), after.equipitemlist(), &Messages::EquipItem::id,
          AddTo(update.mutable_equipitemlist()), AddKeyTo(removed, &Messages::EquipItem::id));
  Compare(before.skillbooklist(), after.skillbooklist(), &Messages::SkillBook::id,
          AddNewTo(update.mutable_addskillbooklist()), AddKeyTo(removed, &Messages::SkillBook::id));
  Compare(
      before.beaconlist(), after.beaconlist(), &Messages::Beacon::id,
      [&](const auto& beacon, bool isNew) {
        *(isNew ? update.add_addbeaconlist() : update.add_updatebeaconlist()) = beacon;
      },
      AddKeyTo(update.mutable_delbeaconlist(), &Messages::Beacon::id));
  Compare(
      before.runelist(), after.runelist(), &Messages::Rune::id,
      [&](const auto& rune, bool isNew) { *(isNew ? update.add_addrunelist() : update.add_updaterunelist()) = rune; },
      AddKeyTo(update.mutable_delrunelist(), &Messages::Rune::id));
}

void WriteLooks(const Player& before, const Player& after, Messages::PlayerAttrUpdate& update) {
  constexpr auto kId = &Messages::headPic::tplid;
  Compare(before.piclist(), after.piclist(), kId, AddNewTo(update.mutable_addpiclist()),
          AddKeyTo(update.mutable_delpicidlist(), kId));
  Compare(before.headframelist(), after.headframelist(), kId, AddNewTo(update.mutable_addheadframelist()),
          AddKeyTo(update.mutable_delheadframeidlist(), kId));
  Compare(before.dresslist(), after.dresslist(), kId, AddTo(update.mutable_adddresslist()),
          AddKeyTo(update.mutable_deldresslist(), kId));
  update.set_wearpic(Worn(after.piclist()));
  update.set_wearheadframe(Worn(after.headframelist()));
}

void WriteActivities(const Player& before, const Player& after, Messages::PlayerAttrUpdate& update) {
  Compare(
      before.activitylist(), after.activitylist(), &Messages::ActivityInfo::tplid,
      [&](const Messages::ActivityInfo& activity, bool isNew) {
        const auto* old = FindIn(before.activitylist(), &Messages::ActivityInfo::tplid, activity.tplid());
        if (isNew || old->endtime() != activity.endtime()) {
          *update.add_addactivitylist() = activity;
        } else if (old->istip() != activity.istip()) {
          Messages::ActivityTip& tip = *update.add_activitytips();
          tip.set_tplid(activity.tplid());
          tip.set_istip(activity.istip());
        }
      },
      AddKeyTo(update.mutable_delactivitylist(), &Messages::ActivityInfo::tplid));
}
}  // namespace

void WriteChanges(const Player& before, const Player& after, Messages::PlayerAttrUpdate& update) {
  // An absent number would be taken as 0; -1 says that nothing changed.
  const auto changed = [](auto old, auto now) { return old == now ? -1 : static_cast<int>(now); };
  update.set_guardianlevel(changed(before.guardianlevel(), after.guardianlevel()));
  update.set_guardiangrade(changed(before.guardiangrade(), after.guardiangrade()));
  update.set_roguerecordgrade(changed(before.roguerecord().grade(), after.roguerecord().grade()));
  update.set_roguerecordstage(changed(before.roguerecord().stage(), after.roguerecord().stage()));
  update.set_warriorcurgroupid(changed(before.warriorcurgroupid(), after.warriorcurgroupid()));
  update.set_warriorcursort(changed(before.warriorcursort(), after.warriorcursort()));
  update.set_noticeshowtime(changed(before.noticeshowtime(), after.noticeshowtime()));
  update.set_guildid(changed(before.guildid(), after.guildid()));
  update.set_chatbanstarttime(static_cast<std::int64_t>(after.chatbanstarttime()));
  const bool hasSameBan = before.chatbanendtime() == after.chatbanendtime();
  update.set_chatbanendtime(hasSameBan ? -1 : static_cast<std::int64_t>(after.chatbanendtime()));

  // These are applied every time.
  update.set_totalrecharge(after.totalrecharge());
  update.set_openidrecharge(after.openidrecharge());
  update.set_vipdailyflag(after.vipdailyflag());
  update.set_vipweeklyflag(after.vipweeklyflag());
  *update.mutable_schedulelist() = after.schedulelist();
  *update.mutable_dayscardlist() = after.dayscardlist();

  update.set_isdailyrefresh(DayOf(before.servertime()) != DayOf(after.servertime()));
  if (before.level() != after.level()) update.set_level(static_cast<int>(after.level()));
  if (before.viplevel() != after.viplevel()) update.set_viplevel(static_cast<int>(after.viplevel()));
  if (before.tips() != after.tips()) update.set_tips(after.tips());

  WriteBag(before, after, update);
  WriteLooks(before, after, update);
  WriteActivities(before, after, update);
  WriteHeroes(before, after, update);
  Compare(before.servantlist(), after.servantlist(), &Messages::Servant::tplid,
          AddNewTo(update.mutable_addservantlist()), kNothing);
  Compare(before.abilitylist(), after.abilitylist(), &Messages::Ability::tplid, AddTo(update.mutable_abilitylist()),
          kNothing);
  Compare(before.guardianleveltasklist(), after.guardianleveltasklist(), &Messages::GuardianLevelTask::taskid,
          AddTo(update.mutable_guardianleveltasklist()), kNothing);
  Compare(before.beaconteamcountlist(), after.beaconteamcountlist(), &Messages::BeaconTeamCount::quality,
          AddTo(update.mutable_beaconcountlist()), kNothing);
  CopyIfChanged(before.dailytrialstarlist(), after.dailytrialstarlist(), *update.mutable_dailytrialstarlist());
  CopyIfChanged(before.wildbosslist(), after.wildbosslist(), *update.mutable_wildbosslist());

  // The client's list is replaced, but an empty one changes nothing. So a count that is gone is told as 0.
  auto purchases = after.dailytrialaddbuycount();
  for (const Messages::DailyTrialAddBuyCount& old : before.dailytrialaddbuycount()) {
    const bool isGone = !FindIn(purchases, &Messages::DailyTrialAddBuyCount::subtype, old.subtype());
    if (isGone) purchases.Add()->set_subtype(old.subtype());
  }
  CopyIfChanged(before.dailytrialaddbuycount(), purchases, *update.mutable_dailytrialaddbuycount());

  const bool changesFight = !update.updateherolist().empty() || Differ(before.servantlist(), after.servantlist()) ||
                            Differ(before.skillbooklist(), after.skillbooklist()) ||
                            Differ(before.runelist(), after.runelist()) ||
                            Differ(before.weaponpartslist(), after.weaponpartslist()) ||
                            Differ(before.servanthostellist(), after.servanthostellist());
  update.set_isupdatefightvalue(changesFight ? 1 : -1);
}

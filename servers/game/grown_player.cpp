#include <algorithm>
#include <string>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/equippos.h"
#include "config/enums/itemtype.h"
#include "config/tables/bodyenhancequality.h"
#include "config/tables/buildmanager.h"
#include "config/tables/dailytrialgroup.h"
#include "config/tables/framehead.h"
#include "config/tables/guardiangrade.h"
#include "config/tables/head.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/heroicsoulgrade.h"
#include "config/tables/item.h"
#include "config/tables/mainrogue.h"
#include "config/tables/roguestage.h"
#include "config/tables/soulhostels.h"
#include "config/tables/weaponparts.h"
#include "servers/game/player.h"

// "Veteran", who has everything: made from the tables, so that new rows join by themselves.

namespace {
constexpr int kLevel = 25, kGearLevel = 12;
constexpr std::uint32_t kStack = 999;

std::uint32_t Number(int value) { return static_cast<std::uint32_t>(value); }

// A list with the worn one in it: only what the player lacks is added.
template <class Row>
void OwnAll(google::protobuf::RepeatedPtrField<Messages::headPic>& list) {
  for (const Row& row : GetConfigDic<Row>()) {
    if (!FindIn(list, &Messages::headPic::tplid, row.id)) list.Add()->set_tplid(row.id);
  }
}

// Three of each piece; the second is of a higher tier.
void GivePieces(Player& player, const ItemData& row) {
  Messages::Hero& hero = *player.mutable_herolist(0);
  const std::uint64_t first = GiveEquip(player, row.id).id();
  GiveEquip(player, row.id).set_quality(2);
  GiveEquip(player, row.id);
  // Plain gear is worn, but for two pieces of a suit.
  const bool isOfSuit =
      row.equipPosType == static_cast<int>(EquipPos::Glove) || row.equipPosType == static_cast<int>(EquipPos::Boot);
  const bool isTaken = FindIn(hero.equips(), &Messages::Equip::pos, Number(row.equipPosType));
  if (isTaken || isOfSuit != (row.suitId != 0)) return;
  Messages::Equip& worn = *hero.add_equips();
  worn.set_pos(Number(row.equipPosType));
  worn.set_id(first);
}

void GiveItem(Player& player, const ItemData& row) {
  switch (ItemType(row.type)) {
    case ItemType::Equip:
      return GivePieces(player, row);
    case ItemType::Material:
    case ItemType::Expendable:
    case ItemType::ServantShow:
      return Give(player, row.id, kStack);
    case ItemType::SkillBook:
      for (std::uint32_t level = 1; level <= 2; ++level) GiveSkillBook(player, row.id).set_level(level);
      return;
    case ItemType::Beacon:
      GiveBeacon(player, row.id);
      return;
    case ItemType::Rune:
      for (int i = 0; i < 14; ++i) GiveRune(player, row.id);
      return;
    case ItemType::HeroDress:
      if (!FindIn(player.dresslist(), &Messages::headPic::tplid, row.id)) player.add_dresslist()->set_tplid(row.id);
      return;
    default:  // currencies have amounts of their own
      return;
  }
}

void GiveServants(Player& player) {
  player.clear_servantlist();
  for (const HeroicsoulData& row : GetConfigDic<HeroicsoulData>()) {
    Messages::Servant& servant = *player.add_servantlist();
    servant.set_tplid(Number(row.id));
    servant.set_starlevel(1);
    servant.set_grade(2);
    servant.set_level(kGearLevel);
  }
  // One has all stars, one waits for its next grade.
  player.mutable_servantlist(0)->set_starlevel(Number(Int(Arg(HeroicSoulArg::kHeroicSoulStarMax))));
  if (player.servantlist_size() < 2) return;
  const auto grade = GetConfigDic<HeroicsoulgradeData>().Find(2);
  if (grade) player.mutable_servantlist(1)->set_level(Number(grade->gradeLimit));
}

void GrowHero(Messages::Hero& hero) {
  for (Messages::EquipPos& position : *hero.mutable_equipposlist()) {
    position.set_grade(2);
    position.set_level(kGearLevel);
  }
  const int chips = GetConfigDic<BodyenhancequalityData>().empty() ? 0 : 6;
  for (int chip = 1; chip <= chips; ++chip) {
    Messages::BodyEnhance& enhance = *hero.add_bodyenhance();
    enhance.set_pos(Number(chip));
    enhance.set_level(3);
  }
  hero.set_bodyenhancequality(1);
  const auto [width, height] = CellFields<int, 2>(Arg(RuneArg::kWeaponRuneShape));
  std::string open = "1";  // the upper half of the board
  for (int cell = 1; cell < width * height; ++cell) open += cell < width * height / 2 ? ",1" : ",0";
  hero.set_runegridweapon1(open);
  hero.set_runegridweapon2(open);
}
}  // namespace

Player GrownPlayer(std::uint64_t now) {
  Player player = NewPlayer(now);
  player.set_name("Veteran");
  player.set_viplevel(5);
  player.set_noviceprogress(1);
  std::ranges::fill(*player.mutable_noviceflags(), '\xff');
  player.set_guardianlevel(kLevel);
  for (const GuardiangradeData& row : GetConfigDic<GuardiangradeData>()) {
    player.set_guardiangrade(Number(row.id));
    if (row.gradeLimit >= kLevel) break;
  }
  for (const RoguestageData& row : GetConfigDic<RoguestageData>()) {
    Messages::RogueRecord& best = *player.mutable_roguerecord();
    const auto grade = GetConfigDic<MainrogueData>().Find(row.grade);
    if (!grade || grade->guardianLevel > kLevel) continue;
    if (std::pair(row.grade, row.sort) < std::pair(int(best.grade()), int(best.stage()))) continue;
    best.set_grade(Number(row.grade));
    best.set_stage(Number(row.sort));
  }
  for (const DailytrialgroupData& row : GetConfigDic<DailytrialgroupData>()) {
    if (row.grade > 1) continue;
    Messages::DailyTrialStar& stars = *player.add_dailytrialstarlist();
    stars.set_subtype(Number(row.groupId));
    stars.set_level(Number(row.grade));
    for (const std::uint32_t star : {1u, 2u, 3u}) stars.add_starlist(star);
  }
  for (const BuildmanagerData& row : GetConfigDic<BuildmanagerData>()) {
    Messages::BuildLevel& building = *player.add_buildlevellist();
    building.set_buildid(Number(row.id));
    building.set_level(2);
  }
  for (Messages::Ability& ability : *player.mutable_abilitylist()) ability.set_value(770);

  GrowHero(*player.mutable_herolist(0));
  for (const ItemData& row : GetConfigDic<ItemData>()) GiveItem(player, row);
  GiveReward(player, "200000001,50000|200000002,500000|200000004,500|200500001,500|200500002,500|200600001,5000");
  for (const WeaponpartsData& row : GetConfigDic<WeaponpartsData>()) {
    Messages::WeaponParts& part = *player.add_weaponpartslist();
    part.set_tplid(row.id);
    part.set_starlevel(1);
  }
  GiveServants(player);
  for (const SoulhostelsData& row : GetConfigDic<SoulhostelsData>()) {
    Messages::ServantHostel& hostel = *player.add_servanthostellist();
    hostel.set_tplid(row.id);
    hostel.set_level(1);
  }
  OwnAll<HeadData>(*player.mutable_piclist());
  OwnAll<FrameheadData>(*player.mutable_headframelist());
  return player;
}

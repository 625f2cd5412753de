#include <gtest/gtest.h>

#include <functional>
#include <optional>
#include <regex>
#include <string>

#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/data/build/build_spells.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/damage_rates.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/skill/base_skill.h"
#include "battle/weapon/weapon.h"
#include "config/config_manager.h"
#include "config/tables/equipaffixlevel.h"
#include "config/tables/item.h"
#include "config/tables/runelist.h"
#include "config/tables/spell.h"
#include "config/tables/survivebuffbasic.h"
#include "config/tables/surviveweaponevolve.h"
#include "config/text_reference.h"
#include "recorded_battle.h"

// What skills promise, held against fights. Their texts are read as a player reads them: the wording says what to
// measure, the number how much of it has to come. So new skills are judged as soon as they have a text.
namespace {
struct Build {
  std::vector<int> runes = {};
  int affix = 0, bookGroup = 0, gun = 0;  // items and skills of the tables
};

class Fight {
 public:
  explicit Fight(const Build& build = {}) : battle(SetupOf(build), GameAssets()) {
    Do({.kind = InputKind::kStart});
    hero = static_cast<Hero*>(battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]));
    Steps(15);
  }
  static BattleSetup SetupOf(const Build& build) {
    BattlePlayerData player = Beginner();
    AvatarData& hero = player.avatarData;
    hero.level = 100;  // whole numbers hide nothing then
    if (build.gun) hero.equipDatas[0].equipId = build.gun;
    if (build.affix) hero.equipDatas[0].attrIds = {build.affix};
    if (!build.runes.empty()) player.weaponRuneDatas = {{.weaponPos = 1, .spellIds = build.runes}};
    if (build.bookGroup) {
      AvatarBookSkillData& book = hero.avatarBookSkillDatas.emplace_back();
      book.spellGroup = build.bookGroup;
      book.level = book.weaponPos = 1;
    }
    return TrainingOf(player);
  }
  void Do(const BattleInput& input) { battle.Step({&input, 1}); }
  // Who sees that his gun is charged lets go, and soon presses again.
  void HoldTrigger(int frames) {
    for (const int end = battle.frameCount() + frames; battle.frameCount() < end;) {
      const bool isCharged = std::ranges::any_of(battle.Events(), [](const BattleEvent& event) {
        const auto* sign = std::get_if<AnimatorParameter>(&event);
        return sign && sign->name == "ChargeOver";
      });
      if (isCharged) Do({.kind = InputKind::kFireUp}), Steps(2);
      Do({.kind = InputKind::kFireDown});
    }
  }
  void Steps(int frames) {
    for (int i = 0; i < frames; ++i) battle.Step();
  }
  Weapon& Gun() { return *hero->weaponMgr->GetActiveWeapon(); }
  Avatar& AddTarget() {
    AvatarData foe{.tplId = 1099, .level = 1, .quality = 1};
    Avatar& target = *battle.entities->CreateMonster(foe, hero->GetPosition() + kRight2 * 3);
    target.attrMgr->AddBaseAttrs(AttrType::AT_HP, 100'000'000, 0);
    target.healthMgr->Reset();
    return target;
  }

  Battle battle;
  Hero* hero = nullptr;
};

// ----- What can be measured of a hero -----

struct Shots {
  double damage = 0, bullets = 0;
};
Shots ShotsOf(Fight& fight) {  // in a minute with the finger on the trigger
  const Avatar& target = fight.AddTarget();
  const auto health = target.healthMgr->curAvatarHp();
  Shots shots;
  fight.Do({.kind = InputKind::kAimEnter, .direction = kRight2, .flag = true});
  fight.Do({.kind = InputKind::kFireDown});
  for (int frame = 0, before = fight.Gun().magazine().bullets(); frame < 900; ++frame) {
    fight.Steps(1);
    const int now = fight.Gun().magazine().bullets();
    shots.bullets += std::max(before - now, 0);
    before = now;
  }
  fight.Steps(5);
  shots.damage = double(health - target.healthMgr->curAvatarHp());
  return shots;
}
double Strength(Fight& fight) {
  const Shots shots = ShotsOf(fight);
  return shots.damage / shots.bullets;
}
double Pace(Fight& fight) { return 1 / ShotsOf(fight).bullets; }
double Health(Fight& fight) { return double(fight.hero->healthMgr->curMaxHp()); }
double Magazine(Fight& fight) { return fight.Gun().magazine().capacity(); }
double Reload(Fight& fight) { return fight.Gun().magazine().ReloadTime(); }
double Speed(Fight& fight) {
  fight.Do({.kind = InputKind::kStickEnter});
  fight.Do({.kind = InputKind::kStickMove, .direction = kRight2});
  const Vec2 start = fight.hero->GetPosition();
  fight.Steps(10);
  return double(Distance(start, fight.hero->GetPosition()).ToFloat());
}
double CritChance(Fight& fight) { return 1 + DamageRates(*fight.hero).GetCritRate(nullptr) / 1000.0; }
double CritDamage(Fight& fight) {
  return 1 + double(DamageRates(*fight.hero).GetCritDmg(nullptr) - fight.battle.argHelper->criteDmg) / 1000;
}

struct Promise {
  std::regex wording;
  double sign;
  double (*measure)(Fight&);
  double tolerance;  // in per cent, beside a tenth of the promise; frames and bullets are whole
};
const Promise kPromises[] = {
    {std::regex("^(?:Attack \\+|Your attack rises by )([0-9]+)%"), 1, Strength, 1.5},
    {std::regex("^(?:Health \\+|You have )([0-9]+)%"), 1, Health, 0.5},
    {std::regex("^(?:Speed \\+|You run )([0-9]+)%"), 1, Speed, 1.5},
    {std::regex("^(?:Critical hits|Crit rate) \\+([0-9]+)%"), 1, CritChance, 0.2},
    {std::regex("^Critical damage \\+([0-9]+)%"), 1, CritDamage, 0.2},
    {std::regex("^(?:Reloading takes |Reload time -)([0-9]+)%"), -1, Reload, 5},
    {std::regex("^([0-9]+)% less time between shots"), -1, Pace, 1.5},
    {std::regex("^(?:The magazine holds |Magazine \\+)([0-9]+)%"), 1, Magazine, 3.5},
};

std::string TextOf(const SpellData& row) {
  std::string text(Utility::GetLangValueByLine(row.infoTextPath));
  const auto place = text.find("{0}");
  return place == text.npos ? text : text.replace(place, 3, std::to_string(std::abs(row.jsonIntParam1) / 10));
}

TEST(Promises, OfPassiveSkillsComeTrue) {
  GameAssets();
  ConfigManager::Instance().SetLanguage(LanguageTypeEnum::EN);
  const auto measured = [](const Promise& promise, int skill) {
    Fight fight;
    if (skill) fight.hero->spellMgr->AddRunSpell(skill);
    fight.Steps(5);
    return promise.measure(fight);
  };
  int judged = 0;
  for (const Promise& promise : kPromises) {
    const double plain = measured(promise, 0);
    for (const SpellData& row : GetConfigDic<SpellData>()) {
      const std::string text = TextOf(row);
      std::smatch number;
      if (!std::regex_search(text, number, promise.wording)) continue;
      const double change = 100 * (measured(promise, row.id) / plain - 1), promised = std::stod(number[1]);
      EXPECT_NEAR(change, promise.sign * promised, promise.tolerance + promised / 10) << row.id << ": " << text;
      ++judged;
    }
  }
  EXPECT_GT(judged, 150);
}

// Healing and damage of what a player casts himself.
TEST(Promises, OfCastSkillsComeTrue) {
  GameAssets();
  ConfigManager::Instance().SetLanguage(LanguageTypeEnum::EN);
  const std::regex heals("^Restores ([0-9]+)%"), hurts("for ([0-9]+)% of your attack");
  for (const SpellData& row : GetConfigDic<SpellData>()) {
    if (row.energy == 0 || row.activeSpell == 1) continue;  // a monster's, or one that stays on
    const std::string text = std::regex_replace(TextOf(row), std::regex("<[^>]*>"), "");
    std::smatch number;
    const bool isHealing = std::regex_search(text, number, heals);
    if (!isHealing && !std::regex_search(text, number, hurts)) continue;
    Fight fight;
    const Avatar& target = fight.AddTarget();
    const HealthMgr &own = *fight.hero->healthMgr, &other = *target.healthMgr;
    fight.hero->healthMgr->SetupHpByRate(200);
    fight.hero->magicMgr->UpdateMagicValue(1000);
    fight.hero->spellMgr->AddSpellToList(row.id, false);
    fight.hero->spellMgr->ForceSetCastTime();
    fight.Steps(10);
    const auto before = isHealing ? own.curAvatarHp() : -other.curAvatarHp();
    fight.Do({.kind = InputKind::kReleaseSpell, .direction = target.GetPosition(), .id = row.id});
    fight.Steps(45);
    const AttrMgr& attrs = *fight.hero->attrMgr;
    const auto whole = isHealing
                           ? own.curMaxHp()
                           : (attrs.GetAttrValue(AttrType::AT_ATK_MIN) + attrs.GetAttrValue(AttrType::AT_ATK_MAX)) / 2;
    const double change =
        100.0 * double((isHealing ? own.curAvatarHp() : -other.curAvatarHp()) - before) / double(whole);
    const double promised = std::stod(number[1]);
    EXPECT_NEAR(change, promised, isHealing ? 0.5 : 0.35 * promised) << row.id << ": " << text;  // a roll, and armour
  }
}

// Each piece counts, however many of its kind are there.
TEST(Promises, OfRunesAddUpOnAFullBoard) {
  GameAssets();
  for (const RunelistData& rune : GetConfigDic<RunelistData>()) {
    const int cells = int(std::ranges::count(std::string_view(rune.grid), '1')), most = 28 / cells;
    const auto all = [&](int count) {
      Fight fight({.runes = std::vector<int>(std::size_t(count), rune.spellId)});
      const AttrMgr& attrs = *fight.hero->attrMgr;
      return attrs.GetAttrRate(AttrType::AT_ATK_MAX) + attrs.GetAttrRate(AttrType::AT_HP) +
             attrs.GetAttrRate(AttrType::AT_CRIT_RATE) + attrs.GetAttrValue(AttrType::AT_CRIT_RATE);
    };
    EXPECT_EQ(all(most), most * all(1)) << rune.id;
  }
}

// Levels of a group add up, so it has as many as the best servants and affixes bring together.
TEST(Promises, OfServantsAndAffixesAddUp) {
  GameAssets();
  constexpr int kBestGrade = 6, kBestStar = 5, kAffixes = 2;
  for (const EquipaffixlevelData& affix : GetConfigDic<EquipaffixlevelData>()) {
    for (int left1 = 1; left1 <= 6; ++left1) {
      for (int left2 = 1; left2 < left1; ++left2) {  // a weapon has room for four of the six
        BuildRules::SpellSum sum;
        for (int id = 1; id <= 6; ++id) {
          const BattleServantData servant{.tplId = id, .starLevel = kBestStar, .stageLevel = kBestGrade};
          if (id == left1 || id == left2) continue;
          sum.Add(BuildRules::GetServantSpells(servant, nullptr, BuildRules::ServantSpells::kBattle));
        }
        for (int i = 0; i < kAffixes; ++i) sum.Add(affix.spellId);
        for (const auto& [group, level] : sum.groups) {
          const SpellData* row = BuildRules::GetGroupSpellData(group, level);
          EXPECT_EQ(row ? row->level : 0, level) << "group " << group;
        }
      }
    }
  }
}

// Books give the buttons, so an affix can only be a skill that needs none; and it takes none away.
TEST(Promises, OfAffixesWorkBesideEachBook) {
  GameAssets();
  for (const EquipaffixlevelData& affix : GetConfigDic<EquipaffixlevelData>()) {
    for (const int book : {1, 2, 3, 4, 5}) {
      Fight fight({.affix = affix.spellId, .bookGroup = book});
      for (const int id : fight.hero->weaponMgr->GetBookSkills()) {
        EXPECT_TRUE(fight.hero->spellMgr->GetSkillById(id)) << "affix " << affix.id << " takes away skill " << id;
      }
      const BaseSkill* given = fight.hero->spellMgr->GetSkillById(affix.spellId);
      EXPECT_TRUE(!given || given->IsPassive()) << "affix " << affix.id << " has no button";
    }
  }
}
// Runs name a gun by its item, and a beginner holds the same as his spare one.
TEST(Promises, OfUpgradesReachTheGunInHand) {
  constexpr int kDeepMagazine = 8811;
  Fight fight;
  const int before = fight.Gun().magazine().capacity();
  Weapon* upgraded = fight.hero->weaponMgr->GetWeaponByItemId(fight.Gun().infoData()->equipId);
  upgraded->skills.AddTalent(kDeepMagazine, upgraded == &fight.Gun());
  fight.Steps(5);
  EXPECT_EQ(fight.Gun().magazine().capacity(), before * 3 / 2);
}

// Cards are offered by kind of gun, so each has to help every gun of its kind. Some fire when they are let go.
TEST(Promises, OfCardsForAGunHelpEachOfItsKind) {
  GameAssets();
  const auto damage = [](const ItemData& gun, int talent) {
    Fight fight({.gun = gun.id});
    const Avatar& target = fight.AddTarget();
    const auto health = target.healthMgr->curAvatarHp();
    if (talent) fight.Gun().skills.AddTalent(talent, true);
    fight.Do({.kind = InputKind::kAimEnter, .direction = kRight2, .flag = true});
    for (int pull = 0; pull < 10; ++pull) {
      fight.Do({.kind = InputKind::kFireDown});
      fight.Steps(43);
      fight.Do({.kind = InputKind::kFireUp});
    }
    return double(health - target.healthMgr->curAvatarHp());
  };
  int judged = 0;
  for (const ItemData& gun : GetConfigDic<ItemData>()) {
    if (gun.weaponJson.empty()) continue;
    const double plain = damage(gun, 0);
    for (const SurviveweaponevolveData& row : GetConfigDic<SurviveweaponevolveData>()) {
      if (gun.weaponSubType != row.weaponId) continue;
      const SpellData& card = *GetConfig<SpellData>(ConfigUtility::GetSurvivebuffbasicData(row.buffId)->spellId);
      constexpr int kTwinBarrel = 8853;
      const double least = card.id == kTwinBarrel ? 1.3 : 0.97;  // of a larger magazine little shows in so short a time
      EXPECT_GT(damage(gun, card.id), least * plain) << card.json << " in " << gun.weaponJson;
      ++judged;
    }
  }
  EXPECT_GT(judged, 50);
}

// "Damage 40-60(x3)": so often at least one pull hits a foe close by.
TEST(Promises, OfGunsThatHitSeveralTimesComeTrue) {
  struct Pulls {
    void OnShot(const WeaponShotMsg&) { ++count; }
    int count = 0;
  };
  GameAssets();
  int judged = 0;
  for (const ItemData& gun : GetConfigDic<ItemData>()) {
    if (gun.weaponATKFix < 1) continue;
    Fight fight({.gun = gun.id});
    const Avatar& target = fight.AddTarget();
    const AttrMgr& attrs = *fight.hero->attrMgr;
    const auto health = target.healthMgr->curAvatarHp();
    Pulls pulls;
    const Subscription shots = fight.battle.bus.Listen(&pulls, &Pulls::OnShot);
    fight.Do({.kind = InputKind::kAimEnter, .direction = kRight2, .flag = true});
    for (int i = 0; i < 15 && !fight.Gun().IsInReload(); ++i) fight.HoldTrigger(10);
    const int pulled = pulls.count;
    fight.Do({.kind = InputKind::kFireUp});
    fight.Steps(10);
    const auto hit =
        fight.Gun().RaiseAttack(attrs.GetAttrValue(AttrType::AT_ATK_MAX)) +
        (attrs.GetAttrValue(AttrType::AT_WEAPON_ATK_MIN) + attrs.GetAttrValue(AttrType::AT_WEAPON_ATK_MAX)) / 2;
    const double hits = double(health - target.healthMgr->curAvatarHp()) / double(hit * pulled);
    EXPECT_GT(hits, 0.8 * gun.weaponATKFix) << gun.weaponJson;  // damage is rolled, and armour takes some
    ++judged;
  }
  EXPECT_GT(judged, 3);
}

// A charge that outlasts the quicker pace would miss every second beat.
TEST(Promises, OfMoreShotsHoldForGunsThatCharge) {
  constexpr int kGiraffe = 101032001, kEyeOfNight = 101036001, kMagazine = 8811, kReload = 8812, kRapidFire = 8813;
  for (const int gun : {kGiraffe, kEyeOfNight}) {
    const auto shots = [gun](int talent) {
      Fight fight({.gun = gun});
      if (talent) fight.Gun().skills.AddTalent(talent, true);
      fight.Do({.kind = InputKind::kAimEnter, .direction = kRight2, .flag = true});
      int fired = 0;
      while (fight.battle.frameCount() < 600) {
        const int before = fight.Gun().magazine().bullets();
        fight.HoldTrigger(1);
        fired += fight.Gun().magazine().bullets() < before;
      }
      return fired;
    };
    const int plain = shots(0);
    EXPECT_GT(plain, 20) << gun;
    for (const int talent : {kMagazine, kReload, kRapidFire}) EXPECT_GT(shots(talent), plain) << gun << " " << talent;
  }
}
}  // namespace

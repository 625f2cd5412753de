#include "session/battle_sandbox.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "battle/battle.h"
#include "battle/data/unit_data.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/map/map.h"
#include "battle/map/map_creator.h"
#include "battle/skill/base_skill.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"
#include "config/tables/monster.h"
#include "config/tables/spell.h"
#include "session/test_stage.h"

namespace {
constexpr int kEnoughEnergy = 100'000;

Routine Once(std::function<void()> action) {
  action();
  co_return;
}

void KnowSkills(Avatar& avatar) {
  avatar.spellMgr->SetupGroupSpell();
  avatar.spellMgr->PlayPassiveSkills();
}
}  // namespace

BattleSandbox::BattleSandbox(Battle& battle) : battle_(battle) {
  MapCreator(battle).SetupSingleRoom(battle.data.battleId);
  const Room& room = *battle.map->GetBornRoom();
  battle.collisions->UpdateRoomWallBounds(room.roomId);
  hero_ = battle.entities->CreateHero(Player().avatarData, room.GetBornPoint());
  if (!hero_) throw std::runtime_error("The player has no hero.");
  EquipHero();
  dead_ = battle.bus.Listen(this, &BattleSandbox::OnAvatarDead);
}

void BattleSandbox::Do(std::function<void()> action) { battle_.routines.Start(*this, Once(std::move(action))); }

BattlePlayerData& BattleSandbox::Player() const { return battle_.data.curPlayers.at(0); }

// ----- The hero -----

void BattleSandbox::EquipHero() {
  Hero& hero = *hero_;
  hero.weaponMgr->SetupServantDatas(Player().servantDatas);
  hero.weaponMgr->SetupCurWeapon();
  hero.spellMgr->SetupGroupSkillDatas(Player().buffIds);
  for (const int id : passives_) hero.spellMgr->AddSpellToList(id, true);
  KnowSkills(hero);
  hero.SetCanBeAtk(canBeHurt_);
}

void BattleSandbox::RenewHero() {
  hero_->avatarData = Player().avatarData;
  battle_.entities->RebirthHero(*hero_, hero_->GetPosition(), 1000);
  EquipHero();
}

void BattleSandbox::OnAvatarDead(const AvatarDeadMsg& message) {
  if (message.entity == hero_) battle_.routines.Start(*this, Revive());
}

Routine BattleSandbox::Revive() {
  co_await Seconds(1);
  if (hero_->IsDead()) RenewHero();
}

void BattleSandbox::ChangeWeapon(int itemId) {
  Do([this, itemId] {
    if (TakeWeapon(Player().avatarData.equipDatas, itemId)) RenewHero();
  });
}

void BattleSandbox::AddServant(int tplId) {
  Do([this, tplId] {
    if (!GetConfigDic<HeroicsoulData>().Find(tplId)) return;
    for (const int weapon : {1, 2}) {
      for (const ServantType type : {ServantType::Shield, ServantType::Morph}) {
        std::erase_if(Player().servantDatas,
                      [&](const auto& worn) { return worn.equipPos == weapon && worn.type == type; });
        Player().servantDatas.push_back(
            {.tplId = tplId, .starLevel = 1, .stageLevel = 1, .servantLevel = 1, .type = type, .equipPos = weapon});
      }
    }
    RenewHero();
  });
}

void BattleSandbox::AddSkill(int spellId) {
  Do([this, spellId] {
    const auto row = GetConfigDic<SpellData>().Find(spellId);
    const auto* skill = row ? battle_.unitData->GetUnitDataInstance<SkillUnitData>(row->json) : nullptr;
    if (!skill) return;
    if (skill->spllIsPassive) {
      passives_.push_back(spellId);
    } else {
      std::vector<AvatarBookSkillData>& books = Player().avatarData.avatarBookSkillDatas;
      for (const int weapon : {1, 2}) {
        const auto isHere = [weapon](const AvatarBookSkillData& book) { return book.weaponPos == weapon; };
        const auto isSame = [&](const AvatarBookSkillData& book) {
          return isHere(book) && book.spellGroup == row->groupId;
        };
        if (std::ranges::any_of(books, isSame)) continue;  // two of them would be a higher level, without a button
        const auto book = std::ranges::find_if(books, isHere);
        if (book != books.end()) book->spellGroup = row->groupId;
      }
    }
    RenewHero();
  });
}

void BattleSandbox::SetCanBeHurt(bool canBeHurt) {
  canBeHurt_ = canBeHurt;
  Do([this] { hero_->SetCanBeAtk(canBeHurt_); });
}

void BattleSandbox::CastSkill(int place) {
  Do([this, place]() mutable {
    Hero& hero = *hero_;
    for (const auto& skill : hero.spellMgr->GetSkills()) {
      if (skill->IsPassive() || place-- > 0) continue;
      skill->ClearCd();
      return hero.TriggerSkill(skill->GetBaseLogicId(), {}, false);
    }
  });
}

void BattleSandbox::Transform() {
  Do([this] {
    Hero& hero = *hero_;
    if (hero.IsInServantState()) return hero.ResumeServantModel();
    hero.AddServantEnergy(kEnoughEnergy, 0);
    hero.ServantTransformModel();
  });
}

void BattleSandbox::Reload(bool isForced) {
  Do([this, isForced] { isForced ? hero_->weaponMgr->ForceReload() : hero_->weaponMgr->Reload(); });
}

// ----- Monsters -----

void BattleSandbox::CreateMonsters(int tplId, int count) {
  Do([this, tplId, count] {
    if (!GetConfigDic<MonsterData>().Find(tplId)) return;
    KillMonsters();
    for (int i = 0; i < count; ++i) CreateMonster(tplId, i);
  });
}

void BattleSandbox::KillMonsters() {
  List<IEntity*> monsters;
  battle_.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, monsters);
  for (IEntity* monster : monsters) monster->AsAvatar()->ForceDead();
}

// In rows of five, to the right of the room's middle.
void BattleSandbox::CreateMonster(int tplId, int number) {
  AvatarData build;
  build.tplId = tplId;
  build.level = build.quality = 1;
  const Vec2 place =
      battle_.map->GetCurRoom()->RenderBounds().Center().Flat() + Vec2{2 + number / 5 % 4, number % 5 - 2};
  Avatar* monster = battle_.entities->CreateMonster(std::move(build), place);
  if (!monster) return;
  monster->spellMgr->Init();
  KnowSkills(*monster);
  monster->canAction = true;
  monster->SetupFsmState(doMonstersAct_);
}

void BattleSandbox::SetMonstersAct(bool doAct) {
  doMonstersAct_ = doAct;
  Do([this] {
    List<IEntity*> monsters;
    battle_.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, monsters);
    for (IEntity* monster : monsters) monster->AsAvatar()->SetupFsmState(doMonstersAct_);
  });
}

void BattleSandbox::CastMonsterSkill(int place) {
  Do([this, place] {
    List<IEntity*> monsters;
    battle_.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, monsters);
    if (monsters.empty()) return;
    Avatar& monster = *monsters[0]->AsAvatar();
    const List<int> skills = monster.spellMgr->GetAllSpellCanCast();
    if (place < int(skills.size())) {
      monster.TriggerSkill(skills[place], hero_->GetPosition() - monster.GetPosition(), false);
    } else if (skills.empty() && monster.weaponMgr && monster.weaponMgr->ClickTrigger()) {
      monster.weaponMgr->ReleaseTrigger();
    }
  });
}

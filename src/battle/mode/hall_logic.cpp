#include "battle/mode/hall_logic.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "battle/battle.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/map/map.h"
#include "battle/map/map_creator.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/monster.h"
#include "config/tables/roguestage.h"
#include "config/tables/trainingmonster.h"

namespace {
const Vec2 kTrainingArea{Fixed(6.6), Fixed(4.6)}, kAreaMiddle{Fixed(-1.6), Fixed(-0.8)};  // beside the dummy

// As strong as the monsters of the player's furthest run.
int DummyQuality(int propertyType, const MainLine& bestRun) {
  int quality = 1;
  for (const RoguestageData& stage : GetConfigDic<RoguestageData>()) {
    if (stage.grade != bestRun.grade || stage.sort != 1) continue;
    for (const auto& entry : PairList(stage.monsterAbility)) {
      if (entry[0] == propertyType) quality = entry[1];
    }
    break;
  }
  return quality;
}
}  // namespace

// ----- Loading -----

void HallLogic::LoadMapResources() {
  MapCreator(battle_).SetupSingleRoom(battle_.data.battleId);
  battle_.collisions->UpdateRoomWallBounds(battle_.map->GetBornRoom()->roomId);
}

void HallLogic::LoadHeroRes() {
  PveBattleLogic::LoadHeroRes();
  CreateDummy();
}

void HallLogic::CreateDummy() {
  const Room& hall = *battle_.map->GetBornRoom();
  const Vec2* place = FindAsset(hall.asset.points, "dummy");
  const auto row = GetConfigDic<TrainingmonsterData>().Find(1);
  const auto monster = row ? ConfigUtility::GetMonsterData(row->monsterID) : nullptr;
  if (!place || !monster) return;
  const auto& heroes = battle_.entities->HeroEntityIds();
  AvatarData build;
  build.tplId = row->monsterID;
  build.isMonster = true;
  build.level =
      std::uint32_t(std::max(1, battle_.entities->GetEntityByID(heroes.front())->AsAvatar()->attrMgr->avgLevel()));
  build.star = 1;
  build.quality = std::uint32_t(DummyQuality(monster->propertyType, battle_.setup.bestRun));
  Avatar* dummy = battle_.entities->CreateMonster(std::move(build), hall.Placed(*place));
  if (!dummy) return;
  dummyId_ = dummy->entityId;
  dummy->spellMgr->Init();
  dummy->spellMgr->PlayPassiveSkills();
  dummy->canAction = false;
  dummy->SetCanBeAtk(false);
  dummy->healthMgr->lockHpState = true;
}

// Nothing is used up, neither when a hero comes nor when he changed what he wears.
void HallLogic::SetupPlayerExtDatas(Hero& hero, bool) {
  hero.SetCanBeAtk(false);
  hero.bulletBankMgr->lockBullet = true;
  EndTraining(hero);
}

// ----- The training area -----

const Avatar* HallLogic::trainingMonster() const {
  const IEntity* dummy = battle_.entities->GetEntityByID(dummyId_);
  return dummy ? dummy->AsAvatar() : nullptr;
}

Box HallLogic::TrainingArea() const {
  const IEntity* dummy = battle_.entities->GetEntityByID(dummyId_);
  return dummy ? Box::Around(dummy->GetPosition() + kAreaMiddle, kTrainingArea) : Box{};
}

void HallLogic::Frame() {
  PveBattleLogic::Frame();
  IEntity* dummy = battle_.entities->GetEntityByID(dummyId_);
  if (!dummy) return;
  const Box area = TrainingArea();
  for (const int id : battle_.entities->HeroEntityIds()) {
    IEntity* entity = battle_.entities->GetEntityByID(id);
    if (!entity) continue;
    Hero& hero = static_cast<Hero&>(*entity);
    const bool isThere = area.Contains(hero.GetPosition());
    if (isThere == training_.contains(id)) continue;
    isThere ? BeginTraining(hero) : EndTraining(hero);
    dummy->AsAvatar()->SetCanBeAtk(!training_.empty());
  }
  FaceNearest(*dummy);
}

void HallLogic::BeginTraining(Hero& hero) {
  training_.insert(hero.entityId);
  battle_.Show(LookChanged{hero.entityId, LookChanged::Look::kTraining, true, -1, nullptr});
  hero.ClearServantEnergy(0);
  hero.AddServantEnergy(Int(Arg(BattleArg::kStartServantEnergy)), 0);
  hero.magicMgr->lockMagic = false;
  hero.magicMgr->ResetInitMagicValue();
}

void HallLogic::EndTraining(Hero& hero) {
  training_.erase(hero.entityId);
  battle_.Show(LookChanged{hero.entityId, LookChanged::Look::kTraining, false, -1, nullptr});
  hero.ClearServantEnergy(0);
  hero.magicMgr->ResetInitMagicValue();
  hero.magicMgr->lockMagic = true;
  if (hero.IsInServantState()) hero.ResumeServantModel();
}

void HallLogic::FaceNearest(IEntity& dummy) {
  for (const int id : training_) {
    const IEntity* hero = battle_.entities->GetEntityByID(id);
    if (hero) return dummy.SetupRotation(hero->GetPosition().x < dummy.GetPosition().x ? -kRight2 : kRight2);
  }
}

// ----- What players do -----

Hero* HallLogic::HeroOf(std::uint64_t userId) const {
  for (const int id : battle_.entities->HeroEntityIds()) {
    IEntity* hero = battle_.entities->GetEntityByID(id);
    if (hero && static_cast<Hero*>(hero)->userId == userId) return static_cast<Hero*>(hero);
  }
  return nullptr;
}

void HallLogic::OnInput(const BattleInput& input) {
  Hero* hero = HeroOf(input.userId);
  if (input.kind != InputKind::kTeleport || !hero) return;
  hero->SetupPosition(input.direction, true);
  battle_.Show(EntityPlaced{hero->entityId});
}

void HallLogic::RenewHero(BattlePlayerData player) {
  if (Hero* hero = HeroOf(player.userId)) battle_.routines.Start(*hero, Renew(hero, std::move(player)));
}

Routine HallLogic::Renew(Counted<Hero> hero, BattlePlayerData player) {
  if (hero->IsInServantState()) hero->ResumeServantModel();
  hero->avatarData = player.avatarData;
  battle_.entities->RebirthHero(*hero, hero->GetPosition(), 1000);
  EquipHero(*hero, player, true);
  for (BattlePlayerData& known : battle_.data.curPlayers) {
    if (known.userId != player.userId) continue;
    known = std::move(player);
    break;
  }
  co_return;
}

void HallLogic::AddHero(BattlePlayerData player, Vec2 position) {
  const auto& heroes = battle_.entities->HeroEntityIds();
  const Avatar& own = *battle_.entities->GetEntityByID(heroes.front())->AsAvatar();
  battle_.routines.Start(own, Add(std::move(player), position));
}

Routine HallLogic::Add(BattlePlayerData player, Vec2 position) {
  if (HeroOf(player.userId)) co_return;
  auto& players = battle_.data.curPlayers;
  std::erase_if(players, [&](const BattlePlayerData& known) { return known.userId == player.userId; });
  players.push_back(std::move(player));
  if (Hero* hero = CreateHeroInstance(players.back(), position)) hero->SetLockState(false);
}

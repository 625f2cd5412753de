#include "battle/mode/survive/s_rogue_event_mgr.h"

#include <algorithm>

#include "base/log.h"
#include "base/messages/battleviewmsg.h"
#include "base/messages/surviverogueviewmsg.h"
#include "battle/battle.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "battle/mode/weighted_draw.h"
#include "battle/weapon/weapon.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/item.h"
#include "config/tables/monster.h"
#include "config/tables/survivebuffbasic.h"
#include "config/tables/surviverandombuff.h"
#include "config/tables/surviverogueevent.h"
#include "config/tables/surviveroguesub.h"
#include "config/tables/surviveweaponevolve.h"

namespace {
enum SRogueEventType { SET_MODE_SELECT = 1, SET_WEAPON_BUFF, SET_EXP_FETCH, SET_FROZEN, SET_BOMB };

constexpr int kMostOffers = 3;
constexpr int kLevelUpTime = 8;  // frames from a level-up to its choice
constexpr std::string_view kLevelUpEffect = "Common/Effect/RougeMapEffect/LevelUpEffect";
constexpr std::string_view kLevelUpSound = "Common/Music/Ui/ui_Sound_SurviveTrialLevelUp";
constexpr std::string_view kChosenEffect = "Common/Effect/Prefabs/BattleScenes/ChoseBuffEnd/ChoseBuffEnd";
constexpr std::string_view kBombEffect = "Common/Effect/SurviveTrialEffect/HuaHuo_Dodge_BaoZha";
constexpr std::string_view kFreezeEffect = "Common/Effect/SurviveTrialEffect/SurviveTrialEffect_BingDong";

bool Holds(const List<int>& ids, int id) { return std::find(ids.begin(), ids.end(), id) != ids.end(); }

// "1,2|3": the first two together, or the third. Nothing asks for nothing.
bool IsSuitPreCondition(std::string_view condition, const List<int>& owned) {
  const CellList<IntList> alternatives(condition);
  return condition.empty() || std::any_of(alternatives.begin(), alternatives.end(), [&](const IntList& ids) {
           return std::all_of(ids.begin(), ids.end(), [&](int id) { return Holds(owned, id); });
         });
}

// What both tables of offers say of a buff.
template <class Row>
bool MayBeOffered(const Row& row, const List<int>& owned) {
  const IntList excluding(row.mutexBuff);
  return !Holds(owned, row.buffId) && IsSuitPreCondition(row.unlock, owned) &&
         std::none_of(excluding.begin(), excluding.end(), [&](int id) { return Holds(owned, id); });
}

template <class Row>
List<int> DrawOffers(Random& random, List<const Row*> rows) {
  List<int> buffIds;
  for (const Row* row : DrawWeighted(random, std::move(rows), kMostOffers)) buffIds.push_back(row->buffId);
  return buffIds;
}

// Enemies of the hero that live within a distance.
template <class Take>
void ForEnemiesNear(const Hero& hero, Fixed radius, Take take) {
  List<IEntity*> found;
  hero.battle.entities->GetEntitiesByCamp(hero, CampType::ENEMY, found);
  for (IEntity* entity : found) {
    Avatar* avatar = entity->AsAvatar();
    const auto row = avatar && !avatar->IsDead() ? ConfigUtility::GetMonsterData(avatar->avatarData.tplId) : nullptr;
    if (row && Distance(avatar->GetPosition(), hero.GetPosition()) <= radius) take(*avatar, *row);
  }
}

void ShowAround(const Hero& hero, std::string_view path) {
  hero.battle.Show(
      EffectShown{.uid = hero.battle.NextEffectResId(), .path = path, .position = hero.GetPosition(), .seconds = 2});
}
}  // namespace

// ----- Choices -----

void SRogueModeSelect::Begin(SRogueEventMgr& events) {
  const List<int>& owned = events.GetModeBuffIds();
  const IntList types(events.current().param), singleTags(Arg(SurviveRogueArg::kSingleBuffTags));
  const auto isTagTaken = [&](int tag) {
    return singleTags.Contains(tag) && std::any_of(owned.begin(), owned.end(), [tag](int id) {
             const auto row = ConfigUtility::GetSurvivebuffbasicData(id);
             return row && row->buffTag == tag;
           });
  };
  List<const SurviverandombuffData*> candidates;
  for (const SurviverandombuffData& row : GetConfigDic<SurviverandombuffData>()) {
    if (row.groupId == events.stage.commonBuffGroup && types.Contains(row.buffType) && !isTagTaken(row.buffTag) &&
        MayBeOffered(row, owned)) {
      candidates.push_back(&row);
    }
  }
  offer = {BuffSelectType::BST_SRogueBuff, 0, DrawOffers(events.battle.random, std::move(candidates))};
}

void SRogueModeSelect::OnSelect(SRogueEventMgr& events, int buffId) {
  events.Keep(offer, buffId);
  offer.buffIds.clear();
}

void SRogueWeaponUp::Begin(SRogueEventMgr& events) {
  const Hero& hero = *events.player();
  for (const auto& [serverId, weapon] : hero.weaponMgr->GetWeaponDatas()) {
    const ItemData* item = weapon->weaponItemData();
    if (!item) continue;
    List<const SurviveweaponevolveData*> candidates;
    for (const SurviveweaponevolveData& row : GetConfigDic<SurviveweaponevolveData>()) {
      if (row.groupId == events.stage.weaponBuffGroup && row.weaponId == item->weaponSubType &&
          MayBeOffered(row, events.GetWeaponBuffIds(item->id))) {
        candidates.push_back(&row);
      }
    }
    SurviveChoice offer{BuffSelectType::BST_SRogueWeaponHammer, item->id,
                        DrawOffers(events.battle.random, std::move(candidates))};
    if (offer.buffIds.empty()) continue;
    item->equipPosType == 1 ? offers.push_front(std::move(offer)) : offers.push_back(std::move(offer));
  }
}

void SRogueWeaponUp::OnSelect(SRogueEventMgr& events, int buffId) {
  events.Keep(offers.front(), buffId);
  offers.pop_front();
}

// ----- Events that act by themselves -----

void SRogueExpFetch::Begin(SRogueEventMgr& events) {
  events.battle.map->drops.FlyToHero(*events.player(), DropAsset::Gives::kExperience);
}

void SRogueFrozen::Begin(SRogueEventMgr& events) {
  const auto [radius, seconds] = CellFields<double, 2>(events.current().param);
  endFrame = events.battle.frameCount() + int(seconds) * kFramesPerSecond;
  ShowAround(*events.player(), kFreezeEffect);
  ForEnemiesNear(*events.player(), Fixed(radius), [this](Avatar& avatar, const MonsterData&) {
    targets.push_back(&avatar);
    avatar.inFrozen.Set(true);
    avatar.inControl.Set(true);
    if (avatar.spellMgr) avatar.spellMgr->CancelSpells();
    avatar.Stay();
    avatar.battle.Show(AnimationSpeed{avatar.entityId, 0});
  });
}

bool SRogueFrozen::GoesOn(SRogueEventMgr& events) { return events.battle.frameCount() < endFrame; }

void SRogueFrozen::End(SRogueEventMgr& events) {
  for (const auto& avatar : targets) {
    if (avatar->IsDead()) continue;
    avatar->inFrozen.Set(false);
    avatar->inControl.Set(false);
    if (!avatar->inControl) events.battle.Show(AnimationSpeed{avatar->entityId, 1});
  }
}

void SRogueBomb::Begin(SRogueEventMgr& events) {
  const auto [radiusText, typesText] = CellFields<std::string_view, 2, '|'>(events.current().param);
  const Fixed radius(Number(radiusText));
  const IntList types(typesText);
  ShowAround(*events.player(), kBombEffect);
  List<Counted<Avatar>> hit;
  ForEnemiesNear(*events.player(), radius, [&](Avatar& avatar, const MonsterData& row) {
    const bool isInside = Distance(avatar.GetPosition(), events.player()->GetPosition()) < radius;
    if (isInside && types.Contains(row.propertyType)) hit.push_back(&avatar);
  });
  for (const auto& avatar : hit) {
    avatar->healthMgr->ClearHp();
    avatar->RunDeadLogic();
  }
}

// ----- The manager -----

const SurviverogueeventData* SRogueEventMgr::GetEvent(int groupId, int sortId) {
  List<const SurviverogueeventData*> rows;
  for (const SurviverogueeventData& row : GetConfigDic<SurviverogueeventData>()) {
    const bool isMeant = row.groupId == groupId && (sortId == 0 || row.sort == sortId);
    if (isMeant) rows.push_back(&row);
  }
  if (sortId == 0) {
    rows = DrawWeighted(battle.random, std::move(rows), 1);
  }
  if (!rows.empty() && rows.front()->eventType >= SET_MODE_SELECT && rows.front()->eventType <= SET_BOMB) {
    return rows.front();
  }
  Log::Error("SRogueEventBase groupId: {0} sortId: {1}", groupId, sortId);
  return nullptr;
}

Hero* SRogueEventMgr::player() const {
  const auto& heroes = battle.entities->HeroEntityIds();
  IEntity* hero = heroes.empty() ? nullptr : battle.entities->GetEntityByID(heroes.front());
  return hero && !hero->IsDead() ? static_cast<Hero*>(hero) : nullptr;
}

// One choice for all levels that are gained in that time.
void SRogueEventMgr::OnPlayerLevelUp() {
  if (levelUp_.Running()) return;
  if (const Hero* hero = player()) ShowAround(*hero, kLevelUpEffect);
  battle.Show(SoundPlayed{.path = kLevelUpSound, .entityId = -1, .loops = false});
  levelUp_ = battle.routines.Start(*this, ShowLevelUpMode());
}

Routine SRogueEventMgr::ShowLevelUpMode() {
  const int end = battle.frameCount() + kLevelUpTime;
  co_await Until([this, end] { return battle.frameCount() >= end; });
  const auto [groupId, sortId] = CellFields<int, 2>(stage.lvUpEvent);
  if (const SurviverogueeventData* event = GetEvent(groupId, sortId)) ActionEvent(*event);
}

void SRogueEventMgr::Update() {
  if (active_ && !std::visit([this](auto& event) { return event.GoesOn(*this); }, *active_)) Finish();
  if (!active_) StartNext();
}

void SRogueEventMgr::StartNext() {
  while (!active_ && !waiting_.empty() && player()) {
    const SurviverogueeventData& drawn = *waiting_.front();
    waiting_.pop_front();
    Start(drawn);
    if (IsUsedUp()) StartOther(drawn);
    if (!std::visit([this](auto& event) { return event.GoesOn(*this); }, *active_)) Finish();
  }
  HoldBattle(choice() != nullptr);
}

void SRogueEventMgr::Start(const SurviverogueeventData& row) {
  event_ = &row;
  switch (row.eventType) {
    case SET_MODE_SELECT:
      active_.emplace(SRogueModeSelect());
      break;
    case SET_WEAPON_BUFF:
      active_.emplace(SRogueWeaponUp());
      break;
    case SET_EXP_FETCH:
      active_.emplace(SRogueExpFetch());
      break;
    case SET_FROZEN:
      active_.emplace(SRogueFrozen());
      break;
    default:
      active_.emplace(SRogueBomb());
  }
  std::visit([this](auto& event) { event.Begin(*this); }, *active_);
}

bool SRogueEventMgr::IsUsedUp() const { return event_->eventType <= SET_WEAPON_BUFF && !choice(); }

// A level-up whose drawn choice is used up draws among the rest of its group.
void SRogueEventMgr::StartOther(const SurviverogueeventData& usedUp) {
  const auto [groupId, sortId] = CellFields<int, 2>(stage.lvUpEvent);
  if (usedUp.groupId != groupId || sortId != 0) return;
  List<const SurviverogueeventData*> others;
  for (const SurviverogueeventData& row : GetConfigDic<SurviverogueeventData>()) {
    if (row.groupId == groupId && row.id != usedUp.id) others.push_back(&row);
  }
  const int count = int(others.size());
  for (const SurviverogueeventData* other : DrawWeighted(battle.random, std::move(others), count)) {
    if (IsUsedUp()) Start(*other);
  }
}

void SRogueEventMgr::Finish() {
  std::visit([this](auto& event) { event.End(*this); }, *active_);
  active_.reset();
}

const SurviveChoice* SRogueEventMgr::choice() const {
  return active_ ? std::visit([](const auto& event) { return event.choice(); }, *active_) : nullptr;
}

// An answer to nothing, or to what wasn't offered, chooses none.
void SRogueEventMgr::OnSelect(int buffId) {
  if (!choice()) return;
  std::visit([&](auto& event) { event.OnSelect(*this, buffId); }, *active_);
  if (std::visit([this](auto& event) { return event.GoesOn(*this); }, *active_)) return HoldBattle(true);
  Finish();
  if (Hero* hero = player()) {
    hero->body.PlayEffect({.path = kChosenEffect, .seconds = 2, .point = EffectPointType::Hit});
  }
  battle.Show(BattleViewMsg::RogueBuffChange());
  StartNext();
}

// Each choice is told, also the second of an event.
void SRogueEventMgr::HoldBattle(bool isHeld) {
  if (isHeld) battle.Show(SurviveRogueViewMsg::TriggerEvent());
  if (isHeld != std::exchange(isHolding_, isHeld)) battle.entities->inPauseState.Set(isHeld);
}

// ----- What was chosen -----

List<int> SRogueEventMgr::GetWeaponBuffIds(int weaponId) const {
  const auto found = std::find_if(weaponBuffs_.begin(), weaponBuffs_.end(),
                                  [weaponId](const auto& entry) { return entry.first == weaponId; });
  return found == weaponBuffs_.end() ? List<int>() : found->second;
}

void SRogueEventMgr::Keep(const SurviveChoice& choice, int buffId) {
  const auto row = Holds(choice.buffIds, buffId) ? ConfigUtility::GetSurvivebuffbasicData(buffId) : nullptr;
  if (!row) return;
  Hero* hero = player();
  if (choice.kind == BuffSelectType::BST_SRogueBuff) {
    modeBuffs_.push_back(buffId);
    const auto replaced = std::find(modeBuffs_.begin(), modeBuffs_.end(), row->deleteBuff);
    if (replaced != modeBuffs_.end()) modeBuffs_.erase(replaced);
    if (!hero || row->spellId == 0) return;
    if (row->deleteBuff != 0) hero->spellMgr->CancelWithTraces(row->deleteBuff, false);
    hero->spellMgr->AddRunSpell(row->spellId);
    return;
  }
  const auto entry = std::find_if(weaponBuffs_.begin(), weaponBuffs_.end(),
                                  [&](const auto& weapon) { return weapon.first == choice.weaponId; });
  if (entry == weaponBuffs_.end()) {
    weaponBuffs_.push_back({choice.weaponId, {buffId}});
  } else {
    entry->second.push_back(buffId);
  }
  Weapon* weapon = hero ? hero->weaponMgr->GetWeaponByItemId(choice.weaponId) : nullptr;
  if (weapon) weapon->skills.AddTalent(row->spellId, weapon == hero->weaponMgr->GetActiveWeapon());
}

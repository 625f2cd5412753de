#include "session/battle_preload.h"

#include <algorithm>

#include "battle/data/records.h"
#include "battle/data/unit_data.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "battle/mode/survive/survive_rogue_battle_logic.h"
#include "battle/skill/base_skill.h"
#include "battle/view/hero_dress.h"
#include "battle/weapon/weapon.h"
#include "config/cells.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"
#include "config/tables/map.h"
#include "config/tables/monster.h"
#include "config/tables/monsterspawn.h"
#include "config/tables/monsterspawnwave.h"
#include "config/tables/room.h"
#include "config/tables/spell.h"
#include "core/audio_mgr.h"
#include "core/resource_manager.h"
#include "core/scene_load_manager.h"

namespace {
constexpr int kMostOfAMonster = 5;
constexpr int kBullets = 20;
constexpr int kObjectsPerFrame = 20;
constexpr int kMostTimes = 100;  // that one record counts

// Shown in every battle.
constexpr std::string_view kSpawnEffect = "Common/Effect/Prefabs/BattleScenes/Effect_shuaxin";
constexpr std::string_view kHealthBar = "Common/Battle/Common/EnemyHpBar";
constexpr std::pair<std::string_view, int> kCommonObjects[] = {
    {"Common/Effect/Hit", 10},       {"Common/Effect/Step", 8},
    {"Common/Effect/Stain", 10},     {"Common/Battle/Common/DamageNumber", 20},
    {"Common/Effect/FoeMuzzle", 5},  {"Common/Effect/Prefabs/BattleScenes/Effect_shanbi", 1},
    {"Common/Effect/WarnCircle", 2}, {"Common/Effect/WarnLane", 2},
    {"Common/Effect/WarnFan", 2}};
constexpr std::string_view kCommonSounds[] = {"Common/Music/BattleNormal/Dodge",
                                              "Common/Music/BattleNormal/Hit",
                                              "Common/Music/BattleNormal/Crit",
                                              "Common/Music/BattleNormal/Warning",
                                              "Common/Music/BattleNormal/HeroHit",
                                              "Common/Music/BattleNormal/Door",
                                              "Common/Music/Weapon/Foe"};
constexpr std::string_view kBloodStains = "Common/Atlas/MonsterBloodEffect";

// Documents that others name.
template <class... Records>
const void* LoadDocument(UnitDataObjMgr& unitData, const RecordInfo& info, std::string_view path) {
  const void* record = nullptr;
  ((&info == &Records::kInfo && (record = unitData.GetUnitDataInstance<Records>(path))), ...);
  return record;
}
}  // namespace

BattlePreload::BattlePreload(Battle& battle) : battle_(battle) {
  Wants most;
  const BaseBattleLogic* logic = battle.battleLogic.get();  // a battle without rules has none
  List<int> spawns = logic ? logic->SpawnsToCome() : List<int>();
  for (const auto& room : battle.map->roomList()) {
    const auto row = room->roomTplData();
    if (!room->bornRoom && row && row->monsterSpawn > 0) spawns.push_back(row->monsterSpawn);
  }
  for (const int spawn : spawns) {
    const Wants wants = WantsOfRoom(spawn);
    for (const auto& [body, monster] : wants.monsters) {
      auto& [count, id] = most.monsters.try_emplace(body, monster).first->second;
      count = std::max(count, monster.first);
    }
    for (const auto& [spell, count] : wants.spells) most.spells[spell] = std::max(most.spells[spell], count);
    most.weapons.insert(wants.weapons.begin(), wants.weapons.end());
  }
  if (const auto* run = logic ? logic->AsSurviveRun() : nullptr) {
    for (const int id : run->spawns().GetPreloadMonsters()) most.AddMonster(id, kMostOfAMonster);
  }
  for (const int id : battle.entities->HeroEntityIds()) {
    if (const IEntity* hero = battle.entities->GetEntityByID(id)) AddHero(static_cast<const Hero&>(*hero));
  }
  AddMonsters(most);
  AddObjects(kSpawnEffect, 10);
  objects[std::string(kHealthBar)] = {20, ResourceManager::kUsuallyKept};
  for (const auto& [path, count] : kCommonObjects) objects[std::string(path)] = {count, ResourceManager::kUsuallyKept};
  for (const std::string_view path : kCommonSounds) AddSound(path);
  if (const auto map = GetConfigDic<MapData>().Find(battle.data.battleId)) {
    AddSound(map->bgPath);
    AddSound(map->bossBgPath);
  }
}

Routine BattlePreload::Load() const {
  const float step = SceneLoadManager::kTwoPoint / float(objects.size() + sounds.size());
  ResourceManager& pool = ResourceManager::Instance();
  pool.LoadSprite(kBloodStains);
  int made = 0;
  for (const auto& [path, wanted] : objects) {
    std::vector<Object*> idle;
    for (int i = 0; i < wanted.made; ++i) idle.push_back(&pool.CreateNewObj(path));
    for (Object* object : idle) pool.DisposeObj(*object, true);
    pool.SetupResStayCount(path, wanted.kept);
    SceneLoadManager::Instance().AddLoadProcess(step);
    if ((made += wanted.made) < kObjectsPerFrame) continue;
    made = 0;
    co_await NextFrame();
  }
  for (const std::string& path : sounds) {
    AudioMgr::Instance().LoadSound(path);
    SceneLoadManager::Instance().AddLoadProcess(step);
    co_await NextFrame();
  }
}

// ----- Monsters -----

BattlePreload::Wants BattlePreload::WantsOfRoom(int monsterSpawn) const {
  Wants wants;
  const auto spawn = GetConfigDic<MonsterspawnData>().Find(monsterSpawn);
  if (!spawn) return wants;
  for (const IntList& waves : CellList<IntList>(spawn->monsterSpawnType)) {
    for (const int wave : waves) {
      const auto row = GetConfigDic<MonsterspawnwaveData>().Find(wave);
      if (!row) continue;
      const auto [type, count, points, monsters] = CellFields<std::string_view, 4, '|'>(row->waveInfo);
      const IntList ids(monsters);
      // The count may be a range, of which the higher end counts.
      const int first = ids.size() == 1 ? std::max(IntList(count).AtOrLast(1), 0) : 1;
      for (const int id : ids) wants.AddMonster(id, first);
    }
  }
  return wants;
}

void BattlePreload::Wants::AddMonster(int id, int first) {
  const auto monster = GetConfigDic<MonsterData>().Find(id);
  if (!monster) return;
  for (const int spell : IntList(monster->spellGroup)) ++spells[spell];
  if (!monster->weaponJson.empty()) weapons.emplace(monster->weaponJson);
  const auto [known, isNew] = monsters.try_emplace(std::string(monster->prefabPath), first, id);
  if (!isNew) ++known->second.first;
}

void BattlePreload::AddMonsters(const Wants& wants) {
  for (const auto& [body, monster] : wants.monsters) {
    const int count = std::min(monster.first, kMostOfAMonster);
    const auto row = GetConfigDic<MonsterData>().Find(monster.second);
    AddObjects(body, count);
    for (const std::string_view effect : CellList<std::string_view>(row->hitEffect)) AddObjects(effect, count);
    AddObjects(row->deadEffect, count);
    AddObjects(row->bossShowPath, 1);
    AddSound(row->bornAudioPath);
    AddSound(row->deadAudioPath);
  }
  for (const auto& [spell, count] : wants.spells) AddSpell(spell, count);
  for (const std::string& weapon : wants.weapons) AddDocument<WeaponUnitData>(weapon);
}

// ----- Heroes -----

void BattlePreload::AddHero(const Hero& hero) {
  const HeroDress dress(hero.avatarData);
  for (const std::string_view worn : {dress.body, dress.head, dress.cloak, dress.dodgeEffect,
                                      std::string_view(dress.helmet), std::string_view(dress.plate)}) {
    AddObjects(worn, 1);
  }
  for (const auto& [id, weapon] : hero.weaponMgr->GetWeaponDatas()) {
    if (const auto item = weapon->weaponItemData()) {
      AddDocument<WeaponUnitData>(item->weaponJson);
      AddSound(item->jsonMusic1);
    }
    for (const BattleServantData& servant : weapon->skills.servants()) AddServant(servant);
  }
  for (const auto& skill : hero.spellMgr->GetSkills()) AddSpell(skill->GetBaseLogicId(), 1);
}

void BattlePreload::AddServant(const BattleServantData& servant) {
  const auto row = GetConfigDic<HeroicsoulData>().Find(servant.tplId);
  if (!row) return;
  AddSound(row->audioSoulTrans);
  for (const std::string_view path :
       {row->transformPath, row->transformShowEffect, row->transformUiPath, row->transformOffEffect}) {
    AddObjects(path, 1);
  }
  AddSpell(servant.transformSpellId(), 1);
}

void BattlePreload::AddSpell(int spellId, int count) {
  const auto row = GetConfigDic<SpellData>().Find(spellId);
  if (!row || row->json.empty()) return;
  // "Common/Effect/Flash|2": twice as many.
  for (const std::string_view cell :
       {row->jsonArtEffect1, row->jsonArtEffect2, row->jsonArtEffect3, row->jsonArtEffect4, row->jsonArtEffect5,
        row->jsonBullet1, row->jsonBullet2, row->jsonBullet3}) {
    const auto [path, times] = CellFields<std::string_view, 2, '|'>(cell);
    AddObjects(path, count * (times.empty() ? 1 : Int(times)));
  }
  for (const std::string_view sound : {row->jsonMusic1, row->jsonMusic2, row->jsonMusic3}) AddSound(sound);
  AddDocument<SkillUnitData>(row->json);
}

// ----- Documents -----

template <class Record>
void BattlePreload::AddDocument(std::string_view path) {
  AddRecord(Record::kInfo, battle_.unitData->GetUnitDataInstance<Record>(path));
}

// A document may lead back to itself. What several share is counted for each, but a chain of such would double with
// each link.
void BattlePreload::AddRecord(const RecordInfo& info, const void* record) {
  if (!record || std::ranges::find(followed_, record) != followed_.end() || ++times_[record] > kMostTimes) return;
  followed_.push_back(record);
  for (const FieldInfo& field : info.fields) {
    switch (field.type) {
      case FieldType::Record:
        AddRecord(*field.record, FieldOf<const void*>(record, field));
        break;
      case FieldType::RecordList:
        for (const void* entry : FieldOf<std::span<const void* const>>(record, field)) AddRecord(*field.record, entry);
        break;
      case FieldType::Paths:
        for (const std::string_view path : FieldOf<LateRecords>(record, field).texts) {
          AddRecord(*field.record,
                    LoadDocument<AbilityData, EffectUnitData, BulletUnitData, BehaviourData, MoverUnitData,
                                 SurrounderUnitData>(*battle_.unitData, *field.record, path));
        }
        break;
      case FieldType::Text:
        AddArt(field, FieldOf<std::string_view>(record, field));
        break;
      default:
        break;
    }
  }
  followed_.pop_back();
}

void BattlePreload::AddArt(const FieldInfo& field, std::string_view path) {
  if (path.empty()) return;
  if (field.key == "bulletShape") {
    AddObjects(path, kBullets);
  } else if (field.key == "effectArtEffect_Prefab" || field.key == "effectSummon_ArtEffect_Prefab") {
    Objects& effect = objects[std::string(path)];
    if (effect.kept == 0) effect.kept = ResourceManager::kUsuallyKept;
    ++effect.made;
    ++effect.kept;
  } else if (field.key == "effectSound_Path") {
    AddSound(path);
  }
}

void BattlePreload::AddObjects(std::string_view path, int count) {
  if (path.empty() || count <= 0) return;
  Objects& known = objects[std::string(path)];
  known.made = std::max(known.made, count);
  known.kept = std::max(known.kept, count);
}

void BattlePreload::AddSound(std::string_view path) {
  if (!path.empty()) sounds.emplace(path);
}

#include <gmock/gmock.h>

#include "base/files.h"
#include "base/guard.h"
#include "base/json.h"
#include "base/log.h"
#include "base/random.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/weapon/weapon.h"
#include "bullet_world.h"

// Every kind of effect, buff, bullet, mover and muzzle at work (every_kind.json), with a hero who walks, fires, dodges,
// reloads, casts and changes weapons meanwhile: all in one battle, and each alone. They must come out the same in every
// build: their hashes were recorded once, and change only with the rules of the game. A new kind changes that of the
// common battle, and none of every_kind_hashes.json.
namespace {
constexpr std::uint64_t kRecordedHash = 17727160644940033789u;

JsonValue ReadTestData(const std::string& file) {
  JsonValue value;
  std::string faults;
  EXPECT_TRUE(ReadJson(ReadFile(std::string(TEST_DATA) + "/" + file).value(), value, &faults)) << faults;
  return value;
}

class EveryKind : public BulletWorld {
 protected:
  EveryKind()
      : BulletWorld({}, {{"spell", R"({"dataList":[{"id":101,"json":"Skill","attackRate":1000}]})"}}),
        log_([this](Log::Level level, std::string_view line) { Hear(level, line); }) {
    kinds_ = ReadTestData("every_kind.json");
    assets.documents["Shot"] = Text("shot");
    assets.documents["Hit"] = Text("hit");
    assets.documents["Barrier"] = R"({"barrierPrefab": "Monster", "barrierTime": 90, "barrierHp_Times": 3})";
    assets.documents["Rifle"] = R"({"weaponShotInterval": 4, "weaponReloadTime": 10, "weaponMagazineCapacity": 8,
        "weaponType": "rifle", "weaponAnimator": {}, "weaponAbilityCall_Path": "Shot"})";
    assets.documents["Pistol"] = assets.documents["Rifle"];
    assets.documents["Skill"] = R"({"name": "skill", "spellAnimator": {}, "spellAbilityCall_Path": "Shot"})";
    EnterField({Box::Around({-10, 0, 0}, {1, 20, 0}), Box::Around({10, 0, 0}, {1, 20, 0})});
  }

  // The kind's document: its parameters with their whole names, and what is shared in place of "@name".
  std::string Text(std::string_view shared) { return WriteJson(Whole(kinds_["shared"][shared], "")); }
  JsonValue Whole(const JsonValue& value, const std::string& kind) {
    if (odd_ && odd_->Range(0, 10) == 0) return OddValue(value);
    if (value.IsText() && value.Text().starts_with('@')) return Whole(kinds_["shared"][value.Text().substr(1)], "");
    if (!value.IsObject()) return value;
    JsonValue whole{JsonValue::Object()};
    for (const auto& [key, member] : value.Members()) {
      const bool isShort = 'A' <= key[0] && key[0] <= 'Z';
      whole.Set(isShort ? kind + "_" + key : key, Whole(member, kind));
    }
    return whole;
  }
  JsonValue OddValue(const JsonValue& value) {
    constexpr int kNumbers[] = {0, -1, 1, 1'000'000, INT32_MAX, INT32_MIN};
    constexpr const char* kTexts[] = {"", "x", ",,|", "-1,0|", "99999999999", "Shot|Shot,Hit"};
    const int choice = odd_->Range(0, 6);
    if (value.IsNumber()) return kNumbers[choice];
    const bool isShared = value.IsText() && value.Text().starts_with('@');
    return value.IsText() && !isShared ? JsonValue(kTexts[choice]) : JsonValue();
  }
  static JsonValue With(JsonValue object, std::string_view key, JsonValue value) {
    object.Set(key, std::move(value));
    return object;
  }
  const JsonValue::Object& Family(std::string_view family) { return kinds_[family].Members(); }

  template <class Record>
  const Record& Document(const JsonValue::Member& kind, std::string_view typeKey) {
    JsonValue whole{JsonValue::Object()};
    whole.Set(typeKey, kind.first);
    for (const auto& [key, member] : kind.second["beside"].Members()) whole.Set(key, Whole(member, ""));
    whole.Set(kind.first + "_Call", Whole(kind.second, kind.first));
    return Read<Record>(WriteJson(whole));
  }

  void StartEffect(const JsonValue::Member& kind, IEntity& host) {
    const auto& record = Document<EffectUnitData>(kind, "effectType");
    Guard("an effect", [&] {
      host.effectMgr->SetupEffectWithData(&Fighter(), record, Fighter().weaponMgr->GetActiveWeapon(), nullptr);
    });
  }
  void GiveBuff(const JsonValue::Member& kind, IEntity& host) {
    const auto& record = Document<BehaviourData>(kind, "behaviourType");
    Guard("a buff",
          [&] { host.buffMgr->SetupBuffWithData(&Fighter(), record, Fighter().weaponMgr->GetActiveWeapon()); });
  }
  void FireBullet(const JsonValue::Member& kind) { FireKind(With(Whole(kind.second, ""), "bulletType", kind.first)); }
  void FireMover(const JsonValue::Member& kind) {
    FireKind(With({}, "moverCall", With(Whole(kind.second, ""), "moverName", kind.first)));
  }
  void FireMuzzle(const JsonValue::Member& kind) {
    JsonValue ability = Whole(JsonValue("@shot"), "");
    ability.Set("abilityShotMode", With(Whole(kind.second, ""), "abilityShotMode_Mode", kind.first));
    StartEffect({"effectShot", JsonValue::Object{{"Structure", ability}}}, Fighter());
  }
  void FireKind(JsonValue document) {
    document.Set("bulletDestroy", JsonValue::Object{{"bulletDestroy_Distance", 5000}});
    Guard("a shot", [&] { Fire(WriteJson(document), kRight2.Turned(battle.frameCount() * 7)); });
  }

  Hero& Fighter() {
    if (!fighter_) {
      AvatarData data;
      data.tplId = data.level = 1;
      for (const int slot : {1, 2}) {
        EquipInfoData weapon;
        weapon.equipServerId = 100 + slot;
        weapon.equipId = 10 + slot;
        weapon.curPos = slot;
        data.equipDatas.push_back(weapon);
      }
      fighter_ = battle.entities->CreateHero(data, {0, 2});
      fighter_->userId = 7;
      fighter_->weaponMgr->SetupCurWeapon();
      fighter_->spellMgr->AddSpellToList(101, true);
      fighter_->healthMgr->lockHpState = true;
    }
    return *fighter_;
  }
  IEntity& Foe() {
    List<IEntity*> foes;
    battle.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, foes);
    return foes.empty() ? AddMonster({battle.random.Range(-6, 7), battle.random.Range(-6, 7)}) : *foes.back();
  }

  std::vector<BattleInput> Play(int frame) {
    std::vector<BattleInput> inputs;
    const auto press = [&](BattleInput input) {
      input.userId = 7;
      inputs.push_back(input);
    };
    if (frame == 0) press({.kind = InputKind::kStickEnter});
    press({.kind = InputKind::kStickMove, .direction = kRight2.Turned(frame * 5)});
    if (frame % 40 == 0) press({.kind = InputKind::kFireDown});
    if (frame % 40 == 25) press({.kind = InputKind::kFireUp});
    if (frame % 40 == 30) press({.kind = InputKind::kDodge, .direction = kUp2});
    if (frame % 60 == 35) press({.kind = InputKind::kReload});
    if (frame % 90 == 50) press({.kind = InputKind::kReleaseSpell, .direction = kRight2, .id = 101});
    if (frame % 120 == 110)
      press({.kind = InputKind::kChangeWeapon, .serverId = std::uint64_t(frame % 240 < 120 ? 102 : 101)});
    return inputs;
  }

  void Fight(int frames) {
    const auto of = [](const JsonValue::Object& family, int turn) -> const JsonValue::Member& {
      return family[std::size_t(turn) % family.size()];
    };
    for (int frame = 0; frame < frames; ++frame) {
      const int turn = frame / 6;
      switch (frame % 6) {
        case 0:
          StartEffect(of(Family("effects"), turn), turn % 2 ? Foe() : Fighter());
          break;
        case 2:
          GiveBuff(of(Family("buffs"), turn), turn / 65 % 2 ? Foe() : Fighter());
          break;
        case 4:
          FireBullet(of(Family("bullets"), turn));
          FireMover(of(Family("movers"), turn));
          break;
        case 5:
          FireMuzzle(of(Family("muzzles"), turn));
          break;
      }
      battle.Step(Play(frame));
    }
  }

  std::vector<std::string> errors_;
  std::optional<Random> odd_;  // spoils a tenth of all that documents say

 private:
  void Hear(Log::Level level, std::string_view line) {
    if (level == Log::Level::Error) errors_.emplace_back(line);
  }

  JsonValue kinds_;
  Counted<Hero> fighter_;
  Log::Listener log_;
};
}  // namespace

TEST_F(EveryKind, WorksInOneBattleAndComesOutTheSameInEveryBuild) {
  Fight(900);
  EXPECT_THAT(errors_, testing::IsEmpty());
  EXPECT_EQ(battle.StateHash(), kRecordedHash);
}

// Family and name.
class OneKind : public EveryKind, public testing::WithParamInterface<std::pair<std::string, std::string>> {
 public:
  static std::vector<ParamType> All() {
    std::vector<ParamType> all;
    const JsonValue kinds = ReadTestData("every_kind.json");
    for (const auto& [family, members] : kinds.Members()) {
      if (family == "shared") continue;
      for (const auto& [kind, parameters] : members.Members()) all.emplace_back(family, kind);
    }
    return all;
  }
  static std::string Name(const testing::TestParamInfo<ParamType>& kind) { return kind.param.second; }

 protected:
  void Start(const JsonValue::Member& kind) {
    const std::string& family = GetParam().first;
    if (family == "bullets") return FireBullet(kind);
    if (family == "movers") return FireMover(kind);
    if (family == "muzzles") return FireMuzzle(kind);
    for (IEntity* host : {static_cast<IEntity*>(&Fighter()), &Foe()}) {
      family == "buffs" ? GiveBuff(kind, *host) : StartEffect(kind, *host);
    }
  }

  // The state of the frame, what is shown of it, and what everybody is worth.
  void Watch() {
    const auto add = [this](std::uint64_t value) { seen_ = (seen_ ^ value) * 0x100000001b3; };
    add(battle.StateHash());
    for (const BattleEvent& event : battle.Events()) add(event.index());
    for (const auto& entity : battle.entities->LiveEntities()) {
      const Avatar* avatar = entity->AsAvatar();
      for (int type = 0; avatar && type <= int(AttrType::AT_MAGIC_DARK_INC); ++type) {
        add(std::uint64_t(avatar->attrMgr->GetAttrValue(AttrType(type))));
      }
    }
  }

  std::uint64_t seen_ = 0xcbf29ce484222325;
};
INSTANTIATE_TEST_SUITE_P(Alone, OneKind, testing::ValuesIn(OneKind::All()), OneKind::Name);
TEST_P(OneKind, ComesOutTheSameInEveryBuild) {
  const std::string& name = GetParam().second;
  const auto& family = Family(GetParam().first);
  const auto kind = std::ranges::find(family, name, &JsonValue::Member::first);
  // Beside it there are blows and a buff that come and go, for those kinds that listen.
  const auto effect = [this](std::string_view type) -> const JsonValue::Member& {
    return *std::ranges::find(Family("effects"), type, &JsonValue::Member::first);
  };
  for (int frame = 0; frame < 300; ++frame) {
    if (frame % 100 == 2) Start(*kind);
    if (frame % 15 == 5) StartEffect(effect("effectDamage"), Foe());
    if (frame % 15 == 10) StartEffect(effect("effectDamage"), Fighter());
    if (frame % 60 == 30) StartEffect(effect("effectAddBehaviour"), Fighter());
    if (frame % 20 == 15) Fire(Text("bullet"), (Foe().GetPosition() - Fighter().GetPosition()).Normalized());
    battle.Step(Play(frame));
    Watch();
  }
  EXPECT_THAT(errors_, testing::IsEmpty());
  const std::uint64_t recorded = ReadTestData("every_kind_hashes.json")[name].UInt();
  EXPECT_EQ(seen_, recorded);
}

// Whatever documents say, a battle goes on.
class OddKinds : public EveryKind, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(Seeds, OddKinds, testing::Values(1, 2, 3, 4, 5, 6, 49));
TEST_P(OddKinds, EndNoBattle) {
  odd_.emplace(std::uint32_t(GetParam()));
  Fight(600);
  EXPECT_EQ(battle.frameCount(), 600);
}

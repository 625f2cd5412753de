#include <gmock/gmock.h>

#include "base/files.h"
#include "base/guard.h"
#include "base/json.h"
#include "base/log.h"
#include "base/random.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/weapon/weapon.h"
#include "bullet_world.h"

// One battle in which every kind of effect, buff, bullet, mover and muzzle is at work (every_kind.json), with a hero
// who walks, fires, dodges, reloads, casts and changes weapons meanwhile. It must come out the same in every build: the
// hash below was recorded once, and changes only with the rules of the game.
namespace {
constexpr std::uint64_t kRecordedHash = 17903608463131286367;

class EveryKind : public BulletWorld {
 protected:
  EveryKind()
      : BulletWorld({}, {{"spell", R"({"dataList":[{"id":101,"json":"Skill","attackRate":1000}]})"}}),
        log_([this](Log::Level level, std::string_view line) { Hear(level, line); }) {
    std::string faults;
    EXPECT_TRUE(ReadJson(ReadFile(std::string(TEST_DATA) + "/every_kind.json").value(), kinds_, &faults)) << faults;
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
        case 4: {
          const auto& [bullet, parameters] = of(Family("bullets"), turn);
          FireKind(With(Whole(parameters, ""), "bulletType", bullet));
          const auto& [mover, path] = of(Family("movers"), turn);
          FireKind(With({}, "moverCall", With(Whole(path, ""), "moverName", mover)));
          break;
        }
        case 5: {
          const auto& [mode, parameters] = of(Family("muzzles"), turn);
          JsonValue ability = Whole(JsonValue("@shot"), "");
          ability.Set("abilityShotMode", With(Whole(parameters, ""), "abilityShotMode_Mode", mode));
          StartEffect({"effectShot", JsonValue::Object{{"Structure", ability}}}, Fighter());
          break;
        }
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

// Whatever documents say, a battle goes on.
class OddKinds : public EveryKind, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(Seeds, OddKinds, testing::Values(1, 2, 3, 4, 5, 6, 49));
TEST_P(OddKinds, EndNoBattle) {
  odd_.emplace(std::uint32_t(GetParam()));
  Fight(600);
  EXPECT_EQ(battle.frameCount(), 600);
}

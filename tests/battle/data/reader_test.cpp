#include "battle/data/reader.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>

#include "battle/data/param_modify.h"
#include "battle/data/records.h"
#include "battle/data/unit_data.h"

namespace {
class Readers : public testing::Test {
 protected:
  template <class Record>
  Counted<typename Record::Reader> Read(std::string_view json, std::string_view subType = "") {
    Counted<typename Record::Reader> reader = new typename Record::Reader(*documents.ParseData<Record>(json));
    modifications.ModifyDatas(reader.get(), Keywords(subType));
    return reader;
  }

  Counted<ParamModifyUnitData> Modify(const FieldPath& field, int type, ParamModifyUnitData::Content content,
                                      std::string_view sub = "") {
    Counted<ParamModifyUnitData> m = new ParamModifyUnitData;
    m->modifyType = type;
    m->field = field;
    m->strSubkeyword = Keywords(sub);
    m->modifyObj = content;
    modifications.AddModifyUnitData(m);
    return m;
  }
  void Withdraw(Counted<ParamModifyUnitData> m) {
    m->isWithdrawn = true;
    modifications.AddModifyUnitData(m);
  }

  std::map<std::string, std::string, std::less<>> texts;
  UnitDataObjMgr documents{[this](std::string_view path) -> std::optional<std::string_view> {
    const auto found = texts.find(path);
    return found == texts.end() ? std::nullopt : std::optional<std::string_view>(found->second);
  }};
  ParamModifyMgr modifications;
};

TEST_F(Readers, DocumentsAreReadOnceAndResolveTheirKinds) {
  texts["Hit"] = R"({"effectType":"effectDamage","effectDamage_Call":{"effectDamage_Rate":500},"unknown":[1,{}]})";
  texts["Bad"] = R"({"effectType":)";
  const auto* hit = documents.GetUnitDataInstance<EffectUnitData>("Hit");
  ASSERT_TRUE(hit);
  EXPECT_EQ(hit->kind, EffectKind::effectDamage);
  EXPECT_EQ(hit->effectDamage_Call->effectDamage_Rate, 500);
  EXPECT_EQ(hit->effectDamage_Call->effectDamage_WarningEffect, 1);
  EXPECT_EQ(documents.GetUnitDataInstance<EffectUnitData>("Hit"), hit);
  // The same path as another kind is another record.
  EXPECT_NE(static_cast<const void*>(documents.GetUnitDataInstance<BulletUnitData>("Hit")), hit);
  EXPECT_FALSE(documents.GetUnitDataInstance<EffectUnitData>("Bad"));
  EXPECT_FALSE(documents.GetUnitDataInstance<EffectUnitData>("Missing"));
}

TEST_F(Readers, FramesKeepShortTimesAsTheirFieldSays) {
  EXPECT_EQ(Read<WeaponUnitData>(R"({"weaponShotInterval":1})")->weaponShotInterval(), 0);
  EXPECT_EQ(Read<WeaponUnitData>(R"({"weaponShotInterval":-3})")->weaponShotInterval(), -1);
  const auto animator = Read<WeaponUnitData>(R"({"weaponAnimator":{"weaponAnimator_TotalFrame":1}})");
  EXPECT_EQ(animator->weaponAnimator()->weaponAnimator_TotalFrame(), 1);
  const auto reload = Read<WeaponUnitData>(R"({"weaponReloadTime":60})");
  EXPECT_EQ(reload->weaponReloadTime(100), 30);
  EXPECT_EQ(reload->weaponReloadTime(20), 20);
  modifications.AddModifyData({.field = {"weapon", "weaponReloadTime"}, .modifyRateDivision = 1000});
  EXPECT_EQ(reload->weaponReloadTime(100), 15);
  modifications.AddModifyData({.field = {"weapon", "weaponReloadTime"}, .modifyRateDivision = -2000});
  EXPECT_EQ(reload->weaponReloadTime(100), 1);
}

TEST_F(Readers, ValueModificationsFollowTheirFormula) {
  const struct {
    int stored;
    ParamModifyData change;
    int expected;
  } cases[] = {
      {1000, {.modifyRate = -100}, 900},
      {1000, {.modifyLimit = 50, .modifyRate = -100}, 900},
      {5, {.modifyRate = -100}, 5},
      {5, {.modifyLimit = 1, .modifyRate = -100}, 4},
      {5, {.modifyLimit = 1, .modifyRate = 100}, 6},
      {0, {.modifyDRate = 200}, 200},
      {100, {.modifyRateInside = 500}, 100},
      {100, {.modifyValueInside = 10, .modifyRate = 100}, 121},
      {100, {.modifyValueInside = 10, .modifyRateInside = 500, .modifyRate = 100}, 126},
      {100, {.modifyValue = 7, .modifyDamageRateInside = 300, .modifyLimit = 20, .modifyDRate = -100}, -36},
  };
  for (auto [stored, change, expected] : cases) {
    change.field = {"bullet", "bulletSpeed"};
    ParamModifyMgr own;
    Counted<BulletUnitDataReader> early = new BulletUnitDataReader(
        *documents.ParseData<BulletUnitData>("{\"bulletSpeed\":" + std::to_string(stored) + "}"));
    Counted<BulletUnitDataReader> late = new BulletUnitDataReader(early->Record());
    own.ModifyDatas(early.get(), {});
    own.AddModifyData(change);
    own.ModifyDatas(late.get(), {});
    EXPECT_EQ(early->bulletSpeed(), expected) << stored;
    EXPECT_EQ(late->bulletSpeed(), expected) << stored;
    // What was there before is there again when they end, in whatever order.
    const ParamModifyData other = {.field = {"bullet", "bulletSpeed"}, .modifyRate = 333};
    own.AddModifyData(other);
    own.RemoveModifyData(change);
    own.RemoveModifyData(other);
    EXPECT_EQ(early->bulletSpeed(), stored);
    EXPECT_EQ(late->bulletSpeed(), stored);
  }
}

TEST_F(Readers, ModificationsReachNestedFieldsOfMatchingReadersOnly) {
  const std::string_view json = R"({"bulletKeyword":"ice","bulletDestroy":{"bulletDestroy_Distance":8000}})";
  const auto gun = Read<BulletUnitData>(json, "Gun,Rifle"), bow = Read<BulletUnitData>(json, "Bow"),
             skill = Read<BulletUnitData>(json);
  ParamModifyData change{.field = {"bullet", "bulletDestroy|bulletDestroy_Distance"},
                         .strKeyword = Keywords("fire,ice"),
                         .strSubType = Keywords("Rifle,Cannon"),
                         .modifyValue = 500};
  modifications.AddModifyData(change);
  EXPECT_EQ(gun->bulletDestroy()->bulletDestroy_Distance(), 8500);
  EXPECT_EQ(bow->bulletDestroy()->bulletDestroy_Distance(), 8000);
  EXPECT_EQ(skill->bulletDestroy()->bulletDestroy_Distance(), 8000);
  modifications.RemoveModifyData(change);
  EXPECT_EQ(gun->bulletDestroy()->bulletDestroy_Distance(), 8000);
  // Every bullet can be given penetration, also one without the block.
  modifications.AddModifyData({.field = {"bullet", "bulletPenetration|bulletPenetration_Times"}, .modifyValue = 2});
  EXPECT_EQ(bow->bulletPenetration()->bulletPenetration_Times(), 2);
}

TEST_F(Readers, RecordModificationsEditListsAndTexts) {
  const auto ability = Read<AbilityData>(R"({"abilityEffectCall_Path":"A",
      "abilityEffectCall_Array":[{"effectKeyword":"x"},{"effectKeyword":"y"},{"effectKeyword":"x"}]})");
  const auto* extra = documents.ParseData<EffectUnitData>(R"({"effectKeyword":"new"})");
  const auto keywords = [&] {
    std::string all;
    for (const EffectUnitData* effect : ability->effects().list) all += effect->effectKeyword.Text();
    return all;
  };
  const auto modify = [&](int type, std::string_view name, ParamModifyUnitData::Content content,
                          std::string_view sub = "") {
    return Modify({"ability", name}, type, content, sub);
  };
  const ParamModifyUnitData::Single record{extra};

  const auto path = modify(ParamModifyUnitData::kAdd, "abilityEffectCall_Path", "B");
  EXPECT_THAT(ability->effects().documents->texts, testing::ElementsAre("A", "B"));
  Withdraw(path);
  EXPECT_THAT(ability->effects().documents->texts, testing::ElementsAre("A"));

  const auto added = modify(ParamModifyUnitData::kAdd, "abilityEffectCall", record);
  EXPECT_EQ(keywords(), "xyxnew");
  Withdraw(added);
  const auto replaced = modify(ParamModifyUnitData::kReplace, "abilityEffectCall_Array", record, "x");
  EXPECT_EQ(keywords(), "ynewnew");
  Withdraw(replaced);
  const auto removed = modify(ParamModifyUnitData::kRemove, "abilityEffectCall_Array", {}, "y");
  EXPECT_EQ(keywords(), "xx");
  Withdraw(removed);
  EXPECT_EQ(keywords(), "xyx");
}

TEST_F(Readers, TextsThatBuffsEditMeanWhatTheLastOneSays) {
  const auto buff = Read<BehaviourData>(R"({"behaviourMoveListener_Call":{
      "behaviourMoveListener_Type":"behaviourMoveListener_Type_True"},
      "behaviourFatal_Call":{"behaviourFatal_Effect_Path":"A,B"}})");
  const FieldPath type{"behaviour", "behaviourMoveListener_Call|behaviourMoveListener_Type"};
  const auto isForMoving = [&] { return buff->behaviourMoveListener_Call()->behaviourMoveListener_Type(); };
  EXPECT_TRUE(isForMoving());
  const auto replaced = Modify(type, ParamModifyUnitData::kReplace, "behaviourMoveListener_Type_False");
  EXPECT_FALSE(isForMoving());
  Withdraw(Modify(type, ParamModifyUnitData::kReplace, "behaviourMoveListener_Type_False"));
  EXPECT_FALSE(isForMoving()) << "the first buff is still there";
  Withdraw(replaced);
  EXPECT_TRUE(isForMoving());
  Modify(type, ParamModifyUnitData::kRemove, {});
  EXPECT_FALSE(isForMoving());

  // Some fields join their paths with another character than most.
  Modify({"behaviour", "behaviourFatal_Call|behaviourFatal_Effect_Path"}, ParamModifyUnitData::kAdd, "C");
  EXPECT_THAT(buff->behaviourFatal_Call()->effects().documents->texts, testing::ElementsAre("A", "B", "C"));
}

TEST_F(Readers, AllThatWasNamedIsVisitedThoughAVisitEditsTheNames) {
  texts["First"] = R"({"effectKeyword":"a"})";
  texts["Second"] = R"({"effectKeyword":"b"})";
  const auto ability = Read<AbilityData>(R"({"abilityEffectCall_Path":"First||Missing|Second"})");
  std::string visited;
  documents.ForEach(ability->effects(), [&](const EffectUnitData& effect) {
    visited += effect.effectKeyword.Text();
    Modify({"ability", "abilityEffectCall_Path"}, ParamModifyUnitData::kRemove, {});
  });
  EXPECT_EQ(visited, "ab");
  EXPECT_TRUE(ability->effects().documents->texts.empty());
}
}  // namespace

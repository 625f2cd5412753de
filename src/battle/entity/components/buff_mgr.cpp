#include "battle/entity/components/buff_mgr.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/data/unit_data.h"

namespace {
// The class of immunity by which an entity may refuse the buff, if there is one.
std::optional<ResistanceStateType> ImmunityAgainst(const BehaviourData& record) {
  if (const auto* state = record.behaviourFlagCarrier_Call) {
    if (state->behaviourFlagCarrier_Type == BehaviourFlagType::behaviourFlagCarrier_Type_Control)
      return ResistanceStateType::Control;
    if (state->behaviourFlagCarrier_Type == BehaviourFlagType::behaviourFlagCarrier_Type_Frozen)
      return ResistanceStateType::Frozen;
    return {};
  }
  const auto* change = record.behaviourAttributeModify_Call;
  const auto* entry = change ? change->behaviourAttributeModify_Type : nullptr;
  const bool isSlower =
      entry && entry->behaviourAttributeModify_Type_AtrType == AttrType::AT_SPEED &&
      (entry->behaviourAttributeModify_Type_AddValue < 0 || entry->behaviourAttributeModify_Type_AddRate < 0);
  return isSlower ? std::optional(ResistanceStateType::SlowDown) : std::nullopt;
}
}  // namespace

BuffMgr::BuffMgr(IEntity& owner) : owner_(owner) {}
BuffMgr::~BuffMgr() = default;

// ----- Adding -----

int BuffMgr::SetupBuffWithData(IEntity* sender, const BehaviourData& record, ILogicBase* logic) {
  if (const auto state = ImmunityAgainst(record); state && IsImmuneState(*state)) return -1;
  NewBuffAddMsg message{&owner_, &record, -1, true};
  if (BaseBehaviour* held = FindStackable(record)) {
    message.isReset = AddStackTimes(*held, StacksOf(record, logic));
    if (!held->IsEnd()) message.uid = held->uid();
  } else {
    auto buff = MakeBuff(owner_.battle, record.kind);
    buff->InitWithData(owner_, sender, record, logic);
    message.uid = buff->uid();
    buffs_.push_back(std::move(buff));
  }
  owner_.battle.bus.Send(message);
  return message.uid;
}

int BuffMgr::StacksOf(const BehaviourData& record, ILogicBase* logic) {
  if (record.behaviourStackNumber != 0 || record.behaviourStackNumber_Excel.name.empty() || !logic) {
    return record.behaviourStackNumber;
  }
  const FieldValue value = logic->GetConfigRow().GetConfigData(record.behaviourStackNumber_Excel);
  const auto* number = std::get_if<std::int64_t>(&value);
  return number ? int(*number) : 0;
}

BaseBehaviour* BuffMgr::FindStackable(const BehaviourData& record) const {
  BaseBehaviour* held = record.behaviourName.empty() ? nullptr : GetBuffByName(record.behaviourName, record.kind);
  return held && held->GetTotalStackTimes() > 0 ? held : nullptr;
}

// A full buff only begins its time again. Answers whether the count was set.
bool BuffMgr::AddStackTimes(BaseBehaviour& buff, int times) {
  const bool isSet = times < 0 || buff.stackTimes() < buff.GetTotalStackTimes();
  if (isSet) {
    const int more = times < 0 ? 0 : buff.curUnitData().stacksAdded();
    const int stacks = buff.stackTimes() + times + more;
    if (stacks < 1) {
      buff.Finish();
      return false;
    }
    buff.SetStackTimes(stacks);
  }
  buff.Reset(true);
  return isSet;
}

// ----- Steps and removal -----

// A step, an end or a disposal may give and remove buffs here, and may kill the owner, which empties the list: it is
// walked by index, and what leaves it is deleted when the frame is over.

void BuffMgr::Update() {
  Drop([](const BaseBehaviour& buff) { return buff.IsEnd(); });
  for (std::size_t i = 0; i < buffs_.size(); ++i) buffs_[i]->Update();
}

template <class Match>
void BuffMgr::Drop(Match match) {
  List<std::unique_ptr<BaseBehaviour>> dropped;
  for (auto& buff : buffs_) {
    if (match(*buff)) dropped.push_back(std::move(buff));
  }
  if (dropped.empty()) return;
  std::erase(buffs_, nullptr);
  for (auto& buff : dropped) {
    buff->Dispose();
    owner_.battle.Bury(std::move(buff));
  }
}

// Those that are given meanwhile are left out.
template <class Visit>
void BuffMgr::ForEachLive(Visit visit) const {
  for (std::size_t i = 0, count = buffs_.size(); i < std::min(count, buffs_.size()); ++i) {
    if (!buffs_[i]->IsEnd()) visit(*buffs_[i]);
  }
}

template <class Match>
void BuffMgr::End(Match match) {
  ForEachLive([&](BaseBehaviour& buff) {
    if (match(buff)) buff.Finish();
  });
}

void BuffMgr::RemoveBuffByUids(std::span<const int> uids) {
  End([&](const BaseBehaviour& buff) { return std::find(uids.begin(), uids.end(), buff.uid()) != uids.end(); });
}

namespace {
bool IsNamed(const BaseBehaviour& buff, const Keywords& keyword, const Keywords& name) {
  return buff.GetName() == name && (keyword.empty() || buff.GetKeyword() == keyword);
}

bool IsModifier(BehaviourKind kind) {
  return kind == BehaviourKind::behaviourAttributeModify || kind == BehaviourKind::behaviourParamModify ||
         kind == BehaviourKind::behaviourPartModify;
}
}  // namespace

void BuffMgr::RemoveByKeyword(const Keywords& keyword, const Keywords& name) {
  End([&](const BaseBehaviour& buff) { return IsNamed(buff, keyword, name); });
}

void BuffMgr::RemoveStackTimesByKeyword(const Keywords& keyword, const Keywords& name, int times) {
  ForEachLive([&](BaseBehaviour& buff) {
    if (!IsNamed(buff, keyword, name)) return;
    const int stacks = buff.stackTimes() - times;
    if (stacks < 1) buff.SetStackTimes(0);  // those who follow the count hear of it
    buff.ResetStackTimes(stacks);
  });
}

void BuffMgr::RemoveInBattleBuffs(const ILogicBase& logic, bool isSwitchWeapon) {
  End([&](const BaseBehaviour& buff) { return buff.srcLogic() == &logic && (!isSwitchWeapon || buff.IsSwitchEnd()); });
}

void BuffMgr::RemoveServantBuffs(bool checkSwitch) {
  End([&](const BaseBehaviour& buff) { return buff.isServantSign() && (!checkSwitch || buff.IsSwitchEnd()); });
}

void BuffMgr::RemoveFromSourceId(int spellId, bool checkWeapon, bool checkSoul) {
  End([&](const BaseBehaviour& buff) {
    return buff.srcLogicId() == spellId && (!checkWeapon || buff.IsSwitchEnd()) &&
           (!checkSoul || buff.IsSoulDisappear());
  });
}

void BuffMgr::RemoveFromSrcUid(int logicUid, bool checkWeapon) {
  End([&](const BaseBehaviour& buff) {
    return buff.srcLogicUid() == logicUid && (!checkWeapon || buff.IsSwitchEnd());
  });
}

// What has answered the death stays, so that the hit that brought it finds it there and doesn't give it anew.
void BuffMgr::Dispose(bool isDispose) {
  Drop([&](const BaseBehaviour& buff) {
    return isDispose || !(IsModifier(buff.kind()) || buff.kind() == BehaviourKind::behaviourDeadListener);
  });
}

// ----- Finding -----

template <class Match>
BaseBehaviour* BuffMgr::Find(Match match) const {
  const auto found =
      std::find_if(buffs_.begin(), buffs_.end(), [&](const auto& buff) { return !buff->IsEnd() && match(*buff); });
  return found == buffs_.end() ? nullptr : found->get();
}

BaseBehaviour* BuffMgr::GetBuffByUid(int uid) const {
  return Find([&](const BaseBehaviour& buff) { return buff.uid() == uid; });
}

BaseBehaviour* BuffMgr::GetBuffByName(const Keywords& name, BehaviourKind type) const {
  return Find([&](const BaseBehaviour& buff) { return buff.kind() == type && buff.GetName() == name; });
}

BaseBehaviour* BuffMgr::GetBuffByKeyword(const Keywords& keyword) const {
  return Find([&](const BaseBehaviour& buff) { return buff.GetKeyword() == keyword; });
}

void BuffMgr::GetBuffsByType(BehaviourKind type, List<BaseBehaviour*>& found) const {
  ForEachLive([&](BaseBehaviour& buff) {
    if (buff.kind() == type) found.push_back(&buff);
  });
}

bool BuffMgr::HasBuffType(BehaviourKind type) const {
  return Find([&](const BaseBehaviour& buff) { return buff.kind() == type; });
}

bool BuffMgr::HasFunctionType(ResistanceStateType state) const {
  return Find([&](const BaseBehaviour& buff) { return ImmunityAgainst(buff.curUnitData().Record()) == state; });
}

// ----- What all buffs together answer -----

// Immunity lasts until the ended buff leaves.
bool BuffMgr::IsImmuneState(ResistanceStateType state) {
  return std::any_of(buffs_.begin(), buffs_.end(), [&](const auto& buff) { return buff->IsImmuneState(state); });
}
bool BuffMgr::IsDamageImmune(const DamageTypeData& damage) {
  return std::any_of(buffs_.begin(), buffs_.end(), [&](const auto& buff) { return buff->HasDamageImmune(damage); });
}

template <class Ask>
std::int64_t BuffMgr::Sum(Ask ask) const {
  std::int64_t sum = 0;
  ForEachLive([&](BaseBehaviour& buff) { sum += ask(buff); });
  return sum;
}

std::int64_t BuffMgr::ConvertDmg(std::int64_t damage, IEntity& target, const BuffFilterDmgTypeData& type) {
  const auto more = Sum([&](BaseBehaviour& buff) { return buff.ConvertDmg(damage, target, type); });
  return std::max<std::int64_t>(damage + more, 0);
}
std::int64_t BuffMgr::FilterDmg(std::int64_t damage, IEntity& attacker, const BuffFilterDmgTypeData& type) {
  const auto more = Sum([&](BaseBehaviour& buff) { return buff.FilterDmg(damage, attacker, type); });
  return std::max<std::int64_t>(damage + more, 0);
}
std::int64_t BuffMgr::HealthToKeep() {
  return Sum([](BaseBehaviour& buff) { return buff.HealthToKeep(); });
}
std::int64_t BuffMgr::GetShieldIncDmDatas(const DamageTypeData& damage, int element) {
  return Sum([&](BaseBehaviour& buff) { return buff.GetShieldIncDmgData(damage, element); });
}
std::int64_t BuffMgr::ConvertAfterDmgData(const DamageTypeData& damage, int element) {
  return Sum([&](BaseBehaviour& buff) { return buff.GetAfterDmgData(damage, element); });
}
std::int64_t BuffMgr::GetDamageExtraDmgData(std::int64_t damage, const Keywords& keyword, bool needWeaponDmg) {
  return Sum([&](BaseBehaviour& buff) { return buff.GetDamageExtraDmgData(damage, keyword, needWeaponDmg); });
}

Fixed BuffMgr::GetAngleBundle() const {
  Fixed sum = 0;
  ForEachLive([&](const BaseBehaviour& buff) { sum += buff.GetExtraValue(); });
  return sum;
}

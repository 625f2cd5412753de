/*
 * Two buffs that give other buffs to entities and keep them in a Grants, so that TakeBack can
 * withdraw them. The first searches for targets at intervals and replaces all it has given by a
 * fresh round for those within range. The second follows one buff on its own owner through
 * messages: it gives once per stack, then matches the stack counts and lowers them when the
 * watched buff ends.
 */
#include <algorithm>

#include "base/integer.h"
#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/entity/components/buff_mgr.h"
#include "config/cells.h"

namespace {
// "behaviourAura": effects and buffs for all within a range, renewed now and then. The range may grow.
class AuraBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourAura_Call(); }

  void SetupParams() override { SetupSearch(Call().behaviourAura_Target()); }
  void Begin() override {
    SetupArtEffect(Call().behaviourAura_ArtEffect());
    const FoundPosition found = SearchPosition(Call().behaviourAura_Position(), {*owner_, owner_, logic_});
    // Set only for a position that was found and doesn't follow; otherwise FindInRange measures
    // from wherever the owner is at that moment.
    if (found.type != SearchPositionType::None && found.follow != SearchFollowType::Follow) place_ = found.position;
  }
  bool IsBuffEnd() const override { return HasLasted(Call().behaviourAura_Time()); }
  void Frame() override {
    if (!IsTime(Call().behaviourAura_Interval_Time())) return;
    // Taken back before the new round, so those who have left the range lose what they had, and
    // those who stay don't hold it twice.
    grants_.TakeBack();
    Give(FindInRange());
    Stamp();
  }
  void TakeBack() override { grants_.TakeBack(); }

  List<Counted<IEntity>> FindInRange() const {
    List<Counted<IEntity>> found = FindTargets();
    // A range below 1 means no limit by distance, whatever the growth.
    if (Call().behaviourAura_Range() < 1) return found;
    const Vec2 center = place_.value_or(owner_->GetPosition());
    const std::int64_t range = Range();
    std::erase_if(
        found, [&](const auto& entity) { return (entity->GetPosition() - center).Magnitude() * 1000 > Fixed(range); });
    return found;
  }
  // In thousandths. It goes on growing after it has reached the final one.
  std::int64_t Range() const {
    const std::int64_t range = Call().behaviourAura_Range();
    if (Call().behaviourAura_DiffusionParam().empty()) return range;
    const auto [finalRange, time] = CellFields<int, 2>(Call().behaviourAura_DiffusionParam());
    // Linear in the frames since the start: from 2000 to 5000 over 60 frames it is 2000 + 20 *
    // 3000 / 60 = 3000 after 20 frames, and 6000 after 80.
    return range +
           Div((Now() - startTime()) * (finalRange - range), std::int64_t(time) * kFramesPerSecond / kThirtieths);
  }

  void Give(const List<Counted<IEntity>>& targets) {
    const auto& call = Call();
    for (const auto& part : call.buffs().Parts()) {
      for (IEntity* target : targets) grants_.Give(*target, owner_, logic_, part);
    }
    for (const auto& part : call.effects().Parts()) {
      for (IEntity* target : targets) grants_.Start(*target, owner_, logic_, part);
    }
  }

  std::optional<Vec2> place_;  // where it stays, if it doesn't follow its owner
  Grants grants_;
};

// "behaviourBuffAccumulate": gives its owner buffs for each stack of another buff there, and keeps their stacks in
// step.
class AccumulateBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  Keywords Keyword() const { return data_->behaviourBuffAccumulate_Call()->behaviourBuffAccumulate_Keyword(); }

  void SetupParams() override {
    Listen(&AccumulateBuff::OnNewBuffAddMsg);
    Listen(&AccumulateBuff::OnBuffStackTimesChangeMsg);
    Listen(&AccumulateBuff::OnBuffEndMsg);
  }
  void Begin() override {
    // The watched buff may have been there before this one, with stacks whose messages it never
    // heard.
    if (const BaseBehaviour* watched = owner_->buffMgr->GetBuffByKeyword(Keyword())) Give(watched->stackTimes());
  }
  void TakeBack() override { grants_.TakeBack(); }

  void OnNewBuffAddMsg(const NewBuffAddMsg& message) {
    if (message.entity == owner_ && message.isReset && message.record->behaviourKeyword == Keyword()) Give(1);
  }
  void Give(int times) {
    const auto& call = *data_->behaviourBuffAccumulate_Call();
    Answer([&] { Repeat(times, [&] { grants_.Give(*owner_, owner_, logic_, call.buffs()); }); });
  }

  bool IsWatched(const BaseBehaviour& buff, const IEntity* owner) const {
    return &buff != this && owner == owner_ && buff.GetKeyword() == Keyword();
  }
  void OnBuffStackTimesChangeMsg(const BuffStackTimesChangeMsg& message) {
    if (!IsWatched(*message.buff, message.owner)) return;
    const int stacks = message.buff->stackTimes();
    // Only where it changes something: given buffs may be watched too, and would answer each other for ever.
    grants_.ForEachBuff([stacks](BaseBehaviour& given) {
      // Compared with what the given buff can hold: at 5 watched stacks, one with a total of 3
      // counts as in step at 3.
      if (given.stackTimes() != std::min(stacks, given.GetTotalStackTimes())) given.ResetStackTimes(stacks);
    });
  }
  void OnBuffEndMsg(const BuffEndMsg& message) {
    if (!IsWatched(*message.buff, message.owner)) return;
    const int stacks = message.buff->stackTimes();
    // Takes off only the stacks that ended: 5 given with 2 ended leaves 3.
    grants_.ForEachBuff([stacks](BaseBehaviour& given) { given.ResetStackTimes(given.stackTimes() - stacks); });
  }

  Grants grants_;
};
}  // namespace

BUFF_KIND(AuraBuff)
BUFF_KIND(AccumulateBuff)

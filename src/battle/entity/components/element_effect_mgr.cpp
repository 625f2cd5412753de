/*
 * Collects elemental energy on a monster, one entry per attacking element, and fires a reaction
 * when an entry reaches its limit. A hit looks up the reaction for the pair of elements, adds its
 * gain and either reports the new value or also starts the reaction's effects and sends a message.
 * Update lets energy decay once hits of that element have stopped for a while.
 */
#include "battle/entity/components/element_effect_mgr.h"

#include <algorithm>

#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/data/effect_param.h"
#include "battle/data/logic_base.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "config/cells.h"
#include "config/tables/battleelement.h"
#include "config/tables/item.h"

namespace {
const BattleelementData* FindReaction(int attackElement, int hitElement) {
  // The first row for the pair wins; a pair without a row gives null, and the hit then builds up
  // nothing.
  for (const auto& row : GetConfigDic<BattleelementData>()) {
    if (row.attackElement == attackElement && row.hitElement == hitElement) return &row;
  }
  return nullptr;
}
}  // namespace

void ElementEffectMgr::AddElementEffectEnergy(IEntity& attacker, int element, const ItemData& weapon, int star,
                                              ILogicBase& logic, Vec2 hitPos) {
  const int ownElement = owner_.GetElementType();
  // A monster whose element is 0 takes part in no reaction, so the table is not searched.
  const BattleelementData* reaction = ownElement == 0 ? nullptr : FindReaction(element, ownElement);
  if (!reaction) return;
  ElementReactionData& data = DataOf(element, reaction->upperLimit);
  data.curEnergy += GetGain(attacker, weapon, star);
  data.lastAtkFrame = owner_.battle.frameCount();
  const bool reacts = data.curEnergy >= reaction->upperLimit;
  // Energy above the limit is lost: 90 plus 25 with a limit of 100 leaves 0, not 15. The reset
  // comes before the effects start, so hits they cause count from zero.
  if (reacts) data.curEnergy = 0;
  // The last use of data: the effects below may add an entry and so invalidate the reference.
  Tell(data, reaction->upperLimit);
  if (!reacts) return;
  TriggerEffects(*reaction, attacker, logic, hitPos);
  owner_.battle.bus.Send(ElementEffectTriggerMsg{.entity = &attacker, .target = &owner_, .logic = &logic});
}

// Finds the element's entry or appends one, which keeps the limit it was created with for decay
// and display. The reference holds until the next entry is appended.
ElementEffectMgr::ElementReactionData& ElementEffectMgr::DataOf(int element, int maxEnergy) {
  for (auto& data : reactions_) {
    if (data.dmgType == element) return data;
  }
  reactions_.push_back({.dmgType = element, .maxEnergy = maxEnergy});
  return reactions_.back();
}

// Works out the energy of one hit from the weapon, its star and the hero's rate, then scales it by
// the attacker's speed-up less the monster's slow-down. An attacker that is no avatar brings no
// speed-up, and one that is no hero passes a rate of 0.
int ElementEffectMgr::GetGain(IEntity& attacker, const ItemData& weapon, int star) const {
  const auto& args = *owner_.battle.argHelper;
  const Avatar* avatar = attacker.AsAvatar();
  const Hero* hero = avatar ? avatar->AsHero() : nullptr;
  const std::int64_t faster = avatar ? avatar->attrMgr->GetAttrValue(AttrType::AT_ELEMENT_SPEED_INC) : 0;
  const std::int64_t slower = owner_.attrMgr->GetAttrValue(AttrType::AT_ELEMENT_SPEED_DEC);
  const std::int64_t energy = EnergyOfHit(weapon.elementEnergy, star, hero ? hero->GetElementEnergyRate() : 0,
                                          args.shootingElementEnergyPer, args.shootingElementFramePer);
  // Energy 40 with 300 faster and 100 slower gives 48. The floor of 1 means even a fully slowed
  // hit makes progress.
  return int(std::max<std::int64_t>(energy * (1000 + faster - slower) / 1000, 1));
}

void ElementEffectMgr::TriggerEffects(const BattleelementData& reaction, IEntity& attacker, ILogicBase& logic,
                                      Vec2 hitPos) {
  // A reaction without effects shows no text either.
  if (reaction.elementEffect.empty()) return;
  EffectOtherParam params;
  params.hitPos = hitPos;
  params.elementReactionType = reaction.id;
  // The cell may list several effects; each starts with the same hit position and reaction id.
  for (const std::string_view path : CellList<std::string_view>(reaction.elementEffect)) {
    owner_.effectMgr->SetupEffect(&attacker, path, &logic, &params);
  }
  if (!reaction.artFont.empty()) owner_.battle.Show(TextShown{reaction.artFont, hitPos});
}

void ElementEffectMgr::Update() {
  const auto& args = *owner_.battle.argHelper;
  for (auto& data : reactions_) {
    // Each new hit restarts the wait, as it renews lastAtkFrame.
    if (data.curEnergy < 1 || owner_.battle.frameCount() - data.lastAtkFrame < args.elementReactionDecayTime) continue;
    // The speed is in thousandths of the maximum per frame. With a maximum of 100 and a speed of
    // 25, tmpEnergy gains 2500: 2 points go now and 500 carries over.
    data.tmpEnergy += data.maxEnergy * args.elementReactionDecaySpeed;
    // Less than a whole point changes nothing visible, so it is kept and not reported.
    if (data.tmpEnergy < 1000) continue;
    data.curEnergy -= data.tmpEnergy / 1000;
    data.tmpEnergy %= 1000;
    // At the bottom the remainder is dropped too, so the next build-up starts without old decay.
    if (data.curEnergy < 0) data.curEnergy = data.tmpEnergy = 0;
    Tell(data, data.maxEnergy);
  }
}

void ElementEffectMgr::Tell(const ElementReactionData& data, int maximum) const {
  owner_.battle.Show(ValueChanged{.entityId = owner_.entityId,
                                  .value = ValueChanged::Value::kElement,
                                  .current = data.curEnergy,
                                  .maximum = maximum,
                                  .id = data.dmgType});
}

std::pair<int, int> ElementEffectMgr::LastReaction() const {
  // On equal frames the entry added first wins; an empty list gives end, which is tested before
  // any access.
  const auto last = std::ranges::max_element(reactions_, {}, &ElementReactionData::lastAtkFrame);
  if (last == reactions_.end() || last->maxEnergy <= 0 || last->curEnergy <= 0) return {};
  // An energy of 30 with a maximum of 120 answers 250.
  return {last->dmgType, last->curEnergy * 1000 / last->maxEnergy};
}

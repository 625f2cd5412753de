#pragma once
#include "battle/effect/base_effect.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "bullet_world.h"

// Starts effects as a test writes them down. All come from the hero and his weapon, whose every hit takes 10.
class EffectWorld : public BulletWorld {
 protected:
  using BulletWorld::BulletWorld;

  BaseEffect* Start(IEntity& host, std::string_view json, const EffectOtherParam* params = nullptr,
                    IEntity* sender = nullptr) {
    const int uid =
        host.effectMgr->SetupEffectWithData(sender ? sender : &hero, Read<EffectUnitData>(json), weapon, params);
    return host.effectMgr->GetEffectByUid(uid);
  }
  // An effect record of a kind with its parameters. In the JSON of these tests ' stands for ".
  static std::string Effect(std::string_view kind, std::string_view call, std::string_view rest = "") {
    std::string json = Format("{'effectType':'effect{0}','effect{0}_Call':{{1}}{2}}", kind, call, rest);
    std::replace(json.begin(), json.end(), '\'', '"');
    return json;
  }
  static std::string Damage(std::string_view occurrence, std::string_view rest = "") {
    return Effect("Damage",
                  Format("'effectDamage_OccurrenceType':'effectDamage_OccurrenceType_{0}'{1}", occurrence, rest));
  }
  static std::string Targets(std::string_view faction, std::string_view type = "Character") {
    return Effect("SearchTarget", Format("'effectSearchTarget_Type':'effectSearchTarget_Type_{0}',"
                                         "'effectSearchTarget_Faction':'effectSearchTarget_Faction_{1}'",
                                         type, faction));
  }
  static int Hp(const Avatar& avatar) { return int(avatar.healthMgr->curAvatarHp()); }
};

#pragma once
#include "battle/buff/base_behaviour.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/weapon/weapon.h"
#include "spell_world.h"

// Puts buffs on entities as a test writes them down, all from the hero and his weapon. What listeners start is a
// "Ding": it is seen and does nothing.
class BuffWorld : public SpellWorld {
 protected:
  static inline const std::string kDing = Effect("ArtEffect", "'effectArtEffect_Prefab':'Ding'");

  // A buff record of a kind with its parameters. Names and values that begin with _ stand behind the kind's own:
  // Buff("HitListener", "'_Type':'_Type_Crit'").
  static std::string Buff(std::string_view kind, std::string_view call, std::string_view rest = "") {
    std::string json = Format("{'behaviourType':'behaviour{0}'{1},'behaviour{0}_Call':{", kind, rest);
    for (std::size_t i = 0; i < call.size(); ++i) {
      json += call[i];
      if (call.substr(i).starts_with("'_")) json += Format("behaviour{0}", kind);
    }
    if (json.ends_with(',')) json.pop_back();
    std::replace(json.begin(), json.end(), '\'', '"');
    return json + "}}";
  }

  int PutOn(IEntity& entity, std::string_view json) {
    return entity.buffMgr->SetupBuffWithData(&hero, Read<BehaviourData>(json), weapon);
  }
  // A full one of 30 bullets, of an item of this world; nobody holds it.
  Counted<Weapon> MakeWeapon(int itemId) {
    assets.documents["Rifle"] = assets.documents["Pistol"] =
        R"({"weaponMagazineCapacity":30,"weaponAnimator":{},"weaponAbilityCall":{"abilityShotPoint":{},"abilityShotDirection":{}}})";
    EquipInfoData equip;
    equip.equipId = itemId;
    equip.equipLevel = 1;
    const Counted<Weapon> made = battle.Make<Weapon>(hero);
    made->Init(equip);
    return made;
  }
  int PutOnHero(std::string_view kind, std::string_view call, std::string_view rest = "") {
    return PutOn(hero, Buff(kind, call, rest));
  }
  static void End(IEntity& entity, int uid) { entity.buffMgr->RemoveBuffByUids({&uid, 1}); }

  // How many Dings were started since the last frame, on anybody or on one.
  int Dings(const IEntity* on = nullptr) const {
    int dings = 0;
    for (const BattleEvent& event : battle.Events()) {
      const auto* shown = std::get_if<EffectShown>(&event);
      dings += shown && shown->path == "Ding" && (!on || shown->entityId == on->entityId);
    }
    return dings;
  }
};

#pragma once
#include "battle/entity/components/spell_mgr.h"
#include "battle/skill/base_skill.h"
#include "effect_world.h"

// A hero with a rifle. Skills 31 and 32 take their time; only the first has the keyword "Fire". Books give them to the
// rifle, in this order.
class SpellWorld : public EffectWorld {
 protected:
  SpellWorld()
      : EffectWorld({}, {{"spell", R"({"dataList":[{"id":31,"json":"Strike"},{"id":32,"json":"Bolt"}]})"},
                         {"heroSpellGroup", R"({"dataList":[{"id":1,"groupId":1,"level":1,"spellId":31},
                             {"id":2,"groupId":2,"level":1,"spellId":32}]})"}}) {
    assets.documents["Strike"] =
        R"({"spellSubKeyword":"Ice,Fire","spellCd":300,"spellCastCD":300,"spellIsCd":"spellIsCd_True",
        "spellAnimator":{"spellAnimator_TotalFrame":20}})";
    assets.documents["Bolt"] =
        R"({"spellSubKeyword":"Storm","spellCd":300,"spellAnimator":{"spellAnimator_TotalFrame":20}})";
    assets.documents["Rifle"] =
        R"({"weaponMagazineCapacity":10,"weaponAnimator":{},"weaponAbilityCall":{"abilityShotPoint":{},"abilityShotDirection":{}}})";
  }

  Hero& AddReader() {
    Hero& armed = AddArmedHero(11);
    for (const int group : {1, 2}) {
      AvatarBookSkillData& book = armed.avatarData.avatarBookSkillDatas.emplace_back();
      book.level = book.weaponPos = 1;
      book.spellGroup = group;
    }
    for (const int id : {31, 32}) armed.spellMgr->AddSpellToList(id, false);
    return armed;
  }
};

#include <algorithm>

#include "battle/data/build/run_buffs.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "battle/flow/battle_logic.h"
#include "battle/weapon/weapon.h"
#include "config/tables/otherbuffbasic.h"
#include "config/tables/randombuffbasic.h"
#include "config/tables/survivebuffbasic.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "ui/framework/ui_config.h"
#include "ui/rogue/run_pop.h"
#include "ui/rogue/run_texts.h"

namespace {
// A buff of a run with what it does.
struct ShownBuff {
  int id = 0;
  std::string_view icon, name;
  std::string text;
  int level = 0, quality = 0;  // of blessings
  int stagesLeft = 0;          // of those that end
};

template <class Row>
void Add(std::vector<ShownBuff>& buffs, int id) {
  if (const auto row = GetConfigDic<Row>().Find(id)) {
    buffs.push_back(
        {id, row->icon, Utility::GetLangValueByLine(row->name), std::string(Utility::GetLangValueByLine(row->info))});
  }
}

// `weapon`: the item whose upgrades count; 0 for those of all.
std::vector<ShownBuff> BuffsOf(const BattleViewShowBuffData& held, int weapon) {
  const BattleData& battle = BattleManager::Instance().battle()->data;
  const bool isRogue = battle.battleType == BattleType::BT_ROGUE_PVE;
  std::vector<ShownBuff> buffs;
  for (const auto& buff : held.battleBuffDatas) {
    if (!isRogue) {
      Add<SurvivebuffbasicData>(buffs, buff.buffId);
      continue;
    }
    const std::size_t before = buffs.size();
    Add<RandombuffbasicData>(buffs, buff.buffId);
    if (buffs.size() == before) continue;
    buffs.back().text = BlessingText(buff.buffId, buff.buffQuality, buff.buffLevel);
    buffs.back().level = buff.buffLevel;
    buffs.back().quality = buff.buffQuality;
  }
  for (const auto& upgrades : held.battleWeaponBuffIds) {
    if (weapon > 0 && upgrades.weaponId != weapon) continue;
    for (const std::uint32_t id : upgrades.weaponBuffIds) {
      isRogue ? Add<OtherbuffbasicData>(buffs, int(id)) : Add<SurvivebuffbasicData>(buffs, int(id));
    }
  }
  for (const auto& buff : held.battleTimeBuffDatas) {
    constexpr int kForEver = 9999;
    const std::size_t before = buffs.size();
    if (buff.IsValid(battle.run.stageIndex)) Add<OtherbuffbasicData>(buffs, buff.buffId);
    if (buffs.size() == before || buff.keepStage == kForEver) continue;
    buffs.back().stagesLeft = buff.startStage + buff.keepStage + 1 - battle.run.stageIndex;
  }
  std::ranges::stable_sort(buffs, {}, &ShownBuff::id);
  return buffs;
}
}  // namespace

class RogueBuffPopItem final : public UiPart {
 public:
  static constexpr float kHeight = 136;

  Picture card{*this, "card", "Ui|card"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text level{*this, "level"};
  Text info{*this, "info"};

  void Show(const ShownBuff& buff) {
    icon.Set(GetApp().assets.LoadSprite(std::string(buff.icon)));
    name.Set(buff.name);
    name->color = buff.quality ? UiConfig::QualityColor(buff.quality + 1) : Kit::kBright;
    level.Set(buff.level        ? Format("Lv.{0}", buff.level)
              : buff.stagesLeft ? Format(Lang::BattlePve::StagesLeft.Get(), buff.stagesLeft)
                                : "");
    info.Set(buff.text);
  }
};
REGISTER_COMPONENT(RogueBuffPopItem);

namespace {
void ShowBuffs(RowList<RogueBuffPopItem>& list, std::vector<ShownBuff> buffs) {
  list.emptyText = Lang::BattlePve::NoBlessings.Get();
  const int count = int(buffs.size());
  list.Show(count, [buffs = std::move(buffs)](RogueBuffPopItem& row, int i) { row.Show(buffs[i]); });
}

const Weapon* WeaponIn(const Hero& hero, int slot) {
  for (const auto& [id, weapon] : hero.weaponMgr->GetWeaponDatas()) {
    if (weapon->GetEquipPos() == slot) return weapon;
  }
  return nullptr;
}

int ItemOf(const Weapon& weapon) { return weapon.infoData() ? weapon.infoData()->equipId : 0; }
}  // namespace

// All that the run has given to the hero, with the weapon in his hand.
class RogueBuffPopView final : public RunPop {
 public:
  Text title{*this, "title", Lang::BattlePve::OwnedBlessings};
  Button closeBtn{*this, "close", &RogueBuffPopView::HideView};
  RowList<RogueBuffPopItem> buffs{*this, "buffs", RogueBuffPopItem::kHeight};

  void BeginShow(const Args&) override {
    const Battle* battle = BattleManager::Instance().battle();
    const Hero* hero = BattleManager::Instance().GetPlayer();
    const Weapon* weapon = hero ? hero->weaponMgr->GetActiveWeapon() : nullptr;
    const bool isRun = battle && battle->battleLogic;
    ShowBuffs(buffs, isRun ? BuffsOf(battle->battleLogic->GetBattleViewShowBuffData(), weapon ? ItemOf(*weapon) : 0)
                           : std::vector<ShownBuff>());
  }
};
REGISTER_VIEW(RogueBuffPopView);

// The same for each of his weapons, to compare before a choice.
class RogueBuffHadPopView final : public RunPop {
 public:
  Text title{*this, "title", Lang::BattlePve::OwnedBlessings};
  Button closeBtn{*this, "close", &RogueBuffHadPopView::HideView};
  Text first{*this, "first", Lang::BattlePve::WeaponOneBlessings};
  RowList<RogueBuffPopItem> firstBuffs{*this, "firstBuffs", RogueBuffPopItem::kHeight};
  Text second{*this, "second", Lang::BattlePve::WeaponTwoBlessings};
  RowList<RogueBuffPopItem> secondBuffs{*this, "secondBuffs", RogueBuffPopItem::kHeight};

  void BeginShow(const Args&) override {
    const Battle* battle = BattleManager::Instance().battle();
    const Hero* hero = BattleManager::Instance().GetPlayer();
    const bool hasBoth = hero && WeaponIn(*hero, 1) && WeaponIn(*hero, 2);
    for (int slot = 1; slot <= 2; ++slot) {
      auto& list = slot == 1 ? firstBuffs : secondBuffs;
      const float side = !hasBoth ? 0.5f : slot == 1 ? 0.f : 1.f;  // one alone stands in the middle
      for (Object* part : {&(slot == 1 ? first : second).GetObject(), &list.GetObject()}) {
        part->area.anchorMin.x = part->area.anchorMax.x = part->area.pivot.x = side;
        part->area.position.x = (0.5f - side) * 92;
      }
      const Weapon* weapon = hero ? WeaponIn(*hero, slot) : nullptr;
      const bool isThere = weapon != nullptr;
      (slot == 1 ? first : second).Show(isThere);
      static_cast<Widget&>(list).Show(isThere);
      if (isThere) ShowBuffs(list, BuffsOf(battle->battleLogic->GetWeaponShowBuffData(slot), ItemOf(*weapon)));
    }
  }
};
REGISTER_VIEW(RogueBuffHadPopView);

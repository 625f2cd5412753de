#include <algorithm>

#include "battle/data/build/build_spells.h"
#include "config/cells.h"
#include "config/tables/equipexstareffect.h"
#include "config/tables/equipstartext.h"
#include "config/tables/spell.h"
#include "config/tables/suit.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/iteminfo.h"
#include "config/texts/smithy.h"
#include "core/common/screens/equipinfomainpopview.h"
#include "core/common/screens/equipinfopopview.h"
#include "core/common/screens/equipstarpopview.h"
#include "core/common/screens/equipsuitpopview.h"
#include "core/common/screens/equiptipview.h"
#include "core/common/screens/starupselectview.h"
#include "player/rules/equipment.h"
#include "player/user_info_manager.h"
#include "ui/equip/equip_lines.h"

// Pop-ups that tell more of a line in the details of a piece.

namespace {
std::string NameOf(std::string_view reference) { return std::string(Utility::GetLangValueByLine(reference)); }

// What a number of pieces gives, or would give.
EquipInfo TellBonus(const AttrSuitData& suit, std::string_view pieces, std::size_t bonus) {
  const bool isActive = suit.activeSpellIds[bonus] != 0;
  const auto spell = GetConfigDic<SpellData>().Find((isActive ? suit.activeSpellIds : suit.unActiveSpellIds)[bonus]);
  if (!spell) return {};
  EquipInfo line = TellSkill(*spell);
  line.name = Format(Lang::HeroInfo::SuitPieces.Get(), pieces) + "   " +
              (spell->groupId == 0 ? NameOf(spell->infoTextPath) : line.name);
  if (!isActive) line.color = Kit::kQuiet;
  return line;
}

std::vector<EquipInfo> TellBonuses(const AttrSuitData& suit) {
  std::vector<EquipInfo> lines;
  const auto row = GetConfigDic<SuitData>().Find(suit.suitId);
  if (!row) return lines;
  std::size_t bonus = 0;
  for (const std::string_view pieces : CellList<std::string_view, ','>(row->needNum)) {
    if (bonus == suit.activeSpellIds.size()) break;
    EquipInfo line = TellBonus(suit, pieces, bonus++);
    if (!line.name.empty()) lines.push_back(std::move(line));  // gear of this level has none for so few pieces
  }
  return lines;
}

// The pieces of a set. Of those that can stand for each other, the one that is worn, or the first.
std::vector<EquipInfo> TellPieces(const AttrSuitData& suit) {
  std::vector<EquipInfo> lines;
  const auto row = GetConfigDic<SuitData>().Find(suit.suitId);
  if (!row) return lines;
  for (const IntList alternatives : CellList<IntList>(row->suitEquipId)) {
    int shown = alternatives[0];
    bool isWorn = false;
    for (const int piece : alternatives) {
      if (std::ranges::find(suit.equipIds, piece) == suit.equipIds.end()) continue;
      shown = piece;
      isWorn = true;
    }
    lines.push_back({NameOf(ConfigUtility::GetItemData(shown)->nameTextPath),
                     isWorn ? Lang::ItemInfo::Wearing : std::string(), isWorn ? Kit::kAccent : Kit::kQuiet});
  }
  return lines;
}
}  // namespace

// ----- Sets -----

class EquipSuitPopView final : public View {
 public:
  Text title{*this, "title"};
  Text level{*this, "level"};
  EquipLines lines{*this, "lines"};
  TouchToClose hint{*this, "hint"};

  void BeginShow(const Args& args) override {
    const Screens::EquipSuitPopView opened = args;
    const AttrSuitData& suit = *opened.suit;
    const auto row = ConfigUtility::GetSuitData(suit.suitId);
    title.Set(Utility::GetLangValueByLine(row->nameTextPath));
    const std::size_t count = suit.equipIds.size();
    level.Set(Format(Lang::HeroInfo::SuitAverageLevel.Get(), count ? suit.totalLevel / count : 0));
    std::vector<EquipInfo> all = TellPieces(suit);
    all.push_back({Lang::HeroInfo::SuitEffects, {}, Kit::kAccent});
    std::ranges::move(TellBonuses(suit), std::back_inserter(all));
    lines.Renew(std::move(all));
  }
};
REGISTER_VIEW(EquipSuitPopView);

// All sets of the hero that have an effect.
class EquipInfoMainPopView final : public View {
 public:
  Text title{*this, "title", Lang::HeroInfo::SuitEffects};
  EquipLines suits{*this, "suits"};
  TouchToClose hint{*this, "hint"};

  void BeginShow(const Args& args) override {
    const Screens::EquipInfoMainPopView opened = args;
    if (opened.hero) hero_ = opened.hero->tplId;
  }
  void Renew() override {
    const auto& heroes = User().playerInfo.ownHeroList;
    const auto hero = std::ranges::find(heroes, hero_, &AvatarData::tplId);
    std::vector<EquipInfo> lines;
    if (hero != heroes.end()) {
      for (const AttrSuitData& suit : BuildRules::GetSuitSkillIds(hero->equipDatas)) {
        if (std::ranges::all_of(suit.activeSpellIds, [](int spell) { return spell == 0; })) continue;
        lines.push_back({NameOf(ConfigUtility::GetSuitData(suit.suitId)->nameTextPath), {}, Kit::kAccent});
        std::ranges::move(TellBonuses(suit), std::back_inserter(lines));
      }
    }
    suits.emptyText = Lang::HeroInfo::NoSuitEffects;
    suits.Renew(std::move(lines));
  }

 private:
  int hero_ = 0;
};
REGISTER_VIEW(EquipInfoMainPopView);

// ----- Stars -----

std::vector<EquipInfo> TellAllStars(const Item& piece) {
  std::vector<EquipInfo> lines;
  for (const EquipstartextData& text : GetConfigDic<EquipstartextData>()) {
    if (text.groupId != piece.tplConfig->starTextGroup) continue;
    const std::size_t star = lines.size(), affix = static_cast<std::size_t>(text.preEquipAffix) - 1;
    EquipInfo line{NameOf(text.starInfoText)};
    if (text.exStarEffect == 1 && affix < piece.equipSkillIds.size()) {
      const auto effect = GetConfigDic<EquipexstareffectData>().Find(piece.equipSkillIds[affix]);
      const auto spell = effect ? GetConfigDic<SpellData>().Find(effect->spellId) : nullptr;
      if (spell) line = TellSkill(*spell);
    }
    const bool isReached = star < piece.star;
    line.icon = isReached ? "Ui|star" : "Ui|starOff";
    line.color = isReached ? Kit::kAccent : Kit::kQuiet;
    lines.push_back(std::move(line));
  }
  return lines;
}

// What each star gives.
class EquipStarPopView final : public View {
 public:
  Text title{*this, "title", Lang::HeroInfo::StarEffectTitle};
  Text note{*this, "note", Lang::HeroInfo::StarEffectHint};
  EquipLines stars{*this, "stars"};
  Button starUp{*this, "starUp", Lang::Smithy::StarUpButton, &EquipStarPopView::StarUp};
  Button back{*this, "back", &EquipStarPopView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::EquipStarPopView opened = args;
    if (opened.piece) piece_ = opened.piece;
  }
  void Renew() override {
    if (!piece_) return HideViewSoon();
    stars.Renew(TellAllStars(*piece_));
    const bool isOwn = User().items.GetItemByDataId(piece_->dataId) == piece_.get();  // not a copy, as among rewards
    starUp.Show(isOwn && !HasAllStars(*piece_));
  }

 private:
  // The details that led here make way.
  void StarUp() {
    const Weak<Item> piece = piece_;
    HideView();
    for (const ViewType view :
         {Screens::EquipInfoPopView::kType, Screens::EquipInfoMainPopView::kType, Screens::EquipTipView::kType}) {
      CloseScreen(view);
    }
    if (piece) OpenScreen(Screens::StarUpSelectView{.piece = piece.get()});
  }

  Weak<Item> piece_;
};
REGISTER_VIEW(EquipStarPopView);

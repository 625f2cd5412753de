#include <algorithm>

#include "battle/battle.h"
#include "battle/data/build/run_buffs.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "battle/flow/battle_logic.h"
#include "battle/view/event_icon.h"
#include "battle/view/scene_point.h"
#include "config/arguments.h"
#include "config/tables/ordealbuff.h"
#include "config/tables/otherbuffbasic.h"
#include "config/tables/randombuffbasic.h"
#include "config/tables/survivebuffbasic.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "config/texts/chapter.h"
#include "core/common/screens/roguebuffhadpopview.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/ui/canvas.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "ui/framework/back_button.h"
#include "ui/framework/view.h"
#include "ui/parts/card_choice.h"
#include "ui/parts/free_by_advert.h"
#include "ui/rogue/run_pop.h"
#include "ui/rogue/run_texts.h"

namespace {
template <class Row>
ChoiceCard ShowBuff(const Row* row) {
  if (!row) return {};
  return {.icon = std::string(row->icon),
          .name = std::string(Utility::GetLangValueByLine(row->name)),
          .text = std::string(Utility::GetLangValueByLine(row->info))};
}

// The servants of one weapon may bring the same blessing: then it is worth something with the other weapon alone.
std::string WhoHas(int blessing) {
  const Hero* hero = BattleManager::Instance().GetPlayer();
  if (!hero || hero->weaponMgr->GetWeaponDatas().size() < 2) return {};
  const auto bring = [blessing](int weapon) {
    const BaseBattleLogic& logic = *BattleManager::Instance().battle()->battleLogic;
    return std::ranges::any_of(logic.GetWeaponShowBuffData(weapon).battleBuffDatas,
                               [&](const auto& buff) { return buff.isWeapon && buff.buffId == blessing; });
  };
  const bool first = bring(1), second = bring(2);
  return first == second ? std::string()
                         : std::string(first ? Lang::BattlePve::FirstWeaponHasIt : Lang::BattlePve::SecondWeaponHasIt);
}

// Blessings say how much they do.
ChoiceCard ShowBlessing(const RunCard& card) {
  ChoiceCard shown = ShowBuff(ConfigUtility::GetRandombuffbasicData(card.id).get());
  shown.text = BlessingText(card.id, card.quality, card.level);
  shown.remark = Format("Lv.{0}", card.level);
  shown.rarity = card.quality + 1;
  return shown;
}

ChoiceCard ShowCard(BuffSelectType kind, const RunCard& card) {
  switch (kind) {
    case BuffSelectType::BST_SRogueBuff:
    case BuffSelectType::BST_SRogueWeaponHammer:
      return ShowBuff(ConfigUtility::GetSurvivebuffbasicData(card.id).get());
    case BuffSelectType::BST_RogueWeaponHammer: {
      ChoiceCard shown = ShowBuff(GetConfigDic<OtherbuffbasicData>().Find(card.id).get());
      shown.rarity = 3;
      return shown;
    }
    case BuffSelectType::BST_OrdealBuff: {
      const auto row = GetConfigDic<OrdealbuffData>().Find(card.id);
      ChoiceCard shown = ShowBuff(row.get());
      shown.rarity = row ? row->rarity : 1;
      return shown;
    }
    default:
      return ShowBlessing(card);
  }
}

// What the choice is about: the weapon, the series of the blessings, the altar of ordeals.
std::string PictureOf(const RunOffer& offer) {
  switch (offer.kind) {
    case BuffSelectType::BST_RogueWeaponHammer:
    case BuffSelectType::BST_SRogueWeaponHammer: {
      const auto item = ConfigUtility::GetItemData(offer.bigType);
      return item ? std::string(item->iconPath) : std::string();
    }
    case BuffSelectType::BST_RogueBuff:
    case BuffSelectType::BST_RogueBuffLvUp: {
      RoomEventData series;
      series.big_type_id = offer.bigType;
      return EventIcon(RogueEventType::RET_SingleBuff, WriteJson(series));
    }
    case BuffSelectType::BST_OrdealBuff:
      return "Run|altar";
    default:
      return {};
  }
}
}  // namespace

// A choice within a run: RunEvents has the offer.
class RogueBuffSelectPopView final : public OfferPop {
 public:
  PanelOf<CardChoice> cards{*this, "cards"};
  Picture plate{*this, "head/plate", "Ui|panelTitle"};
  Text title{*this, "head/heading"};
  Text hint{*this, "head/hint"};
  Picture picture{*this, "head/picture"};
  FreeByAdvert adBtn{*this, "adBtn", Lang::Chapter::AdRefresh, &RogueBuffSelectPopView::DealAgain};
  Button hadBtn{*this, "hadBtn", Lang::BattlePve::OwnedBlessings, &RogueBuffSelectPopView::ShowOwned};
  Button close{*this, "close", &RogueBuffSelectPopView::Leave};

  RogueBuffSelectPopView() { backdrop = Backdrop::World; }

 private:
  void ShowOffer() override;
  std::string TitleOf(const RunOffer& offer) const;
  static std::string HintOf(BuffSelectType kind);
  int Recommended(const RunOffer& offer) const;
  void ShowVeil(bool shown);
  Vec2f PlaceOfHero() const;
  void ShowOwned() { OpenScreen(Screens::RogueBuffHadPopView()); }
  void OnChosen(int card);
};
REGISTER_VIEW(RogueBuffSelectPopView);

void RogueBuffSelectPopView::ShowOffer() {
  const RunOffer* offer = Offer();
  title.Set(TitleOf(*offer));
  hint.Set(HintOf(offer->kind));
  const std::string subject = PictureOf(*offer);
  picture.Show(!subject.empty());
  if (!subject.empty()) picture.Set(GetApp().assets.LoadSprite(subject));

  std::vector<ChoiceCard> shown;
  for (const RunCard& card : offer->cards) {
    shown.push_back(ShowCard(offer->kind, card));
    const std::string note = offer->kind == BuffSelectType::BST_RogueBuff ? WhoHas(card.id) : std::string();
    if (!note.empty()) shown.back().text += "\n<color=#ffc23d>" + note + "</color>";
  }
  const int best = Recommended(*offer);
  if (best >= 0) shown[best].isRecommended = true;
  const bool isOrdeal = offer->kind == BuffSelectType::BST_OrdealBuff;
  GetObject().GetOrAdd<UiBackButtonNode>().canBeClose = isOrdeal;  // else one has to choose
  close.Show(isOrdeal);
  adBtn.Show(offer->resetsLeft > 0);
  hadBtn.Show(BattleManager::Instance().battleType() == BattleType::BT_ROGUE_PVE);
  ShowVeil(true);
  cards->onPick = [this] { ShowVeil(false); };
  cards->onChosen = [this](int card) { OnChosen(card); };
  cards->Show(std::move(shown), [this] { return PlaceOfHero(); });
}

std::string RogueBuffSelectPopView::TitleOf(const RunOffer& offer) const {
  constexpr int kSecondWeapon = 2;
  switch (offer.kind) {
    case BuffSelectType::BST_RogueWeaponHammer:
    case BuffSelectType::BST_SRogueWeaponHammer: {
      const auto item = ConfigUtility::GetItemData(offer.bigType);
      return item && item->equipPosType == kSecondWeapon ? Lang::BattlePve::UpgradeWeaponTwo
                                                         : Lang::BattlePve::UpgradeWeaponOne;
    }
    case BuffSelectType::BST_OrdealBuff:
      return Lang::BattlePve::OrdealTitle;
    case BuffSelectType::BST_SRogueBuff:
      return Lang::BattlePve::SurviveChooseBlessing;
    default:
      return offer.bigType > 0 ? Lang::BattlePve::BlessingSeriesFlame[offer.bigType - 1] : Lang::BattlePve::GetBlessing;
  }
}

std::string RogueBuffSelectPopView::HintOf(BuffSelectType kind) {
  switch (kind) {
    case BuffSelectType::BST_RogueWeaponHammer:
    case BuffSelectType::BST_SRogueWeaponHammer:
      return Lang::BattlePve::PickOneUpgrade;
    case BuffSelectType::BST_OrdealBuff:
      return Lang::BattlePve::PickOneOrdeal;
    case BuffSelectType::BST_RogueBuffLvUp:
      return Lang::BattlePve::PickOneToRefine;
    default:
      return Lang::BattlePve::PickOneBlessing;
  }
}

// For beginners: the one that is recommended earliest, of equals the first.
int RogueBuffSelectPopView::Recommended(const RunOffer& offer) const {
  constexpr int kNever = 999;
  const auto level = int(User().guardianData.guardianLevel);
  if (level > Int(Arg(MainRogueArg::kRecommendMaxLevel))) return -1;
  int best = -1, lowest = kNever;
  for (int i = 0; i < int(offer.cards.size()); ++i) {
    const int id = offer.cards[i].id;
    int from = kNever;
    if (offer.kind == BuffSelectType::BST_RogueBuff) {
      if (const auto row = ConfigUtility::GetRandombuffbasicData(id)) from = row->recommendLv;
    } else if (offer.kind == BuffSelectType::BST_RogueWeaponHammer) {
      if (const auto row = ConfigUtility::GetOtherbuffbasicData(id)) from = row->recommendLv;
    }
    if (from < lowest) best = i;
    lowest = std::min(lowest, from);
  }
  return best;
}

// The hero shall be seen when the card comes.
void RogueBuffSelectPopView::ShowVeil(bool shown) {
  for (const Weak<Object>& part : {Find("Info/Cover"), Find("Info/Panel/head")}) {
    GetApp().tweens.Play(FadeTo(part->GetOrAdd<CanvasGroup>(), shown ? 1 : 0, 0.25f));
  }
  for (Button* button : {static_cast<Button*>(&adBtn), &hadBtn, &close}) {
    if (!shown) button->Hide();
  }
}

Vec2f RogueBuffSelectPopView::PlaceOfHero() const {
  const Hero* hero = BattleManager::Instance().GetPlayer();
  const Weak<SceneCamera> camera = GetApp().scenes.FindComponent<SceneCamera>();
  if (!hero || !camera) return GetApp().renderer.ScreenSize() / 2;
  return camera->WorldToScreen(Vec3f(ToScene(hero->GetPosition())));
}

void RogueBuffSelectPopView::OnChosen(int card) {
  HideView();
  Choose(card);
}

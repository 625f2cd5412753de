#include "battle/entity/hero.h"
#include "battle/view/scene_point.h"
#include "config/tables/randombuffbasic.h"
#include "config/tables/survivebuffbasic.h"
#include "config/text_reference.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/ui/canvas.h"
#include "session/battle_manager.h"
#include "ui/framework/back_button.h"
#include "ui/framework/card_choice.h"
#include "ui/framework/view.h"
#include "ui/rogue/run_offer.h"

namespace {
template <class Row>
ChoiceCard ShowBuff(const Row& row) {
  return {.icon = std::string(row.icon),
          .name = std::string(Utility::GetLangValueByLine(row.name)),
          .text = std::string(Utility::GetLangValueByLine(row.info))};
}
}  // namespace

// A choice within a run. Argument: the RunOffer.
class RogueBuffSelectPopView final : public View<ViewType::RogueBuffSelectPopView> {
 public:
  PanelOf<CardChoice> cards{*this, "cards"};
  Text title{*this, "head/title"};
  Text hint{*this, "head/hint", Lang::Battlepve(52)};

  RogueBuffSelectPopView() { hasCard = false; }
  void BeginShow(const Args& args) override;

 private:
  void ShowVeil(bool shown);
  Vec2f PlaceOfHero() const;
  void OnChosen(int card);

  RunOffer offer_;
};
REGISTER_VIEW(RogueBuffSelectPopView);

void RogueBuffSelectPopView::BeginShow(const Args& args) {
  constexpr int kFirstSeries = 59;  // the row before that of series 1
  ViewBase::BeginShow(args);
  if (args.empty()) return;
  offer_ = *args[0].As<const RunOffer*>();
  title.Set(offer_.bigType > 0 ? Lang::Battlepve(kFirstSeries + offer_.bigType).Get() : Lang::Battlepve(56).Get());
  const bool isSurvival =
      offer_.kind == BuffSelectType::BST_SRogueBuff || offer_.kind == BuffSelectType::BST_SRogueWeaponHammer;
  std::vector<ChoiceCard> shown;
  for (const RunCard& card : offer_.cards) {
    shown.push_back(isSurvival ? ShowBuff(*ConfigUtility::GetSurvivebuffbasicData(card.id))
                               : ShowBuff(*ConfigUtility::GetRandombuffbasicData(card.id)));
    if (!isSurvival) shown.back().remark = "LV." + std::to_string(card.level);
    shown.back().rarity = card.quality;
  }
  GetObject().GetOrAdd<UiBackButtonNode>().canBeClose = false;  // one has to choose
  BattleManager::Instance().Pause(true);
  ShowVeil(true);
  cards->onPick = [this] { ShowVeil(false); };
  cards->onChosen = [this](int card) { OnChosen(card); };
  cards->Show(std::move(shown), [this] { return PlaceOfHero(); });
}

// The hero shall be seen when the card comes.
void RogueBuffSelectPopView::ShowVeil(bool shown) {
  for (const Weak<Object>& part : {Find("Info/Cover"), Find("Info/Panel/head")}) {
    GetApp().tweens.Play(FadeTo(part->GetOrAdd<CanvasGroup>(), shown ? 1 : 0, 0.25f));
  }
}

Vec2f RogueBuffSelectPopView::PlaceOfHero() const {
  const Hero* hero = BattleManager::Instance().GetPlayer();
  const Weak<SceneCamera> camera = GetApp().scenes.FindComponent<SceneCamera>();
  if (!hero || !camera) return GetApp().renderer.ScreenSize() / 2;
  return camera->WorldToScreen(Vec3f(ToScene(hero->GetPosition())));
}

void RogueBuffSelectPopView::OnChosen(int card) {
  const RunCard& chosen = offer_.cards[static_cast<std::size_t>(card)];
  BattleManager::Instance().Pause(false);
  BattleManager::Instance().Input({.kind = InputKind::kChoice, .id = chosen.id});
  HideView();
}

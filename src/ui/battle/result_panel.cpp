#include "ui/battle/result_panel.h"

#include "core/audio_mgr.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "engine/ui/layout.h"
#include "player/rules/servants.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/battle/end_panel.h"
#include "ui/parts/hero_model.h"

REGISTER_COMPONENT(ResultFigure);
REGISTER_COMPONENT(ResultPanel);

void ResultPanel::OnCreate() {
  UiPart::OnCreate();
  light_ = &RewardLight::Add(GetObject(), 1500, Kit::kAccent);
  light_->GetObject().area.anchorMin = light_->GetObject().area.anchorMax = words.GetObject().area.anchorMin;
  light_->GetObject().area.position = words.GetObject().area.position;
  light_->GetObject().SetAsFirstSibling();
}

void ResultPanel::Show(ResultSummary summary) {
  summary_ = std::move(summary);
  const bool hasWon = summary_.hasWon;
  AudioMgr::Instance().StopSoundClip("Common/Music/Heartbeat");
  ShowOutcome(words, hasWon);
  light_->GetObject().SetActive(hasWon);
  light_->Flare();
  PopIn(words.GetObject());

  verdict.Show(!summary_.verdict.empty());
  verdict.Set(summary_.verdict);
  ShowHero(hasWon);
  ShowFigures(summary_);
  ShowGoals();
  ShowLoot(summary_);
  waysTitle.Show(!hasWon);
  ways.Show(!hasWon);
  ShowButtons(hasWon);
}

void ResultPanel::ShowFigures(const ResultSummary& summary) {
  constexpr float kFirst = 0.25f, kStep = 0.12f;
  figureColumn.Show(!summary.figures.empty());
  middle.Show(hero.Shown() || figureColumn.Shown());
  figureColumn.GetObject().Get<LineLayout>()->vertical = hero.Shown();  // beside him
  for (std::size_t i = 0; i < std::size(figures); ++i) {
    const bool isThere = i < summary.figures.size();
    figures[i].Show(isThere);
    if (!isThere) continue;
    const auto& [icon, value, label] = summary.figures[i];
    figures[i]->icon.Set(GetApp().assets.LoadSprite(icon));
    figures[i]->value.Set(value);
    figures[i]->label.Set(label);
    PopIn(figures[i].GetObject(), kFirst + kStep * float(i));
  }
}

void ResultPanel::ShowHero(bool hasWon) {
  const AvatarData* own = User().playerInfo.selectAvatar();
  hero.Show(hasWon && own);
  if (!hero.Shown()) return;
  Object& frame = hero.GetObject();
  const Weak<Object> known = frame.Find("Model");
  Object& model = known ? *known : frame.NewChild("Model");
  constexpr float kHeight = 356, size = kHeight / HeroModel::kSize.y;
  model.scale = {size, size, 1};
  HeroModel& figure = model.GetOrAdd<HeroModel>();
  figure.showsRunEffect = false;
  figure.Show(*own);
}

void ResultPanel::ShowGoals() {
  constexpr float kFirst = 0.7f, kStep = 0.18f;
  const int count = int(summary_.goals.size());
  FitToGoals(goals, count);
  goals.Show(count, [this](BattleScoreCellNode& cell, int i) {
    const auto& [row, isReached] = summary_.goals[i];
    cell.SetupData(*row, isReached);
    if (isReached) PopIn(cell.star.GetObject(), kFirst + kStep * float(i));
  });
}

void ResultPanel::ShowLoot(const ResultSummary& summary) {
  constexpr float kDelay = 0.9f;
  lootTitle.Show(!summary.loot.empty());
  loot.GetObject().SetActive(!summary.loot.empty());
  loot.ShowItems(summary.loot);
  loot.PopInAll(kDelay);
  const auto [won, most] = summary.progress;
  progressLabel.Show(most > 0);
  progress.Show(most > 0);
  if (most <= 0) return;
  progressLabel.Set(Format("{0}  {1}/{2}", summary.progressLabel, won, most));
  progress->SetValueQuietly(float(won) / float(most));
}

// What most players want next stands at the right, in gold.
void ResultPanel::ShowButtons(bool hasWon) {
  again.Show(bool(onAgain));
  next.Show(bool(onNext) && hasWon);
  // After a defeat, what helps most comes first: better gear, higher slots, a servant.
  const bool hasGear = !hasWon && (Upgrades::BetterGear() || Upgrades::AnySlot());
  const bool hasServant = !hasWon && !hasGear && (Servants::AtWeapon(1) || Servants::AtWeapon(2));
  const auto look = [](Button& button, bool isBest) {
    Kit::SetLook(*button, isBest ? Kit::Look::Accent : Kit::Look::Normal);
  };
  look(gear, hasGear);
  look(servants, hasServant);
  look(next, true);
  look(leave, !next.Shown() && !hasGear && !hasServant);
}

#include <algorithm>

#include "config/cells.h"
#include "config/tables/guardiangrade.h"
#include "config/tables/guardianlevel.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "config/texts/guardianupinfo.h"
#include "config/texts/heroinfo.h"
#include "config/texts/login.h"
#include "core/common/screens/guardianexppopview.h"
#include "core/common/screens/protectorlevelupview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/rules/rewards.h"
#include "player/rules/tasks.h"
#include "player/user_info_manager.h"
#include "ui/framework/back_button.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/reward_light.h"
#include "ui/rewards/rewards.h"

// The guardian is the player's own progress: experience raises the level, and tasks open the next grade.

namespace {
std::string NameOf(int level) {
  return std::string(Utility::GetLangValueByLine(ConfigUtility::GetGuardianlevelData(level)->nameText));
}
std::string LevelText(int level) { return Format(Lang::HeroInfo::Level.Get(), level); }
}  // namespace

// Something that a grade asks for, and how far the player is with it.
class GuardianTaskRow final : public UiPart {
 public:
  Text content{*this, "content"};
  Text progress{*this, "progress"};
  Picture done{*this, "done", "Ui|tick"};

  void Show(std::string_view task) {
    const int id = Int(NextPart(task, '|')), needed = GetTaskNeedProgress(id, task);
    const int reached = std::min(User().guardianData.GetTaskProgress(id), needed);
    content.Set(GetTaskContentInfo(id, task));
    progress.Set(reached < needed ? Format("{0}/{1}", reached, needed) : "");
    done.Show(reached >= needed);
  }
};
REGISTER_COMPONENT(GuardianTaskRow);

// What the next grade brings and asks for.
class ProtectorBreakUpView final : public View {
 public:
  Text title{*this, "title", Lang::Login::BreakUpTitle};
  Button back{*this, "back", &ProtectorBreakUpView::HideView};
  Text capLabel{*this, "capLabel", Lang::Login::BreakUpLevelLimit};
  Text oldCap{*this, "oldCap"};
  Picture arrow{*this, "arrow", "Ui|right"};
  Text newCap{*this, "newCap"};
  Text rewardLabel{*this, "rewardLabel", Lang::Login::BreakUpRewards};
  ItemCells rewards{*this, "rewards"};
  Text taskLabel{*this, "taskLabel", Lang::Login::BreakUpTasks};
  RowList<GuardianTaskRow> tasks{*this, "tasks", 84};
  Text hint{*this, "hint", Lang::Login::BreakUpHint};
  Button breakUp{*this, "breakUp", Lang::Login::BreakUpButton, &ProtectorBreakUpView::OnClickBreakUp};

  void Renew() override;

 private:
  void OnClickBreakUp();
  void OnBrokenThrough(const GuardianGradeUpResponse& reply);
};
REGISTER_VIEW(ProtectorBreakUpView);

void ProtectorBreakUpView::Renew() {
  const auto grade = ConfigUtility::GetGuardiangradeData(User().guardianData.guardianGrade);
  const auto next = GetConfigDic<GuardiangradeData>().Find(User().guardianData.guardianGrade + 1);
  oldCap.Set(LevelText(grade->gradeLimit));
  newCap.Set(next ? LevelText(next->gradeLimit)
                  : Lang::HeroInfo::MaxLevel.Get());  // at the last grade there is no more
  hint.Show(bool(next));
  breakUp.Show(bool(next));
  rewards.ShowItems(next ? grade->reward : std::string_view());
  // The level is the first condition.
  std::vector<std::string> asked;
  if (next) asked.push_back(Format("1|{0}", grade->gradeLimit));
  for (const std::string_view task : Split(next ? grade->task : std::string_view(), '&')) asked.emplace_back(task);
  tasks.Renew(static_cast<int>(asked.size()), [asked](GuardianTaskRow& row, int i) {
    if (i > 0) return row.Show(asked[i]);
    const int needed = Int(std::string_view(asked[0]).substr(2)), level = User().guardianData.guardianLevel;
    row.content.Set(GetTaskContentInfo(1, std::to_string(needed)));
    row.progress.Set(level < needed ? Format("{0}/{1}", level, needed) : "");
    row.done.Show(level >= needed);
  });
}

void ProtectorBreakUpView::OnClickBreakUp() {
  if (!User().guardianData.CanGuardianBreakUp())
    return ScreenManager::Instance().ShowTip(Lang::Login::BreakUpConditionTip.Get());
  Send<GuardianGradeUp>({}, &ProtectorBreakUpView::OnBrokenThrough);
}

void ProtectorBreakUpView::OnBrokenThrough(const GuardianGradeUpResponse& reply) {
  HideView();
  ShowRewardList(reply.reward());
}

// A feature that has opened.
class LockItemNode final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
};
REGISTER_COMPONENT(LockItemNode);

// The guardian has risen. Arguments: the level before and, where the server names what was won, the RewardItems.
class ProtectorLevelUpView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::GuardianLevelUp};
  Picture oldIcon{*this, "oldIcon"};
  Text oldLevel{*this, "oldLevel"};
  Text oldName{*this, "oldName"};
  Picture arrow{*this, "arrow", "Ui|right"};
  Picture newIcon{*this, "newIcon"};
  Text newLevel{*this, "newLevel"};
  Text newName{*this, "newName"};
  Text talent{*this, "talent"};
  ItemCells rewards{*this, "rewards"};
  Text unlockLabel{*this, "unlockLabel", Lang::Chapter::UnlockedFeatures};
  GridList<LockItemNode> unlocks{*this, "unlocks", {230, 150}};
  TouchToClose hint{*this, "hint"};

  ProtectorLevelUpView() { openSound = "Common/Music/Ui/Upgrade"; }
  void BeginShow(const Args& args) override;

 private:
  void ShowUnlocks(int before, int now);
};
REGISTER_VIEW(ProtectorLevelUpView);

void ProtectorLevelUpView::BeginShow(const Args& args) {
  const Screens::ProtectorLevelUpView opened = args;
  if (opened.before == 0) return;
  const int before = opened.before, now = User().guardianData.guardianLevel;
  const auto was = ConfigUtility::GetGuardianlevelData(before), is = ConfigUtility::GetGuardianlevelData(now);
  oldIcon.Set(GetApp().assets.LoadSprite(was->icon));
  newIcon.Set(GetApp().assets.LoadSprite(is->icon));
  oldLevel.Set(LevelText(before));
  newLevel.Set(LevelText(now));
  oldName.Set(NameOf(before));
  newName.Set(NameOf(now));
  const bool hasTalent = is->talentTransformItem != 0 && is->talentTransformItem != was->talentTransformItem;
  talent.Set(hasTalent ? Format(Lang::GuardianUpInfo::TalentPointsGained.Get(), is->talentTransformItem) : "");

  std::vector<Item> won;
  if (opened.won) won = opened.won->items;
  if (won.empty()) {
    for (int level = before; level < now; ++level) {
      for (Item& item : GetRewardItems(ConfigUtility::GetGuardianlevelData(level)->reward)) {
        const auto same = std::ranges::find(won, item.tplId(), &Item::tplId);
        same == won.end() ? void(won.push_back(item)) : same->AddCount(item.num());
      }
    }
  }
  rewards.ShowItems(std::move(won));
  rewards.PopInAll(0.3f);
  ShowUnlocks(before, now);
  PopIn(newIcon.GetObject(), 0.15f);
}

void ProtectorLevelUpView::ShowUnlocks(int before, int now) {
  std::vector<std::pair<std::string_view, std::string_view>> opened;
  for (int level = before; level < now; ++level) {
    const auto row = ConfigUtility::GetGuardianlevelData(level);
    const TextList pictures(row->picPath), names(row->nameTextPath);
    for (int i = 0; i < std::min(pictures.size(), names.size()); ++i) opened.emplace_back(pictures[i], names[i]);
  }
  constexpr float kHeight = 880, kHeightWithoutUnlocks = 670;
  Find("Info/Panel")->area.size.y = opened.empty() ? kHeightWithoutUnlocks : kHeight;
  unlockLabel.Show(!opened.empty());
  unlocks.Show(!opened.empty());
  if (opened.empty()) return;
  unlocks.centred = true;
  unlocks.Show(static_cast<int>(opened.size()), [this, opened](LockItemNode& node, int i) {
    const auto& [picture, name] = opened[i];
    node.icon.Set(GetApp().assets.LoadSprite(picture));
    node.name.Set(Utility::GetLangValueByLine(name));
  });
}

// Tells in passing how much experience the guardian has gained. It takes no touches. Argument: how much there was.
class GuardianExpPopView final : public View {
 public:
  Picture plate{*this, "plate", "Ui|pill"};
  Picture icon{*this, "icon", "ItemIcon|guardianExp"};
  Text level{*this, "level"};
  Text experience{*this, "experience"};
  Picture bar{*this, "bar", "Ui|barBack"};
  Picture newBar{*this, "bar/new", "Ui|bar"};
  Picture oldBar{*this, "bar/old", "Ui|bar"};

  GuardianExpPopView() {
    backdrop = Backdrop::World;
    showMode = ViewShowMode::None;
  }
  void OnCreate() override;
  void BeginShow(const Args& args) override;
  void UpdateView(const Args& args) override { BeginShow(args); }

 private:
  static constexpr float kWaitTime = 0.2f, kTweenTime = 3, kCloseTime = 2.5f;
  Routine Close() {
    co_await Seconds(kCloseTime);
    HideView();
  }

  RoutineHandle closing_;
};
REGISTER_VIEW(GuardianExpPopView);

void GuardianExpPopView::OnCreate() {
  View::OnCreate();
  for (const char* cover : {"Info/Cover", "Mask"}) {
    if (const Weak<Object> object = Find(cover)) object->SetActive(false);
  }
  GetObject().GetOrAdd<UiBackButtonNode>().SetEnabled(false);  // the back key is for the screen below
}

void GuardianExpPopView::BeginShow(const Args& args) {
  const Screens::GuardianExpPopView opened = args;
  const auto row = ConfigUtility::GetGuardianlevelData(User().guardianData.guardianLevel);
  const auto held = User().items.GetItemNum(kGuardianExpId);
  const std::int64_t needed = row->cost.empty() ? 1 : SingleItem(row->cost).count;
  const auto share = [needed](std::uint64_t count) {
    return std::min(1.0f, static_cast<float>(count) / static_cast<float>(std::max<std::int64_t>(1, needed)));
  };
  level.Set(NameOf(User().guardianData.guardianLevel));
  experience.Set(Format(Lang::Login::LevelProgress.Get(), held, needed));
  const float before = share(opened.before), now = share(held);
  Object& old = oldBar.GetObject();
  newBar.GetObject().area.anchorMax.x = now;
  old.area.anchorMax.x = before;
  Tweens& tweens = GetApp().tweens;
  tweens.KillAllOf(old);
  if (before < 1) {
    tweens.Play(Tween(
                    old, [&old] { return old.area.anchorMax.x; }, [&old](float end) { old.area.anchorMax.x = end; },
                    now, kTweenTime)
                    .SetDelay(kWaitTime));
  }
  closing_.Stop();
  closing_ = StartRoutine(Close());
}

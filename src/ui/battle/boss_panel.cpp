#include "ui/battle/boss_panel.h"

#include <algorithm>
#include <cmath>

#include "battle/battle.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/element_effect_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/monster.h"
#include "battle/view/hp_bar.h"
#include "config/tables/monster.h"
#include "config/text_reference.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "session/battle_manager.h"
#include "ui/framework/ui_config.h"

REGISTER_COMPONENT(BossPanel);

namespace {
constexpr int kElements = 6;
std::string ElementIcon(int element) { return UiConfig::SpriteOf(UiConfig::kWeaponProperty, element); }
}  // namespace

void BossPanel::OnStart() {
  buffs->isShort = false;
  state.GetObject().GetOrAdd<CanvasGroup>().alpha = 0;
}

bool BossPanel::IsSeen() const {
  const Weak<CanvasGroup> group = state.GetObject().Get<CanvasGroup>();
  return bossId_ >= 0 || (group && group->alpha > 0);
}

void BossPanel::OnFrame() {
  const Monster* boss = FindBoss();
  CanvasGroup& group = state.GetObject().GetOrAdd<CanvasGroup>();
  if (!boss) {
    // It stays for a moment after the last blow, so that the bar is seen to run out.
    health->SetShare(0);
    share.Set("0%");
    if (std::exchange(bossId_, -1) >= 0) GetApp().tweens.Play(FadeTo(group, 0, 0.5f).SetDelay(1));
    return;
  }
  if (bossId_ != boss->entityId) SetupBossHpbar(*boss);
  const HealthMgr& health = *boss->healthMgr;
  this->health->SetShare(float(health.GetHpRate()) / 1000);
  share.Set(Format("{0}%", (health.GetHpRate() + 9) / 10));
  ShowShield(*boss);
  ShowWildTime(*boss);
  ShowReaction(*boss);
  buffs->Show(*boss->buffMgr, boss->battle.frameCount());
}

const Monster* BossPanel::FindBoss() const {
  const Battle* battle = BattleManager::Instance().battle();
  if (!battle || battle->data.battleType == BattleType::BT_SURVIVE_ROGUE) return nullptr;
  for (const auto& entity : battle->entities->LiveEntities()) {
    const Avatar* avatar = entity->AsAvatar();
    const Monster* monster = avatar ? avatar->AsMonster() : nullptr;
    if (monster && monster->IsMonsterBoss() && !monster->IsDead()) return monster;
  }
  return nullptr;
}

void BossPanel::SetupBossHpbar(const Monster& boss) {
  constexpr float kWay = 160;
  bossId_ = boss.entityId;
  const auto row = ConfigUtility::GetMonsterData(boss.avatarData.tplId);
  name.Set(Utility::GetLangValueByLine(row->nameTextPath));
  head.Set(GetApp().assets.LoadSprite(row->headIconPath));
  element.Show(row->element >= 1 && row->element <= kElements);
  if (element.Shown()) element.Set(GetApp().assets.LoadSprite(ElementIcon(row->element)));
  startFrame_ = boss.battle.frameCount();
  wildFrames_ = row->crazyTime * kFramesPerSecond;

  Tweens& tweens = GetApp().tweens;
  CanvasGroup& group = state.GetObject().GetOrAdd<CanvasGroup>();
  tweens.KillAllOf(group);
  group.alpha = 1;
  Object& bar = state.GetObject();
  bar.area.position.y = kWay;
  tweens.Play(MoveYTo(bar, bar.LocalPosition().y - kWay, 0.5f).SetEase(Ease::OutCubic));
  if (onBoss) onBoss(boss);
}

// ----- How it is doing -----

void BossPanel::ShowShield(const Monster& boss) {
  shield->Show(*boss.healthMgr);
  const int type = boss.healthMgr->shield.element(), shown = std::exchange(shieldType_, type);
  shieldIcon.Show(type >= 1 && type <= kElements);
  if (shieldIcon.Shown() && type != shown) shieldIcon.Set(GetApp().assets.LoadSprite(ElementIcon(type)));
}

// Calm at first; the last seconds are counted, and then its head glows.
void BossPanel::ShowWildTime(const Monster& boss) {
  constexpr Color kCalm = Color::Hex(0xffc23d), kSoon = Color::Hex(0xff4f5e);
  constexpr int kLastSeconds = 15;
  const int left = wildFrames_ - (boss.battle.frameCount() - startFrame_);
  const int seconds = (left + kFramesPerSecond - 1) / kFramesPerSecond;
  const bool isSoon = seconds <= kLastSeconds;
  wild.Show(wildFrames_ > 0);
  wildSeconds.Show(wildFrames_ > 0 && isSoon && left > 0);
  if (wildFrames_ <= 0) return;
  const bool isWild = left <= 0;
  wild->share = isWild ? 1 : float(left) / float(wildFrames_);
  wild->color = isSoon ? kSoon : kCalm;
  wildSeconds.Set(std::to_string(seconds));
  const float beat = isSoon ? 0.06f * float(1 + std::sin(GetApp().clock.time * (isWild ? 12 : 6))) : 0;
  head.GetObject().scale = {1 + beat, 1 + beat, 1};
}

void BossPanel::ShowReaction(const Monster& boss) {
  const auto [type, energy] = boss.elementEffectMgr ? boss.elementEffectMgr->LastReaction() : std::pair<int, int>();
  reaction.Show(type > 0);
  reaction->share = float(energy) / 1000;
  reaction->color = HpBar::ElementColor(type);
}

#include "ui/battle/boss_panel.h"

#include "battle/battle.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/monster.h"
#include "config/tables/monster.h"
#include "config/text_reference.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "session/battle_manager.h"

REGISTER_COMPONENT(BossPanel);

void BossPanel::OnStart() {
  GetObject().GetOrAdd<CanvasGroup>().alpha = 0;
  warning.Hide();
}

void BossPanel::OnFrame() {
  const Monster* boss = FindBoss();
  CanvasGroup& group = GetObject().GetOrAdd<CanvasGroup>();
  if (!boss) {
    // It stays for a moment after the last blow, so that the bar is seen to run out.
    health->SetShare(0);
    if (std::exchange(bossId_, -1) >= 0) GetApp().tweens.Play(FadeTo(group, 0, 0.5f).SetDelay(1));
    return;
  }
  if (bossId_ != boss->entityId) Introduce(*boss);
  const HealthMgr& state = *boss->healthMgr;
  health->SetShare(float(state.GetHpRate()) / 1000);
  share.Set(Format("{0}%", (state.GetHpRate() + 9) / 10));
  shield.Show(state.HasShield());
  if (state.HasShield()) shield->SetShare(float(state.GetShieldValue()) / float(state.GetMaxShieldValue()));
  buffs->Show(*boss->buffMgr, boss->battle.frameCount());
}

const Monster* BossPanel::FindBoss() const {
  const Battle* battle = BattleManager::Instance().battle();
  if (!battle) return nullptr;
  for (const auto& entity : battle->entities->LiveEntities()) {
    const Avatar* avatar = entity->AsAvatar();
    const Monster* monster = avatar ? avatar->AsMonster() : nullptr;
    if (monster && monster->IsMonsterBoss() && !monster->IsDead()) return monster;
  }
  return nullptr;
}

void BossPanel::Introduce(const Monster& boss) {
  constexpr float kWay = 160;
  bossId_ = boss.entityId;
  const auto row = ConfigUtility::GetMonsterData(boss.avatarData.tplId);
  name.Set(Utility::GetLangValueByLine(row->nameTextPath));
  head.Set(GetApp().assets.LoadSprite(row->headIconPath));
  warningText.Set(Lang::Battlepve(113).Get());

  Tweens& tweens = GetApp().tweens;
  CanvasGroup& group = GetObject().GetOrAdd<CanvasGroup>();
  tweens.KillAllOf(group);
  group.alpha = 1;
  GetObject().area.position.y = kWay;
  tweens.Play(MoveYTo(GetObject(), GetObject().LocalPosition().y - kWay, 0.5f).SetEase(Ease::OutCubic));

  warning.Show();
  CanvasGroup& words = warning.GetObject().GetOrAdd<CanvasGroup>();
  words.alpha = 0;
  tweens.Play(Tween().Append(FadeTo(words, 1, 0.25f)).Wait(1.6f).Append(FadeTo(words, 0, 0.4f)).Call([this] {
    warning.Hide();
  }));
}

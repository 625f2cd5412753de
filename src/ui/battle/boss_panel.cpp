#include "ui/battle/boss_panel.h"

#include <algorithm>
#include <cmath>

#include "battle/battle.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/element_effect_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/monster.h"
#include "config/tables/monster.h"
#include "config/text_reference.h"
#include "core/audio_mgr.h"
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
  show.GetObject().GetOrAdd<CanvasGroup>().touchable = false;
  figurePlace_ = figure.GetObject().LocalPosition().Flat();
  namePlace_ = showName.GetObject().LocalPosition().Flat();
  show.Hide();
  shield.Hide();
}

void BossPanel::OnFrame() {
  const Monster* boss = FindBoss();
  CanvasGroup& group = state.GetObject().GetOrAdd<CanvasGroup>();
  if (!boss) {
    // It stays for a moment after the last blow, so that the bar is seen to run out.
    health->SetShare(0);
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
  Introduce(*row, true);
}

// ----- The entrance -----

void BossPanel::OnEliteMonsterShowMsg(const Args& args) {
  if (const auto row = GetConfigDic<MonsterData>().Find(args[1].As<int>())) Introduce(*row, false);
}

void BossPanel::Introduce(const MonsterData& row, bool isBoss) {
  constexpr float kWay = 500;
  const float stay = isBoss ? 1.9f : 1;
  if (row.bossShowPath.empty()) return;
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_bossWarning");
  warning.Set(isBoss ? Lang::Battlepve(113).Get() : std::string_view());
  showName.Set(Utility::GetLangValueByLine(row.nameTextPath));
  failing.Set(isBoss ? Utility::GetLangValueByLine(row.failingTextPath) : std::string_view());
  figure.GetObject().DestroyChildren();
  Object& picture = GetApp().scenes.Instantiate(row.bossShowPath, &figure.GetObject());
  picture.area.anchorMin = picture.area.anchorMax = {0.5f, 0.5f};

  band->color.a = isBoss ? 0.78f : 0.35f;  // elites don't wait for their entrance to be over

  show.Show();
  Tweens& tweens = GetApp().tweens;
  CanvasGroup& group = show.GetObject().GetOrAdd<CanvasGroup>();
  tweens.KillAllOf(group);
  group.alpha = 0;
  tweens.Play(
      Tween().Append(FadeTo(group, 1, 0.2f)).Wait(stay).Append(FadeTo(group, 0, 0.35f)).Call([this] { show.Hide(); }));
  // The figure comes from the left, the words from the right. Two may come at once.
  const auto comeFrom = [&](Object& object, Vec2f place, float way) {
    tweens.KillAllOf(object);
    object.SetLocalPosition(place + Vec2f{way, 0});
    tweens.Play(MoveXTo(object, place.x, 0.35f).SetEase(Ease::OutQuint));
  };
  comeFrom(figure.GetObject(), figurePlace_, -kWay);
  comeFrom(showName.GetObject(), namePlace_, kWay);
}

// ----- How it is doing -----

void BossPanel::ShowShield(const Monster& boss) {
  const HealthMgr& health = *boss.healthMgr;
  const bool had = shield.Shown();
  shield.Show(health.HasShield());
  const int type = health.GetShieldType();
  shieldIcon.Show(health.HasShield() && type >= 1 && type <= kElements);
  if (had && !health.HasShield()) ShowBreak();
  if (!health.HasShield()) return;
  if (!had && shieldIcon.Shown()) shieldIcon.Set(GetApp().assets.LoadSprite(ElementIcon(type)));
  shield->SetShare(float(health.GetShieldValue()) / float(std::max<std::int64_t>(health.GetMaxShieldValue(), 1)));
}

void BossPanel::ShowBreak() {
  constexpr float kSeconds = 0.45f;
  Object& light = broken.GetObject();
  GetApp().tweens.KillAllOf(light);
  GetApp().tweens.KillAllOf(*broken);
  light.scale = {1, 0.5f, 1};
  broken->color.a = 0.9f;
  GetApp().tweens.Play(ScaleTo(light, {1.2f, 1.4f, 1}, kSeconds));
  GetApp().tweens.Play(FadeTo(*broken, 0, kSeconds));
}

// Calm at first; the last seconds are counted, and then its head glows.
void BossPanel::ShowWildTime(const Monster& boss) {
  constexpr Color kCalm = Color::Hex(0xffc23d), kSoon = Color::Hex(0xff4f5e);
  constexpr int kLastSeconds = 15;
  const int left = wildFrames_ - (boss.battle.frameCount() - startFrame_);
  const int seconds = left / kFramesPerSecond;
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
}

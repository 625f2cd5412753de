#include "ui/battle/hero_panel.h"

#include <algorithm>
#include <cmath>

#include "battle/battle.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/hero.h"
#include "config/arguments.h"
#include "config/tables/head.h"
#include "config/tables/hero.h"
#include "core/audio_mgr.h"
#include "engine/app.h"

REGISTER_COMPONENT(HeroPanel);

void HeroPanel::Show(const Hero& hero) {
  if (std::exchange(heroId_, hero.avatarData.tplId) != hero.avatarData.tplId) {
    const auto row = GetConfigDic<HeroData>().Find(heroId_);
    const auto picture = GetConfigDic<HeadData>().Find(row ? row->defaultHeadId : 0);
    if (picture) head.Set(GetApp().assets.LoadSprite(picture->icon));
  }
  ShowHealth(hero);
  const auto mana = float(hero.magicMgr->maxMagicValue());
  energy->SetShare(mana > 0 ? float(hero.magicMgr->GetCurMagicValue()) / mana : 0);
  buffs->Show(*hero.buffMgr, hero.battle.frameCount());
}

void HeroPanel::ShowHealth(const Hero& hero) {
  constexpr Color kWell = Color::Hex(0x6fd65c), kLow = Color::Hex(0xff4f5e), kCalm = Color::Hex(0x232b45, 0.5f);
  constexpr float kBeat = 0.9f, kHurtTime = 0.35f, kFelt = 0.8f;
  const HealthMgr& state = *hero.healthMgr;
  const float before = health->Share(), share = float(state.GetHpRate()) / 1000;
  const bool isLow = state.GetHpRate() <= Int(Arg(BattleArg::kLowHpPrompt)) && !hero.IsDead();
  health->SetShare(share);
  health->SetColor(isLow ? kLow : kWell);
  healthText.Set(Format("{0} / {1}", state.curAvatarHp(), state.curMaxHp()));

  if (share < before) hurt_ = 1;
  hurt_ = std::max(hurt_ - GetApp().clock.delta / kHurtTime, 0.0f);
  const float beat = isLow ? 0.5f + 0.5f * std::cos(float(std::fmod(GetApp().clock.time, kBeat)) / kBeat * 6.2832f) : 0;
  edges->color = Mix(kCalm, kLow, std::max(hurt_ * kFelt, isLow ? Mix(0.4f, 1, beat) : 0));
  head.GetObject().scale = frame.GetObject().scale = Vec3f(Vec2f{1, 1} * (1 + 0.08f * std::max(hurt_, beat / 2)), 1);
  SetHeartbeat(isLow);
}

void HeroPanel::SetHeartbeat(bool isHeard) {
  constexpr std::string_view kSound = "Common/Music/Heartbeat";
  if (std::exchange(hasHeartbeat_, isHeard) == isHeard || !AudioMgr::Exists()) return;
  isHeard ? void(AudioMgr::Instance().PlaySoundClip(kSound, true)) : AudioMgr::Instance().StopSoundClip(kSound);
}

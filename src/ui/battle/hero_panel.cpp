#include "ui/battle/hero_panel.h"

#include <algorithm>
#include <cmath>

#include "battle/battle.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "config/arguments.h"
#include "config/tables/framehead.h"
#include "config/tables/head.h"
#include "config/tables/hero.h"
#include "config/tables/heroicsoul.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "player/user_info_manager.h"

REGISTER_COMPONENT(HeroPanel);

void HeroPanel::OnStart() { glow.Hide(); }

void HeroPanel::Show(const Hero& hero) {
  ShowHead(hero);
  ShowHealth(hero);
  const auto mana = float(hero.magicMgr->maxMagicValue());
  energy->SetShare(mana > 0 ? float(hero.magicMgr->GetCurMagicValue()) / mana : 0);
  buffs->Show(*hero.buffMgr, hero.battle.frameCount());
}

// The player's own picture. In its servant's form the hero shows the servant's head and lives on its health.
void HeroPanel::ShowHead(const Hero& hero) {
  const BattleServantData* form = hero.healthMgr->inServantState() ? hero.weaponMgr->GetServantData() : nullptr;
  const int id = form ? -form->tplId : hero.avatarData.tplId;
  if (std::exchange(headId_, id) == id) return;
  const PlayerInfo& player = User().playerInfo;
  const auto worn = GetConfigDic<FrameheadData>().Find(player.framePic);
  if (worn) frame.Set(GetApp().assets.LoadSprite(worn->icon));
  if (const auto servant = GetConfigDic<HeroicsoulData>().Find(form ? form->tplId : 0)) {
    return head.Set(GetApp().assets.LoadSprite(servant->transformHeadIcon));
  }
  const auto row = GetConfigDic<HeroData>().Find(id);
  const int usual = row ? row->defaultHeadId : 0;
  const auto picture = GetConfigDic<HeadData>().Find(player.headPic != 0 ? player.headPic : usual);
  if (picture) head.Set(GetApp().assets.LoadSprite(picture->icon));
}

void HeroPanel::ShowHealth(const Hero& hero) {
  constexpr Color kWell = Color::Hex(0x6fd65c), kServant = Color::Hex(0xb07bf7), kLow = Color::Hex(0xff4f5e),
                  kCalm = Color::Hex(0x232b45, 0.5f);
  constexpr float kBeat = 0.9f, kHurtTime = 0.35f, kFelt = 0.8f;
  const HealthMgr& state = *hero.healthMgr;
  const bool isServant = state.inServantState();
  const std::int64_t now = isServant ? state.servantHp() : state.curAvatarHp();
  const std::int64_t most = isServant ? state.servantMaxHp() : state.curMaxHp();
  const bool isInDanger = !isServant && !hero.IsDead() && !hero.battle.IsOver();
  const bool isLow = isInDanger && state.GetHpRate() <= Int(Arg(BattleArg::kLowHpPrompt));
  health->SetShare(most > 0 ? float(now) / float(most) : 0);
  health->SetColor(isServant ? kServant : isLow ? kLow : kWell);
  healthText.Set(Format("{0} / {1}", now, most));
  shield->Show(state);

  if (!isServant && std::exchange(shownHealth_, now) > now) hurt_ = 1;
  hurt_ = std::max(hurt_ - GetApp().clock.delta / kHurtTime, 0.0f);
  const float beat = isLow ? 0.5f + 0.5f * std::cos(float(std::fmod(GetApp().clock.time, kBeat)) / kBeat * 6.2832f) : 0;
  edges->color = Mix(kCalm, kLow, std::max(hurt_ * kFelt, isLow ? Mix(0.4f, 1, beat) : 0));
  head.GetObject().scale = frame.GetObject().scale = Vec3f(Vec2f{1, 1} * (1 + 0.08f * std::max(hurt_, beat / 2)), 1);
  SetHeartbeat(isLow);
}

void HeroPanel::Glow() {
  Tweens& tweens = GetApp().tweens;
  tweens.KillAllOf(*glow);
  glow.Show();
  glow->color.a = 0;
  tweens.Play(
      Tween().Append(FadeTo(*glow, 1, 0.15f)).Wait(0.3f).Append(FadeTo(*glow, 0, 0.7f)).Call([this] { glow.Hide(); }));
}

void HeroPanel::SetHeartbeat(bool isHeard) {
  constexpr std::string_view kSound = "Common/Music/Heartbeat";
  if (std::exchange(hasHeartbeat_, isHeard) == isHeard || !AudioMgr::Exists()) return;
  isHeard ? void(AudioMgr::Instance().PlaySoundClip(kSound, true)) : AudioMgr::Instance().StopSoundClip(kSound);
}

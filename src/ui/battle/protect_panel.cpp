#include "ui/battle/protect_panel.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/flow/battle_logic.h"
#include "battle/mode/games/room_game.h"
#include "config/tables/monster.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "session/battle_manager.h"
#include "ui/rewards/reward_light.h"

REGISTER_COMPONENT(ProtectPanel);

void ProtectPanel::OnFrame() {
  const Battle* battle = BattleManager::Instance().battle();
  const RoomGame* played = battle ? GameOf(*battle) : nullptr;
  const auto* game = played ? played->As<NpcProtectGame>() : nullptr;
  hasFigure_ = game && game->guardian();
  CanvasGroup& group = GetObject().GetOrAdd<CanvasGroup>();
  group.alpha = hasFigure_ ? 1 : 0;
  group.touchable = hasFigure_;
  if (!hasFigure_) return;
  ShowFigure(*game);

  wave.Show(game->hasStarted() && game->maxWaveCount() > 0);
  const int number = game->wave() + 1;
  wave.Set(Format(Lang::BattlePve::WaveNumber.Get(), Format("{0}/{1}", number, game->maxWaveCount())));
  if (std::exchange(wave_, number) != number) PopIn(wave.GetObject());

  const int frames = game->FramesToNextWave(*battle);
  next.Show(frames > 0);
  next.SetText(
      Format("{0}  {1}", Lang::BattlePve::NextWaveIn.Get(), (frames + kFramesPerSecond - 1) / kFramesPerSecond));
}

void ProtectPanel::ShowFigure(const NpcProtectGame& game) {
  const Avatar& figure = *game.guardian();
  health->SetShare(figure.IsDead() ? 0 : float(figure.healthMgr->GetHpRate()) / 1000);
  if (std::exchange(figureId_, figure.entityId) == figure.entityId) return;
  const auto row = GetConfigDic<MonsterData>().Find(figure.avatarData.tplId);
  name.Set(row ? Utility::GetLangValueByLine(row->nameTextPath) : std::string_view());
  head.Set(row ? GetApp().assets.LoadSprite(row->headIconPath) : Sprite());
}

void ProtectPanel::CallNextWave() {
  BattleManager::Instance().Input({.kind = InputKind::kMiniGame, .id = int(GameMove::kNextWave)});
}

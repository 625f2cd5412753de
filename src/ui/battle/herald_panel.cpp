#include "ui/battle/herald_panel.h"

#include <algorithm>

#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/monster.h"
#include "battle/view/scene_point.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/mainroguebuffguide.h"
#include "config/tables/monster.h"
#include "config/tables/otherbuffbasic.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "ui/battle/stage_name.h"
#include "ui/rewards/reward_light.h"

REGISTER_COMPONENT(HeraldPanel);

void HeraldPanel::OnCreate() {
  UiPart::OnCreate();
  card.GetObject().GetOrAdd<CanvasGroup>().touchable = false;
  constexpr float kMargin = 72;  // above the sign of a practice fight
  above_ = below_ = card.GetObject().area;
  below_.anchorMin.y = below_.anchorMax.y = below_.pivot.y = 0;
  below_.position.y = kMargin;
  card.Hide();
}

// ----- What there is to announce -----

void HeraldPanel::ShowStage() {
  const BattleData& battle = BattleManager::Instance().battle()->data;
  Card stage{.figure = "Ui|flag", .name = StageName(battle), .goals = ScoreGoals(battle)};
  if (!stage.goals.empty()) stage.seconds = 3;
  if (!stage.name.empty()) waiting_.push_back(std::move(stage));
  if (battle.battleType == BattleType::BT_ROGUE_PVE) ShowSeries();
}

// Once for each player.
void HeraldPanel::ShowSeries() {
  const BattleData& battle = BattleManager::Instance().battle()->data;
  const auto& rows = GetConfigDic<MainroguebuffguideData>();
  const auto row = std::ranges::find(rows, battle.trialGradeId, &MainroguebuffguideData::mainRogueId);
  if (row == rows.end()) return;
  const std::string key = Format("BuffGuideKey_{0}{1}", row->id, User().playerInfo.id);
  if (GetApp().preferences.GetInt(key) != 0) return;
  GetApp().preferences.SetInt(key, 1);
  const auto buff = GetConfigDic<OtherbuffbasicData>().Find(row->seriesBuff);
  waiting_.push_back({.figure = std::string(buff ? buff->icon : ""),
                      .name = std::string(Utility::GetLangValueByLine(row->buffNameText)),
                      .words = std::string(Utility::GetLangValueByLine(row->buffInfoText)),
                      .sound = "Common/Music/Ui/ui_Sound_GuideBattleBuff",
                      .seconds = 3});
}

HeraldPanel::Card HeraldPanel::FoeCard(const MonsterData& row) {
  return {.figure = std::string(row.bossShowPath),
          .name = std::string(Utility::GetLangValueByLine(row.nameTextPath)),
          .sound = "Common/Music/Ui/ui_Sound_bossWarning",
          .seconds = 1.5f};
}

void HeraldPanel::OnEliteMonsterShowMsg(const BattleViewMsg::EliteMonsterShow& message) {
  const auto row = GetConfigDic<MonsterData>().Find(message.monster);
  if (row && !row->bossShowPath.empty()) waiting_.push_back(FoeCard(*row));
}

void HeraldPanel::ShowBoss(const Monster& boss) {
  constexpr float kUntilInView = 0.9f;
  const auto row = ConfigUtility::GetMonsterData(boss.avatarData.tplId);
  if (row->bossShowPath.empty() || !boss.IsEndMonsterBoss()) return;  // others are told of as they come
  Card card = FoeCard(*row);
  card.heading = Lang::BattlePve::BossWarning.Get();
  card.words = Utility::GetLangValueByLine(row->failingTextPath);
  card.seconds = 2.1f;
  card.delay = kUntilInView;
  card.boss = boss.entityId;
  waiting_.push_back(std::move(card));
}

void HeraldPanel::ShowServant(const HeroicsoulData& row) {
  waiting_.push_back({.figure = std::string(row.picPath),
                      .name = std::string(Utility::GetLangValueByLine(row.name)),
                      .sound = std::string(row.audioSoulTrans),
                      .seconds = 1.2f});
}

// ----- The card -----

void HeraldPanel::OnFrame() {
  constexpr float kFade = 0.25f;
  const bool wasShown = left_ > 0;
  left_ -= GetApp().clock.delta;
  for (Card& next : waiting_) next.delay -= GetApp().clock.delta;
  if (left_ > 0) return;
  if (!waiting_.empty() && waiting_.front().delay <= 0) {
    const Card next = std::move(waiting_.front());
    waiting_.pop_front();
    left_ = waiting_.empty() ? next.seconds : next.seconds / 2;  // nobody waits long to be announced
    Show(next);
  } else if (wasShown) {
    GetApp().tweens.Play(FadeTo(*card.GetObject().Get<CanvasGroup>(), 0, kFade).OnDone([this] { card.Hide(); }));
  }
}

void HeraldPanel::Show(const Card& shown) {
  constexpr float kWay = 60, kSeconds = 0.25f;
  if (!shown.sound.empty()) AudioMgr::Instance().PlaySoundClip(shown.sound);
  ShowFigure(shown.figure);
  heading.Set(shown.heading);
  name.Set(shown.name);
  words.Set(shown.words);
  for (Text* text : {&heading, &words}) text->Show(!(*text)->text.empty());
  for (std::size_t i = 0; i < std::size(goals); ++i) {
    goals[i].Show(i < shown.goals.size());
    if (goals[i].Shown()) goals[i]->SetupData(*shown.goals[i], true);
  }
  Object& object = card.GetObject();
  CanvasGroup& group = *object.Get<CanvasGroup>();
  GetApp().tweens.KillAllOf(object);
  GetApp().tweens.KillAllOf(group);
  card.Show();
  group.alpha = 0;
  GetApp().tweens.Play(FadeTo(group, 1, kSeconds));
  const bool isBelow = StandsAbove(shown.boss);
  const float way = isBelow ? -kWay : kWay;  // from the edge
  object.area = isBelow ? below_ : above_;
  object.area.position.y += way;
  GetApp().tweens.Play(MoveYTo(object, object.LocalPosition().y - way, kSeconds).SetEase(Ease::OutQuint));
}

bool HeraldPanel::StandsAbove(int entity) const {
  const Battle* battle = BattleManager::Instance().battle();
  const IEntity* body = battle ? battle->entities->GetEntityByID(entity) : nullptr;
  const Weak<SceneCamera> camera = GetApp().scenes.FindComponent<SceneCamera>();
  return body && camera && camera->WorldToScreen(Vec3f(ToScene(body->GetPosition()))).y > camera->TargetSize().y / 2;
}

void HeraldPanel::ShowFigure(const std::string& path) {
  Object& frame = figure.GetObject();
  frame.DestroyChildren();
  if (path.find('|') != std::string::npos) {
    Kit::AddDrawing(frame, "Picture", path, Area::Fill()).Get<ImageWidget>()->keepShape = true;
  } else if (!path.empty()) {
    Object& picture = GetApp().scenes.Instantiate(path, &frame);
    const float size = std::min(frame.Size().x / picture.Size().x, frame.Size().y / picture.Size().y);
    picture.area.anchorMin = picture.area.anchorMax = {0.5f, 0.5f};
    picture.scale = {size, size, 1};
  }
  PopIn(frame);
}

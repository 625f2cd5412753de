#include "base/messages/mainroguepvemsg.h"
#include "config/arguments.h"
#include "config/enums/guidelevelp.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "core/common/screens/battleroguepveendview.h"
#include "core/common/screens/rogueinfoview.h"
#include "engine/app.h"
#include "net/commands/rogue.h"
#include "net/messages/rogue.pb.h"
#include "net/room/room_client.h"
#include "player/rules/functions.h"
#include "player/rules/main_rogue.h"
#include "player/rules/rewards.h"
#include "session/battle_manager.h"
#include "session/start_run.h"
#include "ui/framework/navigation.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/rogue/sweep.h"

// A grade of the runs before its fight, beside the map. Argument: its row; without one the last stays.
class RogueInfoView final : public View {
 public:
  PanelOf<StageInfoPanel> stage{*this, "stage"};
  Button back{*this, "back", &RogueInfoView::HideView};

  void BeginShow(const Args& args) override;
  void Renew() override { stage->sweepLock.Show(!CanSweep()); }

 private:
  bool CanSweep() const { return MainRogue::CanSweep(*grade_) && IsFunctionOpen(GuideLevelP::fastFight); }
  void Fight();
  void Start();
  void Sweep();
  void SendSweep();
  void OnSwept(const RogueSweepResponse& reply);
  void OnStarted(const RogueStartResponse& reply);

  Ref<const MainrogueData> grade_;
};
REGISTER_VIEW(RogueInfoView);

void RogueInfoView::BeginShow(const Args& args) {
  const Screens::RogueInfoView opened = args;
  stage->CloseByTouchBeside(*this);
  if (opened.grade) grade_ = opened.grade;
  if (!grade_) grade_ = MainRogue::LastOpen();
  if (!grade_) return HideView();
  stage->onFight = [this] { Fight(); };
  stage->onSweep = [this] { Sweep(); };
  const std::string rewards = Format("{0}|{1}", grade_->rewardShow, grade_->closeReward);
  stage->Show({.name = Utility::GetLangValueByLine(grade_->rogueNameText),
               .text = Utility::GetLangValueByLine(grade_->infoText),
               .picture = grade_->bigIcon,
               .effects = IntList(grade_->mapBuff),
               .monsters = IntList(grade_->monsterShow),
               .rewards = rewards,
               .energy = grade_->apCost,
               .power = grade_->rolePowerShow,
               .ability = grade_->abilityParam,
               .warnFrom = grade_->abilityShowParam});
}

void RogueInfoView::Fight() {
  const bool isInTeam = RoomClient::Instance().InRoom() && Int(Arg(GameArg::kMainRogueTeamSwitch)) == 0;
  if (Refuses({{MainRogue::IsLocked(*grade_), Lang::Chapter::LockedTip},
               LacksEnergy(grade_->apCost),
               {isInTeam, Lang::Chapter::NotInTeam}})) {
    return;
  }
  stage->FightOrWarn(Bind<&RogueInfoView::Start>(this));
}

void RogueInfoView::Start() {
  RogueStartRequest request;
  request.set_grade(static_cast<std::uint32_t>(grade_->id));
  Send<RogueStart>(std::move(request), &RogueInfoView::OnStarted);
}

void RogueInfoView::OnStarted(const RogueStartResponse& reply) { StartRun(grade_->id, reply, GetApp().preferences); }

void RogueInfoView::Sweep() {
  if (RefuseClosedFunction(GuideLevelP::fastFight)) return;
  if (Refuses({{!MainRogue::CanSweep(*grade_), Lang::Chapter::SweepLockedTip}})) return;
  AskForSweep(*grade_, Bind<&RogueInfoView::SendSweep>(this));
}

void RogueInfoView::SendSweep() {
  RogueSweepRequest request;
  request.set_grade(static_cast<std::uint32_t>(grade_->id));
  Send<RogueSweep>(std::move(request), &RogueInfoView::OnSwept);
}

void RogueInfoView::OnSwept(const RogueSweepResponse& reply) {
  BattleResult& result = BattleManager::Instance().result;
  result = {};
  result.winItems = GetAllTypeItems(reply.reward()).items;
  OpenScreen(Screens::BattleRoguePveEndView{.hasWon = true});
  Tell(MainRoguePveMsg::UpdateShowWildBoss{.isShown = true});
  TellOfSweep(*grade_);
}

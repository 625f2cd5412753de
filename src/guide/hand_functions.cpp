#include "guide/hand_functions.h"

#include <string_view>
#include <vector>

#include "base/log.h"
#include "base/message_bus.h"
#include "base/messages/battleviewmsg.h"
#include "base/messages/viewmsg.h"
#include "base/text.h"
#include "core/common/screens/trialview.h"
#include "net/commands/hero.h"
#include "net/commands/session.h"
#include "net/messages/hero.pb.h"
#include "net/messages/session.pb.h"
#include "player/models/guide_data.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/sdk_interface.h"
#include "ui/hero/equip_slots.h"

namespace {
constexpr int kFirstDrawGuide = 15;
constexpr std::string_view kFirstDrawEvent = "Tuto_10", kWornEvent = "CatWeapon_equip";

using Params = HandFunctionLogic::Params;
int First(Params params) { return params.empty() ? 0 : ToInt(params[0]); }

void ShowView(Params params) {
  constexpr std::size_t kMost = 5;
  if (params.empty()) return Log::Info("the show view must have on arg");
  const auto view = ViewType(First(params));
  if (view == Screens::TrialView::kType) return OpenScreen(Screens::TrialView(), "TrialViewLogic");
  if (params.size() > kMost) return;
  std::vector<Boxed> args = {view, nullptr};
  for (const std::string& param : params.subspan(1)) args.emplace_back(std::string_view(param));
  MessageManager::Instance().DispatchMsgByType(ViewMsg::Show::kId, Args(args));
}
}  // namespace

struct HandFunction {
  using enum HandFunctionEnum;
  HandFunctionEnum function;
  void (*run)(HandFunctionLogic& logic, Params params);
  bool isNeeded = false;

  static const HandFunction* Find(HandFunctionEnum function);
};

const HandFunction* HandFunction::Find(HandFunctionEnum function) {
  using Logic = HandFunctionLogic;
  static constexpr HandFunction kFunctions[] = {
      {kNull, [](Logic&, Params) { Log::Error("HandFunctionNull"); }},
      {SHOW_VIEW, [](Logic&, Params params) { ShowView(params); }},
      {HIDE_ALL_VIEW, [](Logic&, Params) { Tell(ViewMsg::HideAllViews()); }},
      {HIDE_SPECIFY_VIEW,
       [](Logic&, Params params) {
         for (const std::string& view : params) {
           CloseScreen(ViewType(ToInt(view)));
         }
       }},
      {WEAR_EQUIP, [](Logic& logic, Params params) { logic.WearEquip(First(params)); }},
      {FINISH_GUIDE_VALUE, [](Logic& logic, Params params) { logic.RequestRecordGuideValue(First(params), false); }},
      {PAUSE_GAME_LOGIC,
       [](Logic&, Params params) { BattleManager::Instance().Pause(params.empty() || params[0] != "0"); }},
      {SHOW_SERVANT_BTN, [](Logic&, Params) { Tell(BattleViewMsg::ShowServantBtn()); }, true},
      {SHOW_BATTLESKILL_BTN,
       [](Logic&, Params params) { Tell(BattleViewMsg::ShowBattleSkillBtn{.slot = First(params)}); }, true},
      {SHOW_MOVE_BTN, [](Logic&, Params) { Tell(BattleViewMsg::ShowBattleMoveBtn()); }, true},
      {SHOW_ATTACK_BTN, [](Logic&, Params) { Tell(BattleViewMsg::ShowBattleAttackBtn()); }, true},
      {SHOW_HERO_HP, [](Logic&, Params) { Tell(BattleViewMsg::ShowBattleHeroHp()); }, true},
      {SHOW_DODGE_BTN, [](Logic&, Params) { Tell(BattleViewMsg::ShowBattleDodgeBtn()); }, true},
      {SHOW_ROGUEBUFF, [](Logic&, Params params) { Tell(BattleViewMsg::ShowRogueBuff{.isShown = First(params) == 1}); },
       true},
      {FIRST_BATTLE_END,
       [](Logic&, Params) {
         BattleManager& battles = BattleManager::Instance();
         if (battles.battleType() != BattleType::BT_GUIDE_PVE) return;
         OwnGuides().SetFirstBattleComplete(true);  // no more lessons on the way out
         battles.Input({.kind = InputKind::kChoice});
       },
       true}};
  const auto found = std::ranges::find(kFunctions, function, &HandFunction::function);
  return found == std::end(kFunctions) ? nullptr : &*found;
}

void HandFunctionLogic::CallHandFunction(HandFunctionEnum function, Params params) {
  if (const HandFunction* found = HandFunction::Find(function)) found->run(*this, params);
}

bool HandFunctionLogic::IsKnown(HandFunctionEnum function) {
  return function == HandFunctionEnum::LOTTERY || HandFunction::Find(function);
}

bool HandFunctionLogic::IsNeeded(HandFunctionEnum function) {
  const HandFunction* found = HandFunction::Find(function);
  return found && found->isNeeded;
}

void HandFunctionLogic::RequestRecordGuideValue(int value, bool isStep) {
  GuideDataManager& guides = OwnGuides();
  guides.SetGuideComplete(value, true);
  NoviceSetRequest request;
  request.set_flagindex(value);
  request.set_progress(int(guides.guideProgress));
  const bool isReported = isStep && value == kFirstDrawGuide;
  Send<NoviceSet>(std::move(request),
                  isReported ? &HandFunctionLogic::OnFirstDrawTaught : &HandFunctionLogic::OnRecorded);
}

void HandFunctionLogic::OnFirstDrawTaught() {
  TrackMgr::SendGameTrackWithParam(kFirstDrawEvent, {{"track_type", std::string(kFirstDrawEvent)}});
}

void HandFunctionLogic::WearEquip(int item) {
  UserInfoManager& user = User();
  const Item* found = user.items.GetItemByTplId(item);
  if (!found || user.playerInfo.ownHeroList.empty()) return Log::Error("Not found item data");
  if (!IsBetter(*found, user.playerInfo.ownHeroList.front())) return;  // he found something himself meanwhile
  HeroEquipRequest request;
  request.set_tplid(user.playerInfo.ownHeroList.front().tplId);
  Messages::Equip& equip = *request.add_equips();
  equip.set_pos(std::uint32_t(found->tplConfig->equipPosType));
  equip.set_id(found->dataId);
  Send<HeroEquip>(std::move(request), &HandFunctionLogic::OnWorn);
}

void HandFunctionLogic::OnWorn() {
  TrackMgr::SendGameTrackWithParam(kWornEvent, {{"track_type", std::string(kWornEvent)}});
}

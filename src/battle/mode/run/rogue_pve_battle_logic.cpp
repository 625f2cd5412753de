#include "battle/mode/run/rogue_pve_battle_logic.h"

#include <algorithm>
#include <stdexcept>

#include "base/log.h"
#include "base/messages/battlemsg.h"
#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/data/build/run_buffs.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "battle/map/map_creator.h"
#include "battle/weapon/weapon.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/ordealbuff.h"
#include "config/tables/smallshop.h"

namespace {
// The better of a servant's and the run's own buff counts, and the run's has changed.
void RenewServantBuffs(Hero& hero) {
  if (Weapon* weapon = hero.weaponMgr->GetActiveWeapon()) weapon->skills.GiveBlessings();
}
}  // namespace

using PointState = ActionPoint::State;

// ----- The stages -----

const BattleRogueLayerData* RoguePveBattleLogic::Stage(int stageIndex) const {
  const auto& stages = battle_.data.run.stages;
  const auto stage = std::ranges::find(stages, stageIndex, &BattleRogueLayerData::stageIndex);
  return stage == stages.end() ? nullptr : &*stage;
}

int RoguePveBattleLogic::StageOf(int roomId) const {
  const int now = battle_.data.run.stageIndex;
  return GetRoomDataById(battle_.data, roomId, now) ? now : now + 1;
}

const BattleRogueRoomData* RoguePveBattleLogic::CurRoomData() const {
  return GetRoomDataById(battle_.data, CurRoom().roomId, battle_.data.run.stageIndex);
}

bool RoguePveBattleLogic::IsResumed() const { return battle_.data.run.isResumed; }

int RoguePveBattleLogic::FirstRoom() const {
  const BattleRogueLayerData* stage = Stage(battle_.data.run.stageIndex);
  if (!stage || stage->roomDatas.empty()) throw std::runtime_error("No rogue datas");
  const auto& rooms = stage->roomDatas;
  const auto resumed = std::ranges::find(rooms, battle_.data.run.roomIndex, &BattleRogueRoomData::serverRoomId);
  return IsResumed() && resumed != rooms.end() ? resumed->roomId : rooms.front().roomId;
}

Room& RoguePveBattleLogic::BuildRoom(int roomId, Vec2 corner, bool isFirst) {
  const int stage = StageOf(roomId);
  const BattleRogueRoomData* room = GetRoomDataById(battle_.data, roomId, stage);
  if (!room) throw std::runtime_error("Not found rogue room data!!");
  if (isFirst) battle_.data.battleId = room->mapId;
  return MapCreator(battle_).LoadSingleRogueMap(*room, Stage(stage + 1), corner, isFirst);
}

void RoguePveBattleLogic::LoadHeroRes() {
  RunBattleLogic::LoadHeroRes();
  for (const BattleRogueLayerData& stage : battle_.data.run.stages) {
    if (stage.stageIndex < battle_.data.run.stageIndex) continue;
    for (const BattleRogueRoomData& room : stage.roomDatas) ExpectRoom(room.mapId);
  }
}

// ----- A room and its event -----

bool RoguePveBattleLogic::WasRoomOver() const {
  const BattleRogueRoomData* room = CurRoomData();
  return room && room->isComplete;
}

void RoguePveBattleLogic::Begin() {
  if (Hero* hero = player()) AddExtraTypeBuffs(*hero, true);
  RunBattleLogic::Begin();
}

void RoguePveBattleLogic::OnRoomBegin(Room&) {
  acting_.Stop();
  isOpen_ = isComplete_ = isHealTaken_ = false;
  eventPoint_ = 0;
  const BattleRogueRoomData* room = CurRoomData();
  if (!room) return Log::Error("Not found rogue room data!!");
  battle_.data.battleId = room->mapId;
  if (KindOf(room->rogueEventType).waitsForPlayer) {
    eventPoint_ = actionPoints_
                      .Add({.type = RogueActionType::RAT_SHOP_EVENT,
                            .position = PlaceInRoom("event"),
                            .state = PointState::kClosed,
                            .event = room->rogueEventType})
                      .id;
  }
  if (room->rogueEventType == RogueEventType::RET_Shop) {
    actionPoints_.Add(
        {.type = RogueActionType::RAT_SELL_SHOP, .position = PlaceInRoom("stand"), .state = PointState::kClosed});
  }
  if (!room->isTwiceEvent) ShowSigns();
}

// What else the stage has; of use once the room's own event is over.
void RoguePveBattleLogic::ShowSigns() {
  const BattleRogueLayerData* stage = Stage(battle_.data.run.stageIndex);
  const auto second = std::ranges::find(stage->roomDatas, true, &BattleRogueRoomData::isTwiceEvent);
  const auto add = [this](RogueActionType type, std::string_view place, int room, RogueEventType event) {
    actionPoints_.Add(
        {.type = type, .position = PlaceInRoom(place), .state = PointState::kClosed, .roomId = room, .event = event});
  };
  if (second != stage->roomDatas.end()) {
    add(RogueActionType::RAT_ENTER_SUBROOM_ACTION, "sign1", second->roomId, second->rogueEventType);
  }
  if (!stage->smallShopData.empty()) add(RogueActionType::RAT_SMALL_SHOP, "sign2", 0, {});
  if (!stage->ordealBuffIds.empty()) add(RogueActionType::RAT_ORDEAL_BUFF, "sign3", 0, {});
}

void RoguePveBattleLogic::OnRoomOver(bool isCleared) {
  const BattleRogueRoomData* room = CurRoomData();
  if (!room || room->isComplete) {  // of a run that goes on where it was left
    isComplete_ = true;
    return EndEvent(true);
  }
  if (!isCleared || KindOf(room->rogueEventType).waitsForPlayer) return EndEvent(false);
  acting_ = battle_.routines.Start(*this, ActLater());
}

// A hero who fell with the last monster decides first whether he comes back. Behind the run's victory nobody is asked.
Routine RoguePveBattleLogic::ActLater() {
  const int end = battle_.frameCount() + Int(Arg(MainRogueArg::kEventDelay));
  co_await Until([this, end] { return battle_.frameCount() >= end && (player() || battle_.IsOver()); });
  ActiveEvent();
}

// From now on it is the session's turn, which shows what there is to choose and asks the server.
void RoguePveBattleLogic::ActiveEvent() {
  if (isComplete_) return;
  const BattleRogueRoomData* room = CurRoomData();
  if (room->rogueEventType == RogueEventType::RET_RestRoom) {
    RoomEventData data;
    ReadJson(room->eventParams, data);
    isComplete_ = true;
    if (Hero* hero = player()) RunGifts::HealPerMille(battle_, *hero, data.add);
    if (ActionPoint* point = actionPoints_.Find(eventPoint_)) point->state = PointState::kUsed;
  }
  battle_.Show(BattleMsg::ActionRogueEvent{.action = RogueActionType::RAT_EVENT_ACTION});
}

// The way on opens once, whoever asks for it.
void RoguePveBattleLogic::EndEvent(bool isForced) {
  if (std::exchange(isOpen_, true)) return;
  const BattleRogueRoomData* room = CurRoomData();
  battle_.Show(BattleMsg::RogueEventEnd{.isForced = isForced, .event = room ? room->rogueEventType : RogueEventType()});
  for (ActionPoint& point : actionPoints_.All()) {
    const bool isUsed = point.id == eventPoint_ && isComplete_;
    point.state = isUsed ? PointState::kUsed : PointState::kOpen;
  }
  OpenPortals();
}

std::optional<RogueEventType> RoguePveBattleLogic::BehindDoor(int roomId) const {
  const BattleRogueRoomData* room = GetRoomDataById(battle_.data, roomId, battle_.data.run.stageIndex + 1);
  return room ? std::optional(room->rogueEventType) : std::nullopt;
}

bool RoguePveBattleLogic::IsRewarded() const { return isOpen_ || !isWin(); }

// ----- What the player does -----

void RoguePveBattleLogic::OnAction(ActionPoint& point) {
  if (point.id == eventPoint_) return ActiveEvent();
  battle_.Show(BattleMsg::ActionRogueEvent{.action = point.type, .point = point.id});
}

void RoguePveBattleLogic::OnInput(const BattleInput& input) {
  if (input.kind != InputKind::kChoice) {
    const int revived = battle_.data.pveReviveTimes;
    RunBattleLogic::OnInput(input);
    if (battle_.data.pveReviveTimes > revived && battle_.data.run.info) ++battle_.data.run.info->reviveTimes;
    return;
  }
  RunAnswer answer;
  std::string errors;
  if (!ReadJson(input.text, answer, &errors)) return Log::Error("An answer to a run can't be read: {0}", errors);
  OnAnswer(answer);
}

void RoguePveBattleLogic::OnAnswer(const RunAnswer& answer) {
  using Step = RunAnswer::Step;
  Hero* hero = player();
  // Before the run forgets it.
  const auto& info = battle_.data.run.info;
  const auto sold =
      info ? std::ranges::find(info->battleBuffDatas, answer.id, &BattleRogueInfoData::RogueBuffData::buffId)
           : std::vector<BattleRogueInfoData::RogueBuffData>::const_iterator();
  const int soldSpell = info && sold != info->battleBuffDatas.end() ? BuildRules::SpellOf(*sold) : 0;
  if (answer.run) {
    TakeRun(*answer.run);
    battle_.Show(BattleViewMsg::RogueInfoUpdate());
  }

  switch (answer.step) {
    case Step::kEvent: {
      const BattleRogueRoomData* room = CurRoomData();
      if (!room) return;
      isComplete_ = true;
      Apply(answer, room->rogueEventType, room->eventParams);
      if (ActionPoint* point = actionPoints_.Find(eventPoint_)) point->state = PointState::kUsed;
      return EndEvent(false);
    }
    case Step::kGoods:
      return OnGoodsBought(answer);
    case Step::kSmallShop:
      return OnSmallShopAdd(answer.id);
    case Step::kSale:
      if (!hero) return;
      if (soldSpell != 0) hero->spellMgr->CancelWithTraces(soldSpell, false);
      RenewServantBuffs(*hero);
      return RenewExtraTypeBuffs(*hero, false);
    case Step::kOrdeal:
      if (ActionPoint* sign = actionPoints_.Find(RogueActionType::RAT_ORDEAL_BUFF)) sign->state = PointState::kUsed;
      return OnOrdealBuff(answer.id);
    case Step::kHeal:
      if (hero && !std::exchange(isHealTaken_, true)) {
        RunGifts::Heal(battle_, *hero, Int(Arg(MainRogueArg::kSupRoomResHp)));
      }
      return;
    case Step::kSecondRoom:
      if (ActionPoint* sign = actionPoints_.Find(RogueActionType::RAT_ENTER_SUBROOM_ACTION)) {
        sign->state = PointState::kUsed;
        BeginPassage(sign->roomId, "");
      }
      return;
    case Step::kNextRoom:
      EnterNextRoom();
      return ProgressTimeBuffs();
    case Step::kStay:
      return StayHere();
    case Step::kNewOffer:
      return battle_.Show(BattleMsg::ActionRogueEvent{.action = RogueActionType::RAT_EVENT_ACTION});
    case Step::kNewPrize:
      return;
  }
}

// What only the battle knows of the run stays: the buffs that it added itself, and what it has seen done in this room.
void RoguePveBattleLogic::TakeRun(const RunState& run) {
  BattleData& data = battle_.data;
  List<BattleRogueInfoData::RogueTimeBuffData> own;
  const auto isOwn = [](const auto& buff) { return buff.isClientAdd; };
  if (data.run.info) std::ranges::copy_if(data.run.info->battleTimeBuffDatas, std::back_inserter(own), isOwn);
  data.run.stageIndex = run.rogueStageIndex;
  data.run.roomIndex = run.rogueRoomIndex;
  data.run.stages = run.battleRogueLayerDatas;
  data.run.info = run.rogueInfoData;
  if (!data.run.info) return;
  auto& timed = data.run.info->battleTimeBuffDatas;
  std::erase_if(timed, isOwn);
  timed.insert(timed.end(), own.begin(), own.end());
}

void RoguePveBattleLogic::Apply(const RunAnswer& answer, RogueEventType type, std::string_view params) {
  Hero* hero = player();
  const RoomEventKind& kind = KindOf(type);
  if (hero && kind.apply) {
    RoomEventData data;
    ReadJson(params, data);
    kind.apply(battle_, *hero, data, answer);
    RenewServantBuffs(*hero);
  }
  if (hero && type == RogueEventType::RET_SingleBuff && answer.id > 0) RenewExtraTypeBuffs(*hero, false);
  battle_.Show(BattleViewMsg::RogueBuffChange());
}

// Goods are events of their own, without a room.
void RoguePveBattleLogic::OnGoodsBought(const RunAnswer& answer) {
  BattleRogueRoomData* room = const_cast<BattleRogueRoomData*>(CurRoomData());
  ShopEventData shop;
  if (!room || !ReadJson(room->eventParams, shop)) return;
  ShopEventData::GoodsInfoData* goods = shop.Find(answer.goods);
  if (!goods) return;
  RogueRoomData bought;
  ReadJson(goods->data, bought);
  goods->is_complete = true;
  room->eventParams = WriteJson(shop);
  Apply(answer, RogueEventType(bought.type), WriteJson(bought.data));
}

void RoguePveBattleLogic::OnSmallShopAdd(int id) {
  constexpr int kHealth = 2, kBuff = 3;
  const auto row = GetConfigDic<SmallshopData>().Find(id);
  Hero* hero = player();
  if (row && hero && row->type == kHealth) {
    hero->RestoreHp(hero->healthMgr->curMaxHp() * Int(row->param) / 100);
  } else if (row && hero && row->type == kBuff) {
    RunGifts::GiveBuff(*hero, IntList(row->param)[1]);
    RunGifts::ShowGain(*hero);
  }
  battle_.Show(BattleViewMsg::RogueBuffChange());
}

void RoguePveBattleLogic::OnOrdealBuff(int id) {
  const auto row = GetConfigDic<OrdealbuffData>().Find(id);
  Hero* hero = player();
  if (row && hero) RunGifts::GiveBuff(*hero, row->badBuffId);
  battle_.Show(BattleViewMsg::RogueBuffChange());
}

// ----- Damage -----

// The best sum within about a second. A hit that comes when the time is over still counts for it.
void RoguePveBattleLogic::CountDamage(int attackerId, std::int64_t damage) {
  constexpr int kWindow = 16;  // frames
  const Hero* hero = player();
  if (!hero || attackerId != hero->entityId) return;
  damage_ += damage;
  if (battle_.frameCount() - damageStart_ < kWindow) return;
  damageStart_ = battle_.frameCount();
  bestDamage_ = std::max(bestDamage_, std::exchange(damage_, 0));
}

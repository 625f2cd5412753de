#include "battle/mode/run/theme_race_battle_logic.h"

#include <algorithm>
#include <stdexcept>

#include "base/log.h"
#include "base/messages/battlemsg.h"
#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/map/map_creator.h"
#include "battle/map/path/a_star_path.h"
#include "battle/mode/run/room_events.h"

namespace {
const ThemeRaceLayerData* LayerWith(const ThemeRaceData& race, std::int32_t ThemeRaceLayerData::*key, int value) {
  const auto layer = std::ranges::find(race.layers, value, key);
  return layer == race.layers.end() ? nullptr : &*layer;
}

int PerMille(std::int64_t now, std::int64_t whole) {
  return int(whole > 0 ? std::clamp<std::int64_t>(now * 1000 / whole, 1, 1000) : 1);
}
}  // namespace

// ----- The layers -----

const ThemeRaceLayerData* CurLayer(const ThemeRaceData& race) {
  return LayerWith(race, &ThemeRaceLayerData::layerSort, race.layerIndex);
}

int ThemeRaceBattleLogic::FirstRoom() const {
  const ThemeRaceLayerData* layer = CurLayer(battle_.data.race);
  if (!layer) throw std::runtime_error("No rogue datas");
  return layer->roomId;
}

Room& ThemeRaceBattleLogic::BuildRoom(int roomId, Vec2 corner, bool isFirst) {
  const ThemeRaceLayerData* layer = LayerWith(battle_.data.race, &ThemeRaceLayerData::roomId, roomId);
  if (!layer) throw std::runtime_error("A race has no such layer.");
  if (isFirst) battle_.data.battleId = layer->mapId;
  return MapCreator(battle_).LoadSingleThemeRaceMap(*layer, corner, isFirst);
}

void ThemeRaceBattleLogic::LoadHeroRes() {
  RunBattleLogic::LoadHeroRes();
  for (const ThemeRaceLayerData& layer : battle_.data.race.layers) {
    if (layer.layerSort >= battle_.data.race.layerIndex) ExpectRoom(layer.mapId);
  }
}

bool ThemeRaceBattleLogic::IsResumed() const { return battle_.data.race.isResumed; }

bool ThemeRaceBattleLogic::WasRoomOver() const {
  const ThemeRaceLayerData* layer = CurLayer(battle_.data.race);
  return !layer || layer->isComplete;
}

std::optional<RogueEventType> ThemeRaceBattleLogic::BehindDoor(int roomId) const {
  const bool isThere = LayerWith(battle_.data.race, &ThemeRaceLayerData::roomId, roomId);
  return isThere ? std::optional(RogueEventType{}) : std::nullopt;
}

// ----- The time -----

void ThemeRaceBattleLogic::RegisterMsgs() {
  RunBattleLogic::RegisterMsgs();
  subscriptions_.push_back(
      battle_.bus.Listen(MessageId::kRoomStartSpawnLogic, this, &ThemeRaceBattleLogic::OnRoomStartSpawnMsg));
}

void ThemeRaceBattleLogic::OnRoomStartSpawnMsg(const RoomFlowMsg&) { clock_.Start(Budget() - cost_); }

void ThemeRaceBattleLogic::Frame() {
  if (!isGameOver_ && clock_.RunsOut()) isGameOver_ = isTimeUp_ = true;
  RunBattleLogic::Frame();
}

int ThemeRaceBattleLogic::GetBattleLiveTime() const { return isTimeUp_ ? 0 : LeftSeconds(); }

int ThemeRaceBattleLogic::LeftSeconds() const {
  return std::max(Budget() - cost_ - clock_.Elapsed(), 0) / kFramesPerSecond;
}

// A fight that ran out of time doesn't count: what was left before it stands.
void ThemeRaceBattleLogic::SetupScore() {
  cost_ += clock_.Stop();
  battle_.result.leftSeconds = LeftSeconds();
  battle_.result.heroRemains = HeroRemains(player());
}

// ----- Between two layers -----

void ThemeRaceBattleLogic::OnRoomOver(bool isCleared) {
  cost_ += clock_.Stop();
  if (isGameOver_) return;
  const ThemeRaceLayerData* layer = CurLayer(battle_.data.race);
  const Hero* hero = player();
  if (!isCleared || !layer || layer->isComplete || layer->eventSupIds.empty() || !hero) return OpenPortals();
  constexpr Fixed kAround = 2;  // beside the hero, not upon him
  const Fixed x = battle_.random.Range(-kAround, kAround);
  const Fixed y = battle_.random.Range(-kAround, kAround);
  actionPoints_.Add({.type = RogueActionType::RAT_THEME_RACE,
                     .position = battle_.aStarPath->GetNearestWalkablePos(hero->GetPosition() + Vec2{x, y})});
  battle_.Show(SoundPlayed{.path = "Common/Music/BattleNormal/BossItemDrop", .entityId = -1, .loops = false});
}

void ThemeRaceBattleLogic::OnAction(ActionPoint& point) {
  battle_.Show(BattleMsg::ActionRogueEvent{.action = point.type, .point = point.id});
}

void ThemeRaceBattleLogic::OnInput(const BattleInput& input) {
  if (input.kind != InputKind::kChoice) return RunBattleLogic::OnInput(input);
  RaceAnswer answer;
  std::string errors;
  if (!ReadJson(input.text, answer, &errors)) return Log::Error("An answer to a race can't be read: {0}", errors);
  BattleData& data = battle_.data;
  switch (answer.step) {
    case RaceAnswer::Step::kSupplies: {
      ActionPoint* box = actionPoints_.Find(RogueActionType::RAT_THEME_RACE);
      if (!box || box->state == ActionPoint::State::kUsed) return;  // once for each box
      box->state = ActionPoint::State::kUsed;
      if (!answer.items.empty()) TakeSupplies(answer.items);
      return OpenPortals();
    }
    case RaceAnswer::Step::kNextLayer:
      if (!passage() || !passage()->isBuilt) return;
      ++data.race.layerIndex;
      for (ThemeRaceLayerData& layer : data.race.layers) {
        if (layer.layerSort == data.race.layerIndex) layer.eventSupIds = answer.supplies;
      }
      if (const ThemeRaceLayerData* layer = CurLayer(battle_.data.race)) data.battleId = layer->mapId;
      return EnterNextRoom();
    case RaceAnswer::Step::kStay:
      return StayHere();
  }
}

// ----- The hero -----

std::string HeroRemains(const Hero* hero) {
  BattleRemainHpAvatarData left;
  if (hero) {
    left = {PerMille(hero->healthMgr->curAvatarHp(), hero->healthMgr->curMaxHp()),
            PerMille(hero->magicMgr->GetCurMagicValue(), hero->magicMgr->maxMagicValue()), hero->GetServantEnergy(1),
            hero->GetServantEnergy(2)};
  }
  return WriteJson(left);
}

// In a race the player's record names skills, not blessings: those that supplies brought.
void ThemeRaceBattleLogic::SetupOtherSpells(Hero& hero) {
  hero.spellMgr->SetupOtherSpells(battle_.data.curPlayers.front().buffIds, false, false);
}

void ThemeRaceBattleLogic::SetupPlayerExtDatas(Hero& hero, bool isRevive) {
  const std::string& text = battle_.data.race.heroRemains;
  BattleRemainHpAvatarData left;
  if (isRevive || text.empty() || !ReadJson(text, left)) return;
  hero.healthMgr->SetupHpByRate(std::clamp(left.hpRate, 1, 1000));
  hero.magicMgr->SetupCurMagicValue(hero.magicMgr->maxMagicValue() * std::clamp(left.magicRate, 1, 1000) / 1000);
  hero.ClearServantEnergy(0);
  hero.AddServantEnergy(left.servantRate, 1);
  hero.AddServantEnergy(left.servantRateTwo, 2);
}

// He is made anew from what he has now, as after a revival, and keeps his health and energies. His old weapons look at
// the old record until then.
void ThemeRaceBattleLogic::TakeSupplies(const std::vector<ThemeRaceBagItem>& items) {
  Hero* hero = player();
  if (!hero || battle_.data.curPlayers.empty()) return;
  if (hero->IsInServantState()) hero->ResumeServantModel();
  BattleRemainHpAvatarData left;
  ReadJson(HeroRemains(player()), left);
  BattlePlayerData& record = battle_.data.curPlayers.front();
  BattlePlayerData changed = record;
  for (const ThemeRaceBagItem& item : items) ThemeRaceBuild::Take(changed, item);
  std::swap(record, changed);

  const Vec2 rotation = hero->GetRotation();
  hero->avatarData = record.avatarData;
  battle_.entities->RebirthHero(*hero, hero->GetPosition(), left.hpRate);
  hero->SetupRotation(rotation);
  EquipHero(*hero, record, true);
  hero->healthMgr->SetupHpByRate(left.hpRate);
  hero->magicMgr->SetupCurMagicValue(hero->magicMgr->maxMagicValue() * left.magicRate / 1000);
  hero->ClearServantEnergy(0);
  hero->AddServantEnergy(left.servantRate, 1);
  hero->AddServantEnergy(left.servantRateTwo, 2);
  hero->lockRevDmg = true;  // until the next fight, as everybody whose room is over
  RunGifts::ShowGain(*hero);
}

// How many there are, and what they cost, is the session's to know.
bool ThemeRaceBattleLogic::SendRebirthMsg() {
  battle_.Show(BattleViewMsg::RogueRebirth{.byItem = 1, .byAdvert = 1});
  return true;
}

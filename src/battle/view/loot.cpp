#include "battle/view/loot.h"

#include <cmath>
#include <utility>

#include "battle/battle.h"
#include "battle/map/path/a_star_path.h"
#include "battle/view/scene_point.h"
#include "config/tables/item.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "engine/visual.h"

namespace {
constexpr std::string_view kCoin = "Common/Effect/Prefabs/BattleScenes/CoinEffect";
constexpr std::string_view kEquip = "Common/Effect/Prefabs/BattleScenes/EquipEffect";
constexpr std::string_view kCollected = "Common/Effect/Prefabs/BattleScenes/Effect_shiqu";
constexpr std::string_view kQualityPath[] = {
    "Common/Effect/Prefabs/BattleScenes/Effect_EquipWhite",  "Common/Effect/Prefabs/BattleScenes/Effect_EquipGreen",
    "Common/Effect/Prefabs/BattleScenes/Effect_EquipBlue",   "Common/Effect/Prefabs/BattleScenes/Effect_EquipPurple",
    "Common/Effect/Prefabs/BattleScenes/Effect_EquipOrange", "Common/Effect/Prefabs/BattleScenes/Effect_EquipGold"};
constexpr int kCurrency = 2;                                  // type of an item
constexpr float kThrow = 0.5f, kLanded = 0.9f, kWait = 1.6f;  // seconds since the throw
constexpr float kNear = 2, kReach = 0.5f, kSpeed = 20;
}  // namespace

void Loot::Throw(const std::vector<LootItem>& items, Vec2f from) {
  if (items.empty()) return;
  AudioMgr::Instance().PlaySoundClip("Common/Music/BattleNormal/BossItemDrop");
  int place = 0;
  for (const LootItem& item : items) pieces_.push_back(Make(item, from, place++));
}

Loot::Piece Loot::Make(const LootItem& item, Vec2f from, int place) const {
  constexpr float kTurn = 2.4f;  // an angle that never comes back to where one lies already
  App& app = scene_.GetApp();
  const float reach = 1 + float(app.random.Range(0, 150)) / 100, angle = float(place) * kTurn;
  const Vec2f wanted = from + Vec2f{std::cos(angle), std::sin(angle)} * reach;
  const Vec2 goal = scene_.battle->aStarPath->GetNearestWalkablePos({Fixed(wanted.x), Fixed(wanted.y)});
  const auto row = GetConfigDic<ItemData>().Find(item.itemId);
  const bool isCoin = row && row->type == kCurrency;

  Piece piece{.item = item, .from = from, .goal = ToScene(goal), .speed = kSpeed};
  piece.object = &scene_.New(isCoin ? kCoin : kEquip, from);
  if (const Weak<Object> old = piece.object->Find("Quality")) old->Destroy();  // of its last use
  if (!row || isCoin) return piece;
  if (const Weak<Object> icon = piece.object->Find("Icon")) {
    icon->Get<SpriteRenderer>()->sprite = app.assets.LoadSprite(row->iconPath);
  }
  if (row->quality >= 1 && row->quality <= int(std::size(kQualityPath))) {
    Object& light = app.scenes.Instantiate(kQualityPath[row->quality - 1], piece.object.get());
    light.name = "Quality";
  }
  return piece;
}

void Loot::FetchAll() {
  for (Piece& piece : pieces_) {
    piece.age = std::max(piece.age, kWait);
    piece.speed = 2 * kSpeed;
  }
}

void Loot::Follow(Vec2f hero) {
  const float seconds = scene_.GetApp().clock.delta;
  std::vector<LootItem> collected;  // whoever hears of it may throw more
  std::erase_if(pieces_, [&](Piece& piece) {
    if (piece.object && !Move(piece, hero, seconds)) return false;
    if (piece.object) {
      scene_.ShowFor(0.5f, kCollected, piece.object->LocalPosition());
      piece.object->Destroy();
    }
    collected.push_back(piece.item);
    return true;
  });
  for (const LootItem& item : collected) {
    AudioMgr::Instance().PlaySoundClip("Common/Music/BattleNormal/PickUp", false, 1, -1, true);
    if (onCollected) onCollected(item);
  }
}

bool Loot::Move(Piece& piece, Vec2f hero, float seconds) const {
  constexpr float kHigh = 1.6f, kHop = 0.35f;
  piece.age += seconds;
  const Vec2f place = piece.object->LocalPosition().Flat();
  piece.isFlying |= piece.age >= kWait || (piece.age >= kLanded && (hero - place).Length() <= kNear);
  if (piece.isFlying) {
    const Vec2f way = hero - place;
    const float step = piece.speed * seconds;
    if (way.Length() <= std::max(step, kReach)) return true;
    piece.object->SetLocalPosition(place + way.Normalized() * step);
    return false;
  }
  // Up and down in a high bow, and once more in a low one.
  const float share = std::min(piece.age / kThrow, 1.0f);
  const float hop = std::min(std::max(piece.age - kThrow, 0.0f) / (kLanded - kThrow), 1.0f);
  const float height = 4 * (kHigh * share * (1 - share) + kHop * hop * (1 - hop));
  piece.object->SetLocalPosition(Mix(piece.from, piece.goal, share) + Vec2f{0, height});
  return false;
}

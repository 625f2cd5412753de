#include "battle/view/battle_numbers.h"

#include <cmath>
#include <cstdio>

#include "battle/entity/monster.h"
#include "battle/view/battle_bodies.h"
#include "battle/view/hp_bar.h"
#include "battle/view/scene_point.h"
#include "config/enums/numbertype.h"
#include "config/tables/monster.h"
#include "config/text_reference.h"
#include "core/resource_manager.h"
#include "engine/app.h"
#include "engine/clip.h"
#include "engine/ui/graphics.h"

namespace {
constexpr float kNumberSeconds = 0.7f, kTextSeconds = 0.9f;
constexpr Vec2f kBelowFeet{0, -0.22f};

Color ColorOf(NumberType type) {
  using enum NumberType;
  switch (type) {
    case GRAY:
      return Color::Hex(0xb9c2cf);
    case RED:
      return Color::Hex(0xf2595a);
    case GREEN:
      return Color::Hex(0x8fd694);
    case RED_ORI:
      return Color::Hex(0xff8a4a);
    case BLUE:
      return Color::Hex(0x6fc8ff);
    case GREEN_LIGHT:
      return Color::Hex(0xb6f06a);
    case BROWN:
      return Color::Hex(0xc79a6a);
    case YELLOW:
    case CRIT:
      return Color::Hex(0xffc23d);
    case PURPLE:
      return Color::Hex(0xb07bf7);
    default:
      return {};
  }
}

NumberType TypeOf(const NumberShown& event, const IEntity* entity) {
  if (event.font >= 0) return NumberType(event.font);
  if (event.isRestore) return NumberType::GREEN;
  if (entity && entity->entityType == EntityType::ET_PLAYER) return NumberType::RED;
  if (event.element == 1) return NumberType::RED_ORI;
  if (event.element == 2) return NumberType::BLUE;
  if (event.element == 3) return NumberType::GREEN_LIGHT;
  return NumberType::LED_WHITE;
}

std::string InUnits(double amount, double unit, const char* sign) {
  const double units = amount / unit;
  char text[32];
  std::snprintf(text, sizeof text, "%.*f%s",
                units < 10    ? 2
                : units < 100 ? 1
                              : 0,
                units < 100 ? units : std::trunc(units), sign);
  return text;
}
}  // namespace

std::string BattleNumbers::Short(std::int64_t amount) {
  constexpr double kTenThousand = 1e4, kHundredMillion = 1e8;
  const double size = std::abs(double(amount));
  if (size < kTenThousand) return std::to_string(amount);
  return size < kHundredMillion ? InUnits(size, kTenThousand, "W") : InUnits(size, kHundredMillion, "Y");
}

// Side by side and above one another, so that a whole volley can be read.
Vec2f BattleNumbers::PlaceOf(const NumberShown& event) {
  constexpr Vec2f kPlaces[] = {{0, 0.7f},     {0.6f, 0.8f},   {-0.6f, 0.85f}, {0.3f, 1.15f},
                               {-0.3f, 1.2f}, {0.75f, 1.45f}, {0.1f, 1.55f},  {-0.7f, 1.5f}};
  constexpr double kPause = 0.45, kVolley = 0.08;
  const double now = scene_.GetApp().clock.time;
  if (event.entityId != numbers_.entityId || now - numbers_.last > kPause) numbers_ = {.entityId = event.entityId};
  if (now - numbers_.last > kVolley) numbers_.place = ToScene(event.position);
  numbers_.last = now;
  return numbers_.place + kPlaces[std::size_t(numbers_.count++) % std::size(kPlaces)];
}

void BattleNumbers::On(const NumberShown& event) {
  Object& number = scene_.New("Common/Battle/Common/DamageNumber", PlaceOf(event));
  if (const Weak<Object> mark = number.Find("Crit")) mark->SetActive(event.isCrit);
  number.scale = event.isCrit ? Vec3f{1.4f, 1.4f, 1} : Vec3f{1, 1, 1};
  ResourceManager::Instance().DelayDisposeObj(number, kNumberSeconds);
  const Weak<Object> child = number.Find("Text");
  const Weak<TextWidget> text = child ? child->Get<TextWidget>() : Weak<TextWidget>();
  if (!text) return;
  text->color = ColorOf(TypeOf(event, scene_.FindEntity(event.entityId))).WithAlpha(text->color.a);
  text->text = (event.isRestore ? "+" : "") + (event.isEnergy ? std::to_string(event.amount) : Short(event.amount));
}

// A word as a picture: what elements do together.
void BattleNumbers::On(const TextShown& event) {
  constexpr float kRise = 0.9f;
  Object& word = scene_.New("Common/Battle/Common/BattleWord", ToScene(event.position) + Vec2f{0, 1.1f});
  const Weak<SpriteRenderer> picture = word.Get<SpriteRenderer>();
  if (picture) picture->sprite = scene_.GetApp().assets.LoadSprite(Utility::GetLangValueByLine(event.art));
  scene_.GetApp().tweens.Play(MoveTo(word, word.LocalPosition() + Vec3f{0, kRise, 0}, kTextSeconds));
  ResourceManager::Instance().DelayDisposeObj(word, kTextSeconds);
}

// ----- Bars -----

HpBar* BattleNumbers::BarOf(int entityId) {
  const IEntity* entity = scene_.FindEntity(entityId);
  const Monster* monster = entity && entity->AsAvatar() ? entity->AsAvatar()->AsMonster() : nullptr;
  if (monster && monster->kind() != MonsterKind::kMonster) return nullptr;  // a keg, a spire
  return entityId != scene_.heroId || bars_.contains(entityId) ? AddBar(entityId) : nullptr;
}

HpBar* BattleNumbers::AddBar(int entityId) {
  const IEntity* entity = scene_.FindEntity(entityId);
  const auto* body = bodies_.Find(entityId);
  if (!entity || !body) return nullptr;
  Bar& bar = bars_[entityId];
  if (!bar.bar) {
    bar.place = ToScene(entity->body.FindPosition("HpBar") - entity->GetPosition());
    const char* path = entity->entityType == EntityType::ET_PLAYER ? HpBar::kOfMates : HpBar::kOfMonsters;
    bar.bar = scene_.New(path, body->to + bar.place).Get<HpBar>();
    if (bar.bar) bar.bar->Reset();
    const Avatar* monster = entity->entityType == EntityType::ET_MONSTER ? entity->AsAvatar() : nullptr;
    const auto row = GetConfigDic<MonsterData>().Find(monster ? monster->avatarData.tplId : 0);
    if (bar.bar) bar.bar->ShowModule(row ? row->module : 0);
  }
  return bar.bar ? &*bar.bar : nullptr;
}

// A monster gets its bar by the first hit, and those of a team as soon as there is something to tell of them.
void BattleNumbers::On(const ValueChanged& event) {
  using enum ValueChanged::Value;
  if (event.value == kHp && event.current <= 0) return RemoveBar(event.entityId);
  const bool isHurt = (event.value == kHp || event.value == kShield) && event.current < event.maximum;
  const IEntity* entity = scene_.FindEntity(event.entityId);
  const bool isMate = scene_.battle->setup.isTeam && entity && entity->entityType == EntityType::ET_PLAYER;
  if (!isHurt && !isMate && !bars_.contains(event.entityId)) return;
  if (HpBar* bar = BarOf(event.entityId)) bar->Show(event);
}

void BattleNumbers::On(const LookChanged& event) {
  if (event.look == LookChanged::Look::kTraining) {
    event.isOn ? void(AddBar(event.entityId)) : RemoveBar(event.entityId);
    return;
  }
  const auto found = bars_.find(event.entityId);
  if (event.look == LookChanged::Look::kHpBar && found != bars_.end() && found->second.bar) {
    found->second.bar->GetObject().SetActive(event.isOn);
  }
  if (event.look != LookChanged::Look::kShield && event.look != LookChanged::Look::kShieldStart) return;
  HpBar* bar = BarOf(event.entityId);
  if (!bar) return;
  if (event.look == LookChanged::Look::kShield) return bar->ShowShield(event.isOn, event.id);
  bar->Flash(Color::Hex(0xffffff, 0.8f), 1.3f);
}

// A small bar that fills while a hero loads. Its clip is one second long.
void BattleNumbers::On(const WeaponReloaded& event) {
  Weak<Object>& sign = reloads_[event.entityId];
  if (sign) ResourceManager::Instance().DisposeObj(*sign);
  sign = {};
  const IEntity* entity = scene_.FindEntity(event.entityId);
  const float seconds = event.seconds.ToFloat();
  if (seconds <= 0 || !entity || entity->entityType != EntityType::ET_PLAYER) return;
  sign = &scene_.New("Common/Battle/Common/Reload", {});
  const Weak<ClipPlayer> clips = sign->Get<ClipPlayer>();
  clips->SetTime("reload", 0);
  clips->SetSpeed("reload", 1 / seconds);
  clips->Play("reload");
}

void BattleNumbers::RemoveBar(int entityId) {
  const auto found = bars_.find(entityId);
  if (found == bars_.end()) return;
  if (found->second.bar) ResourceManager::Instance().DisposeObj(found->second.bar->GetObject());
  bars_.erase(found);
}

void BattleNumbers::Place(float share) {
  for (auto& [id, bar] : bars_) {
    const auto* body = bodies_.Find(id);
    if (body && bar.bar) bar.bar->GetObject().SetLocalPosition(body->At(share) + bar.place);
  }
  std::erase_if(reloads_, [&](auto& reload) {
    const Weak<Object>& sign = reload.second;
    const auto* body = bodies_.Find(reload.first);
    const bool isLoading = sign && body && !body->isDead && sign->template Get<ClipPlayer>()->IsPlaying();
    if (isLoading) sign->SetLocalPosition(body->At(share) + kBelowFeet);
    if (!isLoading && sign) ResourceManager::Instance().DisposeObj(*sign);
    return !isLoading;
  });
}

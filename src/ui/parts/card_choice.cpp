#include "ui/parts/card_choice.h"

#include <cmath>

#include "core/audio_mgr.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "ui/framework/ui_config.h"

REGISTER_COMPONENT(CardChoice);

namespace {
constexpr float kGap = 470, kSize[] = {408, 584};
constexpr float kIcon = 140;  // small ones, as things have in a bag, are drawn larger
constexpr int kSplendid = 4;  // from this rarity on a card makes itself felt before it turns

void Play(const char* sound) { AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/" + std::string(sound)); }

TextWidget& AddLine(Object& parent, std::string_view name, const std::string& text, float size, Vec2f place,
                    Vec2f area) {
  Object& object = Kit::AddText(parent, name, text, size);
  object.area = Area::At({0.5f, 0.5f}, place, area);
  return *object.Get<TextWidget>();
}
}  // namespace

void CardChoice::Show(std::vector<ChoiceCard> cards, std::function<Vec2f()> goal) {
  StopRoutines();
  GetObject().DestroyChildren();
  objects_.clear();
  rays_.clear();
  cards_ = std::move(cards);
  goal_ = std::move(goal);
  turned_ = 0;
  isHurried_ = isChosen_ = false;
  for (std::size_t i = 0; i < cards_.size(); ++i) {
    Object& rays = Kit::AddSprite(GetObject(), "Rays", "Card|rays", {PlaceOf(i), 0});
    rays.Get<ImageWidget>()->color = UiConfig::QualityColor(cards_[i].rarity).WithAlpha(0);
    rays_.emplace_back(&rays);
  }
  for (int i = 0; i < static_cast<int>(cards_.size()); ++i) {
    objects_.emplace_back(&AddCard(i));
    StartRoutine(Deal(i));
  }
}

float CardChoice::PlaceOf(std::size_t index) const {
  return (static_cast<float>(index) - static_cast<float>(cards_.size() - 1) / 2) * kGap;
}

// ----- The cards -----

Object& CardChoice::AddCard(int index) {
  const ChoiceCard& content = cards_[index];
  Object& card = GetObject().NewChild("card" + std::to_string(index + 1));
  card.area = {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}, {0, -1100}, {kSize[0], kSize[1]}};
  card.angles.z = index % 2 ? 24.f : -24.f;
  card.Add<CanvasGroup>();
  card.Add<ImageWidget>().color = {1, 1, 1, 0};  // takes the finger
  card.Add<ButtonWidget>().onClick = [this, index](const PointerEvent&) { Choose(index); };

  Kit::AddSprite(card, "Back", "Card|back");
  AddFront(card, content);
  return card;
}

void CardChoice::AddFront(Object& card, const ChoiceCard& content) {
  const std::string rarity = std::to_string(std::clamp(content.rarity, 1, 6));
  Object& front = Kit::AddSprite(card, "Front", "Card|front" + rarity);
  if (content.addPicture) {
    Object& place = front.NewChild("Icon");
    place.area = Area::At({0.5f, 0.5f}, {0, 96}, {kIcon, kIcon});
    content.addPicture(place);
  } else {
    Vec2f& icon = Kit::AddSprite(front, "Icon", content.icon, {0, 96}).area.size;
    if (const float side = std::max(icon.x, icon.y); side > 0) icon = icon * std::max(kIcon / side, 1.f);
    if (!content.frame.empty()) Kit::AddSprite(front, "Frame", content.frame, {0, 96}).area.size = icon * 1.15f;
  }
  TextWidget& name = AddLine(front, "Name", content.name, Kit::kText, {0, -48}, {330, 56});
  AddLine(front, "Text", content.text, Kit::kSmallText, {0, -168}, {280, 140});
  TextWidget& remark = AddLine(front, "Remark", content.remark, Kit::kSmallText, {0, 236}, {200, 40});
  for (TextWidget* onMetal : {&name, &remark}) {
    onMetal->style.bold = true;
    onMetal->style.outline = 3;
  }
  if (content.rarity >= kSplendid) Kit::AddSprite(front, "Crest", "Card|crest" + rarity, {0, 300});
  if (content.isRecommended) Kit::AddSprite(front, "Recommended", "Card|recommended", {140, 236});
  front.SetActive(false);
}

Routine CardChoice::Deal(int index) {
  Tweens& tweens = GetApp().tweens;
  const auto i = static_cast<std::size_t>(index);
  Object& card = *objects_[i];
  co_await Seconds(0.07f * static_cast<float>(index));
  tweens.Play(MoveTo(card, {PlaceOf(i), 0}, 0.34f).SetEase(Ease::OutQuint));
  tweens.Play(TurnTo(card, 0, 0.34f).SetEase(Ease::OutQuint));
  co_await Seconds(0.36f);
  while (turned_ < index) co_await NextFrame();  // from left to right

  if (cards_[i].rarity >= kSplendid && !isHurried_) {
    tweens.Play(FadeTo(*rays_[i]->Get<ImageWidget>(), 0.7f, 0.3f));
    for (const float angle : {-3.f, 3.f, -4.f, 4.f, 0.f}) {
      tweens.Play(TurnTo(card, angle, 0.06f));
      co_await Seconds(0.065f);
    }
  }
  tweens.Play(ScaleTo(card, {0, 1.06f, 1}, 0.09f));
  co_await Seconds(0.1f);
  Reveal(index);
  tweens.Play(ScaleTo(card, {1, 1, 1}, 0.2f).SetEase(Ease::OutQuint));
  co_await Seconds(isHurried_ ? 0.02f : 0.12f);
  ++turned_;
}

void CardChoice::Reveal(int index) {
  const auto i = static_cast<std::size_t>(index);
  Object& card = *objects_[i];
  const int rarity = cards_[i].rarity;
  card.Find("Back")->SetActive(false);
  card.Find("Front")->SetActive(true);
  Play(rarity >= kSplendid ? "ui_Sound_LotteryReward" : "Open");
  if (rarity < kSplendid) return;
  Object& rays = *rays_[i];
  rays.scale = {0.4f, 0.4f, 1};
  rays.Get<ImageWidget>()->color.a = 0.9f;
  const float size = 1.2f + 0.15f * static_cast<float>(rarity - kSplendid);
  GetApp().tweens.Play(ScaleTo(rays, {size, size, 1}, 0.4f).SetEase(Ease::OutQuint));
  GetApp().tweens.Play(TurnTo(rays, 360, 16).SetEase(Ease::Linear).SetLoops(Tween::kEndless));
  Spark(card, rarity, 8 * (rarity - kSplendid + 1), 420);
}

// ----- The choice -----

void CardChoice::Choose(int index) {
  isHurried_ = true;
  if (isChosen_ || turned_ < static_cast<int>(cards_.size())) return;
  isChosen_ = true;
  StartRoutine(Fly(index));
}

Routine CardChoice::Fly(int index) {
  Tweens& tweens = GetApp().tweens;
  Object& card = *objects_[index];
  const int rarity = cards_[index].rarity;
  if (onPick) onPick();
  for (const Weak<Object>& rays : rays_) tweens.Play(FadeTo(*rays->Get<ImageWidget>(), 0, 0.2f));
  for (const Weak<Object>& other : objects_) {
    if (other.get() == &card) continue;
    tweens.Play(MoveYTo(*other, -260, 0.24f));
    tweens.Play(FadeTo(*other->Get<CanvasGroup>(), 0, 0.2f));
  }
  card.SetAsLastSibling();
  tweens.Play(ScaleTo(card, {1.12f, 1.12f, 1}, 0.16f).SetEase(Ease::OutQuint));
  co_await Seconds(0.26f);

  const Vec2f goal = Interface::ScreenToLocal(GetObject(), goal_()) - GetObject().Rectangle().Center();
  tweens.Play(JumpTo(card, goal, 240, 1, 0.42f).OnUpdate([this, &card, rarity] { Spark(card, rarity, 1, 70); }));
  tweens.Play(ScaleTo(card, {0.1f, 0.1f, 1}, 0.42f));
  co_await Seconds(0.42f);

  card.SetActive(false);
  Play("Reward");
  Object& flash = Kit::AddSprite(GetObject(), "Flash", "glow", goal);
  flash.Get<ImageWidget>()->color = UiConfig::QualityColor(rarity).WithAlpha(0.7f);
  tweens.Play(ScaleTo(flash, {7, 7, 1}, 0.35f).SetEase(Ease::OutQuint));
  tweens.Play(FadeTo(*flash.Get<ImageWidget>(), 0, 0.35f));
  Spark(flash, rarity, 14, 260);
  co_await Seconds(0.4f);
  if (onChosen) onChosen(index);
}

void CardChoice::Spark(Object& at, int rarity, int count, float reach) {
  for (int i = 0; i < count; ++i) {
    Object& spark = Kit::AddSprite(GetObject(), "Spark", "Card|spark", at.area.position);
    spark.Get<ImageWidget>()->color = Mix(UiConfig::QualityColor(rarity), Color{}, 0.4f);
    const auto random = [this](float from, float to) {
      return Mix(from, to, static_cast<float>(GetApp().random.Range(0, 1000)) / 1000);
    };
    const float angle = random(0, 6.28f), length = reach * random(0.5f, 1);
    const Vec2f end = at.area.position + Vec2f{std::cos(angle), std::sin(angle)} * length;
    const float seconds = random(0.35f, 0.7f);
    GetApp().tweens.Play(MoveTo(spark, end, seconds).SetEase(Ease::OutCubic));
    GetApp().tweens.Play(ScaleTo(spark, {0, 0, 1}, seconds).OnDone([&spark] { spark.Destroy(); }));
  }
}

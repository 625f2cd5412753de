#include <algorithm>
#include <cmath>
#include <utility>

#include "config/tables/heroicsoul.h"
#include "config/text_reference.h"
#include "config/texts/gachainfo.h"
#include "config/texts/mail.h"
#include "core/audio_mgr.h"
#include "core/common/screens/lotteryanimview.h"
#include "core/common/screens/lotteryrewardview.h"
#include "core/common/screens/lotteryshowanimview.h"
#include "core/common/screens/servanttipview.h"
#include "core/common/screens/weaponshowanimview.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "ui/framework/back_button.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/reward_light.h"
#include "ui/rewards/rewards.h"

namespace {
constexpr int kRare = 5;     // from here on a result is shown by itself first
constexpr int kSparks = 40;  // of a draw
}  // namespace

// A card of the result: a servant or a thing.
class LotteryServantCell final : public UiPart {
 public:
  Picture frame{*this, "frame", "Ui|card"};
  Picture glow{*this, "glow", "Ui|glow"};
  Picture icon{*this, "icon"};
  Picture convertSign{*this, "convertSign", "Ui|refresh"};
  Text newSign{*this, "newSign", Lang::GachaInfo::NewCard};
  Text name{*this, "name"};

  int place = 0;  // among all cards

  void InitCell(const ServantData& servant, bool isConvertSign) {
    const auto row = ConfigUtility::GetHeroicsoulData(servant.tplId);
    Fill(row->picPath, Utility::GetLangValueByLine(row->name), row->rarity);
    convertSign.Show(isConvertSign);
    newSign.Show(!isConvertSign);
    OnTouch([servant] { OpenScreen(Screens::ServantTipView{.servant = &servant}); });
  }
  void InitCell(Item& item) {
    const ItemData& row = *item.tplConfig;
    Fill(row.iconPath, Utility::GetLangValueByLine(row.nameTextPath), row.quality);
    convertSign.Hide();
    newSign.Hide();
    OnTouch([item = Weak<Item>(&item)] {
      if (item) ShowItemTip(*item);
    });
  }

 private:
  void Fill(std::string_view picture, std::string_view itsName, int rarity) {
    const Color color = UiConfig::QualityColor(rarity);
    frame->color = Mix(Color(), color, 0.55f);
    glow->color = color.WithAlpha(0.65f);
    icon.Set(GetApp().assets.LoadSprite(picture));
    name.Set(itsName);
    name->color = color;
  }
  void OnTouch(std::function<void()> action) {
    GetObject().GetOrAdd<ClickListener>().onClick = [action = std::move(action)](const PointerEvent&) { action(); };
  }
};
REGISTER_COMPONENT(LotteryServantCell);

// What a draw or a large reward brought, card by card, and then all that came along.
class LotteryRewardView final : public View {
 public:
  Text title{*this, "title"};
  GridList<LotteryServantCell> cards{*this, "cards", {220, 290}, 24};
  ItemCells items{*this, "items", {160, 160}, 72};
  TouchToClose next{*this, "next", Lang::GachaInfo::ResultContinue, &LotteryRewardView::OnClickBackBtn};

  LotteryRewardView() {
    backdrop = Backdrop::World;
    openSound.clear();
    items.showNames = true;
  }
  void OnCreate() override;
  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  struct Result {
    const ServantData* servant = nullptr;
    bool isConvert = false;
    Item* item = nullptr;
  };
  static constexpr int kInLine = 5;

  std::vector<Result> ResultsInOrder();
  void InitCards();
  void InitItemPanel();
  Routine RevealCards();
  bool ShowAlone(const Result& result);
  void OnClickBackBtn();

  LotteryRewardInfo info_;
  std::vector<Result> results_;
  int revealed_ = 0;
  bool isShowOver_ = false;
  Weak<RewardLight> light_;
};

void LotteryRewardView::OnCreate() {
  View::OnCreate();
  light_ = &RewardLight::Add(*Find("Info"), 2300, Kit::kAccent);
  light_->GetObject().SetSiblingIndex(1);
  // The back key does what a touch does: what came along is still to be seen.
  UiBackButtonNode& node = GetObject().GetOrAdd<UiBackButtonNode>();
  node.backTargetObj = Find("Info");
}

void LotteryRewardView::BeginShow(const Args& args) {
  const Screens::LotteryRewardView opened = args;
  info_ = *opened.draw;
  results_ = ResultsInOrder();
  title.Set(info_.type == LotteryType::HeroRecord ? Lang::Mail::RewardTitle.Get() : Lang::GachaInfo::ResultTitle.Get());
  results_.empty() ? InitItemPanel() : InitCards();
}

// A draw of ten tells the kind of each place. A thing that the client's data doesn't know leaves its place out.
std::vector<LotteryRewardView::Result> LotteryRewardView::ResultsInOrder() {
  std::vector<Result> servants, things, all;
  for (const auto& [servant, isConvert] : info_.servantDatas) {
    servants.push_back({.servant = &servant, .isConvert = isConvert});
  }
  for (Item& item : info_.equipDatas) things.push_back({.item = &item});
  if (info_.type == LotteryType::Ten) {
    auto servant = servants.begin(), thing = things.begin();
    for (const bool isServant : info_.posType) {
      auto& next = isServant ? servant : thing;
      if (next != (isServant ? servants : things).end()) all.push_back(*next++);
    }
    return all;
  }
  all = std::move(servants);
  all.insert(all.end(), things.begin(), things.end());
  if (info_.type == LotteryType::Single && all.size() > 1) all.resize(1);
  return all;
}

void LotteryRewardView::InitCards() {
  constexpr float kCell = 220 + 24, kRow = 290 + 24;
  cards.Widget::Show();
  items.Widget::Hide();
  revealed_ = 0;
  const int count = static_cast<int>(results_.size()), lines = (count + kInLine - 1) / kInLine;
  const float room = GetObject().Size().y - 330;
  cards.GetObject().area = Area::At({0.5f, 0.5f}, {0, -10}, {kInLine * kCell + 60, std::min(lines * kRow + 20, room)});
  const float size = std::clamp(float(kInLine) / float(std::max(count, 1)), 1.f, 1.6f);  // a few may be seen
  cards.GetObject().scale = {size, size, 1};
  cards.centred = true;
  StartRoutine(RevealCards());
}

void LotteryRewardView::Renew() {
  cards.Renew(static_cast<int>(results_.size()), [this](LotteryServantCell& cell, int i) {
    const Result& result = results_[i];
    result.servant ? cell.InitCell(*result.servant, result.isConvert) : cell.InitCell(*result.item);
    cell.place = i;
    CanvasGroup& group = cell.GetObject().GetOrAdd<CanvasGroup>();
    group.alpha = i < revealed_ ? 1 : 0;
    group.touchable = i < revealed_;
  });
}

// A rare result has the display for itself before its card is turned up.
Routine LotteryRewardView::RevealCards() {
  constexpr double kCellAnimeWaitTime = 0.22;
  co_await EndOfFrame();
  for (const Result& result : results_) {
    isShowOver_ = false;
    if (ShowAlone(result)) co_await Until([this] { return isShowOver_; });
    co_await Seconds(kCellAnimeWaitTime);
    if (revealed_ % kInLine == 0 && revealed_ >= 2 * kInLine) {
      constexpr float kScrolls = 0.2f;
      cards->JumpTo(revealed_ / kInLine, {.seconds = kScrolls});
      co_await Seconds(kScrolls);
    }
    for (LotteryServantCell* cell : cards.GetObject().GetInChildren<LotteryServantCell>()) {
      if (cell->place == revealed_) PopIn(cell->GetObject());
    }
    ++revealed_;
    RenewSoon();
    AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_LotteryReward");
  }
}

bool LotteryRewardView::ShowAlone(const Result& result) {
  const std::function<void()> onEnd = [this] { isShowOver_ = true; };
  if (result.servant) {
    const auto row = ConfigUtility::GetHeroicsoulData(result.servant->tplId);
    if (row->rarity < kRare) return false;
    OpenScreen(Screens::LotteryShowAnimView{.servant = &*row, .onEnd = &onEnd});
  } else {
    if (result.item->tplConfig->quality < kRare) return false;
    OpenScreen(Screens::WeaponShowAnimView{.item = result.item, .onEnd = &onEnd});
  }
  return true;
}

void LotteryRewardView::InitItemPanel() {
  cards.Widget::Hide();
  items.Widget::Show();
  // They stand in the middle of the rays.
  constexpr int kMostLines = 3;
  const int lines = (static_cast<int>(info_.extrItemDatas.size()) + items.Columns() - 1) / items.Columns();
  const float row = 160 + items->spacing;
  items.GetObject().area.size.y = static_cast<float>(std::clamp(lines, 1, kMostLines)) * row + 14;
  items.ShowItems(info_.extrItemDatas);
  items.PopInAll();
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Reward");
}

void LotteryRewardView::OnClickBackBtn() {
  const int all = static_cast<int>(results_.size());
  if (cards.Shown() && revealed_ < all) {  // whoever can't wait sees the rest at once
    StopRoutines();
    revealed_ = all;
    return RenewSoon();
  }
  if (cards.Shown() && !info_.extrItemDatas.empty()) {
    StopRoutines();
    return InitItemPanel();
  }
  CloseScreen(Screens::LotteryAnimView());
  HideView();
}
REGISTER_VIEW(LotteryRewardView);

// ---------------------------------------------------------------------------------------------------------------------

// The draw: sparks gather to a light in the gate, which takes the colour of the best result before it bursts and one
// flies through. A touch or the back key brings the results at once. Argument: the LotteryRewardInfo, which their
// screen gets.
class LotteryAnimView final : public View {
 public:
  Picture gate{*this, "gate", "Lottery|gate"};
  Picture rays{*this, "rays", "Ui|rays"};
  Picture glow{*this, "glow", "Ui|glow"};
  Picture core{*this, "core", "Ui|round"};
  Picture flash{*this, "flash", "Ui|white"};

  LotteryAnimView() {
    backdrop = Backdrop::World;
    openSound.clear();
  }
  void OnCreate() override {
    View::OnCreate();
    Object& all = flash.GetObject();
    all.GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) { Skip(); };
    UiBackButtonNode& node = GetObject().GetOrAdd<UiBackButtonNode>();
    node.backTargetObj = &all;
  }
  void BeginShow(const Args& args) override {
    const Screens::LotteryAnimView opened = args;
    info_ = *opened.draw;
    const int best = BestRarity();
    const float seconds = best >= 6 ? 4.5f : 4.2f;
    Play(best >= kRare ? UiConfig::QualityColor(best) : Color::Hex(0x4ba6f5), seconds);
    sound_ = best >= 6       ? "Common/Music/Ui/SummonGold"
             : best >= kRare ? "Common/Music/Ui/SummonRare"
                             : "Common/Music/Ui/Summon";
    AudioMgr::Instance().PlaySoundClip(sound_, false, 1, -1, true);
    StartRoutine(WaitForHideView(seconds));
  }
  void OnFrame() override {
    rays.GetObject().angles.z += 60 * GetApp().clock.realDelta;
    gate.GetObject().angles.z -= 14 * GetApp().clock.realDelta;
  }

 private:
  int BestRarity() const {
    int best = 0;
    for (const auto& result : info_.servantDatas) {
      best = std::max(best, static_cast<int>(ConfigUtility::GetHeroicsoulData(result.servant.tplId)->rarity));
    }
    for (const Item& item : info_.equipDatas) best = std::max(best, static_cast<int>(item.tplConfig->quality));
    return best;
  }

  void Play(const Color& result, float seconds) {
    constexpr Color kCalm = Color::Hex(0x8fb4ff);
    Tweens& tweens = GetApp().tweens;
    for (Picture* part : {&rays, &glow, &core}) {
      Object& object = part->GetObject();
      object.scale = {0.1f, 0.1f, 1};
      (*part)->color = kCalm;
      tweens.Play(Tween()
                      .Append(ScaleTo(object, {0.55f, 0.55f, 1}, seconds * 0.5f))
                      .Append(ScaleTo(object, {0.4f, 0.4f, 1}, seconds * 0.25f))  // it draws breath
                      .Append(ScaleTo(object, {2.4f, 2.4f, 1}, seconds * 0.25f).SetEase(Ease::OutCubic)));
      ImageWidget& image = **part;
      tweens.Play(Tween(
                      image, [&image] { return image.color; }, [&image](const Color& color) { image.color = color; },
                      result, seconds * 0.2f)
                      .SetDelay(seconds * 0.55f));
    }
    gate.GetObject().scale = {0.9f, 0.9f, 1};
    tweens.Play(Tween()
                    .Append(ScaleTo(gate.GetObject(), {1.05f, 1.05f, 1}, seconds * 0.75f))
                    .Append(ScaleTo(gate.GetObject(), {4, 4, 1}, seconds * 0.25f).SetEase(Ease::OutCubic)));
    for (int i = 0; i < kSparks; ++i) {  // the last ones give away what comes
      AddSpark(i, i > kSparks * 2 / 3 ? result : kCalm, seconds * 0.65f * static_cast<float>(i) / kSparks);
    }
    flash->color.a = 0;
    tweens.Play(FadeTo(*flash, 1, seconds * 0.08f).SetDelay(seconds * 0.92f));
  }

  void AddSpark(int number, const Color& color, float delay) {
    constexpr float kTurn = 2.4f, kFrom = 820, kSeconds = 0.7f;  // by the golden angle no two come from one side
    const float angle = kTurn * static_cast<float>(number);
    Object& spark = Kit::AddDrawing(
        *core.GetObject().Parent(), "Spark", "Card|spark",
        Area::At({0.5f, 0.5f}, {std::cos(angle) * kFrom, std::sin(angle) * kFrom}, {84, 84}), color.WithAlpha(0));
    Tweens& tweens = GetApp().tweens;
    tweens.Play(FadeTo(*spark.Get<ImageWidget>(), 1, 0.1f).SetDelay(delay));
    tweens.Play(ScaleTo(spark, {0.3f, 0.3f, 1}, kSeconds).SetDelay(delay));
    tweens.Play(MoveTo(spark, {}, kSeconds).SetDelay(delay).OnDone([&spark] { spark.Destroy(); }));
  }

  // It stays open below the results until they are closed.
  Routine WaitForHideView(float seconds) {
    isAwaited_ = true;
    co_await Seconds(seconds);
    ShowResults();
  }
  void ShowResults() {
    if (std::exchange(isAwaited_, false)) RevealRewards(info_);
  }
  // Whoever taps on doesn't wait for its sound, either.
  void Skip() {
    if (isAwaited_) AudioMgr::Instance().StopSoundClip(sound_);
    ShowResults();
  }

  LotteryRewardInfo info_;
  std::string_view sound_;
  bool isAwaited_ = false;
};
REGISTER_VIEW(LotteryAnimView);

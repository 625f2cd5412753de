#include "ui/rewards/rare_show.h"

#include "config/tables/item.h"
#include "config/text_reference.h"
#include "config/texts/gachainfo.h"
#include "config/texts/picture.h"
#include "core/audio_mgr.h"
#include "core/common/screens/lotteryshowanimview.h"
#include "core/common/screens/soulstorytaskrewardview.h"
#include "core/common/screens/weaponshowanimguideview.h"
#include "core/common/screens/weaponshowanimview.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "player/item.h"
#include "ui/framework/ui_config.h"

void RareShow::OnCreate() {
  light_ = &RewardLight::Add(GetObject(), 2300, {});
  UiPart::OnCreate();
}

void RareShow::Show(const Sprite& sprite, std::string_view itsName, int rarity, LangText praise) {
  const Color color = UiConfig::QualityColor(rarity);
  light_->SetColor(color);
  light_->Flare();
  picture.Set(sprite);
  PopIn(picture.GetObject(), 0.25f);
  words.Show(praise != LangText());
  praise_.Stop();
  if (praise != LangText()) {
    praise_ = StartRoutine(Praise(praise));
    PopIn(words.GetObject(), 0.7f);
  }
  name.Set(itsName);
  name->color = Mix(color, Kit::kBright, 0.6f);  // before light of its own colour
  CanvasGroup& group = name.GetObject().GetOrAdd<CanvasGroup>();
  GetApp().tweens.KillAllOf(group);
  group.alpha = 0;
  GetApp().tweens.Play(FadeTo(group, 1, 0.3f).SetDelay(0.9f));
}

// The pictures of a praise stand in a run of rows.
Routine RareShow::Praise(LangText first) {
  constexpr int kPictures = 14, kASecond = 12;
  for (int i = 0;; i = (i + 1) % kPictures) {
    words.Set(GetApp().assets.LoadSprite(first[i].Get()));
    co_await Seconds(1.f / kASecond);
  }
}

void RareShow::Show(const HeroicsoulData& servant, LangText praise) {
  Show(GetApp().assets.LoadSprite(servant.picPath), Utility::GetLangValueByLine(servant.name), servant.rarity, praise);
}

REGISTER_COMPONENT(RareShow);

// ---------------------------------------------------------------------------------------------------------------------

namespace {
LangText PraiseFor(int rarity) {
  return rarity >= 6   ? Lang::Picture::ShowGold01
         : rarity == 5 ? Lang::Picture::ShowOrange01
                       : Lang::Picture::ShowPurple01;
}

constexpr std::string_view kServantSound = "Common/Music/Ui/ui_Sound_LotteryShow";
constexpr std::string_view kItemSound = "Common/Music/Ui/ui_Sound_WeaponShow";
}  // namespace

// A screen that shows one result of a draw and tells when the player has seen it.
class ResultShowView : public View {
 public:
  PanelOf<RareShow> show{*this, "show"};
  TouchToClose next{*this, "next", Lang::GachaInfo::ResultContinue};
  Button skip{*this, "skip", Lang::GachaInfo::Skip, [](ResultShowView& view) { view.Skip(); }};

  ResultShowView() {
    backdrop = Backdrop::World;
    openSound.clear();
  }
  // The back key, too: whoever waits for the end would else wait for ever.
  void HideView() override {
    const auto onEnd = std::exchange(onEnd_, nullptr);
    View::HideView();
    if (onEnd) onEnd();
  }

 protected:
  std::string_view LayoutName() const override { return "ResultShowView"; }
  void Begin(Ref<const std::function<void()>> onEnd, std::string_view sound) {
    onEnd_ = onEnd ? *onEnd : std::function<void()>();
    sound_ = sound;
    AudioMgr::Instance().PlaySoundClip(sound, false, 1, -1, true);
  }

 private:
  void Skip() {
    AudioMgr::Instance().StopSoundClip(sound_);
    HideView();
  }

  std::function<void()> onEnd_;
  std::string_view sound_;
};

class LotteryShowAnimView final : public ResultShowView {
 public:
  void BeginShow(const Args& args) override {
    const Screens::LotteryShowAnimView opened = args;
    Begin(opened.onEnd, kServantSound);
    show->Show(*opened.servant, PraiseFor(opened.servant->rarity));
  }
};
REGISTER_VIEW(LotteryShowAnimView);

class WeaponShowAnimView final : public ResultShowView {
 public:
  void BeginShow(const Args& args) override {
    const Screens::WeaponShowAnimView opened = args;
    const ItemData& row = *opened.item->tplConfig;
    Begin(opened.onEnd, kItemSound);
    show->Show(GetApp().assets.LoadSprite(row.iconPath), Utility::GetLangValueByLine(row.nameTextPath), row.quality,
               PraiseFor(row.quality));
  }
};
REGISTER_VIEW(WeaponShowAnimView);

// Something new, shown by the tutorial or a story. Argument: the id of the item or servant.
class NewShowView : public View {
 public:
  PanelOf<RareShow> show{*this, "show"};
  TouchToClose next{*this, "next", Lang::GachaInfo::ResultContinue};

  NewShowView() { backdrop = Backdrop::World; }

 protected:
  std::string_view LayoutName() const override { return "NewShowView"; }
};

class WeaponShowAnimGuideView final : public NewShowView {
 public:
  WeaponShowAnimGuideView() { openSound.clear(); }
  void BeginShow(const Args& args) override {
    const Screens::WeaponShowAnimGuideView opened = args;
    const auto row = ConfigUtility::GetItemData(opened.item);
    if (!row) return;
    show->Show(GetApp().assets.LoadSprite(row->iconPath), Utility::GetLangValueByLine(row->nameTextPath), row->quality,
               Lang::Picture::ShowNew01);
  }
};
REGISTER_VIEW(WeaponShowAnimGuideView);

class SoulStoryTaskRewardView final : public NewShowView {
 public:
  SoulStoryTaskRewardView() { openSound = kServantSound; }
  void BeginShow(const Args& args) override {
    const Screens::SoulStoryTaskRewardView opened = args;
    const auto servant = ConfigUtility::GetHeroicsoulData(opened.servant);
    if (servant) show->Show(*servant, Lang::Picture::SoulStory01);
  }
};
REGISTER_VIEW(SoulStoryTaskRewardView);

#include <functional>

#include "base/messages/battleviewmsg.h"
#include "config/texts/battlepve.h"
#include "core/audio_mgr.h"
#include "core/common/screens/battlecgview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "session/sdk_interface.h"
#include "ui/framework/view.h"

// The story before the first battle: pictures that drift by, with a line each. Argument: what follows, at its end or
// when the player has seen enough.
class BattleCGView final : public View {
 public:
  Picture ground{*this, "ground", "Ui|white"};
  Picture picture{*this, "picture"};
  Text words{*this, "words"};
  Button skip{*this, "skip", Lang::BattlePve::StorySkip, &BattleCGView::HideView};

  On ended{*this, BattleViewMsg::BattleCGViewEnd::kId, &BattleCGView::HideView};

  BattleCGView() { backdrop = Backdrop::World; }

  void BeginShow(const Args& args) override {
    const Screens::BattleCGView opened = args;
    if (opened.whenOver) whenOver_ = *opened.whenOver;
    AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_CG");
    TrackMgr::SendGameTrackWithParam("Cutscene_Start", {{"track_type", "Cutscene_Start"}});
    StopRoutines();
    StartRoutine(Play());
  }
  // The back key, too: the fight begins with the story's end, whichever way it comes.
  void HideView() override {
    StopRoutines();
    const auto whenOver = std::exchange(whenOver_, nullptr);
    View::HideView();
    if (whenOver) whenOver();
  }

 private:
  struct Page {
    const char* picture;
    LangText words;
  };

  Routine Play() {
    constexpr float kSeconds = 4.5f, kFade = 0.6f, kDrift = 1.12f;
    constexpr Page kPages[] = {{"Story|dusk", Lang::BattlePve::StoryDusk},
                               {"Story|temple", Lang::BattlePve::StoryTemple},
                               {"Story|guard", Lang::BattlePve::StoryYourTurn}};
    for (const Page& page : kPages) {
      Tweens& tweens = GetApp().tweens;
      picture.Set(GetApp().assets.LoadSprite(page.picture));
      picture->color.a = 0;
      picture.GetObject().scale = {1, 1, 1};
      tweens.Play(FadeTo(*picture, 1, kFade));
      tweens.Play(ScaleTo(picture.GetObject(), {kDrift, kDrift, 1}, kSeconds).SetEase(Ease::Linear));
      tweens.Play(TypeText(*words, page.words, kSeconds / 2));
      co_await Seconds(kSeconds - kFade);
      tweens.Play(FadeTo(*picture, 0, kFade));
      co_await Seconds(kFade);
    }
    HideView();
  }

  std::function<void()> whenOver_;
};
REGISTER_VIEW(BattleCGView);

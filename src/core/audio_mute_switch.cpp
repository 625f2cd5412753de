#include "base/message_bus.h"
#include "base/messages/globalmsg.h"
#include "engine/app.h"
#include "engine/audio_source.h"

// Beside a sound source that belongs to an object of a template: it falls silent with the player's sound switch.
class AudioMuteSwitch final : public Component {
 public:
  void OnCreate() override {
    changed_ = {MessageManager::Instance(), GlobalMsg::SoundSwitchChange::kId, Bind<&AudioMuteSwitch::Apply>(this)};
    Apply();
  }

 private:
  void Apply() { Get<AudioSource>()->Source().SetMute(GetApp().preferences.GetInt("SoundSwitch", 1) == 0); }

  MessageManager::Subscription changed_;
};
REGISTER_COMPONENT(AudioMuteSwitch);

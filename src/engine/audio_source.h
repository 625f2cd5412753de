#pragma once
#include <memory>
#include <optional>

#include "engine/assets.h"
#include "engine/component.h"
#include "engine/sound/sound.h"

// Plays sounds at an object: audio->PlayOneShot(clip), audio->SetVolume(0.5f). It falls silent while it doesn't take
// part in the scene.
class AudioSource final : public Component {
 public:
  std::shared_ptr<SoundAsset> clip;  // what Play() plays
  bool playOnEnable = false;
  bool loop = false;
  float volume = 1;

  void Play();
  void PlayOneShot(const std::shared_ptr<SoundAsset>& sound, float relativeVolume = 1);
  SoundSource& Source();  // for all else: pause, mute, cutoff, whether it plays
  SoundSource* operator->() { return &Source(); }

  void OnEnable() override;
  void OnDisable() override;
  void Describe(Fields& fields) override;

 private:
  std::shared_ptr<SoundAsset> lastShot_;  // keeps the sound while it is heard
  std::optional<SoundSource> source_;     // ends before the clips
};

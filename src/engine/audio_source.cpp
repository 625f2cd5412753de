#include "engine/audio_source.h"

#include "engine/app.h"

REGISTER_COMPONENT(AudioSource, &AudioSource::Play);

SoundSource& AudioSource::Source() {
  if (!source_) source_.emplace(GetApp().sounds);
  return *source_;
}

void AudioSource::Play() {
  if (!clip) return;
  SoundSource& source = Source();
  if (source.Clip() != clip->clip.get()) source.SetClip(clip->clip.get());
  source.SetLoop(loop);
  source.SetVolume(volume);
  source.Play();
}

void AudioSource::PlayOneShot(const std::shared_ptr<SoundAsset>& sound, float relativeVolume) {
  if (!sound) return;
  lastShot_ = sound;
  Source().PlayOneShot(*sound->clip, relativeVolume);
}

void AudioSource::OnEnable() {
  if (playOnEnable) Play();
}

void AudioSource::OnDisable() {
  if (source_) source_->Stop();
}

void AudioSource::Describe(Fields& fields) {
  fields("clip", clip)("playOnEnable", playOnEnable)("loop", loop)("volume", volume);
}

#include "core/audio_mgr.h"

#include <algorithm>

#include "base/guard.h"
#include "engine/app.h"

namespace {
constexpr float kFadeStep = 1.0f / 30;
constexpr float kGameMusicVolumeFadeTime = 2;
constexpr double kSameMoment = 0.01;  // sounds of one frame
}  // namespace

AudioMgr::AudioMgr(App& app) : app_(app), musicSource_(app.sounds), soundSource_(app.sounds) {
  SetMusicVolume(app.preferences.GetInt("MusicSwitch", 1) != 0 ? kMusicVolume : 0);
  SetSoundVolume(app.preferences.GetInt("SoundSwitch", 1) != 0 ? kSoundVolume : 0);
  app.interface.playSound = [self = Weak<AudioMgr>(this)](std::string_view sound) {
    if (self) self->PlaySoundClip(sound);
  };
}

// ---------------------------------------------------------------------------------------------------------------------
// Volumes and clips

void AudioMgr::SetMusicVolume(float volume) {
  musicVolume_ = volume;
  musicSource_.SetVolume(volume);
}

void AudioMgr::SetSoundVolume(float volume) {
  soundVolume_ = volume;
  soundSource_.SetVolume(volume);
  for (const auto& info : playing_) info->source.SetVolume(volume);
}

void AudioMgr::SetTemporaryMusicVolume(float volume) {
  if (soundVolume_ > 0) musicSource_.SetVolume(volume);
}

void AudioMgr::ResetMusicVolume() { musicSource_.SetVolume(musicVolume_); }

std::shared_ptr<SoundAsset> AudioMgr::LoadSound(std::string_view path) {
  if (path.empty()) return nullptr;
  const auto known = clips_.find(path);
  if (known != clips_.end()) return known->second;
  auto clip = app_.assets.Load<SoundAsset>(path);
  if (clip) clips_.emplace(path, clip);
  return clip;
}

void AudioMgr::ClearAudioClip() { clips_.clear(); }

// ---------------------------------------------------------------------------------------------------------------------
// Music

void AudioMgr::PlayGameMusic(std::string_view path) {
  if (path.empty() || path == music_) return;
  StopGameMusic();
  PlayGameMusicClip(path);
  fade_.Stop();
  fade_ = app_.routines.Start(*this,
                              FadeMusic(musicVolume_ / kGameMusicVolumeFadeTime * kFadeStep, kGameMusicVolumeFadeTime));
}

void AudioMgr::StopGameMusic() {
  musicSource_.Stop();
  music_.clear();
}

void AudioMgr::PlayGameMusicClip(std::string_view path) {
  music_ = path;
  musicSource_.SetClip(nullptr);
  app_.routines.Start(*this, LetFade(std::exchange(musicClip_, app_.assets.Load<SoundAsset>(path))));
  if (!musicClip_) return;
  musicSource_.SetClip(musicClip_->clip.get());
  musicSource_.SetLoop(true);
  musicSource_.SetVolume(0);
  musicSource_.Play();
}

// A clip that ends takes its voices along, and what is cut off clicks.
Routine AudioMgr::LetFade(std::shared_ptr<SoundAsset> /*clip*/) { co_await RealSeconds(0.1); }

Routine AudioMgr::FadeMusic(float step, float seconds) {
  for (float left = seconds - kFadeStep; left > 0; left -= kFadeStep) {
    co_await Seconds(kFadeStep);
    musicSource_.SetVolume(std::clamp(musicSource_.Volume() + step, 0.0f, musicVolume_));
  }
}

void AudioMgr::ResetBluetoothPlay() {
  if (music_.empty()) return;
  const std::string music = music_;
  StopGameMusic();
  PlayGameMusic(music);
}

// ---------------------------------------------------------------------------------------------------------------------
// Sounds of the interface

std::shared_ptr<SoundAsset> AudioMgr::PlayUiSound(std::string_view path, float volume, std::function<void()> end) {
  const auto sound = LoadSound(path);
  if (end) uiEnd_ = std::move(end);
  if (!sound) return nullptr;
  uiClip_ = sound;
  soundSource_.SetClip(sound->clip.get());
  soundSource_.SetLoop(false);
  soundSource_.SetVolume(soundVolume_ * volume);
  soundSource_.Play();
  uiReset_.Stop();
  uiReset_ = app_.routines.Start(*this, EndUiSoundLater(sound->clip->Length() * std::max(1.0f, app_.clock.scale)));
  return sound;
}

void AudioMgr::StopUiSound(bool complete) {
  uiReset_.Stop();
  EndUiSound(complete);
}

Routine AudioMgr::EndUiSoundLater(float seconds) {
  co_await Seconds(seconds);
  EndUiSound(true);
}

void AudioMgr::EndUiSound(bool callBack) {
  soundSource_.SetClip(nullptr);
  uiClip_ = nullptr;
  soundSource_.SetVolume(soundVolume_);
  const auto end = std::exchange(uiEnd_, nullptr);  // which may play the next sound
  if (callBack && end) Guard("the end of a sound", end);
}

// ---------------------------------------------------------------------------------------------------------------------
// Effects

SoundSource* AudioMgr::PlaySoundClip(std::string_view path, bool isLoop, float volume, int ownerId, bool needSync) {
  if (isLoop || needSync) return StartSoundClip(path, isLoop, ownerId);
  if (const auto sound = LoadSound(path)) soundSource_.PlayOneShot(*sound->clip, volume);
  return nullptr;
}

SoundSource* AudioMgr::StartSoundClip(std::string_view path, bool isLoop, int ownerId) {
  const auto sound = LoadSound(path);
  if (!sound) return nullptr;
  std::unique_ptr<AudioClipInfo> info;
  if (idle_.empty()) {
    info = std::make_unique<AudioClipInfo>(app_.sounds);
  } else {
    info = std::move(idle_.front());
    idle_.erase(idle_.begin());
  }
  info->source.SetVolume(GetAudioClipVolume(path));
  info->source.SetClip(sound->clip.get());
  info->source.SetLoop(isLoop);
  info->source.Play();
  info->clip = sound;
  info->path = path;
  info->startTime = app_.clock.time;
  info->loop = isLoop;
  info->ownerId = ownerId;
  return &playing_.emplace_back(std::move(info))->source;
}

float AudioMgr::GetAudioClipVolume(std::string_view path) const {
  const auto others = std::ranges::count_if(playing_, [&](const auto& info) {
    return info->path == path && app_.clock.time - info->startTime <= kSameMoment;
  });
  return others == 0 ? soundVolume_ : soundVolume_ / float(others + 3);
}

AudioMgr::AudioClipInfo* AudioMgr::GetAudioClipInfo(std::string_view path, int ownerId) {
  const auto found =
      std::ranges::find_if(playing_, [&](const auto& info) { return info->path == path && info->ownerId == ownerId; });
  return found == playing_.end() ? nullptr : found->get();
}

void AudioMgr::StopSoundClip(std::string_view path, int ownerId) {
  AudioClipInfo* info = GetAudioClipInfo(path, ownerId);
  if (!info) return;
  info->source.Stop();
  Recycle(*info);
}

void AudioMgr::Recycle(AudioClipInfo& info) {
  const auto place = std::ranges::find(playing_, &info, &std::unique_ptr<AudioClipInfo>::get);
  idle_.push_back(std::move(*place));
  playing_.erase(place);
}

void AudioMgr::PauseSoundClip(std::string_view path) {
  if (AudioClipInfo* info = GetAudioClipInfo(path, -1)) info->source.Pause();
}

void AudioMgr::ResumeSoundClip(std::string_view path, int ownerId) {
  if (AudioClipInfo* info = GetAudioClipInfo(path, ownerId)) info->source.Play();
}

void AudioMgr::Update() {
  for (size_t i = playing_.size(); i-- > 0;) {
    AudioClipInfo& info = *playing_[i];
    if (!info.loop && app_.clock.time - info.startTime >= info.clip->clip->Length()) Recycle(info);
  }
}

void AudioMgr::ChangeAudioMixerState(AudioMixerState state) {
  if (state == mixerState_) return;
  lastMixerState_ = std::exchange(mixerState_, state);
  if (state == AudioMixerState::AMS_IN_PAUSE) {
    musicSource_.SetCutoff(500, -5);
  } else if (state == AudioMixerState::AMS_NO_BATTLE) {
    musicSource_.SetCutoff(2500, -2);
  } else {
    musicSource_.SetCutoff(0);
  }
}

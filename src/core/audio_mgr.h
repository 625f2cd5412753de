#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/owner.h"
#include "base/routine.h"
#include "base/singleton.h"
#include "config/enums/audiomixerstate.h"
#include "engine/assets.h"
#include "engine/sound/sound.h"

class App;

// All that is heard: the music, one sound of the interface at a time, and any number of effects. Sounds are named by
// the paths of their assets, and a missing one is silent. They go by game time, so a paused battle holds them back.
class AudioMgr : public OwnedSingleton<AudioMgr>, public Owner {
 public:
  explicit AudioMgr(App& app);  // as loud as the player's switches say

  static constexpr float kMusicVolume = 0.5f, kSoundVolume = 1;  // while the switches are on

  void SetMusicVolume(float volume);
  void SetSoundVolume(float volume);
  void SetTemporaryMusicVolume(float volume);  // while someone speaks; not where sounds are off
  void ResetMusicVolume();

  // --- Music: one track, again and again. The same one goes on, another fades in.
  void PlayGameMusic(std::string_view path);
  void StopGameMusic();
  void ResetBluetoothPlay();  // begins the track anew: the device plays through something else now
  const std::string& CurMusicFileName() const { return music_; }

  // --- Sounds of the interface. A new one ends the one before without its callback.
  // Whoever waits for the end of a spoken line also hears it when another sound cuts the line off: after that one.
  std::shared_ptr<SoundAsset> PlayUiSound(std::string_view path, float volume = 1, std::function<void()> end = {});
  void StopUiSound(bool complete);  // or not: then the callback isn't called

  // --- Effects. A plain one just sounds. One that loops or must be stopped has an owner's number besides its path; of
  // several that begin together the later ones are softer.
  SoundSource* PlaySoundClip(std::string_view path, bool isLoop = false, float volume = 1, int ownerId = -1,
                             bool needSync = false);
  void StopSoundClip(std::string_view path, int ownerId = -1);
  void PauseSoundClip(std::string_view path);  // while the game is paused
  void ResumeSoundClip(std::string_view path, int ownerId = -1);

  // --- What the music sounds like: softer between fights, muffled while a battle is paused
  void ChangeAudioMixerState(AudioMixerState state);
  void ResumeLastAudioState() { ChangeAudioMixerState(lastMixerState_); }
  void ResumeDefaultMixerState() { ChangeAudioMixerState(AudioMixerState::AMS_IN_BATTLE); }

  std::shared_ptr<SoundAsset> LoadSound(
      std::string_view path);  // so that it plays without delay; null for a missing one
  void ClearAudioClip();       // between scenes
  void Update();               // every frame

 private:
  struct AudioClipInfo {
    explicit AudioClipInfo(Sounds& sounds) : source(sounds) {}

    SoundSource source;
    std::shared_ptr<SoundAsset> clip;
    std::string path;
    double startTime = 0;
    bool loop = false;
    int ownerId = -1;
  };

  SoundSource* StartSoundClip(std::string_view path, bool isLoop = false, int ownerId = -1);  // one to be stopped
  AudioClipInfo* GetAudioClipInfo(std::string_view path, int ownerId);
  void Recycle(AudioClipInfo& info);
  float GetAudioClipVolume(std::string_view path) const;
  void PlayGameMusicClip(std::string_view path);
  void EndUiSound(bool callBack);
  Routine LetFade(std::shared_ptr<SoundAsset> clip);
  Routine FadeMusic(float step, float seconds);
  Routine EndUiSoundLater(float seconds);

  App& app_;
  SoundSource musicSource_, soundSource_;
  std::shared_ptr<SoundAsset> musicClip_, uiClip_;
  std::string music_;
  float musicVolume_ = kMusicVolume, soundVolume_ = kSoundVolume;
  std::map<std::string, std::shared_ptr<SoundAsset>, std::less<>> clips_;
  std::vector<std::unique_ptr<AudioClipInfo>> playing_, idle_;
  std::function<void()> uiEnd_;
  AudioMixerState mixerState_ = AudioMixerState::AMS_IN_BATTLE, lastMixerState_ = mixerState_;
  RoutineHandle fade_, uiReset_;
};

#pragma once
#include <cstddef>
#include <cstdint>
#include <future>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

// What is heard. Clips are decoded samples; sources play them. Without a speaker the same mixer runs on a clock of our
// own: Step() then makes the sound of that time, so that what plays ends when it would, and tests can look at the
// samples.

class Sounds;

class SoundClip {
 public:
  // Any format that libsndfile reads. A file that it can't read gives a clip of length 0, which plays nothing. Music
  // takes longer than a frame to decode, so that happens beside the game.
  SoundClip(Sounds& sounds, std::string name, std::span<const std::byte> file);
  ~SoundClip();
  SoundClip(const SoundClip&) = delete;
  SoundClip& operator=(const SoundClip&) = delete;

  const std::string& Name() const { return name_; }
  float Length() const { return Decoded().length; }  // seconds

 private:
  friend class SoundSource;
  struct Samples {
    uint32_t buffer = 0;
    float length = 0;
  };
  static Samples Decode(std::span<const std::byte> file);
  bool IsDecoded() const { return samples_.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }
  const Samples& Decoded() const { return samples_.get(); }  // waits for it

  Sounds& sounds_;
  std::string name_;
  std::shared_future<Samples> samples_;
};

// Plays one clip at a time, and any number of one-shots over it.
class SoundSource {
 public:
  explicit SoundSource(Sounds& sounds);
  ~SoundSource();
  SoundSource(const SoundSource&) = delete;
  SoundSource& operator=(const SoundSource&) = delete;

  void SetClip(const SoundClip* clip);  // stops what plays
  const SoundClip* Clip() const { return clip_; }
  void Play();  // from the start, once the clip is decoded; resumes where it is paused
  void Pause();
  void Stop();  // one-shots too
  bool IsPlaying() const;
  void PlayOneShot(const SoundClip& clip, float volume = 1);

  void SetLoop(bool loop);       // off while playing: the pass under way is the last
  void SetVolume(float volume);  // from 0 to 1
  void SetMute(bool mute);
  // Muffles what lies above; 0: nothing. All else becomes so much louder or quieter.
  void SetCutoff(float hertz, float decibels = 0);
  float Volume() const { return volume_; }

 private:
  friend class SoundClip;
  friend class Sounds;

  static int StateOf(uint32_t voice);
  static void End(uint32_t& voice);
  static bool EndIfPlays(uint32_t& voice, const SoundClip& clip);
  void Hush(uint32_t& voice);
  void HushClip();
  uint32_t Start(const SoundClip& clip, float volume, bool loop);
  void Tune();
  void Tune(uint32_t voice, float volume);
  void ReplaceVoice();
  void DropEnded();
  void Forget(const SoundClip& clip);

  Sounds& sounds_;
  const SoundClip* clip_ = nullptr;
  uint32_t voice_ = 0;
  uint32_t replaced_ = 0;                             // the voice before, for as long as the new one is silent
  std::vector<std::pair<uint32_t, float>> oneShots_;  // voices and their volumes
  float volume_ = 1, cutoff_ = 0, muffledVolume_ = 1;
  bool loop_ = false, mute_ = false, awaitsClip_ = false;
};

class Sounds {
 public:
  enum class Output : uint8_t { Speaker, Silent };  // a machine without a speaker is silent too
  explicit Sounds(Output output = Output::Speaker);
  ~Sounds();

  void Step(float seconds);      // once a frame
  void SetPaused(bool paused);   // all at once: the app left the screen
  void SetVolume(float volume);  // of everything

  // Silent output only: the next samples, left and right in turn, 44,100 pairs a second.
  std::vector<float> Render(int pairs);

 private:
  friend class SoundClip;
  friend class SoundSource;
  struct Data;
  std::unique_ptr<Data> data_;
};

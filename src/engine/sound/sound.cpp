#include "engine/sound/sound.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>
#include <SDL.h>
#include <sndfile.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <stdexcept>

#include "engine/sound/recording.h"

namespace {
constexpr int kRate = 44100;
constexpr float kFilterReference = 5000;  // hertz at which the mixer's low-pass has its full effect
constexpr float kFade = 0.05f;            // seconds in which the mixer brings a voice to silence

std::unique_ptr<SNDFILE, int (*)(SNDFILE*)> recording{nullptr, sf_close};  // a process has one mixer

// Within 3 % of the clip's own; by the golden ratio no two in a row are close to each other.
constexpr float kShort = 0.5f;  // seconds
float NextPitch() {
  constexpr float kDeviation = 0.03f, kGolden = 0.618034f;
  static float place = 0;
  place = std::fmod(place + kGolden, 1.0f);
  return 1 + kDeviation * (2 * place - 1);
}

// A file in memory, as libsndfile wants to read it.
struct MemoryFile {
  std::span<const std::byte> data;
  sf_count_t at = 0;

  static MemoryFile& Of(void* self) { return *static_cast<MemoryFile*>(self); }
  static sf_count_t Size(void* self) { return sf_count_t(Of(self).data.size()); }
  static sf_count_t Tell(void* self) { return Of(self).at; }
  static sf_count_t Seek(sf_count_t offset, int from, void* self) {
    sf_count_t base = from == SEEK_SET ? 0 : from == SEEK_CUR ? Of(self).at : Size(self);
    return Of(self).at = std::clamp<sf_count_t>(base + offset, 0, Size(self));
  }
  static sf_count_t Read(void* target, sf_count_t count, void* self) {
    count = std::min(count, Size(self) - Of(self).at);
    std::memcpy(target, Of(self).data.data() + Of(self).at, size_t(count));
    Of(self).at += count;
    return count;
  }
};

}  // namespace

struct Sounds::Data {
  void OpenSpeaker();
  void FindSpeaker(float seconds);
  static void Feed(void* self, Uint8* samples, int bytes);

  bool IsResting(uint32_t voice) const {
    return std::ranges::count(resting, voice, &std::pair<uint32_t, float>::first) > 0;
  }
  void Wake(uint32_t voice) {
    std::erase_if(resting, [voice](const auto& other) { return other.first == voice; });
  }

  SDL_AudioDeviceID speaker = 0;  // none: silent
  bool isLost = false;            // the sound server has ended; it may come back
  float lostFor = 0;

  ALCdevice* device = nullptr;
  ALCcontext* context = nullptr;
  LPALCRENDERSAMPLESSOFT render = nullptr;
  std::vector<SoundSource*> sources;
  std::vector<std::pair<uint32_t, float>> hushed;   // voices that end in so many seconds
  std::vector<std::pair<uint32_t, float>> resting;  // those that pause then
  float owed = 0;                                   // samples that Step() has yet to make
  bool paused = false;
};

// ---------------------------------------------------------------------------------------------------------------------
// Clips

SoundClip::SoundClip(Sounds& sounds, std::string name, std::span<const std::byte> file)
    : sounds_(sounds), name_(std::move(name)) {
  constexpr size_t kMusic = 400'000;  // bytes; effects have to sound in this very frame
  const auto when = file.size() < kMusic ? std::launch::deferred : std::launch::async;
  samples_ = std::async(when, [copy = std::vector(file.begin(), file.end())]() mutable {
    return Decode(std::exchange(copy, {}));  // the future keeps this function
  });
  if (when == std::launch::deferred) samples_.wait();
}

SoundClip::Samples SoundClip::Decode(std::span<const std::byte> file) {
  SF_VIRTUAL_IO io{MemoryFile::Size, MemoryFile::Seek, MemoryFile::Read, nullptr, MemoryFile::Tell};
  MemoryFile memory{file};
  SF_INFO info{};
  SNDFILE* sound = sf_open_virtual(&io, SFM_READ, &info, &memory);
  if (!sound) return {};
  std::vector<int16_t> samples;
  // Read in pieces: what a broken file says about its length is not to be trusted.
  std::vector<int16_t> piece(size_t(4096) * std::max(1, info.channels));
  while (sf_count_t count = sf_readf_short(sound, piece.data(), 4096))
    samples.insert(samples.end(), piece.begin(), piece.begin() + count * info.channels);
  sf_close(sound);
  if (samples.empty() || info.channels > 2 || info.samplerate <= 0) return {};
  ALuint buffer = 0;
  alGenBuffers(1, &buffer);
  alBufferData(buffer, info.channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, samples.data(),
               ALsizei(samples.size() * 2), info.samplerate);
  return {buffer, float(samples.size()) / float(info.channels) / float(info.samplerate)};
}

SoundClip::~SoundClip() {
  for (SoundSource* source : sounds_.data_->sources) source->Forget(*this);
  std::erase_if(sounds_.data_->hushed, [this](auto& voice) { return SoundSource::EndIfPlays(voice.first, *this); });
  if (const ALuint buffer = Decoded().buffer) alDeleteBuffers(1, &buffer);
}

// ---------------------------------------------------------------------------------------------------------------------
// Sources

SoundSource::SoundSource(Sounds& sounds) : sounds_(sounds) { sounds_.data_->sources.push_back(this); }

SoundSource::~SoundSource() {
  Stop();
  std::erase(sounds_.data_->sources, this);
}

void SoundSource::SetClip(const SoundClip* clip) {
  if (clip == clip_) return;
  HushClip();
  clip_ = clip;
}

void SoundSource::Play() {
  awaitsClip_ = clip_ && !clip_->IsDecoded() && sounds_.data_->speaker;  // without one no time passes meanwhile
  if (!clip_ || awaitsClip_ || !clip_->Decoded().buffer) return;
  const bool isPaused = voice_ && StateOf(voice_) == AL_PAUSED;
  if (isPaused || sounds_.data_->IsResting(voice_)) {
    sounds_.data_->Wake(voice_);
    Tune(voice_, 1);
    return isPaused ? alSourcePlay(voice_) : void();
  }
  HushClip();
  voice_ = Start(*clip_, 1, loop_);
}

void SoundSource::Pause() {
  awaitsClip_ = false;
  if (!IsPlaying()) return;
  Hush(replaced_);
  alSourcef(voice_, AL_GAIN, 0);
  sounds_.data_->resting.push_back({voice_, kFade});
}

void SoundSource::HushClip() {
  awaitsClip_ = false;
  Hush(voice_);
  Hush(replaced_);
}

void SoundSource::Stop() {
  HushClip();
  for (auto& [voice, volume] : oneShots_) Hush(voice);
  oneShots_.clear();
}

bool SoundSource::IsPlaying() const {
  return voice_ && StateOf(voice_) == AL_PLAYING && !sounds_.data_->IsResting(voice_);
}

void SoundSource::PlayOneShot(const SoundClip& clip, float volume) {
  if (uint32_t voice = Start(clip, volume, false)) oneShots_.push_back({voice, volume});
}

void SoundSource::SetLoop(bool loop) {
  loop_ = loop;
  if (voice_) alSourcei(voice_, AL_LOOPING, loop);
}

void SoundSource::SetVolume(float volume) {
  volume_ = std::clamp(volume, 0.0f, 1.0f);
  Tune();
}

void SoundSource::SetMute(bool mute) {
  mute_ = mute;
  Tune();
}

void SoundSource::SetCutoff(float hertz, float decibels) {
  cutoff_ = hertz;
  muffledVolume_ = std::pow(10.0f, decibels / 20);
  if (replaced_) return;
  // A filter that changes in the middle of a wave clicks. So a second voice goes on from the same place. It begins
  // silent, and with the next frame the two change roles.
  const uint32_t next = IsPlaying() ? Start(*clip_, 0, loop_) : 0;
  if (!next) return Tune();
  ALint place = 0;
  alGetSourcei(voice_, AL_SAMPLE_OFFSET, &place);
  alSourcei(next, AL_SAMPLE_OFFSET, place);
  replaced_ = std::exchange(voice_, next);
}

void SoundSource::ReplaceVoice() {
  if (!replaced_) return;
  Hush(replaced_);
  Tune();
}

int SoundSource::StateOf(uint32_t voice) {
  ALint state = 0;
  alGetSourcei(voice, AL_SOURCE_STATE, &state);
  return state;
}

// No short sound comes twice alike: five equal shots a second would rattle like a machine. None where the mixer has no
// voice left: then a sound among hundreds is missing.
uint32_t SoundSource::Start(const SoundClip& clip, float volume, bool loop) {
  if (!clip.Decoded().buffer) return 0;
  uint32_t voice = 0;
  alGetError();
  alGenSources(1, &voice);
  if (alGetError() != AL_NO_ERROR) return 0;
  alSourcei(voice, AL_BUFFER, ALint(clip.Decoded().buffer));
  alSourcei(voice, AL_LOOPING, loop);
  alSourcei(voice, AL_SOURCE_RELATIVE, AL_TRUE);
  if (!loop && clip.Length() < kShort) alSourcef(voice, AL_PITCH, NextPitch());
  Tune(voice, volume);
  alSourcePlay(voice);
  return voice;
}

void SoundSource::End(uint32_t& voice) {
  if (voice) alDeleteSources(1, &voice);
  voice = 0;
}

bool SoundSource::EndIfPlays(uint32_t& voice, const SoundClip& clip) {
  ALint buffer = 0;
  alGetSourcei(voice, AL_BUFFER, &buffer);
  if (uint32_t(buffer) != clip.Decoded().buffer) return false;
  End(voice);
  return true;
}

// What is cut off clicks. So it falls silent first, for which the mixer takes a moment.
void SoundSource::Hush(uint32_t& voice) {
  sounds_.data_->Wake(voice);
  if (!voice || StateOf(voice) != AL_PLAYING) return End(voice);
  alSourcef(voice, AL_GAIN, 0);
  sounds_.data_->hushed.push_back({std::exchange(voice, 0), kFade});
}

void SoundSource::Tune() {
  if (voice_) Tune(voice_, replaced_ ? 0 : 1);
  for (const auto& [voice, volume] : oneShots_) Tune(voice, volume);
}

void SoundSource::Tune(uint32_t voice, float volume) {
  alSourcef(voice, AL_GAIN, mute_ ? 0 : volume_ * volume * muffledVolume_);
  ALuint filter = AL_FILTER_NULL;
  if (cutoff_ > 0) {
    // The mixer's filter has a fixed frequency and a depth; this depth muffles about as much as one at the cutoff.
    alGenFilters(1, &filter);
    alFilteri(filter, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
    alFilterf(filter, AL_LOWPASS_GAINHF, std::clamp(std::pow(cutoff_ / kFilterReference, 2.0f), 0.001f, 1.0f));
  }
  alSourcei(voice, AL_DIRECT_FILTER, ALint(filter));  // the source keeps a copy
  if (filter) alDeleteFilters(1, &filter);
}

void SoundSource::DropEnded() {
  if (voice_ && StateOf(voice_) == AL_STOPPED) End(voice_);
  std::erase_if(oneShots_, [](auto& shot) {
    if (StateOf(shot.first) != AL_STOPPED) return false;
    End(shot.first);
    return true;
  });
}

void SoundSource::Forget(const SoundClip& clip) {
  if (clip_ == &clip) SetClip(nullptr);
  std::erase_if(oneShots_, [&](auto& shot) { return EndIfPlays(shot.first, clip); });
}

// ---------------------------------------------------------------------------------------------------------------------
// The mixer

// The speaker asks for what it plays next, on a thread of its own.
void Sounds::Data::Feed(void* self, Uint8* samples, int bytes) {
  const Data& data = *static_cast<const Data*>(self);
  data.render(data.device, samples, bytes / int(2 * sizeof(float)));
}

void Sounds::Data::OpenSpeaker() {
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return;
  SDL_AudioSpec wanted{};
  wanted.freq = kRate;
  wanted.format = AUDIO_F32SYS;
  wanted.channels = 2;
  wanted.samples = 1024;  // 23 ms
  wanted.callback = &Data::Feed;
  wanted.userdata = this;
  speaker = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
  if (speaker == 0) return SDL_QuitSubSystem(SDL_INIT_AUDIO);
  SDL_PauseAudioDevice(speaker, paused);
}

// The mixer keeps all that plays while the sound server restarts. Only the same kind of server is asked for: another
// one would take the device away from it.
void Sounds::Data::FindSpeaker(float seconds) {
  constexpr float kBetweenAttempts = 2;
  if (speaker && SDL_GetAudioDeviceStatus(speaker) == SDL_AUDIO_STOPPED) {
    SDL_SetHint(SDL_HINT_AUDIODRIVER, SDL_GetCurrentAudioDriver());
    SDL_CloseAudioDevice(std::exchange(speaker, 0));
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    isLost = true;
    lostFor = 0;
  }
  if (!isLost || (lostFor += seconds) < kBetweenAttempts) return;
  lostFor = 0;
  OpenSpeaker();
  isLost = speaker == 0;
}

Sounds::Sounds(Output output) : data_(std::make_unique<Data>()) {
  auto open = LPALCLOOPBACKOPENDEVICESOFT(alcGetProcAddress(nullptr, "alcLoopbackOpenDeviceSOFT"));
  data_->render = LPALCRENDERSAMPLESSOFT(alcGetProcAddress(nullptr, "alcRenderSamplesSOFT"));
  const ALCint format[] = {
      ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT, ALC_FREQUENCY, kRate, 0};
  data_->device = open(nullptr);
  data_->context = alcCreateContext(data_->device, format);
  alcMakeContextCurrent(data_->context);
  if (output == Output::Speaker) data_->OpenSpeaker();
}

Sounds::~Sounds() {
  if (data_->speaker) {
    SDL_CloseAudioDevice(data_->speaker);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
  }
  alcMakeContextCurrent(nullptr);
  alcDestroyContext(data_->context);
  alcCloseDevice(data_->device);
  recording.reset();
}

void Sounds::Step(float seconds) {
  data_->FindSpeaker(seconds);
  if (!data_->speaker && !data_->paused) {
    data_->owed += std::clamp(seconds, 0.0f, 10.0f) * kRate;
    int pairs = int(data_->owed);
    data_->owed -= float(pairs);
    const auto isHeard = [](SoundSource* source) { return source->voice_ || !source->oneShots_.empty(); };
    if (recording || std::ranges::any_of(data_->sources, isHeard)) Render(pairs);
  }
  for (SoundSource* source : data_->sources) {
    source->DropEnded();
    if (source->awaitsClip_) source->Play();
  }
  std::erase_if(data_->resting, [seconds](auto& voice) {
    if (!alIsSource(voice.first)) return true;  // it has ended meanwhile
    if ((voice.second -= seconds) > 0) return false;
    alSourcePause(voice.first);
    return true;
  });
  std::erase_if(data_->hushed, [seconds](auto& voice) {
    if ((voice.second -= seconds) > 0) return false;
    SoundSource::End(voice.first);
    return true;
  });
  for (SoundSource* source : data_->sources) source->ReplaceVoice();  // last: what it hushes has all its time
}

void Sounds::SetPaused(bool paused) {
  data_->paused = paused;
  if (data_->speaker) SDL_PauseAudioDevice(data_->speaker, paused);
}

void Sounds::SetVolume(float volume) { alListenerf(AL_GAIN, std::clamp(volume, 0.0f, 1.0f)); }

std::vector<float> Sounds::Render(int pairs) {
  std::vector<float> samples(size_t(std::max(0, pairs)) * 2);
  if (data_->render && pairs > 0) data_->render(data_->device, samples.data(), pairs);
  if (recording) sf_writef_float(recording.get(), samples.data(), pairs);
  return samples;
}

void RecordSound(const std::string& file) {
  SF_INFO info{};
  info.samplerate = kRate;
  info.channels = 2;
  info.format = SF_FORMAT_WAV | SF_FORMAT_FLOAT;
  recording.reset(sf_open(file.c_str(), SFM_WRITE, &info));
  if (!recording) throw std::runtime_error("The sound can't be written to " + file + ": " + sf_strerror(nullptr));
}

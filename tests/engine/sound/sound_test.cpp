#include "engine/sound/sound.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/files.h"
#include "engine/sound/recording.h"

namespace {

constexpr int kRate = 44100;

// A WAV file with one constant value, so that what is heard tells what plays.
std::vector<std::byte> Wave(float seconds, int16_t value) {
  int size = int(seconds * kRate) * 2;
  std::vector<std::byte> file(44 + size_t(size));
  auto put = [&](int at, auto number) { std::memcpy(&file[at], &number, sizeof number); };
  std::memcpy(&file[0], "RIFF....WAVEfmt ", 16);
  std::memcpy(&file[36], "data", 4);
  put(4, 36 + size);
  put(16, 16);
  put(20, int16_t(1));
  put(22, int16_t(1));
  put(24, kRate);
  put(28, kRate * 2);
  put(32, int16_t(2));
  put(34, int16_t(16));
  put(40, size);
  for (int i = 44; i < 44 + size; i += 2) put(i, value);
  return file;
}

class SoundTest : public testing::Test {
 protected:
  Sounds sounds{Sounds::Output::Silent};
  SoundClip clip{sounds, "step", Wave(0.1f, 8000)};
  SoundSource source{sounds};

  // The loudness in the middle of the next 10 ms.
  float Heard() { return std::abs(sounds.Render(441)[441]); }
};

TEST_F(SoundTest, PlaysOnceAndEndsWhenTheClipDoes) {
  EXPECT_NEAR(clip.Length(), 0.1f, 0.001f);
  source.SetClip(&clip);
  EXPECT_EQ(Heard(), 0);
  source.Play();
  EXPECT_GT(Heard(), 0.05f);
  EXPECT_TRUE(source.IsPlaying());
  sounds.Step(0.085f);
  EXPECT_TRUE(source.IsPlaying());
  sounds.Step(0.02f);
  EXPECT_FALSE(source.IsPlaying());
  EXPECT_EQ(Heard(), 0);
}

TEST_F(SoundTest, LoopSwitchedOffLetsThePassFinish) {
  source.SetClip(&clip);
  source.SetLoop(true);
  source.Play();
  sounds.Step(0.25f);
  source.SetLoop(false);
  sounds.Step(0.04f);
  EXPECT_TRUE(source.IsPlaying());
  sounds.Step(0.02f);
  EXPECT_FALSE(source.IsPlaying());
}

TEST_F(SoundTest, VolumeMuteAndPause) {
  source.SetClip(&clip);
  source.SetLoop(true);
  source.Play();
  Heard();
  float full = Heard();
  source.SetVolume(0.5f);
  Heard();
  EXPECT_NEAR(Heard(), full / 2, full / 50);
  source.SetMute(true);
  Heard();
  EXPECT_NEAR(Heard(), 0, 0.0001f);
  source.SetMute(false);
  source.Pause();
  Heard();
  EXPECT_FALSE(source.IsPlaying());
  EXPECT_EQ(Heard(), 0);
  source.Play();
  Heard();
  EXPECT_NEAR(Heard(), full / 2, full / 50);
}

// A jump between two samples is heard as a click.
TEST_F(SoundTest, NothingClicksWhenItPausesGoesOnOrEnds) {
  source.SetClip(&clip);
  source.SetLoop(true);
  source.Play();
  const float full = (Heard(), Heard());
  float last = full;
  const auto jump = [&] {
    float most = 0;
    const std::vector<float> samples = sounds.Render(882);
    for (std::size_t i = 0; i < samples.size(); i += 2)
      most = std::max(most, std::abs(samples[i] - std::exchange(last, samples[i])));
    sounds.Step(0.06f);
    return most;
  };
  source.Pause();
  EXPECT_LT(jump(), full / 10);
  source.Play();
  EXPECT_LT(jump(), full / 10);
  EXPECT_NEAR(Heard(), full, full / 50);
  source.SetCutoff(500);
  source.SetVolume(1);  // music that fades is told so in every frame
  EXPECT_LT(jump(), full / 10);
  EXPECT_LT(jump(), full / 10);
  EXPECT_NEAR(Heard(), full, full / 50);
  source.Stop();
  EXPECT_LT(jump(), full / 10);
}

TEST_F(SoundTest, CutoffMufflesHighSounds) {
  std::vector<std::byte> file = Wave(0.5f, 8000);
  for (size_t i = 44; i + 4 <= file.size(); i += 8) {  // two samples up, two down: 11 kHz
    const int16_t low[] = {-8000, -8000};
    std::memcpy(&file[i], low, 4);
  }
  SoundClip high(sounds, "high", file);
  auto loudness = [&] {
    Heard();
    double sum = 0;
    for (float sample : sounds.Render(2000)) sum += std::abs(sample);
    return sum;
  };
  source.SetClip(&high);
  source.SetLoop(true);
  source.Play();
  double open = loudness();
  source.SetCutoff(500);
  sounds.Step(0);
  const double muffled = loudness();
  EXPECT_LT(muffled, open / 2);
  source.SetCutoff(500, -6);
  sounds.Step(0);
  EXPECT_NEAR(loudness(), muffled / 2, muffled / 10);
  source.SetCutoff(0);
  sounds.Step(0);
  EXPECT_NEAR(loudness(), open, open / 10);
}

TEST_F(SoundTest, OneShotsOverlap) {
  source.PlayOneShot(clip);
  Heard();
  float one = Heard();
  source.PlayOneShot(clip);
  Heard();
  EXPECT_NEAR(Heard(), one * 2, one / 50);
  EXPECT_FALSE(source.IsPlaying());
  source.Stop();
  Heard();
  EXPECT_EQ(Heard(), 0);
}

TEST_F(SoundTest, WhatIsCutOffFadesInsteadOfClicking) {
  source.SetClip(&clip);
  source.SetLoop(true);
  source.Play();
  Heard();
  const float loud = Heard();
  source.Stop();
  const std::vector<float> samples = sounds.Render(kRate / 20);
  float step = 0;
  for (size_t i = 2; i < samples.size(); ++i) step = std::max(step, std::abs(samples[i] - samples[i - 2]));
  EXPECT_LT(step, loud / 10);
  EXPECT_NEAR(samples.back(), 0, loud / 100);
}

TEST_F(SoundTest, ShortSoundsDifferALittleInPitch) {
  const auto length = [&] {
    source.PlayOneShot(clip);
    const std::vector<float> samples = sounds.Render(kRate / 5);
    return std::ranges::count_if(samples, [](float sample) { return std::abs(sample) > 0.01f; }) / 2;
  };
  const auto first = length(), second = length();
  EXPECT_NE(first, second);
  for (const auto one : {first, second}) EXPECT_NEAR(double(one), clip.Length() * kRate, clip.Length() * kRate * 0.04);
}

TEST(SoundRecording, KeepsSoundAndSilenceInAFile) {
  const std::string path = testing::TempDir() + "recorded.wav";
  {
    Sounds sounds(Sounds::Output::Silent);
    const SoundClip clip(sounds, "step", Wave(1, 8000));
    RecordSound(path);
    sounds.Step(0.5f);
    SoundSource source(sounds);
    source.PlayOneShot(clip);
    sounds.Step(0.5f);
  }
  const std::string file = ReadFile(path).value();
  std::vector<float> samples(size_t(kRate) * 2);
  ASSERT_GE(file.size(), samples.size() * 4);
  std::memcpy(samples.data(), file.data() + file.size() - samples.size() * 4, samples.size() * 4);
  EXPECT_EQ(samples[size_t(kRate) / 2], 0);
  EXPECT_GT(std::abs(samples[size_t(kRate) * 3 / 2]), 0.05f);
  EXPECT_THROW(RecordSound(path + "/nowhere.wav"), std::runtime_error);
}

TEST_F(SoundTest, AClipMayEndWhileItPlays) {
  auto other = std::make_unique<SoundClip>(sounds, "other", Wave(0.5f, 8000));
  source.SetClip(other.get());
  source.Play();
  source.PlayOneShot(*other);
  Heard();
  other.reset();
  EXPECT_FALSE(source.Clip());
  EXPECT_FALSE(source.IsPlaying());
  Heard();
  EXPECT_EQ(Heard(), 0);
}

// It is decoded beside the game, which may have changed its mind when it is there.
TEST(SoundMusic, BeginsOnceItIsDecoded) {
  SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
  Sounds sounds;
  const SoundClip music(sounds, "music", Wave(60, 8000));
  SoundSource source(sounds), stopped(sounds), paused(sounds);
  for (SoundSource* each : {&source, &stopped, &paused}) {
    each->SetClip(&music);
    each->Play();
  }
  stopped.Stop();
  paused.Pause();
  EXPECT_NEAR(music.Length(), 60, 0.01f);  // waits for it
  sounds.Step(0.01f);
  EXPECT_TRUE(source.IsPlaying());
  EXPECT_FALSE(stopped.IsPlaying());
  EXPECT_FALSE(paused.IsPlaying());
  paused.Play();
  EXPECT_TRUE(paused.IsPlaying());
}

TEST_F(SoundTest, BrokenFilesAndTooManySoundsAreOnlyMissing) {
  std::vector<std::byte> broken(100);
  SoundClip nothing(sounds, "nothing", broken);
  EXPECT_EQ(nothing.Length(), 0);
  source.SetClip(&nothing);
  source.Play();
  EXPECT_FALSE(source.IsPlaying());
  for (int i = 0; i < 400; i++) source.PlayOneShot(clip, 0.001f);
  sounds.Step(0.2f);
  source.SetClip(&clip);
  source.Play();
  EXPECT_TRUE(source.IsPlaying());
}

}  // namespace

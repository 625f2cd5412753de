#include "core/audio_mgr.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core_world.h"

namespace {

// A second of silence, or of a hum.
std::string Sound(char sample = 0) {
  const auto number = [](std::uint32_t value, int bytes) {
    std::string text;
    for (int i = 0; i < bytes; ++i) text += char(value >> (8 * i));
    return text;
  };
  const std::uint32_t size = 8000 * 2;
  return "RIFF" + number(36 + size, 4) + "WAVEfmt " + number(16, 4) + number(1, 2) + number(1, 2) + number(8000, 4) +
         number(16000, 4) + number(2, 2) + number(16, 2) + "data" + number(size, 4) + std::string(size, sample);
}

class AudioMgrTest : public testing::Test, protected CoreWorld {
 protected:
  AudioMgrTest() { AddBundle("common/music.asset", {{"Hall", Sound(32)}, {"Cave", Sound()}, {"Hit", Sound()}}); }

  void Pass(float seconds) {
    for (int i = 0; i < int(seconds * 60); ++i) {
      app.Steps(1);
      audio.Update();
    }
  }
  AudioMgr audio{app};
};

TEST_F(AudioMgrTest, LaterOnesOfABurstAreSofter) {
  const auto play = [&] { return audio.PlaySoundClip("Common/Music/Hit", false, 1, -1, true)->Volume(); };
  EXPECT_FLOAT_EQ(play(), 1);
  EXPECT_FLOAT_EQ(play(), 1 / 4.0f);
  EXPECT_FLOAT_EQ(play(), 1 / 5.0f);
  Pass(0.1f);
  EXPECT_FLOAT_EQ(play(), 1);
  EXPECT_EQ(audio.PlaySoundClip("Common/Music/Missing", true), nullptr);
}

TEST_F(AudioMgrTest, ALoopEndsWhenItsOwnerStopsIt) {
  SoundSource* own = audio.PlaySoundClip("Common/Music/Hit", true, 1, 7);
  SoundSource* other = audio.PlaySoundClip("Common/Music/Hit", true, 1, 8);
  Pass(2.5f);
  audio.StopSoundClip("Common/Music/Hit", 7);
  EXPECT_FALSE(own->IsPlaying());
  EXPECT_TRUE(other->IsPlaying());
}

TEST_F(AudioMgrTest, TheEndOfASoundIsToldOnce) {
  int ends = 0;
  const auto play = [&] { audio.PlayUiSound("Common/Music/Hit", 1, [&] { ++ends; }); };
  play();
  Pass(0.5f);
  EXPECT_EQ(ends, 0);
  Pass(1);
  EXPECT_EQ(ends, 1);
  play();
  audio.StopUiSound(false);
  play();
  audio.StopUiSound(true);
  Pass(2);
  EXPECT_EQ(ends, 2);
  play();
  audio.PlayUiSound("Common/Music/Hit");
  Pass(2);
  EXPECT_EQ(ends, 3);
}

// What is cut off clicks.
TEST_F(AudioMgrTest, MusicThatGivesWayFallsSilentFirst) {
  audio.PlayGameMusic("Common/Music/Hall");
  Pass(2.5f);
  audio.PlayGameMusic("Common/Music/Cave");
  EXPECT_GT(app.sounds.Render(100).front(), 0);
}

TEST_F(AudioMgrTest, AnotherMusicReplacesTheFirstAndTheSameGoesOn) {
  audio.PlayGameMusic("Common/Music/Hall");
  EXPECT_EQ(audio.CurMusicFileName(), "Common/Music/Hall");
  audio.PlayGameMusic("");
  EXPECT_EQ(audio.CurMusicFileName(), "Common/Music/Hall");
  audio.PlayGameMusic("Common/Music/Cave");
  EXPECT_EQ(audio.CurMusicFileName(), "Common/Music/Cave");
  audio.StopGameMusic();
  EXPECT_EQ(audio.CurMusicFileName(), "");
}

TEST_F(AudioMgrTest, MusicBeginsAnewAtItsEnd) {
  audio.PlayGameMusic("Common/Music/Hall");
  Pass(3.5f);
  EXPECT_THAT(app.sounds.Render(441), testing::Contains(testing::Gt(0.01f)));
}

}  // namespace

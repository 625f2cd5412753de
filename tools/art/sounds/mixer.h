#pragma once
#include <string>
#include <vector>

#include "reader.h"

enum class Wave { Sine, Triangle, Square, Saw, Noise, String, Bell };

// How something sounds, whatever it plays.
struct Voice {
  Wave wave = Wave::Sine;
  float volume = 0.5f;
  float attack = 0.003f;  // seconds until it is loud
  float decay = 0;        // seconds in which it halves; 0: stays until the end
  float release = 0.02f;  // seconds in which it fades at the end
  float low = 0;          // hertz above which it is muffled
  float pan = 0;          // from -1, left, to 1
  float vibrato = 0;      // depth, as a fraction of the pitch
  float hum = 0;          // adds the octave below
};

// Takes the word, with its number, into the voice. False for one that isn't about voices.
bool ReadVoice(Voice& voice, const std::string& word, Reader& reader);

// Adds up what plays, left and right in turn.
class Mixer {
 public:
  static constexpr float kRate = 44100;

  // With a length the sound is a loop: what rings beyond its end is heard at its start.
  explicit Mixer(float loopLength = 0) : samples_(size_t(loopLength * kRate) * 2), loop_(loopLength > 0) {}

  void Play(const Voice& voice, float from, float to, float start, float length);
  void AddRoom(float share);     // the walls answer; of loops only
  void SetLoudness(float lufs);  // of the whole, as ears measure it
  std::vector<float> Finish();

 private:
  std::vector<float> samples_;
  bool loop_;
};

/*
 * Computes sounds sample by sample and adds them into one buffer, in which left and right take
 * turns. The settings of a voice decide how wave, filter and envelope behave while a sound is
 * played. The later calls build on what is in the buffer: the room answers and the loudness is
 * measured on whatever was played before. Finishing gives the buffer away, so it comes last.
 */
#include "mixer.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <random>
#include <utility>

namespace {

constexpr float kRate = Mixer::kRate;
constexpr float kPi = 3.14159265f;
// In the order of the enum, since ReadVoice turns the index into a Wave.
constexpr const char* kWaves[] = {"sine", "triangle", "square", "saw", "noise", "string", "bell"};

// What a corner of a wave lacks to be smooth. Without it high notes ring with tones that belong to no key.
float Corner(float phase, float step) {
  // Phase and step are fractions of a wave; step is what one sample moves. At phase 0 this is -1,
  // so a saw gives -0.6 + 0.6 = 0, halfway through its jump from 0.6 to -0.6.
  if (phase < step) return -(1 - phase / step) * (1 - phase / step);
  if (phase > 1 - step) return (1 - (1 - phase) / step) * (1 - (1 - phase) / step);
  return 0;
}

float ValueOf(Wave wave, float phase, float step) {
  phase -= std::floor(phase);
  if (wave == Wave::Sine) return std::sin(2 * kPi * phase);
  if (wave == Wave::Triangle) return 1 - 4 * std::abs(phase - 0.5f);
  if (wave == Wave::Saw) return 1.2f * phase - 0.6f - 0.6f * Corner(phase, step);
  const float other = phase < 0.5f ? phase + 0.5f : phase - 0.5f;
  return (phase < 0.5f ? 0.6f : -0.6f) + 0.6f * (Corner(phase, step) - Corner(other, step));
}

// Noise has no pitch: it is what passes a filter at that frequency.
struct Hiss {
  float smooth = 0;

  float Next(float white, float pitch) {
    const float open = 1 - std::exp(-2 * kPi * pitch / kRate);
    smooth += open * (white - smooth);
    // A narrow filter lets little through, which this gain makes up for. It stays at 4 where open
    // is below 0.0225, at about 160 Hz.
    return smooth * std::min(4.0f, 0.6f / std::sqrt(open));
  }
};

// A plucked string: noise that runs round a line as long as one wave, and loses its edges on the way.
struct PluckedString {
  std::vector<float> line;
  float length = 0;
  size_t at = 0;

  // The length is half a sample short because averaging two neighbours in Next delays by that
  // half. At 441 Hz a wave has 100 samples: the line gets 102, the length is 99.5.
  PluckedString(float pitch, std::minstd_rand& random) : line(size_t(kRate / pitch) + 2), length(kRate / pitch - 0.5f) {
    float smooth = 0;
    for (float& sample : line) {
      smooth += 0.55f * (float(random() % 20001) / 10000 - 1 - smooth);
      sample = smooth * 1.6f;
    }
  }

  float Next() {
    // Adding the line's size keeps the place positive. With 102 samples, a length of 99.5 and at 0
    // it is 2.5, midway between samples 2 and 3.
    const float back = float(at + line.size()) - length;
    const size_t whole = size_t(back);
    const float part = back - float(whole);
    const auto read = [&](size_t place) { return line[place % line.size()]; };
    const float now = read(whole) * (1 - part) + read(whole + 1) * part;
    const float before = read(whole + line.size() - 1) * (1 - part) + read(whole) * part;
    // Just under half of the sum, so that the string dies away by itself; the average takes the
    // high tones first.
    line[at] = 0.4985f * (now + before);
    at = (at + 1) % line.size();
    return now;
  }
};

// Two of these hear like an ear.
struct Filter {
  double b0, b1, b2, a1, a2;
  double x1 = 0, x2 = 0, y1 = 0, y2 = 0;

  double Next(double x) {
    const double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
    x2 = std::exchange(x1, x), y2 = std::exchange(y1, y);
    return y;
  }
};

double LoudnessOf(const std::vector<float>& samples) {
  double sum = 0;
  for (size_t side = 0; side < 2; side++) {
    Filter head{1.5308412300503478, -2.650979995154729, 1.169079079921587, -1.6636551132560202, 0.7125954280732254};
    Filter bass{1, -2, 1, -1.9891696736297957, 0.9891990357870394};
    for (size_t i = side; i < samples.size(); i += 2) {
      const double heard = bass.Next(head.Next(samples[i]));
      sum += heard * heard;
    }
  }
  return -0.691 + 10 * std::log10(sum / double(samples.size() / 2));
}

}  // namespace

bool ReadVoice(Voice& voice, const std::string& word, Reader& reader) {
  const std::pair<const char*, float Voice::*> numbers[] = {{"volume", &Voice::volume},   {"attack", &Voice::attack},
                                                            {"decay", &Voice::decay},     {"release", &Voice::release},
                                                            {"low", &Voice::low},         {"pan", &Voice::pan},
                                                            {"vibrato", &Voice::vibrato}, {"hum", &Voice::hum}};
  for (const auto& [name, member] : numbers)
    if (word == name) return voice.*member = reader.Next(), true;
  for (size_t wave = 0; wave < std::size(kWaves); wave++)
    if (word == kWaves[wave]) return voice.wave = Wave(wave), true;
  return false;
}

void Mixer::Play(const Voice& voice, float from, float to, float start, float length) {
  // Seeded by the start time, so the same lines give the same noise on each run.
  std::minstd_rand random(unsigned(start * 1000) + 7);
  float phase = 0, under = 0, muffled = 0;
  Hiss hiss;
  std::optional<PluckedString> string;
  // Filled once for the first pitch: a glide or vibrato doesn't bend a string.
  if (voice.wave == Wave::String) string.emplace(from, random);
  const float ring = length + voice.release;
  const int first = int(start * kRate), count = int(ring * kRate);
  if (!loop_ && samples_.size() < size_t(first + count) * 2) samples_.resize(size_t(first + count) * 2);
  for (int i = 0; i < count; i++) {
    const float time = float(i) / kRate, way = std::min(1.0f, time / length);
    float pitch = from == to ? from : from * std::pow(to / from, way);
    if (voice.vibrato > 0) pitch *= 1 + voice.vibrato * std::sin(2 * kPi * 5.5f * time);
    // Summed up rather than taken from the time, so that the wave doesn't jump when the pitch
    // changes.
    phase += pitch / kRate;
    under += pitch / 2 / kRate;
    float value;
    if (voice.wave == Wave::Noise) {
      value = hiss.Next(float(random() % 20001) / 10000 - 1, pitch);
    } else if (voice.wave == Wave::String) {
      value = string->Next();
    } else if (voice.wave == Wave::Bell) {  // struck hard, its overtones are no multiples of the tone
      value = std::sin(2 * kPi * phase + 1.6f * std::exp2(-time / 0.12f) * std::sin(2 * kPi * 3.5f * phase));
    } else {
      value = ValueOf(voice.wave, phase, pitch / kRate);
      if (voice.hum > 0) value += voice.hum * ValueOf(voice.wave, under, pitch / 2 / kRate);
    }
    if (voice.low > 0) value = muffled += (1 - std::exp(-2 * kPi * voice.low / kRate)) * (value - muffled);
    // The lower bound avoids 0 / 0 in the first sample of a voice without attack.
    float loud = voice.volume * std::min(1.0f, time / std::max(0.0005f, voice.attack));
    if (voice.decay > 0) loud *= std::exp2(-time / voice.decay);
    // Without release the count ends before the length, so there is no division by zero.
    if (time > length) loud *= 1 - (time - length) / voice.release;
    size_t at = size_t(first + i) * 2;
    if (loop_) at %= samples_.size();
    samples_[at] += value * loud * std::min(1.0f, 1 - voice.pan);
    samples_[at + 1] += value * loud * std::min(1.0f, 1 + voice.pan);
  }
}

// Four echoes on each side that come back ever softer and duller. The first round only fills them, so that the end of
// the loop is heard at its start. Bass stays out of it.
void Mixer::AddRoom(float share) {
  // kApart makes the right side's lines longer, so that the sides differ: the first has 1309
  // samples on the left and 1358 on the right.
  constexpr float kSeconds[] = {0.0297f, 0.0371f, 0.0411f, 0.0437f}, kBack = 0.8f, kDull = 0.35f, kApart = 0.0011f;
  const size_t pairs = samples_.size() / 2;
  // The right side is computed after the left was written and must not hear its echoes.
  const std::vector<float> dry = samples_;
  for (size_t side = 0; side < 2; side++) {
    float bass = 0;
    std::vector<float> lines[4];
    float dull[4] = {};
    for (size_t i = 0; i < 4; i++) lines[i].resize(size_t((kSeconds[i] + kApart * float(side)) * kRate));
    for (size_t i = 0; i < pairs * 2; i++) {
      const size_t at = i % pairs * 2;
      const float sum = (dry[at] + dry[at + 1]) / 2;
      bass += 0.04f * (sum - bass);
      float answer = 0;
      for (size_t line = 0; line < 4; line++) {
        // Holds what was written one line length ago, and is replaced below once it has been used.
        float& sample = lines[line][i % lines[line].size()];
        answer += line % 2 ? -sample : sample;
        dull[line] += (1 - kDull) * (sample - dull[line]);
        sample = sum - bass + kBack * dull[line];
      }
      if (i >= pairs) samples_[at + side] += share * answer;
    }
  }
}

void Mixer::SetLoudness(float lufs) {
  // Twenty more is ten times the amplitude: from -25 to -19 the factor is 10^0.3, about 2.
  const float factor = float(std::pow(10, (lufs - LoudnessOf(samples_)) / 20));
  for (float& sample : samples_) sample *= factor;
}

std::vector<float> Mixer::Finish() {
  // Loud places are rounded off rather than cut.
  for (float& sample : samples_) sample = std::tanh(sample);
  return std::move(samples_);
}

/*
 * Goes the whole way from the text of sounds to audio files: it sorts lines by sound, turns them
 * into samples and encodes these in memory. A sound is either a list of tones and noises or, if it
 * begins with a tempo, music of instruments and their tracks. Both end in the same kind of mixer,
 * which adds what is played to one stereo buffer. Music fixes the buffer's length beforehand and
 * lets it wrap around, whereas single sounds let it grow.
 */
#include "synthesizer.h"

#include <sndfile.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <random>

namespace {

constexpr float kRate = 44100;
constexpr float kPi = 3.14159265f;
constexpr float kLongSound = 0.7f;  // seconds

enum class Wave { Sine, Triangle, Square, Saw, Noise };
// The index becomes a Wave, so both lists must keep the same order.
constexpr const char* kWaves[] = {"sine", "triangle", "square", "saw", "noise"};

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

bool ReadVoice(Voice& voice, const std::string& word, Reader& reader) {
  // Each of these words is followed by a number; the name of a wave stands alone.
  const std::pair<const char*, float Voice::*> numbers[] = {{"volume", &Voice::volume},   {"attack", &Voice::attack},
                                                            {"decay", &Voice::decay},     {"release", &Voice::release},
                                                            {"low", &Voice::low},         {"pan", &Voice::pan},
                                                            {"vibrato", &Voice::vibrato}, {"hum", &Voice::hum}};
  for (const auto& [name, member] : numbers)
    if (word == name) return voice.*member = reader.Next(), true;
  for (int wave = 0; wave < 5; wave++)
    if (word == kWaves[wave]) return voice.wave = Wave(wave), true;
  return false;
}

float ValueOf(Wave wave, float phase) {
  phase -= std::floor(phase);
  if (wave == Wave::Sine) return std::sin(2 * kPi * phase);
  if (wave == Wave::Triangle) return 1 - 4 * std::abs(phase - 0.5f);
  if (wave == Wave::Square) return phase < 0.5f ? 0.6f : -0.6f;
  // The saw. Noise doesn't get here, as Play makes it itself.
  return 1.2f * phase - 0.6f;
}

class Mixer {
 public:
  // With a length the sound is a loop: what rings beyond its end is heard at its start.
  explicit Mixer(float loopLength = 0) : samples_(size_t(loopLength * kRate) * 2), loop_(loopLength > 0) {}

  void Play(const Voice& voice, float from, float to, float start, float length) {
    // The seed comes from the start, so a rebuild gives the same noise, and two noises that start
    // in the same millisecond share theirs.
    std::minstd_rand random(unsigned(start * 1000) + 7);
    float phase = 0, under = 0, muffled = 0, smooth = 0;
    float ring = length + voice.release;
    int first = int(start * kRate), count = int(ring * kRate);
    // A loop keeps its size and wraps instead. Otherwise the buffer reaches to the end of the
    // sound that ends last, with two samples for each moment.
    if (!loop_ && samples_.size() < size_t(first + count) * 2) samples_.resize(size_t(first + count) * 2);
    for (int i = 0; i < count; i++) {
      float time = float(i) / kRate, way = std::min(1.0f, time / length);
      // The power makes the glide even to the ear: from 200 to 800 Hz it passes 400 halfway.
      // Vibrato swings around that 5.5 times a second.
      float pitch = from * std::pow(to / from, way) * (1 + voice.vibrato * std::sin(2 * kPi * 5.5f * time));
      phase += pitch / kRate;
      under += pitch / 2 / kRate;
      float value;
      if (voice.wave == Wave::Noise) {
        // Noise has no pitch: it is what passes a filter at that frequency.
        float white = float(random() % 20001) / 10000 - 1;
        // The share of the way to the new value that one sample takes; it grows with the pitch but
        // stays below 1.
        float open = 1 - std::exp(-2 * kPi * pitch / kRate);
        smooth += open * (white - smooth);
        value = smooth * std::min(4.0f, 0.6f / std::sqrt(open));
      } else {
        value = ValueOf(voice.wave, phase) + voice.hum * ValueOf(voice.wave, under);
      }
      if (voice.low > 0) value = muffled += (1 - std::exp(-2 * kPi * voice.low / kRate)) * (value - muffled);
      float loud = voice.volume * std::min(1.0f, time / std::max(0.0005f, voice.attack));
      if (voice.decay > 0) loud *= std::exp2(-time / voice.decay);
      // Falls from 1 to 0 over the release. With a release of 0 the loop ends before this, so
      // nothing is divided by 0.
      if (time > length) loud *= 1 - (time - length) / voice.release;
      size_t at = size_t(first + i) * 2;
      // The size is even, so the wrapped place is still a left one.
      if (loop_) at %= samples_.size();
      // At pan 0 both sides are full; at 0.5 the left has half and the right stays full.
      samples_[at] += value * loud * std::min(1.0f, 1 - voice.pan);
      samples_[at + 1] += value * loud * std::min(1.0f, 1 + voice.pan);
    }
  }

  std::vector<float> Finish() {
    // Loud places are rounded off rather than cut.
    for (float& sample : samples_) sample = std::tanh(sample);
    return std::move(samples_);
  }

 private:
  std::vector<float> samples_;
  bool loop_;
};

// "A4" is 440 Hz; "F#3", "Bb2".
float PitchOf(const ArtLine& line, const std::string& note) {
  constexpr int kSteps[] = {9, 11, 0, 2, 4, 5, 7};  // of A to G above C
  size_t at = 1;
  if (note.size() < 2 || note[0] < 'A' || note[0] > 'G') Fail(line, "\"" + note + "\" is no note");
  int step = kSteps[note[0] - 'A'];
  if (note[at] == '#') step++, at++;
  if (note[at] == 'b') step--, at++;
  // "F#" ends behind its accidental. Looking at that place above is allowed, as a string gives a
  // null character there, and the size is checked here.
  if (at >= note.size() || note[at] < '0' || note[at] > '8') Fail(line, "\"" + note + "\" has no octave");
  // "Bb2" is 11 - 1 - 9 - 24 = -23 half steps from A4, about 116.5 Hz.
  return 440 * std::exp2(float(step - 9 + 12 * (note[at] - '4')) / 12);
}

struct Note {
  std::vector<float> pitches;
  int start, steps;
};

struct Track {
  // A copy from when the line was read, so later changes to the instrument don't reach it.
  Voice voice;
  std::vector<Note> notes;
  int steps = 0;
};

// The notes behind ":"; each word is one step. "." is silence, "-" holds, "|" is for the eye, "C4+E4" sounds together.
Track ReadTrack(const ArtLine& line, Reader& reader, const Voice& voice) {
  Track track{voice, {}, 0};
  while (!reader.Done()) {
    std::string word = reader.Word();
    if (word == "|") continue;
    // A "-" before the first note of the line is silence.
    if (word == "-" && !track.notes.empty()) {
      track.notes.back().steps++;
    } else if (word != "." && word != "-") {
      Note note{{}, track.steps, 1};
      for (size_t at = 0; at <= word.size();) {
        size_t end = std::min(word.find('+', at), word.size());
        std::string one = word.substr(at, end - at);
        // For a drum the number doesn't matter: Compose puts the drum's pitches in its place.
        note.pitches.push_back(one == "x" ? 1000 : PitchOf(line, one));
        at = end + 1;
      }
      track.notes.push_back(note);
    }
    track.steps++;
  }
  return track;
}

// Collects the tracks first, since the longest one sets the length of the loop, and plays them
// afterwards. An instrument has to be declared before its notes.
std::vector<float> Compose(const std::vector<ArtLine>& lines) {
  std::map<std::string, Voice> instruments;
  std::map<std::string, std::pair<float, float>> drums;  // pitch of "x", from and to
  std::vector<std::pair<std::string, Track>> tracks;     // by instrument
  float step = 0.25f;
  int steps = 0;
  for (const ArtLine& line : lines) {
    Reader reader(line);
    const std::string& kind = line.words[0];
    if (kind == "tempo") {
      // A tempo of 120 gives 0.25, which is also the default.
      step = 60 / reader.Next() / 2;  // two steps a beat
    } else if (kind == "instrument") {
      std::string name = reader.Word();
      Voice& voice = instruments[name];
      while (!reader.Done()) {
        std::string word = reader.Word();
        if (word == "drum") {
          drums[name].first = reader.Next();
          drums[name].second = reader.Next();
        } else if (!ReadVoice(voice, word, reader)) {
          Fail(line, "\"" + word + "\" is not understood here");
        }
      }
    } else if (kind == "play") {
      std::string name = reader.Word();
      if (!instruments.contains(name)) Fail(line, "there is no instrument \"" + name + "\"");
      Track track = ReadTrack(line, reader, instruments[name]);
      // A second line of the same instrument goes on where the first ended.
      auto before = std::ranges::find(tracks, name, &std::pair<std::string, Track>::first);
      if (before == tracks.end()) {
        tracks.push_back({name, track});
      } else {
        for (Note note : track.notes) {
          // If the first line had 8 steps, a note at 2 of the second starts at 10.
          note.start += before->second.steps;
          before->second.notes.push_back(note);
        }
        before->second.steps += track.steps;
      }
    } else {
      Fail(line, "\"" + kind + "\" is none of tempo, instrument and play");
    }
  }
  for (const auto& [name, track] : tracks) steps = std::max(steps, track.steps);
  if (!steps) Fail(lines[0], "the music has no notes");

  Mixer mixer(float(steps) * step);
  // In a loop of 32 steps a track of 12 starts at 0, 12 and 24; the last 4 steps of the third
  // round wrap to the start.
  for (const auto& [name, track] : tracks)
    for (int round = 0; round < steps; round += track.steps)  // shorter tracks repeat
      for (const Note& note : track.notes)
        for (float pitch : note.pitches) {
          bool drum = drums.contains(name);
          mixer.Play(track.voice, drum ? drums[name].first : pitch, drum ? drums[name].second : pitch,
                     float(round + note.start) * step, float(note.steps) * step);
        }
  return mixer.Finish();
}

// A file that libsndfile writes into memory.
struct MemoryFile {
  std::string data;
  sf_count_t at = 0;

  // Self is the pointer given to sf_open_virtual last.
  static MemoryFile& Of(void* self) { return *static_cast<MemoryFile*>(self); }
  static sf_count_t Size(void* self) { return sf_count_t(Of(self).data.size()); }
  static sf_count_t Tell(void* self) { return Of(self).at; }
  static sf_count_t Seek(sf_count_t offset, int from, void* self) {
    return Of(self).at = offset + (from == SEEK_SET ? 0 : from == SEEK_CUR ? Of(self).at : Size(self));
  }
  // The file is opened for writing only, so there is nothing to hand out.
  static sf_count_t Read(void*, sf_count_t, void*) { return 0; }
  static sf_count_t Write(const void* bytes, sf_count_t count, void* self) {
    MemoryFile& file = Of(self);
    // After a seek back the bytes are overwritten in place; the data grows only past its end.
    if (file.at + count > Size(self)) file.data.resize(size_t(file.at + count));
    std::memcpy(file.data.data() + file.at, bytes, size_t(count));
    file.at += count;
    return count;
  }
};

}  // namespace

void SoundBook::Read(const std::string& file, std::string_view text) {
  // Points into the map, whose elements stay put when others are added; null until the first
  // heading.
  std::vector<ArtLine>* block = nullptr;
  for (const ArtLine& line : ReadLines(file, text)) {
    if (line.indented) {
      if (!block) Fail(line, "this belongs to no sound");
      block->push_back(line);
    } else {
      if (line.words[0] != "sound" || line.words.size() != 2) Fail(line, "a sound starts with \"sound\" and its path");
      block = &sounds[line.words[1]];
    }
  }
}

std::vector<float> Synthesize(const std::vector<ArtLine>& lines) {
  if (!lines.empty() && lines[0].words[0] == "tempo") return Compose(lines);
  Mixer mixer;
  for (const ArtLine& line : lines) {
    Reader reader(line);
    Voice voice;
    if (line.words[0] == "noise") voice.wave = Wave::Noise;
    if (line.words[0] != "noise" && line.words[0] != "tone") Fail(line, "a sound is made of \"tone\" and \"noise\"");
    float from = reader.Next(), to = from, start = 0, length = 0.2f;
    while (!reader.Done()) {
      std::string word = reader.Word();
      if (word == "to") {
        to = reader.Next();
      } else if (word == "at") {
        start = reader.Next();
      } else if (word == "for") {
        length = reader.Next();
      } else if (!ReadVoice(voice, word, reader)) {
        Fail(line, "\"" + word + "\" is not understood here");
      }
    }
    // Zero would break the glide's quotients, and a negative start would lead to a place before
    // the buffer.
    if (from <= 0 || to <= 0 || start < 0 || length <= 0 || start + length > 60) Fail(line, "a number is out of range");
    mixer.Play(voice, from, to, start, length);
  }
  return mixer.Finish();
}

std::string WriteSound(const std::vector<float>& samples) {
  // Stereo, so half the samples count: about 30870 pairs are 0.7 seconds.
  bool isLong = float(samples.size()) / 2 > kLongSound * kRate;
  SF_INFO info{};
  info.samplerate = int(kRate);
  info.channels = 2;
  info.format = isLong ? SF_FORMAT_OGG | SF_FORMAT_VORBIS : SF_FORMAT_WAV | SF_FORMAT_PCM_16;
  SF_VIRTUAL_IO io{MemoryFile::Size, MemoryFile::Seek, MemoryFile::Read, MemoryFile::Write, MemoryFile::Tell};
  MemoryFile file;
  SNDFILE* sound = sf_open_virtual(&io, SFM_WRITE, &info, &file);
  // Without a handle, libsndfile tells why the last opening failed.
  if (!sound) throw ArtError{std::string("A sound can't be written: ") + sf_strerror(nullptr)};
  // In pieces: the Vorbis encoder overflows its stack with a whole piece of music.
  for (size_t at = 0; at < samples.size(); at += 8192)
    sf_write_float(sound, &samples[at], sf_count_t(std::min<size_t>(8192, samples.size() - at)));
  // Only now is all of it in the file: the encoder's rest and the final header.
  sf_close(sound);
  return file.data;
}

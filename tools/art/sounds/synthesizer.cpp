/*
 * Goes from text to a finished sound in three steps: the lines of a file are sorted by the sound
 * they belong to, those of one sound become samples, and samples become the bytes of an audio
 * file. Lines that begin with a tempo are played as a song; others are added up one by one in a
 * mixer that grows with them. The encoder writes into memory through a set of callbacks.
 */
#include "synthesizer.h"

#include <sndfile.h>

#include <algorithm>
#include <cstring>

#include "mixer.h"
#include "song.h"

namespace {

constexpr float kLongSound = 0.7f;  // seconds

// A file that libsndfile writes into memory.
struct MemoryFile {
  std::string data;
  sf_count_t at = 0;

  static MemoryFile& Of(void* self) { return *static_cast<MemoryFile*>(self); }
  static sf_count_t Size(void* self) { return sf_count_t(Of(self).data.size()); }
  static sf_count_t Tell(void* self) { return Of(self).at; }
  static sf_count_t Seek(sf_count_t offset, int from, void* self) {
    return Of(self).at = offset + (from == SEEK_SET ? 0 : from == SEEK_CUR ? Of(self).at : Size(self));
  }
  static sf_count_t Read(void*, sf_count_t, void*) { return 0; }
  static sf_count_t Write(const void* bytes, sf_count_t count, void* self) {
    MemoryFile& file = Of(self);
    // Grows only past the end, as libsndfile also goes back to rewrite the header.
    if (file.at + count > Size(self)) file.data.resize(size_t(file.at + count));
    std::memcpy(file.data.data() + file.at, bytes, size_t(count));
    file.at += count;
    return count;
  }
};

}  // namespace

void SoundBook::Read(const std::string& file, std::string_view text) {
  std::vector<ArtLine>* block = nullptr;
  for (const ArtLine& line : ReadLines(file, text)) {
    if (line.indented) {
      if (!block) Fail(line, "this belongs to no sound");
      block->push_back(line);
    } else {
      if (line.words[0] != "sound" || line.words.size() != 2) Fail(line, "a sound starts with \"sound\" and its path");
      // Stays valid while more sounds are added, since a map doesn't move its elements. A path
      // that comes twice gets the lines of both.
      block = &sounds[line.words[1]];
    }
  }
}

std::vector<float> Synthesize(const std::vector<ArtLine>& lines) {
  if (!lines.empty() && lines[0].words[0] == "tempo") return PlaySong(lines);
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
    // The glide divides by from and by length, so neither may be 0.
    if (from <= 0 || to <= 0 || start < 0 || length <= 0 || start + length > 60) Fail(line, "a number is out of range");
    mixer.Play(voice, from, to, start, length);
  }
  return mixer.Finish();
}

std::string WriteSound(const std::vector<float>& samples) {
  // Two samples make one moment, so the limit is about 30870 pairs.
  bool isLong = float(samples.size()) / 2 > kLongSound * Mixer::kRate;
  SF_INFO info{};
  info.samplerate = int(Mixer::kRate);
  info.channels = 2;
  info.format = isLong ? SF_FORMAT_OGG | SF_FORMAT_VORBIS : SF_FORMAT_WAV | SF_FORMAT_PCM_16;
  // libsndfile expects the callbacks in this order.
  SF_VIRTUAL_IO io{MemoryFile::Size, MemoryFile::Seek, MemoryFile::Read, MemoryFile::Write, MemoryFile::Tell};
  MemoryFile file;
  SNDFILE* sound = sf_open_virtual(&io, SFM_WRITE, &info, &file);
  if (!sound) throw ArtError{std::string("A sound can't be written: ") + sf_strerror(nullptr)};
  // In pieces: the Vorbis encoder overflows its stack with a whole piece of music.
  for (size_t at = 0; at < samples.size(); at += 8192)
    sf_write_float(sound, &samples[at], sf_count_t(std::min<size_t>(8192, samples.size() - at)));
  // Writes what the encoder still holds, so the data is complete only after it.
  sf_close(sound);
  return file.data;
}

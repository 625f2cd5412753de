#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "reader.h"

// Makes the sounds that data/art/*.sounds describe: short ones from tones and noises, music from lines of notes.
// data/art/README.md tells how they are written.
struct SoundBook {
  std::map<std::string, std::vector<ArtLine>> sounds;  // by path

  void Read(const std::string& file, std::string_view text);
};

// Samples from -1 to 1, left and right in turn.
std::vector<float> Synthesize(const std::vector<ArtLine>& lines);
// A WAV file, or Ogg Vorbis where it is long.
std::string WriteSound(const std::vector<float>& samples);

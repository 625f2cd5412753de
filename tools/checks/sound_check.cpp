#include "checks/sound_check.h"

#include <span>

#include "engine/sound/sound.h"

std::vector<std::string> CheckSounds(const GameData& data) {
  std::vector<std::string> lines;
  Sounds silent(Sounds::Output::Silent);
  for (const auto& [asset, file] : data.Files()) {
    if (!asset.starts_with("Common/Music/")) continue;
    if (SoundClip(silent, asset, std::as_bytes(std::span(file.text))).Length() > 0) continue;
    lines.push_back(file.path + ": this is no sound that can be played");
  }
  return lines;
}

// Makes the sounds of the sample data. One becomes <output>/<its path>.sound, which the packer puts into the bundle of
// its folder, as if it were a file of the data.

#include "synthesizer.h"
#include "workshop.h"

int main(int count, char** arguments) {
  SoundBook book;
  const auto make = [&book] {
    Assets sounds;
    for (const auto& sound : book.sounds) {
      sounds[sound.first + ".sound"] = std::async([&sound] { return WriteSound(Synthesize(sound.second)); });
    }
    return sounds;
  };
  return Practise({".sounds", std::bind_front(&SoundBook::Read, &book), make}, count, arguments);
}

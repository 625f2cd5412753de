#pragma once
#include <string>

// Writes what the silent output would let hear into a WAV file, from now on until the mixer ends: so that anybody can
// measure the sound of a play, or listen to it. What is louder than full scale stays so. Throws where it can't be
// written.
void RecordSound(const std::string& file);

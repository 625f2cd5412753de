/*
 * Turns the lines of a song into the samples of a loop. The lines are read first, in their order,
 * into instruments and parts, so an instrument must stand before what it plays and a part before
 * what refers to it. Only then are the parts laid end to end and their notes handed to a mixer,
 * where a chord tone or note name becomes a pitch. Notes keep pointers to their lines for error
 * messages, so the lines have to outlive the song.
 */
#include "song.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string>
#include <utility>

#include "mixer.h"

namespace {

constexpr float kLoudness = -19;  // LUFS; the effects of a fight are 6 to 9 above it

struct Instrument {
  Voice voice;
  int from = 0;                    // the lowest note of the chords that it plays
  bool countsRoot = false;         // its first is the chord's root
  // With drumFrom above 0 the instrument is a drum, and its notes can only be "x" or "o".
  float drumFrom = 0, drumTo = 0;  // hertz of "x"
  float echo = 0;
};

struct Chord {
  int root = 0, bass = 0;  // steps above C
  std::vector<int> tones;  // steps above the root
};

// What stands between two blanks: notes that sound together, each still as it was written.
struct Note {
  std::vector<std::string> names;
  int start = 0, steps = 1;
  // Points into the lines given to Song, for errors found while playing.
  const ArtLine* line = nullptr;
};

struct Track {
  std::vector<Note> notes;
  int steps = 0;
};

// A part can be like another one: then it begins with what that one plays, and what it plays itself comes instead.
struct Part {
  std::vector<std::vector<Chord>> bars;
  // Inherited holds those not yet replaced; only its names are used.
  std::map<std::string, Track> tracks, inherited;  // by instrument
  bool hasOwnChords = false;
};

// "C", "F#" or "Bb", as half steps above C. Leaves what follows in the text.
int ReadKey(const ArtLine& line, std::string& text) {
  constexpr int kSteps[] = {9, 11, 0, 2, 4, 5, 7};  // of A to G
  if (text.empty() || text[0] < 'A' || text[0] > 'G') Fail(line, "\"" + text + "\" is no note");
  int step = kSteps[text[0] - 'A'];
  size_t at = 1;
  if (text.size() > 1 && text[1] == '#') step++, at++;
  if (text.size() > 1 && text[1] == 'b') step--, at++;
  text.erase(0, at);
  // Keeps it from 0 to 11: "Cb" is 0 - 1 and becomes 11, "B#" is 12 and becomes 0.
  return (step + 12) % 12;
}

// Half steps above C0: "A4" is 57.
int ReadNote(const ArtLine& line, const std::string& name) {
  std::string octave = name;
  const int key = ReadKey(line, octave);
  if (octave.size() != 1 || octave[0] < '0' || octave[0] > '8') Fail(line, "\"" + name + "\" has no octave");
  // "Cb4" is 11 + 12 * 3 = 47, just below C4 at 48; "B#3" is 0 + 12 * 4 = 48, C4 itself.
  const int turn = name[0] == 'C' && key == 11 ? -1 : name[0] == 'B' && key == 0 ? 1 : 0;  // "Cb4" lies below C4
  return key + 12 * (octave[0] - '0' + turn);
}

float PitchOf(int note) { return 440 * std::exp2(float(note - 57) / 12); }

// "Am7/E"
Chord ReadChord(const ArtLine& line, const std::string& name) {
  static const std::map<std::string, std::vector<int>> kinds = {
      {"", {0, 4, 7}},     {"m", {0, 3, 7}},        {"7", {0, 4, 7, 10}},   {"m7", {0, 3, 7, 10}},
      {"dim", {0, 3, 6}},  {"maj7", {0, 4, 7, 11}}, {"sus4", {0, 5, 7}},    {"sus2", {0, 2, 7}},
      {"6", {0, 4, 7, 9}}, {"m6", {0, 3, 7, 9}},    {"add9", {0, 2, 4, 7}}, {"madd9", {0, 2, 3, 7}},
      {"5", {0, 7}},       {"aug", {0, 4, 8}}};
  std::string kind = name, bass;
  // "Am7/E" is split into "Am7" and "E"; ReadKey then takes the "A" and leaves "m7" to look up.
  if (const size_t slash = name.find('/'); slash != name.npos) bass = name.substr(slash + 1), kind.resize(slash);
  Chord chord;
  chord.root = chord.bass = ReadKey(line, kind);
  if (!bass.empty()) chord.bass = ReadKey(line, bass);
  const auto found = kinds.find(kind);
  if (found == kinds.end()) Fail(line, "\"" + name + "\" is no chord");
  chord.tones = found->second;
  return chord;
}

// The number counts the chord's tones upwards from the lowest note that the instrument plays them on, so that from
// chord to chord each voice goes to the next note.
int ToneOf(const Chord& chord, const Instrument& instrument, int number) {
  // For C major from E3, which is 40, the numbers 1, 2 and 3 are E3, G3 and C4: 40, 43 and 48.
  // With countsRoot the count starts at the bass, which a slash can make other than the root. The
  // first tone is found within an octave, since the key of the bass comes up there.
  int note = instrument.from;
  const auto isTone = [&](int key) {
    return key == chord.bass || std::ranges::count(chord.tones, (key - chord.root + 12) % 12) > 0;
  };
  while (instrument.countsRoot ? note % 12 != chord.bass : !isTone(note % 12)) note++;
  while (--number > 0) do
      note++;
    while (!isTone(note % 12));
  return note;
}

class Song {
 public:
  explicit Song(const std::vector<ArtLine>& lines) {
    for (const ArtLine& line : lines) Read(line);
    // Without an order each part plays once, as written.
    if (order_.empty()) order_ = written_;
  }

  std::vector<float> Play() const {
    int steps = 0;
    for (const std::string& name : order_) steps += StepsOf(parts_.at(name));
    if (!steps) throw ArtError{first_ + ": the music has no notes"};
    // The loop's length must be known before the first note, because a loop's buffer doesn't grow.
    Mixer mixer(float(steps) * step_);
    int start = 0;
    for (const std::string& name : order_) {
      const Part& part = parts_.at(name);
      const int length = StepsOf(part);
      for (const auto& [instrument, track] : part.tracks) {
        // A track without steps would never get on, hence the 1. In a part of 16 steps a track of
        // 6 starts at 0, 6 and 12, and the last time only its notes before step 4 are heard.
        for (int round = 0; round < length; round += std::max(1, track.steps)) {  // shorter tracks repeat
          for (const Note& note : track.notes) {
            if (round + note.start < length)
              Play(mixer, part, instruments_.at(instrument), note, start, round + note.start);
          }
        }
      }
      start += length;
    }
    // Before the loudness, so that the echoes are measured too.
    if (room_ > 0) mixer.AddRoom(room_);
    mixer.SetLoudness(loudness_);
    return mixer.Finish();
  }

 private:
  void Read(const ArtLine& line) {
    if (first_.empty()) first_ = line.place;
    Reader reader(line);
    const std::string& kind = line.words[0];
    if (kind == "tempo") {
      step_ = 60 / reader.Next() / 2;  // two steps a beat
    } else if (kind == "bar") {
      bar_ = int(reader.Next());
      if (bar_ < 1) Fail(line, "a bar has one step at least");
    } else if (kind == "swing") {
      swing_ = reader.Next();
    } else if (kind == "room") {
      room_ = reader.Next();
    } else if (kind == "loudness") {
      loudness_ = reader.Next();
    } else if (kind == "instrument") {
      ReadInstrument(line, reader);
    } else if (kind == "part") {
      ReadPart(line, reader);
    } else if (kind == "chords") {
      ReadChords(line, reader);
    } else if (kind == "play") {
      const std::string name = reader.Word();
      if (!instruments_.contains(name)) Fail(line, "there is no instrument \"" + name + "\"");
      Part& part = Current();
      // True only for the first line of an inherited instrument: that drops the inherited notes,
      // further lines add to the new ones.
      if (part.inherited.erase(name)) part.tracks.erase(name);
      ReadTrack(line, reader, part.tracks[name]);
    } else if (kind == "order") {
      while (!reader.Done()) order_.push_back(KnownPart(line, reader.Word()));
    } else {
      Fail(line, "a song has no \"" + kind + "\"");
    }
  }

  void ReadInstrument(const ArtLine& line, Reader& reader) {
    // A second line for the same name changes the instrument, also for notes read before, because
    // Play looks it up at the end.
    Instrument& instrument = instruments_[reader.Word()];
    while (!reader.Done()) {
      const std::string word = reader.Word();
      if (word == "drum") {
        instrument.drumFrom = reader.Next();
        instrument.drumTo = reader.Next();
      } else if (word == "from" || word == "root") {
        instrument.from = ReadNote(line, reader.Word());
        instrument.countsRoot = word == "root";
      } else if (word == "echo") {
        instrument.echo = reader.Next();
      } else if (!ReadVoice(instrument.voice, word, reader)) {
        Fail(line, "\"" + word + "\" is not understood here");
      }
    }
  }

  // "part second like first without drum horn"
  void ReadPart(const ArtLine& line, Reader& reader) {
    const std::string name = reader.Word();
    if (parts_.contains(name)) Fail(line, "there are two parts \"" + name + "\"");
    Part part;
    while (!reader.Done()) {
      const std::string word = reader.Word();
      if (word == "like") {
        // Replaces all that was read into the part, so "like" has to stand before "without".
        part = parts_.at(KnownPart(line, reader.Word()));
        part.hasOwnChords = false;
        part.inherited = part.tracks;
      } else if (word == "without") {
        while (!reader.Done()) {
          if (!part.tracks.erase(reader.Word())) Fail(line, "something that doesn't play can't be left out");
        }
      } else {
        Fail(line, "\"" + word + "\" is not understood here");
      }
    }
    parts_[name] = std::move(part);
    written_.push_back(name);
  }

  std::string KnownPart(const ArtLine& line, const std::string& name) const {
    if (!parts_.contains(name)) Fail(line, "there is no part \"" + name + "\"");
    return name;
  }

  // A short song needs no parts.
  Part& Current() {
    // Chords or notes before the first part go to one with an empty name.
    if (written_.empty()) written_.push_back("");
    return parts_[written_.back()];
  }

  // Bars between "|"; the chords of one share it evenly.
  void ReadChords(const ArtLine& line, Reader& reader) {
    Part& part = Current();
    // The first line of chords replaces the inherited bars, later ones add bars.
    if (!std::exchange(part.hasOwnChords, true)) part.bars.clear();
    part.bars.emplace_back();
    while (!reader.Done()) {
      const std::string word = reader.Word();
      word == "|" ? void(part.bars.emplace_back()) : part.bars.back().push_back(ReadChord(line, word));
    }
    // ChordAt relies on this. A "|" at either end of the line also leaves an empty bar.
    if (std::ranges::any_of(part.bars, &std::vector<Chord>::empty)) Fail(line, "a bar has no chord");
  }

  // Each word is one step. "." is silence, "-" holds, "|" is for the eye, "C4+E4" sounds together.
  static void ReadTrack(const ArtLine& line, Reader& reader, Track& track) {
    while (!reader.Done()) {
      const std::string word = reader.Word();
      if (word == "|") continue;
      // Can hold a note of an earlier line too, as the track goes on; before any note it is
      // silence.
      if (word == "-" && !track.notes.empty()) {
        track.notes.back().steps++;
      } else if (word != "." && word != "-") {
        Note note{.names = {}, .start = track.steps, .steps = 1, .line = &line};
        for (size_t at = 0; at <= word.size();) {
          const size_t end = std::min(word.find('+', at), word.size());
          note.names.push_back(word.substr(at, end - at));
          at = end + 1;
        }
        track.notes.push_back(note);
      }
      track.steps++;
    }
  }

  int StepsOf(const Part& part) const {
    // Chords set the length even if a track is longer: 2 bars of 8 steps make 16.
    if (!part.bars.empty()) return int(part.bars.size()) * bar_;
    int steps = 0;
    for (const auto& [name, track] : part.tracks) steps = std::max(steps, track.steps);
    return steps;
  }

  // Swing delays odd steps by that share of a step: at 0.3 and 0.25 seconds a step, step 3 comes
  // at 3.3 * 0.25 = 0.825.
  float TimeOf(int step) const { return (float(step) + (step % 2 ? swing_ : 0)) * step_; }

  const Chord& ChordAt(const Part& part, const ArtLine& line, int step) const {
    if (part.bars.empty()) Fail(line, "this part has no chords");
    const std::vector<Chord>& bar = part.bars[size_t(step / bar_) % part.bars.size()];
    // With 3 chords in 8 steps, steps 0 to 2 get the first, 3 to 5 the second, 6 and 7 the third.
    return bar[size_t(step % bar_) * bar.size() / size_t(bar_)];
  }

  // Start is where the part begins in the song, step counts within the part: the time needs both,
  // the chord only the step.
  void Play(Mixer& mixer, const Part& part, const Instrument& instrument, const Note& note, int start, int step) const {
    constexpr float kOffBeat = 0.85f, kSoftly = 0.4f;
    constexpr int kEchoSteps = 3;
    const float from = TimeOf(start + step), length = TimeOf(start + step + note.steps) - from;
    for (const std::string& name : note.names) {
      Voice voice = instrument.voice;
      if (step % 2) voice.volume *= kOffBeat;
      float pitch = instrument.drumFrom, to = instrument.drumTo;
      if (pitch > 0) {
        if (name != "x" && name != "o") Fail(*note.line, "a drum plays \"x\", or softly \"o\"");
        if (name == "o") voice.volume *= kSoftly;
      } else if (const auto number = ReadNumber(name)) {
        pitch = to = PitchOf(ToneOf(ChordAt(part, *note.line, step), instrument, int(*number)));
      } else {
        pitch = to = PitchOf(ReadNote(*note.line, name));
      }
      mixer.Play(voice, pitch, to, from, length);
      for (int back = 1; back <= 2 && instrument.echo > 0; back++) {  // from the other side, then from this one
        // With an echo of 0.4 the repeats have 0.4 and 0.16 of the volume, 3 and 6 steps later.
        voice.volume *= instrument.echo;
        voice.pan = -voice.pan;
        mixer.Play(voice, pitch, to, from + float(back * kEchoSteps) * step_, length);
      }
    }
  }

  std::string first_;  // line
  // Used only once playing starts, so the last line of each kind holds for the whole song.
  float step_ = 0.25f, swing_ = 0, room_ = 0, loudness_ = kLoudness;
  int bar_ = 8;  // steps
  std::map<std::string, Instrument> instruments_;
  std::map<std::string, Part> parts_;
  std::vector<std::string> written_, order_;
};

}  // namespace

std::vector<float> PlaySong(const std::vector<ArtLine>& lines) { return Song(lines).Play(); }

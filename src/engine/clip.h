#pragma once
#include <array>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/assets.h"
#include "engine/component.h"

// A clip changes an object and what lies below it over time: place, turn, size, colour, sprite, activity. At set times
// it calls operations of the object's components by name.
struct Clip final : Asset {
  enum class Property : uint8_t { X, Y, Angle, ScaleX, ScaleY, Width, Height, Red, Green, Blue, Alpha, Active, Sprite };

  struct Key {
    float time = 0;
    float value = 0;
    std::string sprite;  // its key, for Sprite
  };
  struct Track {
    std::string path;  // of the object, from the one that plays; "" is itself
    Property property = Property::X;
    bool steps = false;  // jumps from key to key; sprites and activity always do
    std::vector<Key> keys;
  };
  struct Event {
    float time = 0;
    std::string operation, argument;
  };

  std::string name;
  float length = 0;
  bool loop = false;
  std::vector<Track> tracks;
  std::vector<Event> events;  // by time

  static Clip Read(const JsonValue& json);

  void Apply(Object& object, float time) const;
  // Goes on from one time to a later one: everything stands as at `to`, and the events on the way are called. What was
  // past the end of a looping clip begins again; gives the time within the clip.
  float Advance(Object& object, float from, float to) const;
};

constexpr std::array<std::string_view, 13> EnumNames(Clip::Property) {
  return {"X",   "Y",     "Angle", "ScaleX", "ScaleY", "Width", "Height",
          "Red", "Green", "Blue",  "Alpha",  "Active", "Sprite"};
}

// Plays the clips that it has, by name, one at a time.
class ClipPlayer : public Component {
 public:
  bool playOnEnable = true;  // the first clip, which is the default one

  void AddClip(std::shared_ptr<Clip> clip);
  bool Has(std::string_view clip) const { return Find(clip) != nullptr; }

  void Play(std::string_view clip = {});  // from the clip's time; none named: the default one
  void Stop();                            // its time is 0 again, and everything stays as it is
  bool IsPlaying(std::string_view clip = {}) const;

  // Of one clip, whether it plays or not; 0 for one that isn't there.
  float Length(std::string_view clip = {}) const;
  void SetTime(std::string_view clip, float time);
  void SetSpeed(std::string_view clip, float speed);

  void OnEnable() override;
  void OnDisable() override { isPlaying_ = false; }
  void OnAnimate() override;
  void Describe(Fields& fields) override;

 private:
  struct Progress {
    float time = 0, speed = 1;
  };
  std::shared_ptr<Clip> Find(std::string_view clip) const;

  std::vector<std::shared_ptr<Clip>> clips_;
  std::map<const Clip*, Progress> progress_;
  std::string playing_;
  bool isPlaying_ = false;
};

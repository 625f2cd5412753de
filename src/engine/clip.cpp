#include "engine/clip.h"

#include <algorithm>
#include <cmath>

#include "base/guard.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics.h"

REGISTER_COMPONENT(ClipPlayer, &ClipPlayer::Stop);

namespace {
void Set(Object& object, Clip::Property property, const Clip::Key& key, float value) {
  const auto setChannel = [&](float Color::*channel) {
    if (const Weak<Visual> visual = object.Get<Visual>()) visual->color.*channel = value;
  };
  switch (property) {
    case Clip::Property::X:
      object.SetLocalPosition({value, object.LocalPosition().y, object.depth});
      break;
    case Clip::Property::Y:
      object.SetLocalPosition({object.LocalPosition().x, value, object.depth});
      break;
    case Clip::Property::Angle:
      object.angles.z = value;
      break;
    case Clip::Property::ScaleX:
      object.scale.x = value;
      break;
    case Clip::Property::ScaleY:
      object.scale.y = value;
      break;
    case Clip::Property::Width:
      object.SetSize({value, object.Size().y});
      break;
    case Clip::Property::Height:
      object.SetSize({object.Size().x, value});
      break;
    case Clip::Property::Red:
      setChannel(&Color::r);
      break;
    case Clip::Property::Green:
      setChannel(&Color::g);
      break;
    case Clip::Property::Blue:
      setChannel(&Color::b);
      break;
    case Clip::Property::Alpha:
      if (const Weak<CanvasGroup> group = object.Get<CanvasGroup>()) {
        group->alpha = value;
      } else {
        setChannel(&Color::a);
      }
      break;
    case Clip::Property::Active:
      object.SetActive(value > 0);
      break;
    case Clip::Property::Sprite: {
      const Sprite sprite = object.GetApp().assets.LoadSprite(key.sprite);
      if (const auto renderer = object.Get<SpriteRenderer>()) renderer->sprite = sprite;
      if (const auto image = object.Get<ImageWidget>()) image->sprite = sprite;
      break;
    }
  }
}
}  // namespace

Clip Clip::Read(const JsonValue& json) {
  Clip clip;
  clip.name = json["name"].Text();
  clip.length = float(json["length"].Number());
  clip.loop = json["loop"].Bool();
  for (const JsonValue& item : json["tracks"].Items()) {
    Track& track = clip.tracks.emplace_back();
    track.path = item["path"].Text();
    track.steps = item["steps"].Bool();
    const auto names = EnumNames(track.property);
    const auto named = std::ranges::find(names, std::string_view(item["property"].Text()));
    if (named == names.end()) {
      Log::Error("the clip {0} changes {1}, which nothing has", clip.name, item["property"].Text());
      clip.tracks.pop_back();
      continue;
    }
    track.property = Property(named - names.begin());
    for (const JsonValue& key : item["keys"].Items()) {
      track.keys.push_back({float(key[0].Number()), float(key[1].Number()), key[1].Text()});
    }
  }
  for (const JsonValue& event : json["events"].Items()) {
    clip.events.push_back({float(event["time"].Number()), event["call"].Text(), event["argument"].Text()});
  }
  return clip;
}

void Clip::Apply(Object& object, float time) const {
  for (const Track& track : tracks) {
    const Weak<Object> target = object.Find(track.path);
    if (!target || track.keys.empty()) continue;
    const auto next = std::ranges::find_if(track.keys, [&](const Key& key) { return key.time > time; });
    const Key& before = next == track.keys.begin() ? *next : *(next - 1);
    float value = before.value;
    const bool steps = track.steps || track.property == Property::Active || track.property == Property::Sprite;
    if (!steps && next != track.keys.end() && next->time > before.time) {
      value = Mix(before.value, next->value, (time - before.time) / (next->time - before.time));
    }
    Set(*target, track.property, before, value);
  }
}

float Clip::Advance(Object& object, float from, float to) const {
  const auto call = [&](float after, float until) {
    for (const Event& event : events) {
      if (event.time <= after || event.time > until) continue;
      for (Component* component : object.GetAll<Component>()) {
        const Operation operation = component->FindOperation(event.operation);
        const Boxed argument = event.argument;
        if (operation) Guard(operation.Name(), [&] { operation(Args({&argument, 1})); });
      }
    }
  };
  // An event at time 0 is on the way of whoever starts there.
  if (from == 0) from = -1;
  if (!loop || length <= 0 || to < length) {
    call(from, to);
    Apply(object, std::min(to, length));
    return std::min(to, length);
  }
  call(from, length);
  const float rest = std::fmod(to, length);
  call(-1, rest);
  Apply(object, rest);
  return rest;
}

// ---------------------------------------------------------------------------------------------------------------------

std::shared_ptr<Clip> ClipPlayer::Find(std::string_view clip) const {
  if (clip.empty()) return clips_.empty() ? nullptr : clips_.front();
  const auto found = std::ranges::find_if(clips_, [&](const auto& known) { return known && known->name == clip; });
  return found == clips_.end() ? nullptr : *found;
}

void ClipPlayer::AddClip(std::shared_ptr<Clip> clip) { clips_.push_back(std::move(clip)); }

void ClipPlayer::Play(std::string_view clip) {
  const std::shared_ptr<Clip> found = Find(clip);
  if (!found) return;
  float& time = progress_[found.get()].time;
  if (time >= found->length) time = 0;
  playing_ = found->name;
  isPlaying_ = true;
  found->Apply(GetObject(), time);
}

void ClipPlayer::Stop() {
  if (isPlaying_) SetTime(playing_, 0);
  isPlaying_ = false;
}

bool ClipPlayer::IsPlaying(std::string_view clip) const { return isPlaying_ && (clip.empty() || clip == playing_); }

float ClipPlayer::Length(std::string_view clip) const {
  const std::shared_ptr<Clip> found = Find(clip);
  return found ? found->length : 0;
}

void ClipPlayer::SetTime(std::string_view clip, float time) {
  if (const auto found = Find(clip)) progress_[found.get()].time = time;
}

void ClipPlayer::SetSpeed(std::string_view clip, float speed) {
  if (const auto found = Find(clip)) progress_[found.get()].speed = speed;
}

void ClipPlayer::OnEnable() {
  if (!playOnEnable) return;
  SetTime({}, 0);
  Play();
}

void ClipPlayer::OnAnimate() {
  const std::shared_ptr<Clip> clip = Find(playing_);
  if (!isPlaying_ || !clip) return;
  Progress& progress = progress_[clip.get()];
  const float time = progress.time + GetApp().clock.delta * progress.speed;
  isPlaying_ = clip->loop || time < clip->length;
  const float from = std::exchange(progress.time, time);
  const float now = clip->Advance(GetObject(), from, time);  // an event may set its time, or play another
  if (progress.time == time) progress.time = now;
}

void ClipPlayer::Describe(Fields& fields) { fields("playOnEnable", playOnEnable)("clips", clips_); }

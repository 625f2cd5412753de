#include "engine/tween.h"

#include <algorithm>
#include <cmath>

#include "base/guard.h"
#include "engine/object.h"

namespace {
float OutBounce(float t) {
  constexpr float kSteepness = 7.5625f, kSpan = 2.75f;
  if (t < 1 / kSpan) return kSteepness * t * t;
  if (t < 2 / kSpan) return t -= 1.5f / kSpan, kSteepness * t * t + 0.75f;
  if (t < 2.5f / kSpan) return t -= 2.25f / kSpan, kSteepness * t * t + 0.9375f;
  return t -= 2.625f / kSpan, kSteepness * t * t + 0.984375f;
}
}  // namespace

float Eased(Ease ease, float t) {
  const float left = 1 - t;
  switch (ease) {
    case Ease::Linear:
      return t;
    case Ease::OutQuad:
      return 1 - left * left;
    case Ease::OutCubic:
      return 1 - left * left * left;
    case Ease::OutQuint:
      return 1 - left * left * left * left * left;
    case Ease::InBounce:
      return 1 - OutBounce(left);
  }
  return t;
}

// ---------------------------------------------------------------------------------------------------------------------

Tween::Tween(const Owner& target, std::function<Value()> get, std::function<void(const Value&)> set, Value end,
             float seconds)
    : length_(seconds) {
  parts_.push_back({.target = WeakPointer(target.Life(), const_cast<Owner*>(&target)),
                    .get = std::move(get),
                    .set = std::move(set),
                    .to = end,
                    .seconds = seconds});
}

Tween&& Tween::Insert(Tween other, float at) {
  lastStart_ = at;
  for (Part& part : other.parts_) {
    part.start += at + std::max(0.0f, -other.time_);
    parts_.push_back(std::move(part));
  }
  length_ = std::max(length_, at + std::max(0.0f, -other.time_) + other.length_);
  return std::move(*this);
}

Tween&& Tween::Append(Tween next) && { return Insert(std::move(next), length_); }
Tween&& Tween::Join(Tween other) && { return Insert(std::move(other), lastStart_); }

Tween&& Tween::Wait(float seconds) && {
  length_ += seconds;
  return std::move(*this);
}

Tween&& Tween::Call(std::function<void()> action) && {
  lastStart_ = length_;
  parts_.push_back({.action = std::move(action), .start = length_});
  return std::move(*this);
}

Tween&& Tween::SetEase(Ease ease) && {
  for (Part& part : parts_) part.ease = ease;
  return std::move(*this);
}

Tween&& Tween::SetDelay(float seconds) && {
  time_ = -seconds;
  return std::move(*this);
}

Tween&& Tween::SetLoops(int times, bool backAndForth) && {
  loops_ = times;
  backAndForth_ = backAndForth;
  return std::move(*this);
}

Tween&& Tween::OnUpdate(std::function<void()> action) && {
  onUpdate_ = std::move(action);
  return std::move(*this);
}

Tween&& Tween::OnDone(std::function<void()> action) && {
  onDone_ = std::move(action);
  return std::move(*this);
}

void Tween::Kill() {
  over_ = true;
  Forget();
}

void Tween::Complete(bool withCallbacks) {
  if (over_) return;
  const bool backAtStart = backAndForth_ && loops_ % 2 == 0;
  MoveTo(backAtStart ? 0 : length_, withCallbacks);
  const auto done = std::move(onDone_);
  Kill();
  if (withCallbacks && done) done();
}

void Tween::Retarget(const Value& end, float seconds) {
  Part& part = parts_.front();
  part.to = end;
  part.seconds = length_ = seconds;
  part.begun = false;
  time_ = 0;
  loop_ = 0;
}

bool Tween::TargetsLive() const {
  return std::ranges::all_of(parts_, [](const Part& part) { return part.action || part.target.get(); });
}

// Brings every part to where it stands at that moment. Parts that begin take their start from the present value, so
// they must do so in order.
void Tween::MoveTo(float time, bool withCallbacks) {
  for (size_t i = 0; i < parts_.size() && !over_; ++i) {
    Part& part = parts_[i];
    if (time < part.start) continue;
    if (part.action) {
      if (!std::exchange(part.begun, true) && withCallbacks) part.action();
      continue;
    }
    if (!part.begun) {
      part.begun = true;
      part.from = part.get();
    } else if (part.over && time >= part.start + part.seconds) {
      continue;  // a later part may lead the same value by now
    }
    const float share = part.seconds > 0 ? std::min(1.0f, (time - part.start) / part.seconds) : 1;
    part.over = share == 1;
    Value value = part.to;
    if (share < 1) {
      const float eased = Eased(part.ease, share);
      for (size_t c = 0; c < value.size(); ++c) value[c] = Mix(part.from[c], part.to[c], eased);
    }
    part.set(value);
  }
}

// Back to where the first round began.
void Tween::Rewind() {
  for (size_t i = parts_.size(); i-- > 0;) {
    if (parts_[i].set && parts_[i].begun) parts_[i].set(parts_[i].from);
    if (parts_[i].action) parts_[i].begun = false;
    parts_[i].over = false;
  }
}

void Tween::Step(float seconds) {
  if (!TargetsLive()) return Kill();
  time_ += seconds;
  if (time_ < 0) return;
  while (time_ >= length_ && (loops_ == kEndless || loop_ + 1 < loops_) && length_ > 0 && !over_) {
    time_ -= length_;
    ++loop_;
    if (!backAndForth_) {
      MoveTo(length_, true);
      Rewind();
    }
  }
  if (over_) return;
  const bool last = time_ >= length_;
  const float inRound = std::min(time_, length_);
  const bool backwards = backAndForth_ && loop_ % 2 == 1;
  if (backwards) {
    for (Part& part : parts_) part.over = false;
  }
  MoveTo(backwards ? length_ - inRound : inRound, true);
  if (onUpdate_ && !over_) onUpdate_();
  if (last && !over_) {
    const auto done = std::move(onDone_);
    Kill();
    if (done) done();
  }
}

// ---------------------------------------------------------------------------------------------------------------------

Tween MoveTo(Object& object, Vec3f end, float seconds) {
  return {object, [&object] { return object.LocalPosition(); }, [&object](Vec3f v) { object.SetLocalPosition(v); }, end,
          seconds};
}

Tween MoveXTo(Object& object, float end, float seconds) {
  const auto set = [&object](float x) {
    const Vec3f place = object.LocalPosition();
    object.SetLocalPosition({x, place.y, place.z});
  };
  return {object, [&object] { return object.LocalPosition().x; }, set, end, seconds};
}

Tween MoveYTo(Object& object, float end, float seconds) {
  const auto set = [&object](float y) {
    const Vec3f place = object.LocalPosition();
    object.SetLocalPosition({place.x, y, place.z});
  };
  return {object, [&object] { return object.LocalPosition().y; }, set, end, seconds};
}

Tween ScaleTo(Object& object, Vec3f end, float seconds) {
  return {object, [&object] { return object.scale; }, [&object](Vec3f v) { object.scale = v; }, end, seconds};
}

Tween TurnTo(Object& object, float degrees, float seconds) {
  return {object, [&object] { return object.angles.z; }, [&object](float v) { object.angles.z = v; }, degrees, seconds};
}

Tween JumpTo(Object& object, Vec3f end, float height, int jumps, float seconds) {
  // The way itself is even; each jump is a parabola on top of it.
  const Vec3f start = object.LocalPosition();
  const auto set = [=, &object](float share) {
    const float inJump = share * float(jumps) - std::floor(std::min(share * float(jumps), float(jumps) - 0.0001f));
    Vec3f place = Mix(start, end, share);
    place.y += 4 * height * inJump * (1 - inJump);
    object.SetLocalPosition(place);
  };
  return Tween(
             object, [] { return 0.0f; }, set, 1, seconds)
      .SetEase(Ease::Linear);
}

// ---------------------------------------------------------------------------------------------------------------------

Weak<Tween> Tweens::Play(Tween tween) {
  playing_.push_back(std::make_unique<Tween>(std::move(tween)));
  return playing_.back().get();
}

void Tweens::KillAllOf(const Owner& target) {
  for (const auto& tween : playing_) {
    const bool leads =
        std::ranges::any_of(tween->parts_, [&](const auto& part) { return part.target.get() == &target; });
    if (leads) tween->Kill();
  }
}

void Tweens::Step(float seconds) {
  const size_t count = playing_.size();
  for (size_t i = 0; i < count; ++i) {
    Tween& tween = *playing_[i];
    if (!tween.over_ && !Guard("a tween", [&] { tween.Step(seconds); })) tween.Kill();
  }
  std::erase_if(playing_, [](const auto& tween) { return tween->over_; });
}

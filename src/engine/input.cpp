#include "engine/input.h"

#include <algorithm>

const Touch* Input::FindTouch(int id) const {
  const auto found = std::ranges::find(touches_, id, &Touch::id);
  return found == touches_.end() ? nullptr : &*found;
}

bool Input::IsDown(int key) const { return std::ranges::find(held_, key) != held_.end(); }
bool Input::WasPressed(int key) const { return std::ranges::find(pressed_, key) != pressed_.end(); }

void Input::BeginFrame() {
  std::erase_if(touches_, [](const Touch& touch) { return touch.phase == Touch::Phase::Ended; });
  for (Touch& touch : touches_) touch.phase = Touch::Phase::Resting;
  pressed_.clear();
  typed_.clear();
  scroll_ = {};
  while (!events_.empty() && Apply(events_.front())) events_.pop_front();
}

// False where the event has to wait for the next frame.
bool Input::Apply(const Event& event) {
  const auto touch = std::ranges::find(touches_, event.id, &Touch::id);
  const bool known = touch != touches_.end();
  switch (event.kind) {
    case Event::Down:
      if (known) return touch->phase != Touch::Phase::Ended;  // pressed twice: the first one counts
      touches_.push_back({event.id, Touch::Phase::Began, event.position, event.position});
      return true;
    case Event::Move:
    case Event::Up:
    case Event::Cancel:
      if (!known || touch->phase == Touch::Phase::Ended) return true;
      if (touch->phase == Touch::Phase::Began) return false;
      touch->phase = event.kind == Event::Move ? Touch::Phase::Moved : Touch::Phase::Ended;
      touch->isCancelled = event.kind == Event::Cancel;
      if (!touch->isCancelled) touch->position = event.position;
      return true;
    case Event::Mouse:
      hasMouse_ = true;
      mouse_ = event.position;
      return true;
    case Event::Wheel:
      scroll_ += event.position;
      return true;
    case Event::KeyDown:
      pressed_.push_back(event.id);
      if (!IsDown(event.id)) held_.push_back(event.id);
      return true;
    case Event::KeyUp:
      if (WasPressed(event.id)) return false;
      std::erase(held_, event.id);
      return true;
    case Event::Text:
      typed_ += event.text;
      composed_.clear();
      return true;
    case Event::Compose:
      composed_ = event.text;
      return true;
  }
  return true;
}

#pragma once
#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/log.h"
#include "engine/geometry.h"
#include "engine/object.h"
#include "engine/visual.h"

class TextWidget;

// A play script drives the real client: it does what a player's finger does, waits, and says what should then be there.
// One step a line; texts and names with blanks stand in quotes. Points count as in a screenshot: in pixels from the
// upper left corner.
//
//   tap Menu/lists              an object by path or name, once it is there, or a point: tap 640 360. Of
//                               several it is the first, even if a page covers it; more of the path tells which
//   tap text "Frost Peaks I"    what says so
//   tap buy of "Small Purse"    the object of that name beside what says so, as in a row of a list
//   hold attack 30              keeps the finger there for that many frames
//   drag rows 0 -300            from the object's middle, by pixels right and down
//   key back                    back, enter, tab, space, delete, backspace, left, right, up, down, or a letter
//   key d down                  holds it until: key d up
//   mouse 900 400 down          goes there and presses its button; without a third word it only goes there; or: up
//   type "Ann"                  into the text field that has the keyboard
//   wait still                  until nothing moves on the screens but what never rests
//   wait 30                     frames
//   wait text "Victory"         until it is so, at most half a minute; also: wait object NAME, wait log "..."
//   expect text "Gold: 5"       any shown text that contains it; expect no text "..." and so on
//   expect text "5" in count    only there: in an object by path or name, whichever of that name it is
//   expect free LobbyNewView    nothing covers the middle of a button there
//   if text "LV.25" key back    a step that is due only then
//   until text "Bye" tap next   a step again and again until it is so, at most five minutes of the game
//   screenshot lobby.png
//   play ways/lobby.txt Ann     another script, from its place beside this one; the word stands there for $1
//
// In a battle somebody plays who knows the ways and the buttons, and walks in the hall, too (session/play_steps.cpp):
//
//   walk door                   into the next room, in a run through the first portal
//   walk Altar                  to where that object of the world stands
//   walk left                   straight on until something is in the way; also: right, up, down
//   fight                       until nobody is left in the room, a choice is to be made, or the battle is over
//   until text "Wave 2" fight   fights and goes on from room to room until it is so
class PlayScript {
 public:
  // A step that goes on for many frames, added by a folder above. It ends with the object.
  class LongStep {
   public:
    virtual ~LongStep() = default;
    virtual bool Go() = 0;  // before each frame; true once it is done
  };
  using MakeStep = std::function<std::unique_ptr<LongStep>(const PlayScript&, const std::vector<std::string>& words)>;
  static std::map<std::string, MakeStep>& LongSteps();  // by their first word, which `words` doesn't hold

  // Pictures go below their folder, scripts are found from theirs.
  PlayScript(App& app, std::string_view script, std::string pictures = ".", std::string scripts = ".");

  // False at the first step that can't be done or isn't as expected; Failure() then says what was there instead.
  bool Run();
  const std::string& Failure() const { return failure_; }
  Weak<Object> Find(const std::string& name) const;  // an active one
  Weak<Object> FindText(const std::string& text) const;

  std::chrono::seconds patience{30};  // of "wait", for what takes real time: servers and files

 private:
  struct Step {
    int line;
    std::vector<std::string> words;
  };

  static std::unique_ptr<LongStep> MakeLong(const PlayScript& script, const std::vector<std::string>& words);
  bool Do(const Step& step);
  bool Play(const std::string& file, const std::string& word);
  bool Drag(Vec2f from, Vec2f to, int frames);
  bool GoOn(LongStep& step);
  bool WaitFor(const std::vector<std::string>& condition, int frames, const std::function<bool()>& meanwhile = {});
  bool WaitUntilStill();
  bool Holds(const std::vector<std::string>& condition);
  bool IsFree(const Object* object) const;
  bool Fail(std::string reason);
  Vec2f PlaceOf(const std::vector<std::string>& words) const;
  Vec2f PointAt(const std::string& x, const std::string& y) const;
  std::vector<const TextWidget*> ShownTexts() const;
  std::string WhatIsThere(std::string_view kind) const;
  void StepFrames(int count);

  App& app_;
  std::vector<Step> steps_;
  std::string pictures_, scripts_, failure_;
  std::function<bool()> isEnough_ = [] { return false; };  // what an "until" around this script waits for is there
  std::vector<Weak<Visual>> endless_;                      // what never rests, for "wait still"
  std::vector<std::string> log_;
  Log::Listener listener_;
};

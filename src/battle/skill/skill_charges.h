#pragma once

class BaseSkill;

// How often a skill can be cast. Each cast is followed by a pause and takes a charge, and charges come back one at a
// time. What behaviours choose from has a cool-down of its own in place of charges. Times are frames.
class SkillCharges {
 public:
  explicit SkillCharges(const BaseSkill& skill) : skill_(skill) {}
  void Setup();  // may draw
  void Update();
  void GoOnFrom(const SkillCharges& last);  // of the same skill, which was taken away meanwhile

  int count() const { return count_; }
  int Most() const;
  int refillStart() const { return refillStart_; }  // when the next one began to come
  int RefillTime() const;                           // that one takes, in 1/30 s
  int FramesSinceCast() const;

  bool IsCooledDown() const;
  bool IsPauseOver() const;
  bool IsRefilling() const;  // since the last cast

  void BeginCast();
  void Take();
  void ClearCoolDown();  // and the time of the next charge
  void Fill();
  void Empty();
  void OnRoomAdded(int charges);
  void Tell() const;  // to screens

 private:
  int Now() const;
  int RefillFrames() const { return FramesOf(RefillTime()); }

  const BaseSkill& skill_;
  int count_ = 1;
  int lastCast_ = 0;      // ahead of the battle while a first cool-down waits
  int listenedCast_ = 0;  // the same for those who listen to cool-downs
  int refillStart_ = 0;
};

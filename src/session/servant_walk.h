#pragma once
#include <functional>
#include <vector>

#include "engine/component.h"

// A servant of the player's that takes a walk through the hall: round and round the points of its line, with a rest at
// each. It moves by its clips "stand" and "move".
class ServantRoleWalkCtrl final : public Component {
 public:
  // `pointOf` finds the numbered points of the hall. Without a line of that id, or without its points, nobody walks.
  void InitData(int walkLineId, const std::function<const Vec2f*(int)>& pointOf);
  void TriggerStart() { isWalking_ = !stops_.empty(); }  // until then it stands at the first point

  void OnFrame() override;

 private:
  struct Stop {
    Vec2f place;
    float staySeconds;
  };
  void Show(std::string_view clip);

  std::vector<Stop> stops_;
  std::size_t next_ = 0;
  float speed_ = 0;  // units a second
  float rested_ = 0;
  bool isWalking_ = false;
};

#pragma once
#include <string_view>

#include "engine/component.h"

class ImageWidget;

// The floor of a room. It is seen while a stage stands on it: across a list its edge would be a line too many.
class RoomFloor final : public Component {
 public:
  void Carry(int stages);

 private:
  int stages_ = 0;
};

// Where a page shows what it is about: a window on the evening, light, and a podium with the figure on it, which
// breathes. What a page adds to its object lies in front of them.
class PageStage final : public Component {
 public:
  static constexpr float kFloor = 0.4f;  // how high the podium stands, of the stage's height

  // Stands with the lower middle of its area on the podium.
  Object& Figure() const { return *figure_; }
  void SetFigure(std::string_view sprite, Vec2f size);  // a plain picture

  bool hasWideSlots = false;  // no room for lamps and banners beside them

  void Hop();                             // it has something new
  void Celebrate(std::string_view word);  // it has become stronger

  void OnCreate() override;
  void OnEnable() override { StandOnFloor(1); }
  void OnDisable() override { StandOnFloor(-1); }
  void OnFrame() override;

 private:
  void StandOnFloor(int stages);

  Weak<Object> group_, decor_, effects_, figure_;
  Weak<ImageWidget> picture_, light_, rays_;
};

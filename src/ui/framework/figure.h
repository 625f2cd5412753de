#pragma once
#include <string_view>

#include "engine/component.h"

// A body of the battles as a part of a screen: it stands with its feet on the object's pivot, and lives.
//
//   Object& boar = Figure::Add(panel, "Common/Monster/BoarKing", 120);
class Figure final : public Component {
 public:
  // `unit`: how long a unit of the battles is here.
  static Figure& Add(Object& parent, std::string_view body, float unit);

  void Play(std::string_view clip);  // "stand", "move"; one that the body lacks is passed over
  void Face(bool left);
  void ShowShadow(const Color& color);  // still, and of one colour: not to be met yet

 private:
  Weak<Object> body_;
};

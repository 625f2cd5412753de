#pragma once
#include <string_view>

#include "engine/component.h"

struct AvatarData;

// A body of the battles as a part of a screen: it stands with its feet on the object's pivot, and lives.
//
//   Object& boar = Figure::Add(panel, "Common/Monster/BoarKing", 120);
class Figure final : public Component {
 public:
  // `unit`: how long a unit of the battles is here.
  static Figure& Add(Object& parent, std::string_view body, float unit);
  static Figure& AddHero(Object& parent, const AvatarData& hero, float unit);  // with what he wears

  void Play(std::string_view clip);  // "stand", "move"; one that the body lacks is passed over
  void Face(bool left);
  void ShowShadow(const Color& color);  // still, and of one colour: not to be met yet

 private:
  void KeepToHierarchy();

  Weak<Object> body_;
};

#pragma once
#include <optional>
#include <vector>

#include "engine/visual.h"

// Finds all that can be seen and in which order it lies. Drawing and touching go by the same answer.

class App;
class Canvas;
class SceneCamera;

class Painter {
 public:
  struct Item {
    Visual* visual;
    Placement place;  // in the world, or in pixels below a canvas
    float alpha = 1;
    std::optional<Rect> clip;  // in pixels
    bool touchable = false;
    SortingLayer layer;
    int order;
    float height = 0;  // on the picture: what stands lower is in front
  };

  explicit Painter(App& app) : app_(app) {}

  void Draw();

  // Back to front.
  std::vector<Item> World() const;
  std::vector<Item> Interface() const;

  // From the coordinates around an outermost canvas to pixels, and the canvas that an object lies in.
  static Placement CanvasView(const Canvas& canvas);
  static Canvas* OutermostCanvas(const Object& object);

 private:
  struct Surroundings {
    const Canvas* canvas = nullptr;
    float alpha = 1;
    bool touchable = true;
    std::optional<Rect> clip;
    SortingLayer layer = SortingLayer::Default;
    int order = 0;
    std::optional<float> feet;  // where all below stands
  };
  void Collect(const Object& object, const Placement& outside, Surroundings around, bool interface,
               std::vector<Item>& items) const;
  static void Enter(Component& component, Placement& place, Surroundings& around);
  static Item ItemOf(Visual& visual, const Placement& place, const Surroundings& around);
  void Show(const SceneCamera& camera, const std::vector<Item>& world);

  App& app_;
};

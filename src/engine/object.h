#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/owner.h"
#include "engine/geometry.h"

// The things of a scene. An object has a name, a place in its parent, children and components; what it looks like and
// does is up to the components. A parent owns its children, a scene its outermost objects. Others hold a Weak<Object>,
// which reads as empty from the moment the object's end was asked for.

class App;
class Component;
struct ComponentClass;

enum class Layer : uint8_t {
  Default,
  Ground,
  Wall,
  Role,
  LightBlock,
  Monster,
  Destructible,
  WaterReflect,
  Unwalkable,
  UnwalkableWall,
  BulletLayer,
  BarrierLayer,
  UI,
  PopUI,
  kCount
};

constexpr std::array<std::string_view, size_t(Layer::kCount)> EnumNames(Layer) {
  return {"Default",      "Ground",     "Wall",           "Role",        "LightBlock",   "Monster", "Destructible",
          "WaterReflect", "Unwalkable", "UnwalkableWall", "BulletLayer", "BerrierLayer", "UI",      "PopUI"};
}

// The rectangle of an object in its parent's. Its corners hang on two anchors, fractions of the parent's rectangle;
// `size` is added to what lies between them, and `position` leads from the anchors to the pivot, a fraction of the own
// rectangle around which the object turns. In the world rectangles are empty, and `position` is simply the place.
struct Area {
  Vec2f anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f};
  Vec2f pivot{0.5f, 0.5f};
  Vec2f position, size;

  // Fills the parent but for a margin.
  static Area Fill(float margin = 0) { return {{0, 0}, {1, 1}, {0.5f, 0.5f}, {}, {-2 * margin, -2 * margin}}; }
  // Hangs on one point of the parent with the same point of its own: {0, 1} is the upper left corner.
  static Area At(Vec2f point, Vec2f position, Vec2f size) { return {point, point, point, position, size}; }
  bool operator==(const Area&) const = default;
};

class Object final : public Owner {
 public:
  Object(App& app, std::string_view name);
  ~Object();

  std::string name;
  Layer layer = Layer::Default;

  // --- Place in the parent. Plain values: all that follows from them is computed when asked for.
  Area area;
  float depth = 0;  // z
  Vec3f angles;     // degrees; a half turn about x or y mirrors
  Vec3f scale{1, 1, 1};

  Vec3f LocalPosition() const;  // of the pivot, from the parent's pivot
  void SetLocalPosition(Vec3f position);
  Placement LocalPlacement() const;

  // --- Place in the world
  Vec3f Position() const;
  void SetPosition(Vec3f position);
  float Angle() const;  // of the right axis
  void SetAngle(float degrees);
  Placement WorldPlacement() const;
  void SetWorldPlacement(const Placement& place, float depth);

  // --- Rectangle, in own coordinates, whose origin is the pivot
  Vec2f Size() const;
  void SetSize(Vec2f size);  // whatever the anchors are
  Rect Rectangle() const;

  // --- Activity. An object takes part in the scene while it and all its ancestors are active.
  void SetActive(bool active);
  bool ActiveSelf() const { return activeSelf_; }
  bool Active() const { return active_; }

  // --- Hierarchy. The order of siblings is the order in which an interface is drawn.
  Weak<Object> Parent() const { return parent_; }
  void SetParent(Object* parent, bool keepWorldPlace = true);  // none: an outermost object of the current scene
  Object& NewChild(std::string_view name);                     // active, last

  // Objects whose end was asked for still count until the frame ends, but Child() gives none for them and Children()
  // passes over them.
  int ChildCount() const { return int(children_.size()); }
  Weak<Object> Child(int index) const;
  std::vector<Object*> Children() const;  // a copy, so that a loop may change the hierarchy

  void SetSiblingIndex(int index);  // clamped
  void SetAsFirstSibling() { SetSiblingIndex(0); }
  void SetAsLastSibling() { SetSiblingIndex(INT32_MAX); }

  Weak<Object> Find(std::string_view path) const;      // "Info/Close", inactive ones too; "" is the object itself
  Weak<Object> FindDeep(std::string_view name) const;  // the first of that name below, depth first
  std::string Path() const;                            // from the outermost object: "Canvas/Info/Close"
  bool IsBelow(const Object& ancestor) const;          // an object lies below itself

  // --- Components; lookups find derived classes too, in the order in which they were added
  template <class T>
  T& Add();
  Component& Add(const ComponentClass& type);
  template <class T>
  Weak<T> Get() const;
  template <class T>
  T& GetOrAdd();
  template <class T>
  std::vector<T*> GetAll() const;
  template <class T>
  Weak<T> GetInParents() const;  // itself first, active or not
  template <class T>
  std::vector<T*> GetInChildren(bool inactiveToo = false) const;  // itself first, then depth first
  const std::vector<std::unique_ptr<Component>>& Components() const { return components_; }

  // --- The end. The subtree reads as gone at once; its hooks run, and it leaves the hierarchy, when the frame ends.
  void Destroy();
  void DestroyNow();  // hooks have run and the parent has forgotten it on return
  void DestroyChildren();
  bool Ending() const { return ending_; }

  void KeepAcrossScenes();  // for outermost objects
  App& GetApp() const { return app_; }

 private:
  friend class Component;
  friend class Painter;
  friend class Scenes;

  Vec2f AnchorPoint() const;  // from the parent's pivot
  Placement PlacementAt(Vec2f position) const;
  void Refresh();  // brings `active_` and the components in line with the hierarchy
  void MarkEnding();
  void RunEndHooks();
  std::unique_ptr<Object> Detach();
  std::vector<std::unique_ptr<Object>>& Siblings() const;

  App& app_;
  Object* parent_ = nullptr;
  std::vector<std::unique_ptr<Object>> children_;
  std::vector<std::unique_ptr<Component>> components_;
  bool activeSelf_ = true;
  bool active_ = false;
  bool rooted_ = false;   // an outermost object of a scene
  bool kept_ = false;     // across scenes
  bool ending_ = false;   // its end was asked for...
  bool leaving_ = false;  // ...and its hooks have run or are running
};

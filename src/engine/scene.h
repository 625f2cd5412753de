#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/assets.h"
#include "engine/component.h"
#include "engine/object.h"

// All objects that there are. One scene is current; loading another ends its objects but for those that were told to
// stay. A scene begins with the objects of the template "Common/Scene/<name>", or empty where there is none.

class Scenes {
 public:
  explicit Scenes(App& app) : app_(app) {}
  ~Scenes();

  // --- Change of scene
  void Load(std::string name);  // at once
  void Clear();                 // all that lives ends, also what is kept
  struct Loading : Owner {
    std::string scene;
    bool done = false;
  };
  Weak<Loading> LoadInBackground(std::string name);  // when this frame ends; the answer stays until the next load
  const std::string& Current() const { return current_; }

  // --- New objects, active unless the template says otherwise, below the parent or outermost
  Object& New(std::string_view name, Object* parent = nullptr);
  Object& Instantiate(std::string_view path, Object* parent = nullptr, bool keepWorldPlace = false);
  Object& InstantiateTree(const JsonValue& tree, Object* parent = nullptr, bool keepWorldPlace = false);
  Object& Copy(Object& live, Object* parent = nullptr, bool keepWorldPlace = false);
  static JsonValue Write(Object& object);  // as a template

  // --- Search through all scenes, in the order of the hierarchy
  Weak<Object> Find(std::string_view path) const;  // active ones only: "UICanvasObj/NearCanvas"
  std::vector<Weak<Object>> All() const;           // inactive ones too
  template <class T>
  Weak<T> FindComponent() const;  // the first running one
  const std::vector<std::unique_ptr<Object>>& Roots() const { return roots_; }

 private:
  friend class App;
  friend class Object;
  friend class Component;

  struct TimedCall {
    Weak<Component> component;
    std::string operation;
    float left, interval;
  };

  std::unique_ptr<Object> Build(const JsonValue& node);
  void ReadFields(const JsonValue& node, Object& object, Object& root);
  std::unique_ptr<Object> CopyTree(const Object& from);
  static JsonValue Write(Object& object, Object& root);
  Object& Attach(std::unique_ptr<Object> object, Object* parent, bool keepWorldPlace);

  // What the loop calls. Components enter the lists when they begin to run, and leave them when they no longer do.
  void Enlist(Component& component);
  void RunStarts();
  void RunHooks(std::vector<Component*>& list, std::string_view name, void (Component::*hook)());
  void RunFixedSteps() { RunHooks(fixed_, "OnFixedStep", &Component::OnFixedStep); }
  void RunFrames() { RunHooks(frame_, "OnFrame", &Component::OnFrame); }
  void RunAnimations() { RunHooks(animated_, "OnAnimate", &Component::OnAnimate); }
  void RunLateFrames() { RunHooks(late_, "OnLateFrame", &Component::OnLateFrame); }
  void RunCalls(float seconds);
  void FinishEnds();  // of what was destroyed in this frame, and the change to a scene that loads

  App& app_;
  std::string current_;
  std::unique_ptr<Loading> loading_;
  std::vector<std::unique_ptr<Object>> roots_;
  std::vector<Object*> ending_;
  // Memory of what is gone, kept until the frame ends because its hooks may still be running.
  std::vector<std::unique_ptr<Object>> ended_;
  std::vector<std::unique_ptr<Component>> endedComponents_;
  std::vector<Component*> starting_, fixed_, frame_, animated_, late_;
  std::vector<TimedCall> calls_;
};

template <class T>
Weak<T> Scenes::FindComponent() const {
  for (const auto& root : roots_) {
    for (T* found : root->GetInChildren<T>()) {
      if (found->Running()) return found;
    }
  }
  return {};
}

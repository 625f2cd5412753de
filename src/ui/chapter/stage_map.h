#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/tween.h"
#include "engine/ui/scroll.h"
#include "ui/framework/figure.h"

// One stage on a map.
struct MapStage {
  enum class State { Done, Next, Locked };

  State state{};
  std::string name{};
  std::string remark{};  // how far the player came there, or what a locked one waits for
  std::string boss{};    // a body that waits there: "Common/Monster/BoarKing"
  int stars = -1;        // that were won, of three; -1: it has none
  bool isForTeams = false;
  std::optional<Vec2f> place{};  // where the tables say it, not the drawing
};
Vec2f PlaceOnMap(std::string_view cell);  // "120,-40"

// A tab beside a map: whose it is, and a remark on how things stand there. Tabs stand below each other in their group.
void AddMapTab(Object& group, std::string_view name, std::string_view icon, std::string_view remark);

// A painted map with stages along a way, and the hero who travels from one to the next. It slides under the finger.
// Worlds, trials, towers and hunts give it a drawing, which says where the stages are, and how far the player came:
//
//   PanelOf<StageMap> map{*this, "map"};
//
//   map->onStage = [this](int stage) { ... };
//   map->Show("Common/WorldMap/Border", {{State::Done, "Old Mill"}, {State::Next, "Bridge"}, {State::Locked, "Keep"}});
class StageMap final : public Component {
 public:
  std::function<void(int)> onStage;  // of one that isn't locked

  // The hero stands at the last open stage, or where the screen says.
  void Show(std::string_view drawing, const std::vector<MapStage>& stages, std::optional<int> heroAt = {});
  void Travel(int stage);                    // the hero runs there
  void ShowWay();                            // lets the eye run back from the last stage to him; a finger ends that
  void LookAt(int stage, bool besidePanel);  // a panel covers the right half of the screen, or none does
  Object& Hero() const { return hero_->GetObject(); }

  void OnLateFrame() override;

 private:
  void Fit();
  Tween ScrollTo(float offset, float seconds);
  float OffsetOf(int stage) const;
  void AddGround(const JsonValue& plan);
  void FindWay(Vec2f start, Vec2f end);
  void AddSteps(const std::vector<MapStage>& stages, int hero);
  void AddStage(int index, const MapStage& stage);
  void AddMist(int index);
  void AddHero(int stage);
  Vec2f PlaceOnWay(float length) const;

  Weak<ScrollWidget> scroll_;
  Weak<Object> ground_;  // all that is on the map, in the drawing's own units
  Weak<Figure> hero_;
  Vec2f size_, window_;
  std::vector<Vec2f> way_, stages_;
  std::vector<float> lengths_;      // of the way up to each of its points
  std::vector<std::size_t> stops_;  // the way's point at each stage
  float place_ = 0;                 // of the hero, as a length of the way
  int lookedAt_ = 0;
  bool isBesidePanel_ = false;
};

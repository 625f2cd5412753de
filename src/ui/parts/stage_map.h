#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/common/open_screen.h"
#include "engine/tween.h"
#include "engine/ui/scroll.h"
#include "ui/framework/tab_group.h"
#include "ui/parts/figure.h"

// One stage on a map.
struct MapStage {
  enum class State { Done, Next, Locked };

  State state{};
  std::string name{};
  std::string promise{};  // over a locked one's remark: which it will be
  std::string remark{};   // how far the player came there, or what a locked one waits for
  std::string boss{};     // a body that waits there: "Common/Monster/BoarKing"
  int stars = -1;         // that were won, of three; -1: it has none
  bool isForTeams = false;
  bool isKey = false;            // more can be won there than on the way to it
  std::optional<Vec2f> place{};  // where the tables say it, not the drawing

  bool operator==(const MapStage&) const = default;
};
Vec2f PlaceOnMap(std::string_view cell);  // "120,-40"

// Tabs beside a map: whose each is, with a picture, and a remark on how things stand there.
struct MapTab {
  std::string name;   // of its object
  std::string label;  // as the player reads it
  bool isClosed = false;
};
void InitMapTabs(TabGroup& group, const std::vector<MapTab>& tabs, int selected);
void ShowMapTab(const TabGroup& group, int tab, std::string_view icon, std::string_view remark);  // from a Renew

// A painted map with stages along a way, and the hero who travels from one to the next. It slides under the finger.
// Worlds, trials, towers and hunts give it a drawing, which says where the stages are, and how far the player came.
// What opens beside it takes the right half of the display:
//
//   PanelOf<StageMap> map{*this, "map"};
//
//   map->onStage = [this](int stage) { map->Open(stage, Screens::RogueInfoView{grades_[stage]}); };
//   map->Show("Common/WorldMap/Border", {{State::Done, "Old Mill"}, {State::Next, "Bridge"}, {State::Locked, "Keep"}});
class StageMap final : public Component {
 public:
  std::function<void(int)> onStage;  // of one that isn't locked

  // The hero stands at the last open stage, or where the screen says. What is there already stays as it is.
  void Show(std::string_view drawing, const std::vector<MapStage>& stages, std::optional<int> heroAt = {});
  void ShowStart() { drawing_.clear(); }  // another one comes, though it may look the same
  void ShowWay() { isWayToSee_ = true; }  // the eye runs back from the last stage of the next one; a finger ends that

  // Opens a screen that tells of a stage. The hero runs there, and all that stands around the map gives way until that
  // screen closes.
  template <HasFields Screen>
  void Open(int stage, const Screen& screen) {
    OpenScreen(screen);
    GiveWayTo(stage, Screen::kType);
  }

  void OnEnable() override;
  void OnLateFrame() override;

 private:
  void Fit();
  void RunBack();
  Tween ScrollTo(float offset, float seconds);
  float OffsetOf(int stage) const;
  void LookAt(int stage, bool besidePanel);
  void GiveWayTo(int stage, ViewType screen);
  void ShowAround(bool shown);
  void Build(const JsonValue& plan, const std::vector<MapStage>& stages, int hero, bool isSameMap);
  void AddGround(const JsonValue& plan);
  void FindWay(Vec2f start, Vec2f end);
  void AddSteps(float from, float to);
  void AddStage(int index, bool isOpen);
  void FillStage(int index, const MapStage& stage);
  void AddMist(int index);
  void AddHero();
  void Travel(int stage);
  Vec2f PlaceOfBoss(int index, const MapStage& stage) const;
  Vec2f PlaceOnWay(float length) const;
  float StopAt(int stage) const;

  std::string drawing_;  // what is on display; empty: nothing that counts
  std::vector<MapStage> shown_;
  int hero_ = -1;  // the stage that he has reached; -1: none

  Weak<ScrollWidget> scroll_;
  Weak<Object> ground_;  // all that is on the map, in the drawing's own units
  Weak<Figure> figure_;  // the hero
  Weak<Object> beside_;  // the screen that tells of a stage
  Vec2f size_, window_;
  std::vector<Vec2f> way_, stages_;
  std::vector<float> lengths_;      // of the way up to each of its points
  std::vector<std::size_t> stops_;  // the way's point at each stage
  float place_ = 0;                 // of the hero, as a length of the way
  int standsAt_ = -1;               // the stage to which he ran last
  int lookedAt_ = 0;
  bool isBesidePanel_ = false, isWayToSee_ = false;
};

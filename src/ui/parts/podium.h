#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "battle/avatar_data.h"
#include "battle/setup.h"
#include "net/activity_records.h"
#include "ui/framework/view.h"

// The first three of a ranking, each as the hero that they play, on steps of their own.
//
//   PanelOf<Podium> podium{*this, "podium"};
//   podium->Show({Podium::Place{.name = first.name, .value = "1200", .hero = LookOf(first)}});
class Podium final : public UiPart {
 public:
  struct Place {
    std::string name{}, value{};
    std::optional<AvatarData> hero{};  // none: nobody knows what they look like
    std::vector<BattleServantData> servants{};

    void Dress(const ActivityRankGetJson& look);  // as a ranking tells it
  };
  using Places = std::array<std::optional<Place>, 3>;  // from the first on; nobody has an empty one yet

  Node places[3]{{*this, "place2"}, {*this, "place3"}, {*this, "place1"}};  // the first stands in front

  void Show(const Places& shown);

  void OnCreate() override;
};

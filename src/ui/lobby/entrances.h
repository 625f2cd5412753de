#pragma once
#include <span>
#include <string_view>

#include "config/enums.h"
#include "config/language_row.h"
#include "core/common/view_type.h"
#include "engine/component.h"

// A way from the hall to a feature. All of them stand in one table: the heads-up display takes its buttons from it, and
// the houses know from it where they lead.
struct Entrance {
  // Where its button is: nowhere but at its house, around the right thumb, in the small rows on top, or folded away.
  enum class Place { House, Hand, Left, Right, More };

  std::string_view name;  // of its button
  std::string_view icon;
  LangText label{};
  ViewType view{};
  Place place{};
  LobbyBuildingType house{};    // that leads there, too
  int function = 0;             // that must be open; 0: none
  bool (*hasMark)() = nullptr;  // the red point

  bool IsOpen() const;
  bool IsMarked() const;  // there is something to do
  void Open() const;      // or a tip says what is missing
};

std::span<const Entrance> Entrances();
const Entrance* EntranceOf(LobbyBuildingType house);  // null where it leads nowhere
const Entrance& EntranceTo(ViewType view);            // which the table has

// The button of an entrance: a picture on a disc, its name below, a red point while there is something to do, and a
// lock while it is closed.
class EntranceButton final : public Component {
 public:
  enum class Look { Quiet, Round, Gold };

  static EntranceButton& Build(Object& parent, const Entrance& entrance, Look look, float size);
  void Set(const Entrance& entrance);
  void Refresh();  // point and lock

 private:
  const Entrance* entrance_ = nullptr;
};

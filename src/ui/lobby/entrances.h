#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "config/enums/lobbybuildingtype.h"
#include "config/language_row.h"
#include "engine/component.h"

enum class GuideLevelP : std::int32_t;
enum class ViewType;

// A way from the hall to a feature. All of them stand in one table: the heads-up display takes its buttons from it, so
// does the player's own page, and the houses know from it where they lead.
struct Entrance {
  // Where its button is: nowhere but at its house, around the right thumb, in the small rows on top, among what is new,
  // folded away, or on the player's page.
  enum class Place { House, Hand, Left, Right, News, More, Profile };

  std::string_view name;  // of its button
  std::string_view icon;
  LangText label{};
  ViewType view{};
  Place place{};
  LobbyBuildingType house{};        // that leads there, too
  GuideLevelP function{};           // that must be open, if there is one
  bool (*hasMark)() = nullptr;      // the red point
  bool (*isOffered)() = nullptr;    // else the button isn't there; none: always
  void (*open)() = nullptr;         // in place of showing the screen
  std::string (*note)() = nullptr;  // below the name: how long it lasts
  std::string_view untouchedKey{};  // of the preferences: marked until the first touch
  bool (*comesOut)() = nullptr;     // to its place; until then it waits in the menu

 private:
  template <class T>
  constexpr Entrance With(T Entrance::*member, std::type_identity_t<T> value) const {
    Entrance changed = *this;
    changed.*member = value;
    return changed;
  }

 public:
  // What only some have, for the table.
  constexpr Entrance If(bool (*rule)()) const { return With(&Entrance::isOffered, rule); }
  constexpr Entrance Opens(void (*way)()) const { return With(&Entrance::open, way); }
  constexpr Entrance Notes(std::string (*text)()) const { return With(&Entrance::note, text); }
  constexpr Entrance Waits(bool (*rule)()) const { return With(&Entrance::comesOut, rule); }
  constexpr Entrance MarkedUntilTouched(std::string_view key) const { return With(&Entrance::untouchedKey, key); }

  bool IsOffered() const { return !isOffered || isOffered(); }
  bool IsOpen() const;
  bool IsOut() const { return IsOpen() && (!comesOut || comesOut()); }
  bool IsMarked() const;  // there is something to do, and it is time for it
  void Open() const;      // or a tip says what is missing
};

std::span<const Entrance> Entrances();
const Entrance* EntranceOf(LobbyBuildingType house);  // null where it leads nowhere
const Entrance& EntranceTo(ViewType view);            // which the table has

std::string NoticeTimeText(std::uint64_t endTime);  // how long a notice of the board still stands; empty: always

bool HasNewHead();  // a head or frame that the player hasn't seen, or something to do on the player's page

// The button of an entrance: a picture on a disc, its name below, a red point while there is something to do, and a
// lock while it is closed.
class EntranceButton final : public Component {
 public:
  enum class Look { Quiet, Round, Gold };

  static EntranceButton& Build(Object& parent, const Entrance& entrance, Look look, float size);
  void Set(const Entrance& entrance);
  const Entrance& entrance() const { return *entrance_; }
  void Refresh();  // whether it is there, its point and its lock
  void ShowNote();
  void ShowMark(bool isMarked);
  bool IsMarked() const;  // as it shows

  bool staysThere = false;  // whatever it leads to
  bool isHere = true;       // false: another button leads there for now

 private:
  const Entrance* entrance_ = nullptr;
};

#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "config/rules/runes.h"
#include "config/texts/heroinfo.h"
#include "player/player_info.h"
#include "ui/framework/view.h"

// A rune as the stones that it is made of, with a line around them. It stands where its first cell does.
class RunePiece final : public PointerListener {
 public:
  std::function<void(const PointerEvent&)> onPointer;  // empty: only to be looked at

  void Show(int rune, float cell);

  bool Takes(PointerEvent::Kind kind) const override;
  void OnPointer(const PointerEvent& event) override { onPointer(event); }
};

// A board, the runes that lie on it, and beside it those that are left. Runes are dragged from one to the other; what
// that means is up to the owner, who then shows where all of them are.
class RuneTable final : public UiPart {
 public:
  Node board{*this, "board"};
  Text nothing{*this, "nothing", Lang::HeroInfo::Nothing};
  Scroll bag{*this, "bag"};
  Node drag{*this, "drag"};

  struct Placed {
    std::uint64_t id = 0;
    int rune = 0;
    RuneCell cell{};
    bool operator==(const Placed&) const = default;
  };
  std::function<void(std::uint64_t id, RuneCell cell)> onPut;
  std::function<void(std::uint64_t id)> onTakeOff;
  std::function<void()> onBack;  // it was dropped where it came from, or fits nowhere
  std::function<void(RuneCell cell)> onOpen;

  // `most`: how many cells may be open; more can be added up to there.
  void Show(const RuneBoard& cells, std::vector<Placed> placed, int most = 0);
  void Flash(std::uint64_t rune) { flashed_ = rune; }  // once it has its new place

  void OnDisable() override {  // a rune that hangs in the air falls back
    held_ = Held::Nothing;
    shown_.reset();
  }

 private:
  enum class Held { Nothing, Rune, List };  // by the finger
  struct Content {
    RuneBoard cells;
    std::vector<Placed> placed;
    int most = 0;
    std::vector<Placed> spare;
    bool operator==(const Content&) const = default;
  };

  float CellSize() const;
  Object& Layer(std::string_view name);  // of the board, emptied
  RunePiece& AddPiece(Object& parent, std::uint64_t id, int rune, float cell, RuneCell place);
  static std::vector<Placed> Spare(const std::vector<Placed>& placed);
  void ShowCells(int most);
  void ShowBag();

  void OnPiece(std::uint64_t id, int rune, const PointerEvent& event);
  void BeginDrag(std::uint64_t id, int rune);
  void MoveTo(Object& piece, const RuneShape& shape, Vec2f finger);
  void Mark(const RuneShape& shape, RuneCell first);
  void Drop(std::uint64_t id, const RuneShape& shape, RuneCell cell);
  RuneCell CellBelow(const Object& piece) const;

  std::optional<Content> shown_;  // none: something was moved
  RuneBoard cells_;               // with what lies on it
  Held held_ = Held::Nothing;
  std::uint64_t flashed_ = 0;
  std::map<std::uint64_t, Weak<Object>> pieces_;
};

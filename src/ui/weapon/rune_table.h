#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <vector>

#include "player/player_info.h"
#include "player/rules/runes.h"
#include "ui/framework/view.h"

// A rune as the stones that it is made of. It stands where its first cell does.
class RunePiece final : public PointerListener {
 public:
  std::function<void(const PointerEvent&)> onPointer;  // empty: only to be looked at

  void Show(int rune, float cell);
  void Resize(int rune, float cell);

  bool Takes(PointerEvent::Kind kind) const override;
  void OnPointer(const PointerEvent& event) override { onPointer(event); }
};

// A board, the runes that lie on it, and beside it those that are left. Runes are dragged from one to the other; what
// that means is up to the owner, who shows everything anew behind it.
class RuneTable final : public UiPart {
 public:
  Node board{*this, "board"};
  Text nothing{*this, "nothing", Lang::Heroinfo(253)};
  Scroll bag{*this, "bag"};
  Node drag{*this, "drag"};

  struct Placed {
    std::uint64_t id = 0;
    int rune = 0;
    RuneCell cell{};
  };
  std::function<void(std::uint64_t id, RuneCell cell)> onPut;
  std::function<void(std::uint64_t id)> onTakeOff;
  std::function<void(RuneCell cell)> onOpen;

  // `most`: how many cells may be open; more can be added up to there.
  void Show(const RuneBoard& cells, std::vector<Placed> placed, int most = 0);
  void Flash(std::uint64_t rune);

 private:
  float CellSize() const;
  Object& Layer(std::string_view name);  // of the board, emptied
  RunePiece& AddPiece(Object& parent, std::uint64_t id, int rune, float cell, RuneCell place);
  void ShowCells(int most);
  void ShowBag();

  void OnPiece(std::uint64_t id, int rune, const PointerEvent& event);
  void BeginDrag(std::uint64_t id, int rune);
  void Mark(const RuneShape& shape, RuneCell first);
  void Drop(std::uint64_t id, const RuneShape& shape, RuneCell cell);
  RuneCell CellAt(Vec2f screen) const;

  RuneBoard cells_;  // with what lies on it
  std::vector<Placed> placed_;
  int most_ = 0;
  std::map<std::uint64_t, Weak<Object>> pieces_;
};

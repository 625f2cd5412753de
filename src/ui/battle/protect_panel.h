#pragma once
#include "ui/battle/trailing_bar.h"
#include "ui/framework/view.h"

struct NpcProtectGame;

// A figure that has to be guarded: how it is doing, which wave it stands against, and when the next one comes. Who
// can't wait calls it.
class ProtectPanel final : public UiPart {
 public:
  Bar health{*this, "health", Color::Hex(0x6fd65c)};
  Picture head{*this, "head"};
  Text name{*this, "name"};
  Text wave{*this, "wave"};
  Button next{*this, "next", &ProtectPanel::CallNextWave};

  bool HasFigure() const { return hasFigure_; }
  void OnFrame() override;

 private:
  void ShowFigure(const NpcProtectGame& game);
  void CallNextWave();

  int figureId_ = -1;  // the entity that it shows
  int wave_ = 0;
  bool hasFigure_ = false;
};

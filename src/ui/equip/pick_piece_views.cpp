#include <algorithm>

#include "engine/app.h"
#include "player/rules/equipment.h"
#include "player/user_info_manager.h"
#include "ui/equip/equip_panel.h"
#include "ui/framework/lists.h"
#include "ui/framework/page.h"

// The first step of what the smithy does with a piece: the player picks it.

namespace {
struct PickPiece {
  ViewType view, next;  // next: what opens with the piece
  LangText heading, hint, nothing;
  std::vector<Item*> (*list)();
  MsgId changed;  // the next screen did something
};
}  // namespace

class PickPieceView : public ViewBase {
 public:
  Button back{*this, "back", &PickPieceView::HideView};
  Text heading;
  GridList<PropsItem> pieces{*this, "pieces"};
  Text hint;
  PanelOf<EquipInfoPopPanel> details{*this, "details"};
  Button choose{*this, "choose", Lang::Smithy(32), &PickPieceView::Choose};
  On changed;

  explicit PickPieceView(const PickPiece& pick)
      : heading(*this, "heading", pick.heading),
        hint(*this, "hint", pick.hint),
        changed(*this, pick.changed, &PickPieceView::ListPieces),
        pick_(pick),
        info_(GetScreenInfo(pick.view)) {
    backdrop = Backdrop::Room;
    moneyTopInfo_ = {{MonenyTopType::Coin}, {false}};
    pieces.emptyText = pick.nothing;
  }
  const ScreenInfo& Info() const final { return info_; }
  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    ListPieces();
    LoadViewEnd();
  }

 protected:
  std::string_view LayoutName() const override { return "PickPieceView"; }

 private:
  void ListPieces() {
    shown_.clear();
    for (Item* piece : pick_.list()) shown_.emplace_back(piece);
    pieces.Show(static_cast<int>(shown_.size()), [this](PropsItem& cell, int i) {
      const Weak<Item>& piece = shown_[static_cast<std::size_t>(i)];
      if (!piece) return;
      cell.SetData({.item = piece,
                    .showCheckSign = piece.get() == picked_.get(),
                    .showWearing = IsWornBy(Hero(), *piece),
                    .showLevelLimit = true});
      cell.onClickItem = [this](Item& touched) { Pick(&touched); };
    });
    Pick(nullptr);
  }
  void Pick(Item* piece) {
    picked_ = piece;
    pieces.Refresh(static_cast<int>(shown_.size()));
    hint.Show(!piece);
    details.Show(piece);
    choose.Show(piece);
    if (piece) details->ShowPanel(Hero(), *piece, {.isWorn = IsWornBy(Hero(), *piece)});
  }
  void Choose() {
    if (picked_) OpenScreen(pick_.next, picked_.get());
  }
  static const AvatarData& Hero() { return *UserInfoManager::Instance().playerInfo.selectAvatar(); }

  const PickPiece& pick_;
  const ScreenInfo& info_;
  std::vector<Weak<Item>> shown_;
  Weak<Item> picked_;
};

namespace {
const PickPiece kToStar{ViewType::SmithyStarUpView,
                        ViewType::StarUpSelectView,
                        Lang::Smithy(31),
                        Lang::Smithy(63),
                        Lang::Smithy(85),
                        &PiecesToStar,
                        MsgType::SmithyViewMsg::EquipStarUpLevel};
const PickPiece kToInherit{ViewType::SmithyInheritView,
                           ViewType::InheritSelectView,
                           Lang::Smithy(41),
                           Lang::Smithy(64),
                           Lang::Smithy(77),
                           &PiecesToInherit,
                           MsgType::SmithyViewMsg::EquipInherit};
const PickPiece kToRefine{ViewType::SmithyRefineView,
                          ViewType::RefineSelectView,
                          Lang::Smithy(46),
                          Lang::Smithy(65),
                          Lang::Smithy(87),
                          &PiecesToRefine,
                          MsgType::SmithyViewMsg::EquipRefine};
}  // namespace

struct SmithyStarUpView final : PickPieceView {
  SmithyStarUpView() : PickPieceView(kToStar) {}
};
struct SmithyInheritView final : PickPieceView {
  SmithyInheritView() : PickPieceView(kToInherit) {}
};
struct SmithyRefineView final : PickPieceView {
  SmithyRefineView() : PickPieceView(kToRefine) {}
};
REGISTER_VIEW(SmithyStarUpView);
REGISTER_VIEW(SmithyInheritView);
REGISTER_VIEW(SmithyRefineView);

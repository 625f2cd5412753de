#include <algorithm>

#include "config/texts/smithy.h"
#include "core/common/screens/inheritselectview.h"
#include "core/common/screens/refineselectview.h"
#include "core/common/screens/starupselectview.h"
#include "engine/app.h"
#include "player/rules/equipment.h"
#include "player/user_info_manager.h"
#include "ui/equip/equip_panel.h"
#include "ui/framework/lists.h"
#include "ui/parts/page.h"

// The first step of what the smithy does with a piece: the player picks it.

namespace {
struct PickPiece {
  ViewType next;  // opens with the piece
  LangText heading, hint, nothing;
  std::vector<Item*> (*list)();
};
}  // namespace

class PickPieceView : public View {
 public:
  Button back{*this, "back", &PickPieceView::HideView};
  Text heading;
  PanelOf<PageStage> stage{*this, "stage"};  // until a piece is picked
  GridList<PropsItem> pieces{*this, "pieces"};
  Text hint;
  PanelOf<EquipInfoPopPanel> details{*this, "details"};
  Button choose{*this, "choose", Lang::Smithy::ChooseGear, &PickPieceView::Choose};

  explicit PickPieceView(const PickPiece& pick)
      : heading(*this, "heading", pick.heading), hint(*this, "hint", pick.hint), pick_(pick) {
    backdrop = Backdrop::Room;
    moneyTopInfo_ = {{MoneyType::Coin}, {false}};
    pieces.emptyText = pick.nothing;
  }
  void BeginShow(const Args&) override {
    picked_ = nullptr;
    stage->SetFigure("Hall|Smithy", {440, 440});
  }
  void Renew() override;

 protected:
  std::string_view LayoutName() const override { return "PickPieceView"; }

 private:
  void Pick(Item& piece) {
    picked_ = &piece;
    RenewSoon();
  }
  void Choose() {
    if (picked_) OpenScreen(pick_.next, picked_.get());
  }
  static const AvatarData& Hero() { return *User().playerInfo.selectAvatar(); }

  const PickPiece& pick_;
  std::vector<Weak<Item>> shown_;
  Weak<Item> picked_;
};

void PickPieceView::Renew() {
  const std::vector<Item*> all = pick_.list();
  if (std::ranges::find(all, picked_.get()) == all.end()) picked_ = nullptr;  // it has all that it can get here
  shown_.assign(all.begin(), all.end());
  pieces.Renew(static_cast<int>(shown_.size()), [this](PropsItem& cell, int i) {
    const Weak<Item>& piece = shown_[i];
    if (!piece) return;
    cell.SetData({.item = piece,
                  .showCheckSign = piece == picked_,
                  .showWearing = IsWornBy(Hero(), *piece),
                  .showLevelLimit = true});
    cell.onClickItem = [this](Item& touched) { Pick(touched); };
  });
  const bool isPicked = static_cast<bool>(picked_);
  stage.Show(!isPicked);
  hint.Show(!isPicked && !all.empty());
  details.Show(isPicked);
  choose.Show(isPicked);
  if (isPicked) details->ShowPanel(Hero(), *picked_, {.isWorn = IsWornBy(Hero(), *picked_)});
}

namespace {
const PickPiece kToStar{Screens::StarUpSelectView::kType, Lang::Smithy::StarUpTitle, Lang::Smithy::StarUpChooseHint,
                        Lang::Smithy::NoStarUpGear, &PiecesToStar};
const PickPiece kToInherit{Screens::InheritSelectView::kType, Lang::Smithy::InheritTitle,
                           Lang::Smithy::InheritChooseHint, Lang::Smithy::NoGear, &PiecesToInherit};
const PickPiece kToRefine{Screens::RefineSelectView::kType, Lang::Smithy::RefineTitle, Lang::Smithy::RefineChooseHint,
                          Lang::Smithy::NoRefineGear, &PiecesToRefine};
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

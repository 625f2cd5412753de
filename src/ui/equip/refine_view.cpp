#include "base/messages/smithyviewmsg.h"
#include "config/arguments.h"
#include "config/rules/smithy.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/smithy.h"
#include "core/audio_mgr.h"
#include "core/common/screens/refineselectview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/item.h"
#include "net/messages/item.pb.h"
#include "player/models/building_model.h"
#include "player/rules/upgrades.h"
#include "ui/equip/equip_lines.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/help_view.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/reward_light.h"

// An affix of a piece; some are fixed.
class RefineSelectItem final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture card{*this, "card"};
  Text title{*this, "title"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Button more{*this, "more", " ", [](RefineSelectItem& row) { row.info_.onClick(); }};
  Picture moreSign{*this, "more/sign", "Ui|info"};
  Picture lock{*this, "lock", "Ui|lock"};

  void Show(int entry, int skill, bool isFixed, bool isChosen) {
    const auto spell = GetConfigDic<SpellData>().Find(skill);
    info_ = spell ? TellSkill(*spell) : EquipInfo{Lang::Smithy::AffixNone};
    card.Set(GetApp().assets.LoadSprite(isChosen ? "Ui|cardChosen" : "Ui|card"));
    title.Set(Format(Lang::Smithy::AffixNumber.Get(), entry));
    icon.Show(!info_.icon.empty());
    if (!info_.icon.empty()) icon.Set(GetApp().assets.LoadSprite(info_.icon));
    name.Set(info_.value.empty() ? info_.name : info_.name + "   " + info_.value);
    name->color = info_.color;
    more.Show(static_cast<bool>(info_.onClick));
    lock.Show(isFixed);
  }

 private:
  EquipInfo info_;
};
REGISTER_COMPONENT(RefineSelectItem);

// Draws an affix of a piece anew; the player keeps the new one or draws again.
class RefineSelectView final : public View {
 public:
  Picture plate{*this, "plate", "Ui|panelTitle"};
  Text title{*this, "title", Lang::Smithy::RefineButton};
  HelpButton help{*this, "help", Lang::Smithy::RefineHelp, Lang::Smithy::RefineHelpTitle};
  ItemCell piece{*this, "piece"};
  Text name{*this, "name"};
  RowList<RefineSelectItem> entries{*this, "entries", 124};
  PanelOf<RefineSelectItem> before{*this, "before"};
  Picture arrow{*this, "arrow", "Ui|down"};
  PanelOf<RefineSelectItem> after{*this, "after"};
  Text priceTitle{*this, "priceTitle", Lang::Smithy::RefineCost};
  ItemCells price{*this, "price", {130, 130}};
  Text nothing{*this, "nothing", Lang::Smithy::AffixNone};  // no affix can be drawn
  Button refine{*this, "refine", Lang::Smithy::RefineButton, &RefineSelectView::Refine};
  Button again{*this, "again", Lang::Smithy::RefineAgain, &RefineSelectView::Refine};
  Button keep{*this, "keep", Lang::Smithy::RefineKeep, &RefineSelectView::Keep};
  Button back{*this, "back", &RefineSelectView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::RefineSelectView opened = args;
    if (opened.piece) piece_ = opened.piece;
    chosen_ = 0;
    drawn_ = {};
  }
  void Renew() override;
  void HideView() override {
    View::HideView();
    Tell(SmithyViewMsg::EquipRefine());
  }

 private:
  int EntryCount() const { return static_cast<int>(piece_->equipSkillIds.size()); }
  int SkillOf(int entry) const {
    return entry <= EntryCount() ? piece_->equipSkillIds[static_cast<std::size_t>(entry) - 1] : 0;
  }
  std::string_view Price() const { return RefinePrice(*piece_->tplConfig, piece_->refineTimes); }

  int FirstToRefine() const {
    int entry = 1;
    while (entry <= EntryCount() && !CanRefine(*piece_->tplConfig, entry)) ++entry;
    return entry <= EntryCount() ? entry : 0;
  }

  void ShowEntries();
  void Refine();
  void OnRefined(const EquipShuffleResponse& reply);
  Routine Hammer();
  void Keep();
  void OnKept();

  struct Drawn {
    int entry = 0, skill = 0;
  };

  Weak<Item> piece_;
  int chosen_ = 0;  // entry: 1 is the first, 0 none
  Drawn drawn_;     // and not kept yet
};
REGISTER_VIEW(RefineSelectView);

void RefineSelectView::Renew() {
  if (!piece_) return HideViewSoon();
  if (chosen_ == 0) chosen_ = FirstToRefine();
  piece.Set(*piece_);
  name.Set(Utility::GetLangValueByLine(piece_->tplConfig->nameTextPath));
  name->color = UiConfig::QualityColor(piece_->tplConfig->quality);
  ShowEntries();

  const bool canRefine = chosen_ != 0, hasDrawn = drawn_.entry != 0;
  for (Widget* part : std::initializer_list<Widget*>{&before, &arrow, &after, &priceTitle, &price}) {
    part->Show(canRefine);
  }
  nothing.Show(!canRefine);
  refine.Show(!hasDrawn);
  refine->interactable = canRefine;
  again.Show(hasDrawn);
  keep.Show(hasDrawn);
  if (!canRefine) return;
  before->Show(chosen_, SkillOf(chosen_), false, false);
  const bool isDrawn = drawn_.entry == chosen_;
  after->Show(chosen_, isDrawn ? drawn_.skill : 0, false, isDrawn);
  price.ShowPrice(Price());
}

void RefineSelectView::ShowEntries() {
  entries.emptyText = Lang::Smithy::AffixNone;
  entries.Renew(EntryCount(), [this](RefineSelectItem& row, int i) {
    if (!piece_) return;
    const int entry = i + 1;
    const bool isFixed = !CanRefine(*piece_->tplConfig, entry);
    row.Show(entry, SkillOf(entry), isFixed, entry == chosen_);
    row.GetObject().GetOrAdd<ClickListener>().onClick = [this, entry, isFixed](const PointerEvent&) {
      if (isFixed) return;
      chosen_ = entry;
      RenewSoon();
    };
  });
}

void RefineSelectView::Refine() {
  if (!piece_) return;
  const int limit = Int(Arg(GameArg::kWashLimit));
  const std::uint32_t today = OwnBuildings().smithyRefineNum;
  if (limit != 0 && static_cast<int>(today) >= limit)
    return ScreenManager::Instance().ShowTip(Lang::Smithy::RefineLimitTip.Get());
  if (!CanPay(Price())) return ScreenManager::Instance().ShowTip(Lang::Smithy::MaterialsShortTip.Get());
  EquipShuffleRequest request;
  request.set_equipid(piece_->dataId);
  request.set_index(static_cast<std::uint32_t>(chosen_));
  Send<EquipShuffle>(std::move(request), &RefineSelectView::OnRefined);
}

void RefineSelectView::OnRefined(const EquipShuffleResponse& reply) {
  ++OwnBuildings().smithyRefineNum;
  drawn_ = {chosen_, static_cast<int>(reply.skillid())};
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Forge");
  StartRoutine(Hammer());
}

// The piece lies under the hammer, and its new affix flashes up with the last blow.
Routine RefineSelectView::Hammer() {
  constexpr float kBlow = 0.3f;
  for (int blow = 1; blow < 3; ++blow) {
    PopIn(piece.GetObject());
    co_await Seconds(kBlow);
  }
  PopIn(after.GetObject());
}

void RefineSelectView::Keep() {
  EquipShullfeSaveRequest request;
  request.set_id(1);
  Send<EquipShullfeSave>(std::move(request), &RefineSelectView::OnKept);
}

void RefineSelectView::OnKept() {
  drawn_ = {};
  PopIn(before.GetObject());
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
}

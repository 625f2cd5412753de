#include "ui/equip/workshop_view.h"

#include "config/enums/guidelevelp.h"
#include "config/texts/smithy.h"
#include "config/texts/synthetic.h"
#include "core/common/screens/matsyntherview.h"
#include "core/common/screens/mattransformview.h"
#include "core/common/screens/smithyforgeview.h"
#include "core/common/screens/smithyinheritview.h"
#include "core/common/screens/smithyrefineview.h"
#include "core/common/screens/smithyresolveview.h"
#include "core/common/screens/smithystarupview.h"
#include "engine/app.h"
#include "player/models/building_model.h"
#include "player/rules/functions.h"
#include "ui/framework/navigation.h"

REGISTER_COMPONENT(WorkshopCard);

void WorkshopCard::Set(const Workshop& workshop) {
  GetObject().name = workshop.name;
  icon.Set(GetApp().assets.LoadSprite(workshop.icon));
  name.Set(workshop.label.Get());
  info.Set(workshop.info.Get());
  lock.Show(!IsFunctionOpen(workshop.function));
  card.GetObject().GetOrAdd<ButtonWidget>().onClick = [&workshop](const PointerEvent&) {
    if (RefuseClosedFunction(workshop.function)) return;
    OpenScreen(workshop.view);
  };
}

WorkshopHub::WorkshopHub(const Content& content)
    : back(*this, "back", &WorkshopHub::HideView),
      heading(*this, "heading", content.heading),
      help(*this, "help", content.helpText, content.helpTitle),
      slogan(*this, "slogan", content.slogan),
      workshops(*this, "workshops", content.card, 18),
      content_(content) {
  backdrop = Backdrop::Room;
  workshops.growth = 1.6f;
}

void WorkshopHub::BeginShow(const Args&) { stage->SetFigure(content_.building, {440, 440}); }

void WorkshopHub::Renew() {
  const int forge = OwnBuildings().GetBuildingLv(BuildingType::ForgeHall);
  level.Set(Format(content_.level.Get(), forge));
  workshops.Renew(static_cast<int>(content_.workshops.size()),
                  [this](WorkshopCard& card, int i) { card.Set(content_.workshops[i]); });
}

// ----- The buildings -----

namespace {
// clang-format off
constexpr Workshop kSmithy[] = {
    {"forge", "Ui|hammer", Lang::Smithy::Forge, Lang::Smithy::HubForgeInfo, Screens::SmithyForgeView::kType},
    {"breakDown", "Ui|gear", Lang::Smithy::Decompose, Lang::Smithy::HubBreakDownInfo, Screens::SmithyResolveView::kType,
     GuideLevelP::smithyRecycle},
    {"starUp", "Ui|star", Lang::Smithy::StarUp, Lang::Smithy::HubStarUpInfo, Screens::SmithyStarUpView::kType},
    {"inherit", "Ui|up", Lang::Smithy::Inherit, Lang::Smithy::HubInheritInfo, Screens::SmithyInheritView::kType},
    {"refine", "Ui|refresh", Lang::Smithy::Refine, Lang::Smithy::HubRefineInfo, Screens::SmithyRefineView::kType,
     GuideLevelP::smithyRefine}};
// clang-format on
constexpr Workshop kMaterials[] = {
    {"synthesis", "Ui|gem", Lang::Synthetic::Synthesis, Lang::Synthetic::SynthesisInfo, Screens::MatSyntherView::kType},
    {"conversion", "Ui|refresh", Lang::Synthetic::Conversion, Lang::Synthetic::ConversionInfo,
     Screens::MatTransformView::kType}};

// clang-format off
constexpr WorkshopHub::Content kSmithyHub{
    "Hall|Smithy",   Lang::Smithy::HubTitle, Lang::Smithy::HubSlogan, Lang::Smithy::SmithyLevel,
    Lang::Smithy::HubHelp,      Lang::Smithy::HubHelpTitle, kSmithy};
// clang-format on
// It shows the level of the forge.
// clang-format off
constexpr WorkshopHub::Content kMaterialHub{
    "Hall|Materials",    Lang::Synthetic::HallTitle, Lang::Synthetic::SynthesisInfo, Lang::Synthetic::HallLevel,
    Lang::Synthetic::HelpContent,        Lang::Synthetic::HelpTitle, kMaterials, {540, 200}};
// clang-format on
}  // namespace

struct SmithyView final : WorkshopHub {
  SmithyView() : WorkshopHub(kSmithyHub) {}
};
struct MatTranBuildView final : WorkshopHub {
  MatTranBuildView() : WorkshopHub(kMaterialHub) {}
};
REGISTER_VIEW(SmithyView);
REGISTER_VIEW(MatTranBuildView);

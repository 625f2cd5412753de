#include "ui/equip/workshop_view.h"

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
  lock.Show(workshop.function != 0 && !IsFunctionOpen(workshop.function));
  card.GetObject().GetOrAdd<ButtonWidget>().onClick = [&workshop](const PointerEvent&) {
    if (workshop.function != 0 && RefuseClosedFunction(workshop.function)) return;
    OpenScreen(workshop.view);
  };
}

WorkshopHub::WorkshopHub(const Content& content)
    : back(*this, "back", &WorkshopHub::HideView),
      heading(*this, "heading", content.heading),
      help(*this, "help", content.helpText, content.helpTitle),
      slogan(*this, "slogan", content.slogan),
      content_(content),
      info_(GetScreenInfo(content.view)) {
  backdrop = Backdrop::Room;
}

void WorkshopHub::BeginShow(const Args&) { stage->SetFigure(content_.building, {440, 440}); }

void WorkshopHub::Renew() {
  const int forge = OwnBuildings().GetBuildingLv(BuildingType::ForgeHall);
  level.Set(Format(content_.level.Get(), forge));
  workshops.Renew(static_cast<int>(content_.workshops.size()),
                  [this](WorkshopCard& card, int i) { card.Set(content_.workshops[static_cast<std::size_t>(i)]); });
}

// ----- The buildings -----

namespace {
// clang-format off
constexpr Workshop kSmithy[] = {
    {"forge", "Ui|hammer", Lang::Smithy(2), Lang::Smithy(96), ViewType::SmithyForgeView},
    {"breakDown", "Ui|gear", Lang::Smithy(3), Lang::Smithy(97), ViewType::SmithyResolveView,
     static_cast<int>(GuideLevelP::smithyRecycle)},
    {"starUp", "Ui|star", Lang::Smithy(4), Lang::Smithy(98), ViewType::SmithyStarUpView},
    {"inherit", "Ui|up", Lang::Smithy(5), Lang::Smithy(99), ViewType::SmithyInheritView},
    {"refine", "Ui|refresh", Lang::Smithy(6), Lang::Smithy(100), ViewType::SmithyRefineView,
     static_cast<int>(GuideLevelP::smithyRefine)}};
// clang-format on
constexpr Workshop kMaterials[] = {
    {"synthesis", "Ui|gem", Lang::Synthetic(1), Lang::Synthetic(4), ViewType::MatSyntherView},
    {"conversion", "Ui|refresh", Lang::Synthetic(2), Lang::Synthetic(5), ViewType::MatTransformView}};

// clang-format off
constexpr WorkshopHub::Content kSmithyHub{
    ViewType::SmithyView, "Hall|Smithy",   Lang::Smithy(0), Lang::Smithy(1), Lang::Smithy(9),
    Lang::Smithy(8),      Lang::Smithy(7), kSmithy};
// clang-format on
// It shows the level of the forge.
// clang-format off
constexpr WorkshopHub::Content kMaterialHub{
    ViewType::MatTranBuildView, "Hall|Materials",    Lang::Synthetic(3), Lang::Synthetic(4), Lang::Synthetic(7),
    Lang::Synthetic(18),        Lang::Synthetic(17), kMaterials};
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

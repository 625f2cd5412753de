#include <algorithm>

#include "config/tables/heroicsoul.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/servant.h"
#include "core/common/screens/servantdetailview.h"
#include "core/common/screens/servantstorypopview.h"
#include "engine/app.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/text_page.h"
#include "ui/servant/servant_panel.h"
#include "ui/servant/servant_parts.h"

namespace {
const HeroicsoulData& RowOf(const Args& args) {
  const Screens::ServantStoryPopView opened = args;  // or ServantLookPicPopView: they open with the same
  return *ConfigUtility::GetHeroicsoulData(opened.servant->tplId);
}
}  // namespace

// A servant as large as it gets.
class ServantLookPicPopView final : public View {
 public:
  Picture glow{*this, "glow", "Ui|glow"};
  PlacedPicture picture{*this, "picture"};
  Text name{*this, "name"};
  TouchToClose hint{*this, "hint"};

  ServantLookPicPopView() { backdrop = Backdrop::World; }
  void BeginShow(const Args& args) override {
    if (args.empty()) return;
    const HeroicsoulData& row = RowOf(args);
    picture.Set(row.picPath, row.picBigCardPos);
    glow->color = UiConfig::QualityColor(row.rarity).WithAlpha(0.6f);
    name.Set(Utility::GetLangValueByLine(row.name));
    name->color = UiConfig::QualityColor(row.rarity);
  }
};
REGISTER_VIEW(ServantLookPicPopView);

// What is told of a servant.
class ServantStoryPopView final : public View {
 public:
  Text title{*this, "title", Lang::Servant::Story};
  Button back{*this, "back", &ServantStoryPopView::HideView};
  PlacedPicture picture{*this, "picture"};
  Text story{*this, "story"};

  void BeginShow(const Args& args) override {
    if (args.empty()) return;
    picture.Set(RowOf(args).picPath, {});
    story.Set(Utility::GetLangValueByLine(RowOf(args).info));
  }
};
REGISTER_VIEW(ServantStoryPopView);

// What a hero becomes with a servant.
class ServantDetailView final : public View {
 public:
  Text title{*this, "title", Lang::Servant::TransformForm};
  Button close{*this, "close", &ServantDetailView::HideView};
  PanelOf<ServantPanel> servant{*this, "servant"};

  void BeginShow(const Args& args) override {
    const Screens::ServantDetailView opened = args;
    servant->Show(*opened.servant, {.type = ServantType::Morph});
  }
};
REGISTER_VIEW(ServantDetailView);

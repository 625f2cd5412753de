#include "ui/parts/help_view.h"

#include "config/tables/guideinfo.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "core/common/screens/explainguideview.h"
#include "core/common/screens/helppopview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"

void HelpView::BeginShow(const Args& args) {
  if (viewType() == Screens::HelpPopView::kType) {
    const Screens::HelpPopView opened = args;
    if (opened.text.empty()) return HideView();
    Explain(opened.text, opened.title.empty() ? Lang::HeroInfo::HelpTitle.Get() : opened.title);
  } else if (const Screens::ExplainGuideView opened = args;  // or GuideNewFeaturesView: they open with the same
             const auto row = GetConfigDic<GuideinfoData>().Find(opened.guide)) {
    Explain(Utility::GetLangValueByLine(row->info), Utility::GetLangValueByLine(row->name), row->icon);
  } else {
    return HideView();
  }
}

void HelpView::Explain(std::string_view what, std::string_view name, std::string_view sprite) {
  title.Set(name);
  text.Set(what);
  picture.Show(!sprite.empty());
  if (!sprite.empty()) picture.Set(GetApp().assets.LoadSprite(std::string(sprite)));
  constexpr float kAbove = 112, kBelow = 44, kSide = 48, kPicture = 330;
  const float above = kAbove + (sprite.empty() ? 0 : kPicture);
  text.GetObject().area = {{0, 0}, {1, 1}, {0.5f, 0.5f}, {0, (kBelow - above) / 2}, {-2 * kSide, -above - kBelow}};
}

struct HelpPopView final : HelpView {};
struct GuideNewFeaturesView final : HelpView {};
struct ExplainGuideView final : HelpView {};
REGISTER_VIEW(HelpPopView);
REGISTER_VIEW(GuideNewFeaturesView);
REGISTER_VIEW(ExplainGuideView);

// ---------------------------------------------------------------------------------------------------------------------

void HelpButton::Bind(Object& object) {
  Widget::Bind(object);
  object.GetOrAdd<ButtonWidget>().onClick = [text = text_, title = title_](const PointerEvent&) {
    OpenScreen(Screens::HelpPopView{.text = text.Get(), .title = title.Get()});
  };
}

Object& HelpButton::Build(Object& parent, std::string_view name) {
  Object& button = Kit::AddImage(parent, name, "buttonRound");
  button.area = Area::At({0, 1}, {28, -28}, {84, 84});
  button.Add<ButtonWidget>().pressedSprite = parent.GetApp().assets.LoadSprite("Ui|buttonRoundDown");
  Kit::AddDrawing(button, "Icon", "question", Area::At({0.5f, 0.5f}, {0, 4}, {52, 52}));
  return button;
}

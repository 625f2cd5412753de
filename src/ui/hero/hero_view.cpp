#include <algorithm>

#include "config/tables/hero.h"
#include "config/tables/mainroguetab.h"
#include "config/text_reference.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "player/user_info_manager.h"
#include "ui/hero/hero_page.h"
#include "ui/servant/servant_page.h"

// The hero and all that makes him strong, a tab each. Argument: the tab to begin with, else Property.
class HeroView final : public View<ViewType::HeroView> {
 public:
  Button back{*this, "back", &HeroView::Leave};
  Text heading{*this, "heading"};
  SideTabs tabs{*this, "tabs", &HeroView::OnTab};
  PanelOf<HeroPage> hero{*this, "Pages/hero"};
  PanelOf<ServantPage> servants{*this, "Pages/servants"};

  HeroView() {
    hasCard = false;
    moneyTopInfo_ = {{MonenyTopType::Coin}, {true}};
  }

  void OnCreate() override {
    AddRoom(*Find("Info"));
    ViewBase::OnCreate();
  }

  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    const HeroTabType first = args.empty() ? HeroTabType::Property : args[0].As<HeroTabType>();
    const auto chosen = std::ranges::find(kTabs, first);
    std::vector<std::string> names;
    std::vector<int> missing;
    for (int i = 0; i < kCount; ++i) {
      names.emplace_back(Utility::GetLangValueByLine(RowOf(kTabs[i])->nameTextPath));
      if (!PageOf(kTabs[i])) missing.push_back(i);
    }
    tabs->InitTabGroup(names, chosen == std::end(kTabs) ? 0 : static_cast<int>(chosen - kTabs), missing);
    for (int i = 0; i < kCount; ++i) {
      Tab& tab = *tabs->GetTab(i);
      tab.GetObject().name = std::to_string(RowOf(kTabs[i])->prefabPath);
      tab.SetIcon(GetApp().assets.LoadSprite(RowOf(kTabs[i])->normalIconPath));
    }
    LoadViewEnd();
  }

 private:
  static constexpr HeroTabType kTabs[] = {HeroTabType::Property, HeroTabType::Equip, HeroTabType::Talent,
                                          HeroTabType::Servant,  HeroTabType::Parts, HeroTabType::Rune};
  static constexpr int kCount = std::size(kTabs);

  static Ref<const MainroguetabData> RowOf(HeroTabType tab) {
    return ConfigUtility::GetMainroguetabData(static_cast<int>(tab));
  }

  FigurePage* PageOf(HeroTabType tab) const {
    if (tab == HeroTabType::Property || tab == HeroTabType::Equip) return &*hero;
    return tab == HeroTabType::Servant ? &*servants : nullptr;  // the others aren't there yet
  }

  void OnTab(int index) {
    const HeroTabType tab = kTabs[index];
    FigurePage* page = PageOf(tab);
    if (!page) return ScreenManager::Instance().ShowTip(Lang::Commontips(3).Get());
    const int own = UserInfoManager::Instance().playerInfo.selectAvatar()->tplId;
    heading.Set(Utility::GetLangValueByLine(tab == HeroTabType::Property ? ConfigUtility::GetHeroData(own)->nameTextPath
                                                                         : RowOf(tab)->nameTextPath));
    hero.Show(page == &*hero);
    servants.Show(page == &*servants);
    hero->showsBag = tab == HeroTabType::Equip;
    page->InitPage();
    page->SlideIn();
  }


  void Leave() {
    MessageManager::Instance().Dispatch(MsgType::HeroViewMsg::HeroViewExitMsg);
    HideView();
  }
};
REGISTER_VIEW(HeroView);

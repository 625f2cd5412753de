#include <algorithm>
#include <functional>
#include <map>

#include "base/messages/heroviewmsg.h"
#include "config/enums/guidelevelp.h"
#include "config/tables/hero.h"
#include "config/tables/mainroguetab.h"
#include "config/text_reference.h"
#include "config/texts/commontips.h"
#include "core/common/screens/heroview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "player/rules/functions.h"
#include "player/rules/servants.h"
#include "player/rules/skill_books.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/hero/hero_page.h"
#include "ui/hero/hero_tab.h"

namespace {
struct TabKind {
  HeroTabType type;
  GuideLevelP function{};  // that it waits for
  bool (*isMarked)() = nullptr;
};
constexpr TabKind kTabs[] = {
    {HeroTabType::Property, {}, [] { return Upgrades::Chips(true); }},
    {HeroTabType::Equip, {}, [] { return Upgrades::AnySlot() || Upgrades::BetterGear(); }},
    {HeroTabType::Talent, GuideLevelP::weaponTalent, &Upgrades::WeaponTalents},
    {HeroTabType::Servant, GuideLevelP::heroSoul,
     [] { return Servants::AtWeapon(1) || (IsFunctionOpen(GuideLevelP::heroSoul2) && Servants::AtWeapon(2)); }},
    {HeroTabType::Parts, GuideLevelP::weaponParts, [] { return Upgrades::WeaponParts(1) || Upgrades::WeaponParts(2); }},
    {HeroTabType::Rune, GuideLevelP::rune, &Upgrades::Runes}};

bool HasWork(HeroTabType type) {
  if (type == HeroTabType::Skill) return AnyBookGradeUp() || AnyBookLevelUp();
  const auto tab = std::ranges::find(kTabs, type, &TabKind::type);
  if (tab == std::end(kTabs) || (tab->function != GuideLevelP{} && !IsFunctionOpen(tab->function))) return false;
  return tab->isMarked && tab->isMarked();
}
}  // namespace

HeroHint FindHeroHint() {
  std::vector<const MainroguetabData*> rows;
  for (const MainroguetabData& row : GetConfigDic<MainroguetabData>()) rows.push_back(&row);
  std::ranges::stable_sort(rows, std::ranges::greater(), &MainroguetabData::priority);
  const auto row = std::ranges::find_if(rows, [](const auto* tab) { return HasWork(HeroTabType(tab->id)); });
  if (row == rows.end()) return {};
  return {HeroTabType((*row)->id), std::string(Utility::GetLangValueByLine((*row)->heroTabTipPath))};
}

// The hero and all that makes him strong, a tab each; see HeroTab. Argument: the tab to begin with, else Property. The
// skill books have a page, but no tab: a button of the first page leads there.
class HeroView final : public View {
 public:
  Button back{*this, "back", &HeroView::Leave};
  Text heading{*this, "heading"};
  SideTabs tabs{*this, "tabs", &HeroView::OnTab};
  Node pages{*this, "Pages"};
  PanelOf<HeroPage> hero{*this, "Pages/hero"};

  HeroView() {
    backdrop = Backdrop::Room;
    moneyTopInfo_ = {{MoneyType::Coin}, {false}};
  }

  void OnCreate() override {
    View::OnCreate();
    hero->onSkillBooks = [this] {
      tabs->SwitchToNone();
      ShowPage(HeroTabType::Skill);
    };
  }

  void BeginShow(const Args& args) override {
    const Screens::HeroView opened = args;
    hasSeenBag_ = false;
    shown_.clear();
    for (const TabKind& tab : kTabs) {
      if (tab.function == GuideLevelP{} || IsFunctionOpen(tab.function)) shown_.push_back(&tab);
    }
    std::vector<std::string> names;
    std::vector<int> missing;
    for (const TabKind* tab : shown_) {
      if (!HasPage(tab->type)) missing.push_back(static_cast<int>(names.size()));
      names.emplace_back(Utility::GetLangValueByLine(RowOf(tab->type)->nameTextPath));
    }
    const HeroTabType first = opened.tab;
    const auto chosen = std::ranges::find(shown_, first, &TabKind::type);
    const bool isThere = chosen != shown_.end() && HasPage(first);
    tabs->InitTabGroup(names, isThere ? static_cast<int>(chosen - shown_.begin()) : 0, missing);
    for (std::size_t i = 0; i < shown_.size(); ++i) {
      const auto row = RowOf(shown_[i]->type);
      Tab& tab = *tabs->GetTab(static_cast<int>(i));
      tab.GetObject().name = std::to_string(row->prefabPath);
      tab.SetIcon(GetApp().assets.LoadSprite(row->normalIconPath));
    }
    if (first == HeroTabType::Skill) hero->onSkillBooks();
  }

  void Renew() override {
    for (std::size_t i = 0; i < shown_.size(); ++i) {
      tabs->GetTab(static_cast<int>(i))->ShowRedPoint(shown_[i]->isMarked && shown_[i]->isMarked());
    }
  }

  // Who has looked into the bag knows what is new there.
  void HideView() override {
    View::HideView();
    if (hasSeenBag_) User().items.TakeOffNewSigns();
  }

 private:
  static Ref<const MainroguetabData> RowOf(HeroTabType tab) {
    return ConfigUtility::GetMainroguetabData(static_cast<int>(tab));
  }
  static bool HasPage(HeroTabType tab) { return tab == HeroTabType::Property || HeroTab::PageOf(tab); }

  Page& PageOf(HeroTabType tab) {
    if (tab == HeroTabType::Property) return *hero;
    Weak<Page>& page = joined_[tab];
    if (!page) {
      const ComponentClass& type = *HeroTab::PageOf(tab);
      Object& object = pages.GetObject().NewChild(type.name);
      object.area = Area::Fill();
      page = &static_cast<Page&>(object.Add(type));
    }
    return *page;
  }

  void OnTab(int index) {
    const HeroTabType tab = shown_[index]->type;
    if (!HasPage(tab)) return ScreenManager::Instance().ShowTip(Lang::CommonTips::NotAvailable.Get());
    ShowPage(tab);
  }

  void ShowPage(HeroTabType tab) {
    const int own = User().playerInfo.selectAvatar()->tplId;
    heading.Set(Utility::GetLangValueByLine(tab == HeroTabType::Property ? ConfigUtility::GetHeroData(own)->nameTextPath
                                                                         : RowOf(tab)->nameTextPath));
    Page& page = PageOf(tab);
    for (Object* other : pages.GetObject().Children()) other->SetActive(other == &page.GetObject());
    hasSeenBag_ |= tab == HeroTabType::Equip;
    page.InitPage();
    page.SlideIn();
  }

  void Leave() {
    Tell(HeroViewMsg::HeroViewExit());
    HideView();
  }

  std::vector<const TabKind*> shown_;
  std::map<HeroTabType, Weak<Page>> joined_;
  bool hasSeenBag_ = false;
};
REGISTER_VIEW(HeroView);

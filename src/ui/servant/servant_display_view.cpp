#include <algorithm>

#include "config/tables/heroicsoul.h"
#include "player/rules/servants.h"
#include "player/rules/sort_orders.h"
#include "ui/framework/page.h"
#include "ui/servant/servant_parts.h"

namespace {
Ref<const HeroicsoulData> RowOf(const ServantData& servant) { return ConfigUtility::GetHeroicsoulData(servant.tplId); }
bool IsMissing(const ServantData& servant) { return !Servants::Find(servant.tplId); }

constexpr auto kRarityOrder = OrderBy(&IsMissing, Down([](const ServantData& each) { return RowOf(each)->rarity; }),
                                      Down(&ServantData::starLevel), Down(&ServantData::tplId));
constexpr auto kStarOrder =
    OrderBy(&IsMissing, Down(&ServantData::starLevel),
            Down([](const ServantData& each) { return RowOf(each)->soulElementShow; }), Down(&ServantData::tplId));
}  // namespace

// All servants there are.
class ServantDisplayView final : public View<ViewType::ServantDisplayView> {
 public:
  Text heading{*this, "heading", Lang::Servant(27)};
  Button back{*this, "back", &ServantDisplayView::HideView};
  DropDown filter{*this, "filter"};
  Tabs sort{*this, "sort", &ServantDisplayView::OnSort};
  GridList<ServantCard> list{*this, "list", {286, 410}, 16};

  On changed{*this, MsgType::ServantViewMsg::RefreshServantPanel, &ServantDisplayView::Refresh};

  ServantDisplayView() { backdrop = Backdrop::Room; }

  void OnCreate() override {
    ViewBase::OnCreate();
    list.centred = true;
    filter->SetOptions(FinalSkillOptions());
    filter->onChange = [this](int option) { Filter(option); };
  }

  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    sort->InitTabGroup({Lang::Servant(1), Lang::Servant(10)}, kRarity);
    LoadViewEnd();
  }

 private:
  enum Sort { kRarity, kStar };

  void OnSort(int order) {
    all_.clear();
    for (const HeroicsoulData& row : GetConfigDic<HeroicsoulData>()) {
      if (row.isShow != 1) continue;
      const ServantData* own = Servants::Find(row.id);
      ServantData& listed = all_.emplace_back(own ? *own : ServantData());
      listed.tplId = row.id;
      listed.level = std::max(listed.level, 1u);
    }
    order == kStar ? std::ranges::stable_sort(all_, kStarOrder) : std::ranges::stable_sort(all_, kRarityOrder);
    filter->SetValueQuietly(0);
    Filter(0);
  }

  void Filter(int option) {
    shown_.clear();
    std::ranges::copy_if(all_, std::back_inserter(shown_),
                         [=](const auto& each) { return IsOfFinalSkill(each, option); });
    list.Show(static_cast<int>(shown_.size()), [this](ServantCard& card, int i) {
      ServantData& shown = shown_[static_cast<std::size_t>(i)];
      ServantData* own = Servants::Find(shown.tplId);
      card.Show(own ? *own : shown, own);
      card.mark.Show(own && Servants::CanStarUp(*own));
      card.onClick = [this, i] { Explain(shown_[static_cast<std::size_t>(i)]); };
    });
  }

  void Refresh() { list.Refresh(static_cast<int>(shown_.size())); }

  void Explain(ServantData& servant) {
    ServantData* own = Servants::Find(servant.tplId);
    OpenScreen(own ? ViewType::ServantInfoPopView : ViewType::ServantTipView, own ? own : &servant);
  }

  std::vector<ServantData> all_, shown_;  // as they were listed; those of the player are read anew
};
REGISTER_VIEW(ServantDisplayView);

#include <algorithm>

#include "config/tables/heroicsoul.h"
#include "config/texts/servant.h"
#include "core/common/screens/servantinfopopview.h"
#include "core/common/screens/servanttipview.h"
#include "player/rules/servants.h"
#include "player/rules/sort_orders.h"
#include "ui/parts/page.h"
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
class ServantDisplayView final : public View {
 public:
  Text heading{*this, "heading", Lang::Servant::Collection};
  Button back{*this, "back", &ServantDisplayView::HideView};
  FinalSkillFilter filter{*this, "filter"};
  Tabs sort{*this, "sort", &ServantDisplayView::OnSort};
  GridList<ServantCard> list{*this, "list", {286, 410}, 16};

  ServantDisplayView() { backdrop = Backdrop::Room; }

  void OnCreate() override {
    View::OnCreate();
    list.growth = 1.5f;
    filter->onChange = [this](int) { ShowOthers(); };
  }
  void BeginShow(const Args&) override { sort->InitTabGroup({Lang::Servant::Rarity, Lang::Servant::Stars}, kRarity); }
  void Renew() override;

 private:
  enum Sort { kRarity, kStar };

  void OnSort() {
    filter->SetValueQuietly(0);
    ShowOthers();
  }
  void ShowOthers() {
    list->ShowStart();
    RenewSoon();
  }
  static void Explain(const ServantData& servant) {
    ServantData* own = Servants::Find(servant.tplId);
    own ? OpenScreen(Screens::ServantInfoPopView{.servant = own})
        : OpenScreen(Screens::ServantTipView{.servant = &servant});
  }

  std::vector<ServantData> shown_;  // for the list's fill
};
REGISTER_VIEW(ServantDisplayView);

void ServantDisplayView::Renew() {
  shown_.clear();
  std::vector<int> ids;
  for (const HeroicsoulData& row : GetConfigDic<HeroicsoulData>()) {
    if (row.isShow != 1) continue;
    const ServantData* own = Servants::Find(row.id);
    ServantData& listed = shown_.emplace_back(own ? *own : ServantData());
    listed.tplId = row.id;
    listed.level = std::max(listed.level, 1u);
    ids.push_back(row.id);
  }
  filter.Offer(ids);
  std::erase_if(shown_, [this](const ServantData& each) { return !filter.Passes(each.tplId); });
  sort->Selected() == kStar ? std::ranges::stable_sort(shown_, kStarOrder)
                            : std::ranges::stable_sort(shown_, kRarityOrder);
  list.Renew(static_cast<int>(shown_.size()), [this](ServantCard& card, int i) {
    const ServantData& servant = shown_[i];
    const bool isOwned = !IsMissing(servant);
    card.Show(servant, ServantType::Shield, isOwned);
    card.mark.Show(isOwned && Servants::CanStarUp(servant));
    card.onClick = [servant] { Explain(servant); };
  });
}

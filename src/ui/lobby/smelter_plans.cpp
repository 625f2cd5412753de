#include "base/messages/buildingmsg.h"
#include "config/tables/idlesmelterplan.h"
#include "config/text_reference.h"
#include "config/texts/idlesmelterbuild.h"
#include "core/common/screens/smeleterplanview.h"
#include "net/commands/building.h"
#include "net/messages/building.pb.h"
#include "player/models/building_model.h"
#include "player/rules/buildings.h"
#include "ui/framework/popup.h"
#include "ui/parts/item_cells.h"

// What a smelter can make: how long it takes, what goes in and what comes out.
class SmeleterPlanItem final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture normalSign{*this, "normalSign", "Ui|card"};
  Picture checkSign{*this, "checkSign", "Ui|cardChosen"};
  Text name{*this, "name"};
  Text inUse{*this, "inUse", Lang::IdleSmelterBuild::PlanInUse};
  ItemCells cost{*this, "cost", {110, 110}, 10};
  ItemCells reward{*this, "reward", {110, 110}, 10};
  Text timeInfo{*this, "timeInfo"};
  Picture lock{*this, "lock", "Ui|lock"};
  Text lockInfo{*this, "lockInfo"};

  void InitItem(const IdlesmelterplanData& plan, bool isChecked);
};
REGISTER_COMPONENT(SmeleterPlanItem);

void SmeleterPlanItem::InitItem(const IdlesmelterplanData& plan, bool isChecked) {
  const int hall = OwnBuildings().GetBuildingLv(BuildingType::SmelterHall);
  const bool isLocked = hall < plan.buildLv;
  normalSign.Show(!isChecked);
  checkSign.Show(isChecked);
  inUse.Show(isChecked);
  lock.Show(isLocked);
  lockInfo.Show(isLocked);
  for (Widget* part : std::initializer_list<Widget*>{&name, &cost, &reward, &timeInfo}) part->Show(!isLocked);
  if (isLocked) return lockInfo.Set(Format(Lang::IdleSmelterBuild::UnlockAtHallLevel.Get(), plan.buildLv));
  name.Set(Utility::GetLangValueByLine(plan.name));
  cost.Widget::Show(!plan.exCost.empty());
  cost.ShowItems(plan.exCost);
  reward.ShowItems(plan.reward);
  const int time = plan.cdTime;
  timeInfo.Set(Format(Lang::IdleSmelterBuild::SlotCountdown.Get(), time / 3600, time % 3600 / 60, time % 60));
}

// The plans of a smelter. The one that is marked when the player leaves counts.
class SmeleterPlanView final : public View {
 public:
  Text title{*this, "title"};
  Text nameLabel{*this, "nameLabel", Lang::IdleSmelterBuild::PlanName};
  Text costLabel{*this, "costLabel", Lang::IdleSmelterBuild::PlanCost};
  Text rewardLabel{*this, "rewardLabel", Lang::IdleSmelterBuild::PlanReward};
  Text timeLabel{*this, "timeLabel", Lang::IdleSmelterBuild::PlanTime};
  RowList<SmeleterPlanItem> plans{*this, "plans", 156};
  Button back{*this, "back", &SmeleterPlanView::Leave};

  void OnCreate() override {
    View::OnCreate();
    LetBackKeyClose(*this);  // that counts, too
  }
  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  void Check(int plan) {
    checked_ = plan;
    RenewSoon();
  }
  void Leave();
  void OnChanged(const IdleSmelterChangePlanResponse& reply, const IdleSmelterChangePlanRequest& request);

  int smelter_ = 0, checked_ = 0;
};
REGISTER_VIEW(SmeleterPlanView);

void SmeleterPlanView::BeginShow(const Args& args) {
  const Screens::SmeleterPlanView opened = args;
  if (opened.smelter == 0) return;
  smelter_ = opened.smelter;
  title.Set(Format(Lang::IdleSmelterBuild::PlanTitle.Get(),
                   Utility::GetLangValueByLine(ConfigUtility::GetIdlesmelterData(smelter_)->name)));
  checked_ = Buildings::Smelter(smelter_) ? Buildings::Smelter(smelter_)->planTplId : 0;
}

void SmeleterPlanView::Renew() {
  std::vector<const IdlesmelterplanData*> rows;
  for (const IdlesmelterplanData& row : GetConfigDic<IdlesmelterplanData>()) {
    if (row.id >= 1) rows.push_back(&row);
  }
  plans.Renew(static_cast<int>(rows.size()), [this, rows](SmeleterPlanItem& item, int i) {
    const IdlesmelterplanData& row = *rows[i];
    item.InitItem(row, row.id == checked_);
    item.GetObject().GetOrAdd<ClickListener>().onClick = [this, &row, &item](const PointerEvent&) {
      if (!item.lock.Shown() && row.id != checked_) Check(row.id);
    };
  });
}

void SmeleterPlanView::Leave() {
  if (!Buildings::Smelter(smelter_) || Buildings::Smelter(smelter_)->planTplId == checked_) return HideView();
  IdleSmelterChangePlanRequest request;
  request.set_idleseltertplid(static_cast<std::uint32_t>(smelter_));
  request.set_planid(static_cast<std::uint32_t>(checked_));
  Send<IdleSmelterChangePlan>(std::move(request), &SmeleterPlanView::OnChanged);
}

void SmeleterPlanView::OnChanged(const IdleSmelterChangePlanResponse&, const IdleSmelterChangePlanRequest& request) {
  Buildings::Smelter(smelter_)->planTplId = static_cast<int>(request.planid());
  Tell(BuildingMsg::SmelterPlanChange());
  HideView();
}

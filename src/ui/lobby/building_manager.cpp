#include <vector>

#include "base/messages/buildingmsg.h"
#include "config/text_reference.h"
#include "config/texts/buildmanager.h"
#include "core/audio_mgr.h"
#include "core/common/screens/buildinglvupview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/building.h"
#include "net/messages/building.pb.h"
#include "player/models/building_model.h"
#include "player/rules/buildings.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/reward_light.h"

// A building with its name and level, and an arrow while it can be raised.
class BuildingModelItem final : public UiPart {
 public:
  Picture light{*this, "light", "Ui|glow"};
  Picture icon{*this, "icon"};
  Picture canLvUpSign{*this, "canLvUpSign", "Ui|better"};
  Picture plate{*this, "plate", "Ui|pill"};
  Text name{*this, "plate/name"};
  Text level{*this, "plate/level"};
  Text info{*this, "info"};

  void InitItem(const BuildmanagerData& building);
};
REGISTER_COMPONENT(BuildingModelItem);

void BuildingModelItem::InitItem(const BuildmanagerData& building) {
  icon.Set(GetApp().assets.LoadSprite(building.icon));
  name.Set(Utility::GetLangValueByLine(building.name));
  info.Set(Utility::GetLangValueByLine(building.info));
  level.Set(Format(Lang::BuildManager::BuildingLevel.Get(), Buildings::Level(building)));
  canLvUpSign.Show(Buildings::CanRaise(building));
}

// The plaza with the buildings that can be raised.
class BuildingManagerView final : public View {
 public:
  Picture ground{*this, "ground", "HallGround|ground"};
  Picture dusk{*this, "dusk", "HallGround|dusk"};
  Node map{*this, "map"};
  Button back{*this, "back", &BuildingManagerView::HideView};
  Text heading{*this, "heading", Lang::BuildManager::ManagerTitle};
  On raised{*this, &BuildingManagerView::OnRaised};

  BuildingManagerView() {
    backdrop = Backdrop::World;
    moneyTopInfo_ = {{MoneyType::Coin}, {false}};
  }
  void OnCreate() override;
  void Renew() override;

 private:
  void OnRaised(const BuildingMsg::BuildingLvUp& message);
  static void OnBuilding(const BuildmanagerData& building);

  struct Place {
    const BuildmanagerData* building;
    Weak<BuildingModelItem> item;
  };
  std::vector<Place> places_;
};
REGISTER_VIEW(BuildingManagerView);

void BuildingManagerView::OnCreate() {
  constexpr Vec2f kSize{360, 440};
  View::OnCreate();
  for (const BuildmanagerData& building : GetConfigDic<BuildmanagerData>()) {
    if (building.id < 1) continue;
    const auto [x, y] = CellFields<double, 2>(building.uiTrans);
    Object& object = map.GetObject().NewChild("building" + std::to_string(building.id));
    object.area = Area::At({0.5f, 0.5f}, {static_cast<float>(x), static_cast<float>(y)}, kSize);
    places_.push_back({&building, &object.Add<BuildingModelItem>()});
    object.Add<ClickListener>().onClick = [&building](const PointerEvent&) { OnBuilding(building); };
  }
}

void BuildingManagerView::Renew() {
  for (const Place& place : places_) place.item->InitItem(*place.building);
}

void BuildingManagerView::OnRaised(const BuildingMsg::BuildingLvUp& message) {
  for (const Place& place : places_) {
    if (place.building->id == message.building) PopIn(place.item->icon.GetObject());
  }
}

void BuildingManagerView::OnBuilding(const BuildmanagerData& building) {
  if (Buildings::Level(building) >= building.maxLevel) {
    return ScreenManager::Instance().ShowTip(Lang::BuildManager::LevelMax.Get());
  }
  OpenScreen(Screens::BuildingLvUpView{.building = &building});
}

// What the next level of a building brings, and what it asks for.
class BuildingLvUpView final : public View {
 public:
  Text title{*this, "title", Lang::BuildManager::LevelUpTitle};
  Button back{*this, "back", &BuildingLvUpView::HideView};
  PanelOf<BuildingModelItem> building{*this, "building"};
  Picture now{*this, "now", "Ui|inset"};
  Text nowName{*this, "now/name"};
  Text nowInfo{*this, "now/info"};
  Picture arrow{*this, "arrow", "Ui|better"};
  Picture next{*this, "next", "Ui|card"};
  Text nextName{*this, "next/name"};
  Text nextInfo{*this, "next/info"};
  ItemCells cost{*this, "cost"};
  Text condition{*this, "condition"};
  Button lvUp{*this, "lvUp", Lang::BuildManager::LevelUpButton, &BuildingLvUpView::OnClickLvUpBtn};

  void BeginShow(const Args& args) override {
    const Screens::BuildingLvUpView opened = args;
    if (opened.building) data_ = opened.building;
  }
  void Renew() override;

 private:
  void ShowCondition(const BuildlevelgroupData& step);
  void OnClickLvUpBtn();
  void OnRaised();

  Ref<const BuildmanagerData> data_;
};
REGISTER_VIEW(BuildingLvUpView);

namespace {
std::string WhatItGives(const BuildlevelgroupData& level) {
  std::string lines;
  for (const std::string_view line : TextList(level.lvUpInfo)) {
    if (!lines.empty()) lines += '\n';
    lines += Utility::GetLangValueByLine(line);
  }
  return lines;
}
}  // namespace

void BuildingLvUpView::Renew() {
  if (!data_) return;
  building->InitItem(*data_);
  const int level = Buildings::Level(*data_);
  const BuildlevelgroupData* step = LevelOf(*data_, level);
  const BuildlevelgroupData* reached = LevelOf(*data_, level + 1);
  const bool hasStep = step && reached;
  nowName.Set(Format(Lang::BuildManager::BuildingLevel.Get(), level));
  nowInfo.Set(step ? WhatItGives(*step) : "");
  for (Widget* part : std::initializer_list<Widget*>{&arrow, &next, &cost, &lvUp}) part->Show(hasStep);
  condition.Hide();
  if (!hasStep) return;
  nextName.Set(Format(Lang::BuildManager::BuildingLevel.Get(), level + 1));
  nextInfo.Set(WhatItGives(*reached));
  cost.ShowPrice(step->cost);
  ShowCondition(*step);
}

// The items speak for themselves.
void BuildingLvUpView::ShowCondition(const BuildlevelgroupData& step) {
  if (!Buildings::HasRunFor(step)) {
    const MainLine run = MainLinePosition(step.buildMainStage);
    condition.Set(Format(Lang::BuildManager::NeedExpedition.Get(), run.grade, run.stage));
  } else if (!Buildings::HasBuildingFor(step)) {
    const auto [other, level] = CellFields<int, 2>(step.buildCondition);
    condition.Set(Format(Lang::BuildManager::NeedBuildingLevel.Get(), level,
                         Utility::GetLangValueByLine(ConfigUtility::GetBuildmanagerData(other)->name)));
  } else {
    return;
  }
  condition.Show();
}

void BuildingLvUpView::OnClickLvUpBtn() {
  if (!Buildings::CanRaise(*data_)) return ScreenManager::Instance().ShowTip(Lang::BuildManager::LevelUpNotReady.Get());
  BuildLevelUpRequest request;
  request.set_tplid(static_cast<std::uint32_t>(data_->id));
  Send<BuildLevelUp>(std::move(request), &BuildingLvUpView::OnRaised);
}

void BuildingLvUpView::OnRaised() {
  const int level = Buildings::Level(*data_) + 1;
  OwnBuildings().UpdateBuildingLv(static_cast<BuildingType>(data_->id), level);
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
  PopIn(building->icon.GetObject());
  if (level >= data_->maxLevel) HideView();
  Tell(BuildingMsg::BuildingLvUp{.building = data_->id});
}

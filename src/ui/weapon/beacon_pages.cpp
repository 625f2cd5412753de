#include <algorithm>

#include "base/messages/beaconviewmsg.h"
#include "config/rules/beacons.h"
#include "config/text_reference.h"
#include "config/texts/randombeacon.h"
#include "core/common/numbers.h"
#include "core/common/screens/beaconinfoview.h"
#include "core/common/screens/beaconmanagerview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "player/rules/beacons.h"
#include "player/user_info_manager.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/rewards/rewards.h"
#include "ui/weapon/beacon_view.h"

REGISTER_COMPONENT(BeaconLookPanel);
REGISTER_COMPONENT(BeaconSynthesisPanel);
REGISTER_COMPONENT(BeaconResetTextCell);
REGISTER_COMPONENT(BeaconResetPanel);

namespace {
void OpenManager(Item& beacon, bool isLoose) {
  OpenScreen(Screens::BeaconManagerView{.beacon = &beacon, .way = isLoose ? 1 : 2});
}
void ShowOnStage(PageStage& stage, const Item* beacon) {
  stage.SetFigure(beacon ? std::string_view(beacon->tplConfig->iconPath) : "ItemIcon|beaconForest", {360, 360});
}
}  // namespace

void ShowBeaconPrice(Picture& icon, Text& text, const ItemCount& price) {
  icon.Set(icon->GetApp().assets.LoadSprite(ConfigUtility::GetItemData(price.item)->iconPath));
  const LangText form = User().items.Has(price) ? Lang::RandomBeacon::Count : Lang::RandomBeacon::CountMissing;
  text.Set(Format(form.Get(),
                  Utility::DigitalConversion(static_cast<std::int64_t>(User().items.GetItemNum(price.item))),
                  Utility::PriceConversion(price.count)));
}

// ----- Look -----

void BeaconLookPanel::InitPage() {
  looked_ = 0;
  ShowOnStage(*stage, nullptr);
}

void BeaconLookPanel::Touch(Item& beacon) {
  looked_ = beacon.dataId;
  ShowOnStage(*stage, &beacon);
  onChange();
  OpenScreen(Screens::BeaconInfoView{.beacon = &beacon});
}

void BeaconLookPanel::Unmark() {
  looked_ = 0;
  if (GetObject().Active()) onChange();
}

// ----- Synthesis -----

void BeaconSynthesisPanel::OnCreate() {
  UiPart::OnCreate();
  for (int i = 0; i < kSlots; ++i) {
    Kit::AddDrawing(frames.GetObject(), "frame", "cell0", {});
    AddPropsItem(materials.GetObject()).onClickItem = [](Item& beacon) { OpenManager(beacon, false); };
  }
  main->onClickItem = [](Item& beacon) { OpenManager(beacon, false); };
}

void BeaconSynthesisPanel::InitPage() {
  main_ = nullptr;
  materials_.clear();
  RenewSoon();
}

bool BeaconSynthesisPanel::Offers(const Item& beacon) const {
  if (!beacon.beaconTplConfig || !CanMergeBeacon(*beacon.tplConfig)) return false;
  if (!main_) return true;
  return &beacon != main_.get() &&
         IsBeaconMaterial(*main_->tplConfig, MaterialsOf(*main_->beaconTplConfig), *beacon.tplConfig);
}

bool BeaconSynthesisPanel::IsMarked(const Item& beacon) const {
  return std::ranges::any_of(materials_, [&](const Weak<Item>& material) { return material.get() == &beacon; });
}

void BeaconSynthesisPanel::Touch(Item& beacon) {
  if (!IsMarked(beacon)) OpenManager(beacon, true);
}

void BeaconSynthesisPanel::Renew() {
  constexpr int kInLine = 3;
  constexpr float kStep = 164, kSize = 146;
  const auto count = static_cast<int>(std::min<std::size_t>(materials_.size(), kSlots));
  for (int i = 0; i < kSlots; ++i) {
    const auto place = static_cast<std::size_t>(i);
    const int line = i / kInLine, last = std::min(kInLine, count - line * kInLine) - 1;
    const Vec2f middle{static_cast<float>(i % kInLine) - static_cast<float>(last) / 2, static_cast<float>(-line)};
    const Area area = Area::At({0.5f, 1}, middle * kStep, {kSize, kSize});
    Object &frame = *frames.GetObject().Children()[place], &cell = *materials.GetObject().Children()[place];
    frame.area = cell.area = area;
    frame.SetActive(i < count);
    cell.SetActive(i < count && materials_[place]);
    if (i < count && materials_[place]) cell.Get<PropsItem>()->SetData({.item = materials_[place]});
  }
  main.Show(bool(main_));
  if (main_) main.Set(*main_);
  const bool isEmpty = std::ranges::none_of(materials_, [](const Weak<Item>& material) { return bool(material); });
  hint.Show(isEmpty);
  costIcon.Show(bool(main_));
  cost.Show(bool(main_));
  if (main_) ShowBeaconPrice(costIcon, cost, SingleItem(main_->beaconTplConfig->mergeCost));
  const bool isFull =
      main_ && std::ranges::all_of(materials_, [](const Weak<Item>& material) { return bool(material); });
  Kit::SetLook(*merge, isFull && CanPay() ? Kit::Look::Accent : Kit::Look::Normal);
}

void BeaconSynthesisPanel::Select(const BeaconViewMsg::SelectBeacon& message) {
  Item& beacon = *message.beacon;
  if (!main_) {
    main_ = &beacon;
    materials_.assign(static_cast<std::size_t>(std::clamp(MaterialsOf(*beacon.beaconTplConfig).count, 0, kSlots)), {});
  } else {
    const auto free = std::ranges::find_if(materials_, [](const Weak<Item>& material) { return !material; });
    if (free == materials_.end()) return ScreenManager::Instance().ShowTip(Lang::RandomBeacon::SlotsFilled.Get());
    *free = &beacon;
  }
  RenewSoon();
  onChange();
}

void BeaconSynthesisPanel::TakeOff(const BeaconViewMsg::TakeoffBeacon& message) {
  const Item* const beacon = message.beacon.get();
  if (main_.get() == beacon) {
    InitPage();
  } else {
    for (Weak<Item>& material : materials_) {
      if (material.get() == beacon) material = nullptr;
    }
    RenewSoon();
  }
  onChange();
}

bool BeaconSynthesisPanel::CanPay() const {
  return main_ && User().items.Has(SingleItem(main_->beaconTplConfig->mergeCost));
}

void BeaconSynthesisPanel::Merge() {
  const bool isFull = std::ranges::all_of(materials_, [](const Weak<Item>& material) { return bool(material); });
  if (Refuses({{!main_, Lang::RandomBeacon::NeedsMain},
               {!isFull, Lang::RandomBeacon::NeedsMaterials},
               {!CanPay(), Lang::RandomBeacon::NotEnoughToMerge}})) {
    return;
  }
  BeaconMergeRequest request;
  request.set_mainbeaconid(main_->dataId);
  for (const Weak<Item>& material : materials_) request.add_costbeaconidlist(material->dataId);
  Send<BeaconMerge>(std::move(request), &BeaconSynthesisPanel::OnMerged);
}

void BeaconSynthesisPanel::OnMerged(const BeaconMergeResponse& reply) {
  RewardItems made;
  for (const Messages::Beacon& beacon : reply.newbeaconlist()) made.items.emplace_back(beacon);
  ShowRewardList(made, Lang::RandomBeacon::Merged.Get());
  InitPage();
  onChange();
}

// ----- Reset -----

void BeaconResetPanel::Choose(Item* beacon) {
  beacon_ = beacon;
  Decide();
}

void BeaconResetPanel::Touch(Item& beacon) {
  if (IsMarked(beacon)) return;
  Choose(&beacon);
  onChange();
}

ItemCount BeaconResetPanel::Price() const {
  return {Int(Arg(RandomBeaconArg::kResetItem)),
          static_cast<std::int64_t>(RerollPrice(*beacon_->beaconTplConfig, beacon_->shuffleCount))};
}

void BeaconResetPanel::Renew() {
  const bool isDrawn = beacon_ && !drawn_.empty();
  ShowOnStage(*stage, beacon_.get());
  hint.Show(!beacon_);
  for (Widget* part : std::initializer_list<Widget*>{&cell, &featuresLabel, &features, &left})
    part->Show(bool(beacon_));
  for (Widget* part : std::initializer_list<Widget*>{&costIcon, &cost}) part->Show(beacon_ && !isDrawn);
  reset.Show(!isDrawn);
  cancel.Show(isDrawn);
  save.Show(isDrawn);
  if (!beacon_) return;
  ShowBeaconPrice(costIcon, cost, Price());
  cell.Set(*beacon_);
  left.Set(Format(Lang::RandomBeacon::RerollsLeft.Get(), std::int64_t{RerollLimit(beacon_->tplConfig->quality)} -
                                                             static_cast<std::int64_t>(beacon_->shuffleCount)));
  BeaconFeatures shown = FeaturesOf(beacon_->baseFixTplIds);
  const std::size_t fixed = shown.size();
  std::ranges::copy(FeaturesOf(isDrawn ? drawn_ : beacon_->randomFixTplIds), std::back_inserter(shown));
  features.Renew(static_cast<int>(shown.size()), [shown, fixed, isDrawn](BeaconResetTextCell& line, int i) {
    const auto place = static_cast<std::size_t>(i);
    line.text.Set(FeatureText(*shown[place]));
    line.text->color = place >= fixed && isDrawn ? Kit::kAccent : Kit::kBright;
    line.lock.Show(place < fixed);
  });
}

void BeaconResetPanel::Reset() {
  if (!beacon_) return ScreenManager::Instance().ShowTip(Lang::RandomBeacon::ChooseFirst.Get());
  const bool isUsedUp = std::int64_t{beacon_->shuffleCount} >= RerollLimit(beacon_->tplConfig->quality);
  if (Refuses({{!User().items.Has(Price()), Lang::RandomBeacon::NotEnoughToReroll},
               {isUsedUp, Lang::RandomBeacon::NoRerollsLeft}}))
    return;
  BeaconShuffleRequest request;
  request.set_id(beacon_->dataId);
  Send<BeaconShuffle>(std::move(request), &BeaconResetPanel::OnReset);
}

void BeaconResetPanel::OnReset(const BeaconShuffleResponse& reply) {
  drawn_.assign(reply.randomattr().begin(), reply.randomattr().end());
}

void BeaconResetPanel::Save() {
  if (!beacon_) return Decide();
  BeaconSaveShuffleRequest request;
  request.set_id(beacon_->dataId);
  Send<BeaconSaveShuffle>(std::move(request), &BeaconResetPanel::Decide);
}

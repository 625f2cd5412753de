#include <algorithm>

#include "config/text_reference.h"
#include "config/texts/picture.h"
#include "config/texts/servant.h"
#include "core/common/screens/servantinfopopview.h"
#include "core/common/screens/servantselectview.h"
#include "core/screen_manager.h"
#include "net/commands/servant.h"
#include "net/messages/servant.pb.h"
#include "player/rules/servants.h"
#include "player/user_info_manager.h"
#include "ui/parts/red_point.h"
#include "ui/servant/servant_panel.h"
#include "ui/servant/servant_parts.h"

// Chooses the servant for a slot of a weapon. Arguments: its use there, the weapon 1 or 2, and the slot from 1.
class ServantSelectView final : public View {
 public:
  Text title{*this, "title", Lang::Servant::Choose};
  Button back{*this, "back", &ServantSelectView::HideView};
  FinalSkillFilter filter{*this, "filter"};
  GridList<ServantCard> list{*this, "list", {172, 240}, 14};
  PanelOf<ServantPanel> servant{*this, "servant"};
  Button improve{*this, "improve", Lang::Servant::Improve, &ServantSelectView::Improve};
  RedPoint improveMark{*this, "improve/mark", [this] { return Chosen() && Servants::CanLevelOrGradeUp(*Chosen()); }};
  Button takeOff{*this, "takeOff", Lang::Servant::Remove, &ServantSelectView::TakeOff};
  Button wear{*this, "wear", Lang::Servant::Assign, &ServantSelectView::Wear};

  void OnCreate() override {
    View::OnCreate();
    filter->onChange = [this](int) {
      list->ShowStart();
      RenewSoon();
    };
  }
  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  ServantData* Chosen() const { return Servants::Find(chosen_); }
  const ServantData* Worn() const;

  void ListCandidates();
  void ShowChosen();
  void Improve();

  void Wear();
  void OnWorn();
  void TakeOff();
  void OnTakenOff();
  void Forget(int tplId);

  ServantType type_{};
  int weaponPos_ = 1, slot_ = 1, chosen_ = 0;
  std::vector<int> listed_;
};
REGISTER_VIEW(ServantSelectView);

const ServantData* ServantSelectView::Worn() const {
  if (type_ == ServantType::Shield) return Servants::InSlot(weaponPos_, slot_);
  const std::vector<const ServantData*> morphs = Servants::WornAt(weaponPos_, type_);
  return morphs.empty() ? nullptr : morphs.front();
}

void ServantSelectView::BeginShow(const Args& args) {
  const Screens::ServantSelectView opened = args;
  type_ = opened.type;
  weaponPos_ = opened.weapon;
  slot_ = opened.slot;
  chosen_ = 0;
  filter->SetValueQuietly(0);
}

void ServantSelectView::Renew() {
  const std::vector<int> before = listed_;
  ListCandidates();
  if (listed_.empty()) return HideViewSoon();
  chosen_ = ChosenOrNeighbour(chosen_, before, listed_);
  list.Renew(static_cast<int>(listed_.size()), [this](ServantCard& card, int i) {
    const int tplId = listed_[i];
    const ServantData& each = *Servants::Find(tplId);
    card.Show(each, type_);
    const bool isOfShield = type_ == ServantType::Shield;
    const auto fault = isOfShield ? Servants::FaultAt(weaponPos_, slot_, *ConfigUtility::GetHeroicsoulData(tplId))
                                  : Servants::Fault::None;
    if (fault == Servants::Fault::Element) card.Stamp(Lang::Picture::ServantElementFail.Get());
    card.chosen.Show(tplId == chosen_);
    card.mark.Show(!each.servantWearDatas.empty() && Servants::CanLevelOrGradeUp(each));
    card.onClick = [this, tplId] {
      chosen_ = tplId;
      RenewSoon();
    };
  });
  ShowChosen();
}

// The chosen one stays in sight, whatever its final skill.
void ServantSelectView::ListCandidates() {
  listed_.clear();
  for (const ServantData* each : Servants::Candidates(weaponPos_, type_, Worn())) listed_.push_back(each->tplId);
  filter.Offer(listed_);
  std::erase_if(listed_, [this](int each) { return each != chosen_ && !filter.Passes(each); });
}

void ServantSelectView::ShowChosen() {
  ServantUse use{.type = type_, .comparesSkills = true};
  const ItemData* weapon = Servants::WeaponAt(weaponPos_);
  if (type_ == ServantType::Shield) use.weaponElement = weapon ? weapon->weaponElement : 0;
  servant->Show(*Chosen(), use);
  const bool isWorn = Worn() == Chosen();
  takeOff.Show(isWorn);
  wear.Show(!isWorn);
  improveMark.Check();
}

void ServantSelectView::Improve() { OpenScreen(Screens::ServantInfoPopView{.servant = Chosen()}); }

void ServantSelectView::Wear() {
  const bool fits = type_ == ServantType::Morph || Servants::CanCarry(weaponPos_, *Chosen(), Worn());
  if (!fits) return ScreenManager::Instance().ShowTip(Lang::Servant::LoadExceeded.Get());
  ServantWearRequest request;
  request.set_tplid(static_cast<std::uint32_t>(chosen_));
  request.set_heroid(static_cast<std::uint32_t>(User().playerInfo.selectAvatar()->tplId));
  request.set_equippos(static_cast<std::uint32_t>(weaponPos_));
  request.set_usetype(static_cast<std::uint32_t>(type_));
  request.set_index(static_cast<std::uint32_t>(slot_));
  Send<ServantWear>(std::move(request), &ServantSelectView::OnWorn);
}

// No update tells of a servant that the player had before.
void ServantSelectView::OnWorn() {
  if (const ServantData* before = Worn()) Forget(before->tplId);
  const int hero = User().playerInfo.selectAvatar()->tplId;
  if (ServantData* now = Chosen()) {
    now->servantWearDatas.push_back(
        {hero, static_cast<EquipPos>(weaponPos_), type_, static_cast<std::uint32_t>(slot_)});
  }
  HideView();
  TellServantChange(ServantAction::Wear, type_, slot_ - 1);
}

void ServantSelectView::TakeOff() {
  ServantTakeOffRequest request;
  request.set_tplid(static_cast<std::uint32_t>(chosen_));
  request.set_usetype(static_cast<std::uint32_t>(type_));
  Send<ServantTakeOff>(std::move(request), &ServantSelectView::OnTakenOff);
}

void ServantSelectView::OnTakenOff() {
  Forget(chosen_);
  HideView();
  TellServantChange(ServantAction::Takeoff);
}

void ServantSelectView::Forget(int tplId) {
  if (ServantData* worn = Servants::Find(tplId)) {
    std::erase_if(worn->servantWearDatas, [this](const ServantWearData& use) { return use.type == type_; });
  }
}

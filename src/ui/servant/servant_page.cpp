#include <algorithm>
#include <array>
#include <cmath>

#include "base/messages/servantviewmsg.h"
#include "config/arguments.h"
#include "config/enums/guidelevelp.h"
#include "config/rules/servant_rows.h"
#include "config/tables/mainroguebuffguide.h"
#include "config/tables/otherbuffbasic.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/picture.h"
#include "config/texts/servant.h"
#include "core/audio_mgr.h"
#include "core/common/screens/servantdisplayview.h"
#include "core/common/screens/servantfinalskillinfoview.h"
#include "core/common/screens/servantonekeyassemblyview.h"
#include "core/common/screens/servantselectview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/servant.h"
#include "net/messages/servant.pb.h"
#include "player/battle_player.h"
#include "player/rules/fight_value.h"
#include "player/rules/functions.h"
#include "player/rules/servants.h"
#include "player/user_info_manager.h"
#include "ui/hero/equip_slots.h"
#include "ui/hero/hero_tab.h"
#include "ui/parts/hero_model.h"
#include "ui/parts/page.h"
#include "ui/parts/red_point.h"
#include "ui/parts/value_text.h"
#include "ui/rewards/reward_light.h"
#include "ui/servant/servant_panel.h"
#include "ui/servant/servant_parts.h"

namespace {
constexpr int kSlots = 4;

AvatarData& Hero() { return *User().playerInfo.selectAvatar(); }
}  // namespace

// A place for a servant at a weapon: taken, free, or still locked.
class ServantSlot final : public UiPart {
 public:
  Picture empty{*this, "empty", "Page|slot"};
  Picture add{*this, "add", "Ui|plus"};
  Picture lock{*this, "lock", "Ui|lock"};
  Text opens{*this, "opens"};
  PanelOf<ServantCard> card{*this, "card"};
  Picture mark{*this, "mark", "Ui|dot"};

  std::function<void()> onClick;

  void Show(const ServantData* servant, ServantType use, int lockedUntil, bool canBeFilled);
  bool IsLocked() const { return lock.Shown(); }

  void OnCreate() override {
    UiPart::OnCreate();
    GetObject().Add<ClickListener>().onClick = [this](const PointerEvent&) { onClick(); };
    card->onClick = [this] { onClick(); };
  }
  void OnFrame() override {  // it asks to be filled
    const float size = isWaiting_ ? 1 + 0.12f * static_cast<float>(std::sin(GetApp().clock.time * 5)) : 1;
    add.GetObject().scale = {size, size, 1};
  }

 private:
  bool isWaiting_ = false;
};
REGISTER_COMPONENT(ServantSlot);

void ServantSlot::Show(const ServantData* servant, ServantType use, int lockedUntil, bool canBeFilled) {
  const bool isLocked = lockedUntil > 0;
  isWaiting_ = !servant && !isLocked && canBeFilled;
  card.Show(servant != nullptr);
  if (servant) card->Show(*servant, use);
  add.Show(!servant && !isLocked);
  add->color = Color::Hex(0xffffff, isWaiting_ ? 1 : 0.4f);
  lock.Show(!servant && isLocked);
  opens.Set(!servant && isLocked ? Format(Lang::Servant::GuardianLevel.Get(), lockedUntil) : "");
  mark.Hide();
}

// The servants at the weapons of the hero in use: four for the shield, and one that the hero turns into.
class ServantPage final : public FigurePage {
 public:
  PanelOf<ServantSlot> slot1{*this, "Stage/slot1"};
  PanelOf<ServantSlot> slot2{*this, "Stage/slot2"};
  PanelOf<ServantSlot> slot3{*this, "Stage/slot3"};
  PanelOf<ServantSlot> slot4{*this, "Stage/slot4"};
  Text powerName{*this, "Stage/powerName", Lang::HeroInfo::ServantScore};
  ValueText power{*this, "Stage/power"};
  Button raise{*this, "Stage/raise", Lang::Servant::QuickLevelUp, &ServantPage::RaiseAll};

  Tabs weapons{*this, "Side/weapons", &ServantPage::OnWeapon};
  Picture weapon{*this, "Side/weapon"};
  Text loadName{*this, "Side/loadName", Lang::Servant::Load};
  Text load{*this, "Side/load"};
  Text attack{*this, "Side/attack"};
  Text morphTitle{*this, "Side/morphTitle", Lang::Servant::TransformServant};
  PanelOf<ServantSlot> morph{*this, "Side/morph"};
  Text morphName{*this, "Side/morphName"};
  Text morphInfo{*this, "Side/morphInfo"};
  Text skillTitle{*this, "Side/skillTitle", Lang::Servant::FinalSkillTitle};
  Picture skillCard{*this, "Side/skillCard", "Ui|card"};
  Picture skillIcon{*this, "Side/skillIcon"};
  Picture skillLock{*this, "Side/skillLock", "Ui|lock"};
  Text skillName{*this, "Side/skillName"};
  Button assemble{*this, "Side/assemble", Lang::Servant::QuickSetup, &ServantPage::OpenAssembly};
  Button collection{*this, "Side/collection", Lang::Servant::Collection, &ServantPage::OpenCollection};
  RedPoint starMark{*this, "Side/collection/mark", &Servants::AnyCanStarUp};

  On changed{*this, &ServantPage::OnChanged};

  void OnCreate() override;
  void InitPage() override;
  void Renew() override;

 private:
  static std::int64_t Power() { return FightValueOf(BattlePlayerOf(Hero())).servants; }
  ServantSlot& Slot(int slot) const { return **std::array{&slot1, &slot2, &slot3, &slot4}[slot - 1]; }

  void OnWeapon(int tab) {
    weaponPos_ = tab + 1;
    RenewSoon();
  }
  void ShowSlots();
  void ShowMorph();
  void ShowFinalSkill();
  void OnChanged(const ServantViewMsg::RefreshServantPanel& message);

  void Choose(ServantType type, int slot);
  void RaiseAll();
  void OnRaised(const WeaponServantsLevelUpResponse& reply);
  void OpenCollection() { OpenScreen(Screens::ServantDisplayView()); }
  void OpenAssembly() { OpenScreen(Screens::ServantOnekeyAssemblyView{.weapon = weaponPos_}); }

  Weak<HeroModel> model_;
  int weaponPos_ = 1;
};
REGISTER_COMPONENT(ServantPage);
static const HeroTab servants(HeroTabType::Servant, &ClassOf<ServantPage>);

void ServantPage::OnCreate() {
  FigurePage::OnCreate();
  model_ = &stage->Figure().NewChild("Hero").Add<HeroModel>();
  for (int slot = 1; slot <= kSlots; ++slot) {
    Slot(slot).onClick = [this, slot] { Choose(ServantType::Shield, slot); };
  }
  morph->onClick = [this] { Choose(ServantType::Morph, 1); };
  skillCard.GetObject().Add<ClickListener>().onClick = [this](const PointerEvent&) {
    if (!IsFunctionOpen(GuideLevelP::soulFinalSkill)) return;
    OpenScreen(Screens::ServantFinalSkillInfoView{.weapon = weaponPos_});
  };
}

void ServantPage::InitPage() {
  power.SetValue(Power());
  std::vector<std::string> names{Lang::Servant::MainWeapon};
  if (IsFunctionOpen(GuideLevelP::heroSoul2)) names.emplace_back(Lang::Servant::SecondWeapon);
  weapons->InitTabGroup(names, 0);
  for (int tab = 0; Tab* each = weapons->GetTab(tab); ++tab) each->GetObject().area.size = {246, 62};
}

void ServantPage::Renew() {
  power.CountTo(Power());
  for (int tab = 0; Tab* each = weapons->GetTab(tab); ++tab) each->ShowRedPoint(Servants::AtWeapon(tab + 1));
  model_->Show(Hero());
  model_->ShowSeries(BattlePlayerOf(Hero()).servantDatas);
  const ItemData* row = Servants::WeaponAt(weaponPos_);
  weapon.Show(row != nullptr);
  if (row) weapon.Set(GetApp().assets.LoadSprite(PictureOfWeapon(*row)));

  const std::vector<const ServantData*> shield = Servants::WornAt(weaponPos_, ServantType::Shield);
  const int most = Int(Arg(HeroicSoulArg::kWeaponSoulApCost));
  load.Set(Format(Lang::Servant::Count.Get(), most - Servants::FreeCost(weaponPos_), most));
  attack.Set(Format(Lang::Servant::TotalAttack.Get(), Servants::AttackAt(weaponPos_)));
  raise.Show(std::ranges::any_of(shield, [](const ServantData* servant) { return Servants::CanLevelUp(*servant); }));
  ShowSlots();
  ShowMorph();
  ShowFinalSkill();
}

void ServantPage::ShowSlots() {
  const auto& own = User().playerInfo.ownServantList;
  const int guardian = User().guardianData.guardianLevel;
  const bool hasFree =
      std::ranges::any_of(own, [](const auto& each) { return !Servants::IsWorn(each, ServantType::Shield); });
  const bool fits =
      std::ranges::any_of(own, [this](const auto& each) { return Servants::FitsShield(each, weaponPos_); });
  bool isFirst = true;  // of the empty ones, which alone is marked
  for (int number = 1; number <= kSlots; ++number) {
    const ServantData* servant = Servants::InSlot(weaponPos_, number);
    const int level = ServantRows::ShieldSlotLevel(weaponPos_, number);
    ServantSlot& slot = Slot(number);
    slot.Show(servant, ServantType::Shield, guardian < level ? level : 0, hasFree);
    slot.mark.Show(servant ? Servants::CanLevelOrGradeUp(*servant) : isFirst && fits && !slot.IsLocked());
    if (!servant) {
      isFirst = false;
      continue;
    }
    const Servants::Fault fault =
        Servants::FaultAt(weaponPos_, number, *ConfigUtility::GetHeroicsoulData(servant->tplId));
    if (fault == Servants::Fault::SlotIdle) slot.card->Stamp(Lang::Picture::ServantUnavailable.Get());
    if (fault == Servants::Fault::Element) slot.card->Stamp(Lang::Picture::ServantElementFail.Get());
  }
}

void ServantPage::ShowMorph() {
  const std::vector<const ServantData*> worn = Servants::WornAt(weaponPos_, ServantType::Morph);
  const bool canMorph = std::ranges::any_of(User().playerInfo.ownServantList, &Servants::CanMorph);
  morph->Show(worn.empty() ? nullptr : worn.front(), ServantType::Morph, 0, canMorph);
  morph->mark.Show(worn.empty() ? canMorph : Servants::CanLevelOrGradeUp(*worn.front()));
  const SpellData* skill = worn.empty() ? nullptr : SkillOf(*worn.front(), ServantSkill::Shape);
  morphName.Set(skill ? Utility::GetLangValueByLine(skill->nameTextPath) : std::string_view());
  morphInfo.Set(skill ? Utility::GetLangValueByLine(skill->infoTextPath) : Lang::Servant::TapToAdd.Get());
}

void ServantPage::ShowFinalSkill() {
  const bool isOpen = IsFunctionOpen(GuideLevelP::soulFinalSkill);
  const MainroguebuffguideData* skill = isOpen ? Servants::FinalSkill(weaponPos_) : nullptr;
  const auto buff = skill ? ConfigUtility::GetOtherbuffbasicData(skill->seriesBuff) : nullptr;
  skillIcon.Show(bool(buff));
  skillLock.Show(!buff);
  if (buff) skillIcon.Set(GetApp().assets.LoadSprite(buff->icon));
  skillName.Set(buff     ? std::string(Utility::GetLangValueByLine(buff->name))
                : isOpen ? std::string(Lang::Servant::NoFinalSkill)
                         : LockText(GuideLevelP::soulFinalSkill));
  skillName->color = buff ? Kit::kAccent : Kit::kQuiet;
  assemble.Show(IsFunctionOpen(GuideLevelP::oneSoulWear));
}

void ServantPage::OnChanged(const ServantViewMsg::RefreshServantPanel& message) {
  const auto action = message.action;
  if (action == ServantAction::OneKeyAssembly) stage->Hop();
  if (action != ServantAction::Wear) return;
  const bool isMorph = message.type == ServantType::Morph;
  if (!isMorph && (message.slot < 0 || message.slot >= kSlots)) return;  // scripts say it, too
  PopIn((isMorph ? *morph : Slot(message.slot + 1)).GetObject());
  stage->Hop();
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
}

void ServantPage::Choose(ServantType type, int slot) {
  const bool isShield = type == ServantType::Shield;
  if (isShield && Slot(slot).IsLocked()) return ScreenManager::Instance().ShowTip(Lang::Servant::SlotLocked.Get());
  const std::vector<const ServantData*> morphs = Servants::WornAt(weaponPos_, ServantType::Morph);
  const ServantData* worn = isShield ? Servants::InSlot(weaponPos_, slot) : morphs.empty() ? nullptr : morphs.front();
  if (Servants::Candidates(weaponPos_, type, worn).empty()) {
    return ScreenManager::Instance().ShowTip(
        (isShield ? Lang::Servant::NoneFree : Lang::Servant::NoneCanTransform).Get());
  }
  OpenScreen(Screens::ServantSelectView{.type = type, .weapon = weaponPos_, .slot = slot});
}

void ServantPage::RaiseAll() {
  WeaponServantsLevelUpRequest request;
  request.set_equippos(static_cast<std::uint32_t>(weaponPos_));
  Send<WeaponServantsLevelUp>(std::move(request), &ServantPage::OnRaised);
}

void ServantPage::OnRaised(const WeaponServantsLevelUpResponse& reply) {
  for (const Messages::ServantLevel& raised : reply.servantslevel()) {
    if (ServantData* servant = Servants::Find(raised.tplid())) servant->level = raised.level();
  }
  User().ShowAttackScoreUpdate();
  TellServantChange(ServantAction::LevelUp);
  stage->Celebrate(Lang::HeroInfo::BookLevelUp.Get());
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
}

#include <algorithm>
#include <tuple>

#include "battle/data/build/build_spells.h"
#include "config/rules/servant_rows.h"
#include "config/tables/mainroguebuffguide.h"
#include "config/tables/otherbuffbasic.h"
#include "config/tables/randombuffbasic.h"
#include "config/text_reference.h"
#include "config/texts/servant.h"
#include "core/audio_mgr.h"
#include "core/common/screens/servantfinalskillinfoview.h"
#include "core/common/screens/servantonekeyassemblyview.h"
#include "core/common/screens/servantskilltipsview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/servant.h"
#include "net/messages/servant.pb.h"
#include "player/rules/servants.h"
#include "player/user_info_manager.h"
#include "ui/servant/servant_parts.h"

// Final skills: four servants of a series who share the shield of a weapon give one together.

// One of the four parts of a final skill.
class FinalSkillPart final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture icon{*this, "icon"};
  Picture lock{*this, "lock", "Ui|lock"};
};
REGISTER_COMPONENT(FinalSkillPart);

class ServantFinalSkillItem final : public UiPart {
 public:
  Picture active{*this, "active", "Ui|cardChosen"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};
  GridList<FinalSkillPart> parts{*this, "parts", {104, 104}, 16};

  void Show(const MainroguebuffguideData& skill, int weaponPos, bool isActive);
};
REGISTER_COMPONENT(ServantFinalSkillItem);

void ServantFinalSkillItem::Show(const MainroguebuffguideData& skill, int weaponPos, bool isActive) {
  const OtherbuffbasicData& buff = *ConfigUtility::GetOtherbuffbasicData(skill.seriesBuff);
  active.Show(isActive);
  icon.Set(GetApp().assets.LoadSprite(buff.icon));
  name.Set(Utility::GetLangValueByLine(buff.name));
  info.Set(Utility::GetLangValueByLine(buff.info));

  constexpr std::size_t kParts = 4;
  std::vector<const RandombuffbasicData*> rows;
  for (const RandombuffbasicData& row : GetConfigDic<RandombuffbasicData>()) {
    if (row.buffType == skill.id && row.buffTag >= 1 && row.buffTag <= int(kParts)) rows.push_back(&row);
  }
  std::ranges::stable_sort(rows, {}, &RandombuffbasicData::buffTag);
  rows.resize(std::min(rows.size(), kParts));
  parts.Renew(static_cast<int>(rows.size()), [rows, weaponPos](FinalSkillPart& part, int i) {
    const RandombuffbasicData& row = *rows[i];
    const auto gives = [&row](const ServantData* servant) {
      const BuildRules::SeriesTag own = BuildRules::SeriesOfServant(servant->tplId);
      return own.series == row.buffType && own.tag == row.buffTag;
    };
    const bool isThere = std::ranges::any_of(Servants::WornAt(weaponPos, ServantType::Shield), gives);
    part.icon.Set(part.GetApp().assets.LoadSprite(row.icon));
    part.icon->color = isThere ? Color() : Color::Hex(0x59607c);
    part.lock.Show(!isThere);
  });
}

// All final skills, and how much of them a weapon has. Argument: the weapon, 1 or 2.
class ServantFinalSkillInfoView final : public View {
 public:
  Text title{*this, "title", Lang::Servant::FinalSkill};
  Button back{*this, "back", &ServantFinalSkillInfoView::HideView};
  RowList<ServantFinalSkillItem> skills{*this, "skills", 170};

  void BeginShow(const Args& args) override {
    const Screens::ServantFinalSkillInfoView opened = args;
    weaponPos_ = opened.weapon;
  }
  void Renew() override {
    const MainroguebuffguideData* active = Servants::FinalSkill(weaponPos_);
    std::vector<const MainroguebuffguideData*> rows = Servants::OfferedSkills();
    std::ranges::stable_sort(rows, {}, [active](const auto* row) { return std::pair(row != active, row->id); });
    skills.Renew(static_cast<int>(rows.size()), [this, rows, active](ServantFinalSkillItem& item, int i) {
      const MainroguebuffguideData* row = rows[i];
      item.Show(*row, weaponPos_, row == active);
    });
  }

 private:
  int weaponPos_ = 1;
};
REGISTER_VIEW(ServantFinalSkillInfoView);

// ----- One-key assembly -----

// A final skill, and what each of its servants would do at the weapon.
class ServantOnekeyAssemblyItem final : public UiPart {
 public:
  static constexpr std::size_t kHeads = 4;

  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text kind{*this, "kind"};
  Text tag{*this, "tag"};
  Text info{*this, "info"};
  GridList<ServantHead> heads{*this, "heads", {178, 254}, 8};
  Button assign{*this, "assign", Lang::Servant::AssignAll, &ServantOnekeyAssemblyItem::Assign};

  std::function<void()> onAssign;

  void Show(const MainroguebuffguideData& skill, int weaponPos);

 private:
  void Assign() { onAssign(); }
};
REGISTER_COMPONENT(ServantOnekeyAssemblyItem);

namespace {
std::string WordsFor(Servants::Fault fault, int weaponPos, const HeroicsoulData& servant) {
  switch (fault) {
    case Servants::Fault::None:
      break;
    case Servants::Fault::NotOwned:
      return Lang::Servant::Missing;
    case Servants::Fault::SlotLocked: {
      const int slot = BuildRules::SeriesOfServant(servant.id).tag;
      return Format(Lang::Servant::GuardianLevel.Get(), ServantRows::ShieldSlotLevel(weaponPos, slot));
    }
    case Servants::Fault::SlotIdle:
      return Lang::Servant::NeedsRarerWeapon;
    case Servants::Fault::Element:
      return Lang::Servant::NeedsFire[servant.levelSpellElement - 1];
  }
  return {};
}
}  // namespace

void ServantOnekeyAssemblyItem::Show(const MainroguebuffguideData& skill, int weaponPos) {
  const OtherbuffbasicData& buff = *ConfigUtility::GetOtherbuffbasicData(skill.seriesBuff);
  icon.Set(GetApp().assets.LoadSprite(buff.icon));
  name.Set(Utility::GetLangValueByLine(buff.name));
  kind.Set(Utility::GetLangValueByLine(skill.buffNameText));
  tag.Set(Utility::GetLangValueByLine(skill.buffTagText));
  info.Set(Utility::GetLangValueByLine(buff.info));
  icon.GetObject().GetOrAdd<ClickListener>().onClick = [id = buff.id](const PointerEvent&) {
    OpenScreen(Screens::ServantSkillTipsView{.blessing = id});
  };
  const std::vector<Servants::Candidate> assembly = Servants::Assembly(skill, weaponPos);
  std::vector<const HeroicsoulData*> servants;
  for (const Servants::Candidate& each : assembly) servants.push_back(each.heroicsoulData);
  servants.resize(std::min(servants.size(), kHeads));
  const bool works = !Servants::Wearable(assembly, weaponPos).empty();
  Kit::SetLook(*assign, works ? Kit::Look::Accent : Kit::Look::Normal);
  heads.Renew(static_cast<int>(servants.size()), [servants, weaponPos](ServantHead& head, int i) {
    const HeroicsoulData& servant = *servants[i];
    const int slot = BuildRules::SeriesOfServant(servant.id).tag;
    head.ShowOfSet(servant, WordsFor(Servants::FaultAt(weaponPos, slot, servant), weaponPos, servant));
  });
}

// Assigns the servants of a final skill to a weapon at once, as far as they work there. Argument: the weapon, 1 or 2.
class ServantOnekeyAssemblyView final : public View {
 public:
  Text title{*this, "title", Lang::Servant::QuickSetup};
  Button back{*this, "back", &ServantOnekeyAssemblyView::HideView};
  Text hint{*this, "hint", Lang::Servant::PickFinalSkill};
  RowList<ServantOnekeyAssemblyItem> sets{*this, "sets", 290};

  void BeginShow(const Args& args) override {
    const Screens::ServantOnekeyAssemblyView opened = args;
    weaponPos_ = opened.weapon;
  }
  void Renew() override {
    std::vector<const MainroguebuffguideData*> rows = Servants::OfferedSkills();
    std::ranges::stable_sort(rows, std::greater(), [this](const auto* row) {  // the most complete one first
      const std::vector<Servants::Candidate> assembly = Servants::Assembly(*row, weaponPos_);
      const auto owned =
          std::count_if(assembly.begin(), assembly.begin() + std::min<std::ptrdiff_t>(4, std::ssize(assembly)),
                        [](const auto& each) { return each.servantData != nullptr; });
      return std::pair(owned, Servants::RarityOf(assembly));
    });
    sets.Renew(static_cast<int>(rows.size()), [this, rows](ServantOnekeyAssemblyItem& item, int i) {
      const MainroguebuffguideData* row = rows[i];
      item.Show(*row, weaponPos_);
      item.onAssign = [this, row] { Assign(*row); };
    });
  }

 private:
  void Assign(const MainroguebuffguideData& skill) {
    const std::vector<Servants::Candidate> worn = Servants::Wearable(Servants::Assembly(skill, weaponPos_), weaponPos_);
    if (worn.empty()) return ScreenManager::Instance().ShowTip(Lang::Servant::NoneWorks.Get());
    ServantAutoWearRequest request;
    request.set_pos(static_cast<std::uint32_t>(weaponPos_));
    request.set_heroid(User().playerInfo.selectAvatar()->tplId);
    for (const Servants::Candidate& each : worn) {
      Messages::AutoWearServant& servant = *request.add_servantlist();
      servant.set_tplid(each.heroicsoulData->id);
      servant.set_index(static_cast<std::uint32_t>(BuildRules::SeriesOfServant(each.heroicsoulData->id).tag));
    }
    Send<ServantAutoWear>(std::move(request), &ServantOnekeyAssemblyView::OnAssigned);
  }

  void OnAssigned(const ServantAutoWearResponse& reply) {
    std::vector<ServantData>& own = User().playerInfo.ownServantList;
    own.clear();
    for (const Messages::Servant& servant : reply.servantlist()) own.emplace_back(servant);
    HideView();
    TellServantChange(ServantAction::OneKeyAssembly);
    AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
  }

  int weaponPos_ = 1;
};
REGISTER_VIEW(ServantOnekeyAssemblyView);

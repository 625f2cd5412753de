#include <algorithm>
#include <tuple>

#include "battle/data/build/build_spells.h"
#include "config/tables/mainroguebuffguide.h"
#include "config/tables/otherbuffbasic.h"
#include "config/tables/randombuffbasic.h"
#include "config/text_reference.h"
#include "core/audio_mgr.h"
#include "core/screen_manager.h"
#include "engine/app.h"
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
  parts.Show(static_cast<int>(rows.size()), [rows, weaponPos](FinalSkillPart& part, int i) {
    const RandombuffbasicData& row = *rows[static_cast<std::size_t>(i)];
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
class ServantFinalSkillInfoView final : public View<ViewType::ServantFinalSkillInfoView> {
 public:
  Text title{*this, "title", Lang::Servant(57)};
  Button back{*this, "back", &ServantFinalSkillInfoView::HideView};
  RowList<ServantFinalSkillItem> skills{*this, "skills", 170};

  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    const int weaponPos = args.empty() ? 1 : args[0].As<int>();
    const MainroguebuffguideData* active = Servants::FinalSkill(weaponPos);
    std::vector<const MainroguebuffguideData*> rows = Servants::OfferedSkills();
    std::ranges::stable_sort(rows, {}, [active](const auto* row) { return std::pair(row != active, row->id); });
    skills.Show(static_cast<int>(rows.size()), [=](ServantFinalSkillItem& item, int i) {
      const MainroguebuffguideData* row = rows[static_cast<std::size_t>(i)];
      item.Show(*row, weaponPos, row == active);
    });
    LoadViewEnd();
  }
};
REGISTER_VIEW(ServantFinalSkillInfoView);

// ----- One-key assembly -----

class ServantOnekeyAssemblyItem final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};
  GridList<ServantHead> heads{*this, "heads", {150, 186}, 10};
  Button assign{*this, "assign", Lang::Servant(60), &ServantOnekeyAssemblyItem::Assign};

  std::function<void()> onAssign;

  void Show(const MainroguebuffguideData& skill, const std::vector<Servants::Candidate>& assembly) {
    const OtherbuffbasicData& buff = *ConfigUtility::GetOtherbuffbasicData(skill.seriesBuff);
    icon.Set(GetApp().assets.LoadSprite(buff.icon));
    name.Set(Utility::GetLangValueByLine(buff.name));
    info.Set(Utility::GetLangValueByLine(buff.info));
    icon.GetObject().GetOrAdd<ClickListener>().onClick = [id = buff.id](const PointerEvent&) {
      OpenScreen(ViewType::ServantSkillTipsView, id);
    };
    constexpr std::size_t kHeads = 4;
    heads.Show(static_cast<int>(std::min(assembly.size(), kHeads)), [assembly](ServantHead& head, int i) {
      head.Show(*assembly[static_cast<std::size_t>(i)].heroicsoulData);
    });
  }

 private:
  void Assign() { onAssign(); }
};
REGISTER_COMPONENT(ServantOnekeyAssemblyItem);

// Assigns all servants of a final skill to a weapon at once. Argument: the weapon, 1 or 2.
class ServantOnekeyAssemblyView final : public View<ViewType::ServantOnekeyAssemblyView> {
 public:
  Text title{*this, "title", Lang::Servant(56)};
  Button back{*this, "back", &ServantOnekeyAssemblyView::HideView};
  Text hint{*this, "hint", Lang::Servant(58)};
  RowList<ServantOnekeyAssemblyItem> sets{*this, "sets", 220};

  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    if (args.empty()) return;
    weaponPos_ = args[0].As<int>();
    std::vector<const MainroguebuffguideData*> rows = Servants::OfferedSkills();
    std::ranges::stable_sort(rows, std::greater(), [](const auto* row) {  // the most complete one first
      const std::vector<Servants::Candidate> assembly = Servants::Assembly(*row);
      const auto owned =
          std::count_if(assembly.begin(), assembly.begin() + std::min<std::ptrdiff_t>(4, std::ssize(assembly)),
                        [](const auto& each) { return each.servantData != nullptr; });
      return std::pair(owned, Servants::RarityOf(assembly));
    });
    sets.Show(static_cast<int>(rows.size()), [this, rows](ServantOnekeyAssemblyItem& item, int i) {
      const MainroguebuffguideData* row = rows[static_cast<std::size_t>(i)];
      item.Show(*row, Servants::Assembly(*row));
      item.onAssign = [this, row] { Assign(*row); };
    });
    LoadViewEnd();
  }

 private:
  void Assign(const MainroguebuffguideData& skill) {
    const std::vector<Servants::Candidate> assembly = Servants::Assembly(skill);
    const auto owned = std::ranges::find_if(assembly, [](const auto& each) { return each.servantData != nullptr; });
    if (owned == assembly.end()) return;
    const std::vector<Servants::Candidate> worn = Servants::Wearable(assembly, weaponPos_);
    if (worn.empty()) return ScreenManager::Instance().ShowTip(Lang::Servant(37).Get());
    ServantAutoWearRequest request;
    request.set_pos(static_cast<std::uint32_t>(weaponPos_));
    request.set_heroid(UserInfoManager::Instance().playerInfo.selectAvatar()->tplId);
    for (const Servants::Candidate& each : worn) {
      Messages::AutoWearServant& servant = *request.add_servantlist();
      servant.set_tplid(each.heroicsoulData->id);
      servant.set_index(static_cast<std::uint32_t>(BuildRules::SeriesOfServant(each.heroicsoulData->id).tag));
    }
    Send<ServantAutoWear>(std::move(request), &ServantOnekeyAssemblyView::OnAssigned);
  }

  void OnAssigned(const ServantAutoWearResponse& reply) {
    std::vector<ServantData>& own = UserInfoManager::Instance().playerInfo.ownServantList;
    own.clear();
    for (const Messages::Servant& servant : reply.servantlist()) own.emplace_back(servant);
    HideView();
    TellServantChange(ServantAction::OneKeyAssembly);
    AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
  }

  int weaponPos_ = 1;
};
REGISTER_VIEW(ServantOnekeyAssemblyView);

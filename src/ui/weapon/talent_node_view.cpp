#include <algorithm>

#include "base/messages/weapontalentmainviewmsg.h"
#include "config/rules/weapon_talents.h"
#include "config/tables/weapontalentgroup.h"
#include "config/tables/weapontalentskillgroup.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/weapontalent.h"
#include "core/audio_mgr.h"
#include "core/common/screens/talentnodeskillview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/user_info_manager.h"
#include "ui/framework/text_effects.h"
#include "ui/framework/ui_config.h"
#include "ui/framework/view.h"
#include "ui/rewards/reward_light.h"

using namespace WeaponTalentUtility;

class TalentLevelRow final : public UiPart {
 public:
  Text level{*this, "level"};
  Text info{*this, "info"};

  void OnCreate() override {
    UiPart::OnCreate();
    FollowLinks(*info);
  }
};
REGISTER_COMPONENT(TalentLevelRow);

// A talent: what its levels do, and the points for them. Arguments: tree, node.
class TalentNodeSkillView final : public View {
 public:
  Picture frame{*this, "frame"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text stage{*this, "stage"};
  RowList<TalentLevelRow> levels{*this, "levels", 96};
  Picture lockSign{*this, "lockSign", "Ui|lock"};
  Text lock{*this, "lock"};
  Button lower{*this, "lower", " ", &TalentNodeSkillView::GiveBack};
  Button learn{*this, "learn", Lang::WeaponTalent::Learn, &TalentNodeSkillView::Learn};
  Button levelUp{*this, "levelUp", Lang::WeaponTalent::LevelUp, &TalentNodeSkillView::Learn};
  Text most{*this, "most", Lang::WeaponTalent::MaxLevel};
  Button close{*this, "close", &TalentNodeSkillView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::TalentNodeSkillView opened = args;
    if (opened.tree == 0) return;
    tree_ = opened.tree;
    node_ = opened.node;
  }
  void Renew() override;

 private:
  static AvatarData& Hero() { return *User().playerInfo.selectAvatar(); }
  WeaponTalentInfo& Talent() const {  // anew each time: an update may have moved it
    auto& all = Hero().weaponTalentInfos;
    return *std::ranges::find(all, tree_, &WeaponTalentInfo::talentTplId);
  }
  int Level() const { return GetNodeLevel(Talent(), node_); }
  int NextCost() const { return GetWeaponTalentSkillGroupData(node_, Level())->costPoint; }
  static std::string_view NameOf(int node) {
    return Utility::GetLangValueByLine(GetWeaponTalentSkillGroupData(node, 0)->name);
  }

  static std::string WhyLocked(const NodeState& state) {
    if (state.kind == NodeState::kStageLocked) return std::string(Lang::WeaponTalent::StageLocked.Get());
    return Format(
        (state.kind == NodeState::kExcluded ? Lang::WeaponTalent::ExcludedByTalent : Lang::WeaponTalent::NeedTalent)
            .Get(),
        NameOf(state.other));
  }

  void ShowLevels() {
    std::vector<const WeapontalentskillgroupData*> rows;
    for (const WeapontalentskillgroupData& row : GetConfigDic<WeapontalentskillgroupData>()) {
      if (row.groupId == node_ && row.level > 0) rows.push_back(&row);
    }
    levels.Renew(static_cast<int>(rows.size()), [this, rows](TalentLevelRow& view, int i) {
      const WeapontalentskillgroupData& row = *rows[i];
      const bool isLearned = Level() >= row.level;
      view.level.Set(Format(Lang::HeroInfo::BookLevel.Get(), row.level));
      view.info.Set(Utility::GetLangValueByLine(isLearned ? row.info : row.infoLock));
      view.level->color = isLearned ? Kit::kAccent : Kit::kQuiet;
      view.info->color = isLearned ? Kit::kBright : Kit::kQuiet;
    });
  }

  template <class Request>
  Request Ask() const {
    Request request;
    request.set_tplid(Hero().tplId);
    request.set_weapontype(tree_);
    request.set_talentid(node_);
    return request;
  }

  void Learn() {
    if (GetLeftTalentPoint(Talent()) < NextCost())
      return ScreenManager::Instance().ShowTip(Lang::WeaponTalent::PointsShortTip.Get());
    Send<HeroWeaponTalentLevelUp>(Ask<HeroWeaponTalentLevelUpRequest>(), &TalentNodeSkillView::OnLearned);
  }
  void OnLearned() {
    ++Talent().talentNodeLvDic[node_];
    PopIn(icon.GetObject());
    AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
    Tell(WeaponTalentMainViewMsg::RefreshMainView());
  }

  void GiveBack() {
    Send<HeroWeaponTalentLevelDown>(Ask<HeroWeaponTalentLevelDownRequest>(), &TalentNodeSkillView::OnGivenBack);
  }
  void OnGivenBack() {
    LowerNode(Talent(), node_);
    Tell(WeaponTalentMainViewMsg::RefreshMainView());
  }

  int tree_ = 0, node_ = 0;
};
REGISTER_VIEW(TalentNodeSkillView);

void TalentNodeSkillView::Renew() {
  if (!node_) return HideViewSoon();
  const WeaponTalentInfo& talent = Talent();
  const auto node = ConfigUtility::GetWeapontalentgroupData(node_);
  const auto row = GetWeaponTalentSkillGroupData(node_, Level());
  const NodeState state = GetNodeState(talent, *node);
  frame.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kTalentSkillFrame, node->iconType)));
  icon.Set(GetApp().assets.LoadSprite(row->icon));
  icon->color = Color::Hex(state.IsLearned() ? 0xffffff : 0x8a93aa);
  name.Set(Format("{0} {1}/{2}", Utility::GetLangValueByLine(row->name), Level(), GetTalentSkillMaxLv(node_)));
  name->color = Level() < 1 ? Kit::kQuiet : Color::Hex(0x84f3ed);
  stage.Set(GetTalentStageName(talent, node->stage));
  ShowLevels();

  const bool canLevelUp = state.kind == NodeState::kLearned, canLearn = state.kind == NodeState::kCanLearn;
  const bool isLocked = !state.IsLearned() && !canLearn;
  lockSign.Show(isLocked);
  lock.Show(isLocked);
  if (isLocked) lock.Set(WhyLocked(state));
  learn.Show(canLearn);
  levelUp.Show(canLevelUp);
  most.Show(state.kind == NodeState::kFull);
  lower.Show(state.IsLearned());
  learn.SetText(Format(Lang::WeaponTalent::DeedAndPoints.Get(), Lang::WeaponTalent::Learn.Get(), row->costPoint));
  levelUp.SetText(Format(Lang::WeaponTalent::DeedAndPoints.Get(), Lang::WeaponTalent::LevelUp.Get(), row->costPoint));
  const bool canPay = GetLeftTalentPoint(talent) >= row->costPoint;
  for (Button* button : {&learn, &levelUp}) Kit::SetLook(**button, canPay ? Kit::Look::Accent : Kit::Look::Normal);
  if (state.IsLearned()) {
    lower.SetText(
        Format(Lang::WeaponTalent::GiveBackPoints.Get(), GetWeaponTalentSkillGroupData(node_, Level() - 1)->costPoint));
  }
}

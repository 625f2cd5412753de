#include <algorithm>
#include <optional>
#include <tuple>
#include <vector>

#include "base/messages/weapontalentmainviewmsg.h"
#include "config/tables/autoaddmode.h"
#include "config/tables/autoaddmodetag.h"
#include "config/tables/weapontalent.h"
#include "config/texts/autoaddmode.h"
#include "core/common/screens/recommendmodeview.h"
#include "core/common/screens/recommendtalentview.h"
#include "engine/ui/canvas.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/rules/fight_value.h"
#include "player/user_info_manager.h"
#include "ui/framework/tab_group.h"
#include "ui/parts/props_item.h"
#include "ui/weapon/talent_stage.h"

// Ready-made builds for a kind of weapon: which gear goes together, and the talents for it.

namespace {
// The best one that the player has, else the piece as such.
std::pair<Item*, bool> PieceToShow(int id, Item& ownless) {
  std::vector<Item*> owned;
  for (const auto& item : User().items.items()) {
    if (item->tplId() == id) owned.push_back(item.get());
  }
  const auto best = std::ranges::max_element(
      owned, {}, [](const Item* item) { return std::tuple(item->tier, SingleEquipValue(*item)); });
  return best == owned.end() ? std::pair(&ownless, false) : std::pair(*best, true);
}

std::vector<WeaponTalentInfo> TalentsOf(const AutoaddmodeData& mode) {
  std::vector<WeaponTalentInfo> talents;
  std::string_view levels = mode.totalPoint, builds = mode.talentList;
  for (const int tree : IntList(mode.talentId)) {
    WeaponTalentInfo& talent = talents.emplace_back();
    talent.talentTplId = tree;
    talent.talentLv = static_cast<std::uint32_t>(Int(NextPart(levels, ',')));
    for (const auto& [node, level] : PairList(NextPart(builds, '&'))) talent.talentNodeLvDic[node] = level;
  }
  return talents;
}
}  // namespace

class RecommendModeEquipNode final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  ItemCell item{*this, "item"};
  Text key{*this, "key", Lang::AutoAddMode::KeyPiece};

  void InitNode(int id, bool isKey) {
    ownless_.emplace(id, 1);
    const auto [piece, hasOwn] = PieceToShow(id, *ownless_);
    item.Set(*piece);
    item.GetObject().GetOrAdd<CanvasGroup>().alpha = hasOwn ? 1 : 0.4f;
    key.Show(isKey);
  }

 private:
  std::optional<Item> ownless_;
};
REGISTER_COMPONENT(RecommendModeEquipNode);

class RecommendModeItem final : public UiPart {
 public:
  static constexpr float kHeight = 330;

  Text name{*this, "name"};
  Text info{*this, "info"};
  GridList<RecommendModeEquipNode> equips{*this, "equips", {132, 164}, 14};
  Button look{*this, "look", Lang::AutoAddMode::PreviewTalents, &RecommendModeItem::OnClickLookTalentBtn};
  Button use{*this, "use", Lang::AutoAddMode::UseBuild, &RecommendModeItem::RequestHeroAutoModeSet};

  void InitItem(const AutoaddmodeData& mode) {
    mode_ = &mode;
    name.Set(Utility::GetLangValueByLine(mode.name));
    info.Set(Utility::GetLangValueByLine(mode.info));
    const IntList pieces(mode.equipList);
    equips.Renew(static_cast<int>(pieces.size()), [&mode](RecommendModeEquipNode& node, int i) {
      node.InitNode(IntList(mode.equipList)[i], IntList(mode.keyEquip).Contains(i + 1));
    });
  }

 private:
  void OnClickLookTalentBtn() {
    const std::vector<WeaponTalentInfo> talents = TalentsOf(*mode_);
    OpenScreen(Screens::RecommendTalentView{.talents = &talents});
  }
  void RequestHeroAutoModeSet() {
    HeroAutoModeSetRequest request;
    request.set_tplid(User().playerInfo.selectAvatar()->tplId);
    request.set_modeid(mode_->id);
    Send<HeroAutoModeSet>(std::move(request), &RecommendModeItem::OnSet);
  }
  void OnSet(const HeroAutoModeSetResponse& reply);

  const AutoaddmodeData* mode_ = nullptr;
};
REGISTER_COMPONENT(RecommendModeItem);

void RecommendModeItem::OnSet(const HeroAutoModeSetResponse& reply) {
  AvatarData& hero = *User().playerInfo.selectAvatar();
  for (const Messages::WeaponTalent& record : reply.weapontalentlist()) {
    auto talent = std::ranges::find(hero.weaponTalentInfos, record.weapontype(), &WeaponTalentInfo::talentTplId);
    if (talent == hero.weaponTalentInfos.end()) talent = hero.weaponTalentInfos.emplace(talent);
    talent->talentTplId = record.weapontype();
    talent->talentLv = static_cast<std::uint32_t>(record.level());
    talent->talentNodeLvDic.clear();
    for (const Messages::WeaponSubTalent& node : record.subtalentlist()) {
      talent->talentNodeLvDic[node.id()] = node.level();
    }
  }
  Tell(WeaponTalentMainViewMsg::ReOpenMainView());
  CloseScreen(Screens::RecommendModeView());
}

class RecommendModeView final : public View {
 public:
  Text title{*this, "title", Lang::AutoAddMode::RecommendTitle};
  Button back{*this, "back", &RecommendModeView::HideView};
  Tabs groups{*this, "groups", &RecommendModeView::OnClickTab};
  RowList<RecommendModeItem> list{*this, "modes", RecommendModeItem::kHeight};

  void BeginShow(const Args& args) override {
    const Screens::RecommendModeView opened = args;
    weaponType_ = opened.weapon;
    std::vector<std::string> names;
    std::vector<int> locked;
    groups_.clear();
    for (const AutoaddmodetagData& row : GetConfigDic<AutoaddmodetagData>()) {
      const bool isOpen = static_cast<int>(User().guardianData.guardianLevel) >= row.unLock;
      if (!isOpen) locked.push_back(static_cast<int>(groups_.size()));
      names.emplace_back(isOpen ? std::string(Utility::GetLangValueByLine(row.name))
                                : Format(Lang::AutoAddMode::GroupLocked.Get(), row.unLock));
      groups_.push_back(row.id);
    }
    // The first group supplies the builds even where it is locked.
    if (!groups_.empty()) groups->InitTabGroup(names, 0, locked);
  }
  void Renew() override {
    const int tab = groups->Selected();
    modes_.clear();
    if (tab < 0 || groups_.empty()) return;
    for (const AutoaddmodeData& row : GetConfigDic<AutoaddmodeData>()) {
      if (row.tabTag == groups_[tab] && row.weaponType == weaponType_) modes_.push_back(&row);
    }
    std::ranges::stable_sort(modes_, {}, &AutoaddmodeData::sort);
    list.Renew(static_cast<int>(modes_.size()), [this](RecommendModeItem& item, int i) { item.InitItem(*modes_[i]); });
  }

 private:
  void OnClickTab() {
    list->ShowStart();
    RenewSoon();
  }

  int weaponType_ = 0;
  std::vector<int> groups_;
  std::vector<const AutoaddmodeData*> modes_;
};
REGISTER_VIEW(RecommendModeView);

// The talents of a build, to look at.
class RecommendTalentView final : public View {
 public:
  Text title{*this, "title", Lang::AutoAddMode::PreviewTalents};
  Button back{*this, "back", &RecommendTalentView::HideView};
  Tabs trees{*this, "trees", &RecommendTalentView::OnClickTree};
  RowList<TalentStage> stages{*this, "stages", 500};
  Text hint{*this, "hint", Lang::AutoAddMode::PreviewOnly};

  void BeginShow(const Args& args) override {
    const Screens::RecommendTalentView opened = args;
    talents_ = *opened.talents;
    std::vector<std::string> names;
    for (const WeaponTalentInfo& talent : talents_) {
      const auto row = GetConfigDic<WeapontalentData>().Find(talent.talentTplId);
      names.emplace_back(row ? Utility::GetLangValueByLine(row->name) : std::string_view());
    }
    if (!talents_.empty()) trees->InitTabGroup(names, 0);
  }
  void Renew() override {
    const int tab = trees->Selected();
    if (tab < 0 || talents_.empty()) return;
    const WeaponTalentInfo& talent = talents_[tab];
    const auto row = GetConfigDic<WeapontalentData>().Find(talent.talentTplId);
    std::vector<int> numbers;
    if (row) {
      for (const auto& stage : PairList(row->stageArg)) numbers.push_back(stage[0]);
    }
    stages.Renew(static_cast<int>(numbers.size()), [talent, numbers](TalentStage& stage, int i) {
      stage.onClick = [](int) {};
      stage.Show(talent, numbers[i]);
    });
  }

 private:
  void OnClickTree() {
    stages->ShowStart();
    RenewSoon();
  }

  std::vector<WeaponTalentInfo> talents_;
};
REGISTER_VIEW(RecommendTalentView);

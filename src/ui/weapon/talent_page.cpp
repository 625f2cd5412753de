#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <tuple>

#include "battle/data/build/weapon_talents.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/weapontalent.h"
#include "config/tables/weapontalentgroup.h"
#include "config/tables/weapontalentskillgroup.h"
#include "config/text_reference.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/messages/hero.pb.h"
#include "player/battle_player.h"
#include "player/rules/fight_value.h"
#include "player/user_info_manager.h"
#include "ui/framework/help_view.h"
#include "ui/framework/ui_config.h"
#include "ui/framework/value_text.h"
#include "ui/framework/view_manager.h"
#include "ui/hero/equip_slots.h"
#include "ui/hero/hero_tab.h"

// Talents: each kind of weapon has a tree, whose stages open one after another.

namespace {
AvatarData& Hero() { return *UserInfoManager::Instance().playerInfo.selectAvatar(); }

int WeaponTypeAt(EquipPos position) {
  const Item* weapon = WornAt(Hero(), position);
  return weapon && weapon->tplConfig ? weapon->tplConfig->weaponSubType : 0;
}
bool IsInUse(int tree) {
  return tree == WeaponTypeAt(EquipPos::Weapon1) || tree == WeaponTypeAt(EquipPos::Weapon2);
}
}  // namespace

class TalentTreeRow final : public UiPart {
 public:
  Picture chosen{*this, "chosen", "Ui|cardChosen"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text used{*this, "used", Lang::Weapontalent(1)};
  Picture mark{*this, "mark", "Ui|dot"};
};
REGISTER_COMPONENT(TalentTreeRow);

// A talent of the tree: bright once it is learned.
class TalentNode final : public UiPart {
 public:
  Picture glow{*this, "glow", "Ui|glow"};
  Picture icon{*this, "icon"};
  Picture lock{*this, "lock", "Ui|lock"};
  Text level{*this, "level"};
  Text name{*this, "name"};

  void Show(const WeaponTalentInfo& talent, const WeapontalentgroupData& node) {
    constexpr Color kAway = Color::Hex(0x59617a), kNear = Color::Hex(0xa9b2c8), kLearned = Color::Hex(0xffffff);
    const auto state = WeaponTalentUtility::GetNodeState(talent, node);
    const int reached = WeaponTalentUtility::GetNodeLevel(talent, node.id);
    const auto row = WeaponTalentUtility::GetWeaponTalentSkillGroupData(node.id, reached);
    const bool canLearn = state.kind == WeaponTalentUtility::NodeState::kCanLearn, isOpen = canLearn || state.IsLearned();
    icon.Set(GetApp().assets.LoadSprite(row->icon));
    icon->color = state.IsLearned() ? kLearned : canLearn ? kNear : kAway;
    glow.Show(state.IsLearned());
    lock.Show(!isOpen);
    level.Show(isOpen);
    level.Set(Format("{0}/{1}", reached, WeaponTalentUtility::GetTalentSkillMaxLv(node.id)));
    name.Set(Utility::GetLangValueByLine(row->name));
  }
};
REGISTER_COMPONENT(TalentNode);

// One stage of the tree. Talents stand to the right of those that lead to them.
class TalentStage final : public UiPart {
 public:
  Text title{*this, "title"};
  Picture lockSign{*this, "lockSign", "Ui|lock"};
  Text lock{*this, "lock"};
  Node lines{*this, "lines"};
  Node nodes{*this, "nodes"};

  std::function<void(int node)> onClick;

  void Show(const WeaponTalentInfo& talent, int stage) {
    using WeaponTalentUtility::StageLock;
    const StageLock state = WeaponTalentUtility::TalentStageIsLock(talent, stage);
    const int missing = WeaponTalentUtility::GetTalentStageNeedPoint(talent, stage) -
                        WeaponTalentUtility::TalentBeforeStageAllPoint(talent, stage);
    title.Set(WeaponTalentUtility::GetTalentStageName(talent, stage));
    lockSign.Show(state != StageLock::kOpen);
    lock.Set(state == StageLock::kOpen            ? std::string()
             : state == StageLock::kEarlierLocked ? std::string(Lang::Weapontalent(81).Get())
                                                  : Format(Lang::Weapontalent(9).Get(), missing));
    Place(WeaponTalentUtility::GetTalentStageNodes(talent.talentTplId, stage));
    for (const WeapontalentgroupData* node : shown_) {
      NodeOf(node->id).Get<TalentNode>()->Show(talent, *node);
      for (const int from : IntList(node->addCondition)) Join(talent, from, node->id);
    }
  }

 private:
  Object& NodeOf(int node) { return *nodes.GetObject().Find(std::to_string(node)); }

  // Anew where the row shows another stage now.
  void Place(std::vector<const WeapontalentgroupData*> wanted) {
    if (wanted == shown_) return;
    shown_ = std::move(wanted);
    for (Node* layer : {&nodes, &lines}) {
      for (Object* old : layer->GetObject().Children()) old->Destroy();
    }
    std::map<int, int> columns;  // by node
    std::map<int, std::vector<const WeapontalentgroupData*>> byColumn;
    for (const WeapontalentgroupData* node : shown_) {
      int column = 0;
      for (const int from : IntList(node->addCondition)) {
        if (const auto known = columns.find(from); known != columns.end()) column = std::max(column, known->second + 1);
      }
      columns[node->id] = column;
      byColumn[column].push_back(node);
    }
    constexpr Vec2f kStep{280, 172};
    const float left = -kStep.x * static_cast<float>(byColumn.size() - 1) / 2;
    for (const auto& [column, group] : byColumn) {
      const float top = kStep.y * static_cast<float>(group.size() - 1) / 2;
      for (std::size_t i = 0; i < group.size(); ++i) {
        Object& object = nodes.GetObject().NewChild(std::to_string(group[i]->id));
        object.area = Area::At({0.5f, 0.5f}, {left + kStep.x * float(column), top - kStep.y * float(i)}, {240, 164});
        object.Add<TalentNode>();
        object.Add<ClickListener>().onClick = [this, id = group[i]->id](const PointerEvent&) { onClick(id); };
      }
    }
  }

  void Join(const WeaponTalentInfo& talent, int from, int to) {
    const std::string name = Format("{0},{1}", from, to);
    Weak<Object> line = lines.GetObject().Find(name);
    if (!line && nodes.GetObject().Find(std::to_string(from))) {
      constexpr float kIconHeight = 18;  // of its middle above that of the node
      const Vec2f a = NodeOf(from).area.position, b = NodeOf(to).area.position, way = b - a;
      const Vec2f middle{(a.x + b.x) / 2, (a.y + b.y) / 2 + kIconHeight};
      line = &Kit::AddDrawing(lines.GetObject(), name, "white", Area::At({0.5f, 0.5f}, middle, {std::hypot(way.x, way.y), 10}));
      line->angles.z = std::atan2(way.y, way.x) * 180 / std::numbers::pi_v<float>;
    }
    if (!line) return;
    const bool isLearned =
        WeaponTalentUtility::GetNodeLevel(talent, from) > 0 && WeaponTalentUtility::GetNodeLevel(talent, to) > 0;
    line->Get<ImageWidget>()->color = isLearned ? Kit::kAccent : Color::Hex(0x6f7fa6);
  }

  std::vector<const WeapontalentgroupData*> shown_;
};
REGISTER_COMPONENT(TalentStage);

class TalentPage final : public FigurePage {
 public:
  RowList<TalentStage> stages{*this, "stages", 452};
  Text powerName{*this, "Side/powerName", Lang::Heroinfo(258)};
  ValueText power{*this, "Side/power"};
  RowList<TalentTreeRow> trees{*this, "Side/trees", 136};
  Text points{*this, "Side/points"};
  Button recommend{*this, "Side/recommend", Lang::Weapontalent(62), &TalentPage::Recommend};
  Button reset{*this, "Side/reset", Lang::Weapontalent(48), &TalentPage::AskToReset};
  HelpButton help{*this, "Side/help", Lang::Weapontalent(60), Lang::Weapontalent(59)};

  On changed{*this, MsgType::WeaponTalentMainViewMsg::RefreshMainView, &TalentPage::Refresh};
  On replaced{*this, MsgType::WeaponTalentMainViewMsg::ReOpenMainView, &TalentPage::InitPage};

  void OnCreate() override {
    FigurePage::OnCreate();
    stage.Hide();  // the tree has its place
  }

  // The trees of the worn weapons come first.
  void InitPage() override {
    power.SetValue(FightValueOf(BattlePlayerOf(Hero())).talents);
    order_.clear();
    const IntList listed(Arg(WeaponTalentArg::kTalentShowLimit));
    for (const WeaponTalentInfo& talent : Hero().weaponTalentInfos) {
      const auto row = GetConfigDic<WeapontalentData>().Find(talent.talentTplId);
      if (row && std::find(listed.begin(), listed.end(), talent.talentTplId) != listed.end()) {
        order_.push_back(talent.talentTplId);
      }
    }
    const int first = WeaponTypeAt(EquipPos::Weapon1), second = WeaponTypeAt(EquipPos::Weapon2);
    std::ranges::sort(order_, {}, [=](int tree) { return std::tuple(tree != first, tree != second, tree); });
    chosen_ = order_.empty() ? 0 : order_.front();
    trees.Show(static_cast<int>(order_.size()), [this](TalentTreeRow& row, int i) { FillTree(row, order_[std::size_t(i)]); });
    const bool hasAdvice = chosen_ != 0 && ViewLoadManager::Has(ViewType::RecommendModeView);
    recommend.Show(hasAdvice);
    reset.Show(chosen_ != 0);
    reset.GetObject().area.position.x = hasAdvice ? -134 : 0;
    points.Show(chosen_ != 0);
    ShowTree();
  }

 private:
  const WeaponTalentInfo* Talent(int tree) const { return Hero().GetWeaponTalentInfo(tree); }

  void FillTree(TalentTreeRow& row, int tree) {
    const auto data = ConfigUtility::GetWeapontalentData(tree);
    row.icon.Set(GetApp().assets.LoadSprite(data->icon));
    row.name.Set(Utility::GetLangValueByLine(data->name));
    row.chosen.Show(tree == chosen_);
    row.used.Show(IsInUse(tree));
    row.name.GetObject().area.position.y = IsInUse(tree) ? 22 : 0;
    row.mark.Show(IsInUse(tree) && WeaponTalentUtility::GetLeftTalentPoint(*Talent(tree)) > 0);
    row.GetObject().GetOrAdd<ClickListener>().onClick = [this, tree](const PointerEvent&) {
      if (tree == chosen_) return;
      chosen_ = tree;
      ShowTree();
      Refresh();
    };
  }

  void ShowTree() {
    if (chosen_ == 0) return stages.Show(0, [](TalentStage&, int) {});
    numbers_.clear();
    for (const auto& stage : PairList(ConfigUtility::GetWeapontalentData(chosen_)->stageArg)) numbers_.push_back(stage[0]);
    stages.Show(static_cast<int>(numbers_.size()), [this](TalentStage& row, int i) {
      row.onClick = [this](int node) {
        MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::TalentNodeSkillView, nullptr, chosen_, node);
      };
      row.Show(*Talent(chosen_), numbers_[static_cast<std::size_t>(i)]);
    });
    ShowPoints();
  }

  void ShowPoints() {
    points.Set(Format(Lang::Weapontalent(7).Get(), WeaponTalentUtility::GetLeftTalentPoint(*Talent(chosen_))));
  }

  void Refresh() {
    if (chosen_ == 0) return;
    trees.Refresh(static_cast<int>(order_.size()));
    stages.Refresh(static_cast<int>(numbers_.size()));
    power.CountTo(FightValueOf(BattlePlayerOf(Hero())).talents);
    ShowPoints();
  }

  void Recommend() {
    MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::RecommendModeView, nullptr, chosen_);
  }

  void AskToReset() {
    const auto name = Utility::GetLangValueByLine(ConfigUtility::GetWeapontalentData(chosen_)->name);
    ScreenManager::Instance().ShowDialog(Format(Lang::Weapontalent(49).Get(), name), Bind<&TalentPage::Reset>(this));
  }
  void Reset() {
    HeroWeaponTalentResetRequest request;
    request.set_tplid(Hero().tplId);
    request.set_weapontype(chosen_);
    Send<HeroWeaponTalentReset>(std::move(request), &TalentPage::OnReset);
  }
  void OnReset() {
    for (WeaponTalentInfo& talent : Hero().weaponTalentInfos) {
      if (talent.talentTplId == chosen_) talent.talentNodeLvDic.clear();
    }
    Refresh();
    MessageManager::Instance().Dispatch(MsgType::LobbyViewMsg::CheckRedPoint);
  }

  std::vector<int> order_, numbers_;  // trees, and stages of the chosen one
  int chosen_ = 0;
};
REGISTER_COMPONENT(TalentPage);
static const HeroTab talents(HeroTabType::Talent, &ClassOf<TalentPage>);

#pragma once
#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <numbers>
#include <string>
#include <vector>

#include "config/cells.h"
#include "config/rules/weapon_talents.h"
#include "config/tables/weapontalentgroup.h"
#include "config/tables/weapontalentskillgroup.h"
#include "config/text_reference.h"
#include "config/texts/weapontalent.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "ui/framework/view.h"

// The stages of a weapon's talents, as the hero's page and recommended builds show them.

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
    const bool canLearn = state.kind == WeaponTalentUtility::NodeState::kCanLearn,
               isOpen = canLearn || state.IsLearned();
    icon.Set(GetApp().assets.LoadSprite(row->icon));
    icon->color = state.IsLearned() ? kLearned : canLearn ? kNear : kAway;
    glow.Show(state.IsLearned());
    lock.Show(!isOpen);
    level.Show(isOpen);
    level.Set(Format("{0}/{1}", reached, WeaponTalentUtility::GetTalentSkillMaxLv(node.id)));
    name.Set(Utility::GetLangValueByLine(row->name));
  }
};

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
             : state == StageLock::kEarlierLocked ? std::string(Lang::WeaponTalent::EarlierStageLocked.Get())
                                                  : Format(Lang::WeaponTalent::PointsMissing.Get(), missing));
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
      line = &Kit::AddDrawing(lines.GetObject(), name, "white",
                              Area::At({0.5f, 0.5f}, middle, {std::hypot(way.x, way.y), 10}));
      line->angles.z = std::atan2(way.y, way.x) * 180 / std::numbers::pi_v<float>;
    }
    if (!line) return;
    const bool isLearned =
        WeaponTalentUtility::GetNodeLevel(talent, from) > 0 && WeaponTalentUtility::GetNodeLevel(talent, to) > 0;
    line->Get<ImageWidget>()->color = isLearned ? Kit::kAccent : Color::Hex(0x6f7fa6);
  }

  std::vector<const WeapontalentgroupData*> shown_;
};

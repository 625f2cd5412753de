#include "ui/framework/tab_group.h"

#include <algorithm>

#include "engine/app.h"
#include "engine/ui/kit.h"
#include "engine/ui/layout.h"

namespace {
constexpr float kWidth = 240;

Object& AddTab(Object& group, int number) {
  Object& tab = group.NewChild("Tab" + std::to_string(number));
  tab.area.size = {kWidth, 76};
  for (const auto& [look, sprite] : {std::pair{"Normal", "tab"}, {"Selected", "tabChosen"}}) {
    Kit::AddImage(tab, look, sprite).area = Area::Fill();
  }
  Kit::AddText(tab, "Text", "").area = {{0, 0}, {1, 1}, {0.5f, 0.5f}, {}, {-20, -20}};
  Object& mark = Kit::AddImage(tab, "RedPoint", "dot");
  mark.area = Area::At({1, 1}, {-6, -6}, {22, 22});
  mark.SetActive(false);
  return tab;
}
}  // namespace

void Tab::InitTab(std::string name, Status status, std::function<void()> onClick) {
  onClick_ = std::move(onClick);
  if (const Weak<Object> text = Find("Text")) text->Get<TextWidget>()->text = std::move(name);
  SetStatus(status);
}

void Tab::SetStatus(Status status) {
  status_ = status;
  const bool isSelected = status == Status::Selected;
  if (const Weak<Object> normal = Find("Normal")) normal->SetActive(!isSelected);
  if (const Weak<Object> selected = Find("Selected")) selected->SetActive(isSelected);
  if (const Weak<Object> text = Find("Text")) {
    text->Get<TextWidget>()->color = isSelected ? Kit::kAccent : status == Status::Normal ? Kit::kBright : Kit::kQuiet;
  }
}

void Tab::ShowRedPoint(bool shown) {
  if (const Weak<Object> mark = Find("RedPoint")) mark->SetActive(shown);
}

void Tab::SetIcon(const Sprite& icon) {
  for (const char* look : {"Normal/Icon", "Selected/Icon"}) {
    if (const Weak<Object> image = Find(look)) image->Get<ImageWidget>()->sprite = icon;
  }
}

void TabGroup::InitTabGroup(const std::vector<std::string>& names, int selected,
                            const std::vector<int>& unInteraction) {
  const std::vector<Object*> children = GetObject().Children();
  for (Object* child : children) child->SetActive(false);
  tabs_.clear();
  for (int i = 0; i < static_cast<int>(names.size()); ++i) {
    Object& object = i < static_cast<int>(children.size()) ? *children[i] : AddTab(GetObject(), i + 1);
    object.SetActive(true);
    Tab& tab = *tabs_.emplace_back(&object.GetOrAdd<Tab>());
    const bool isOff = std::ranges::find(unInteraction, i) != unInteraction.end();
    const Tab::Status status = i == selected ? Tab::Status::Selected
                               : isOff       ? Tab::Status::UnInteraction
                                             : Tab::Status::Normal;
    tab.InitTab(names[i], status, [this, i] { SwitchToTab(i); });
  }
  selected_ = selected;
  if (onClick) onClick(selected);
}

void TabGroup::ShareWidth() {
  const float gap = GetObject().Get<LineLayout>()->spacing.x;
  const float share = (GetObject().Size().x + gap) / static_cast<float>(tabs_.size()) - gap;
  for (const Weak<Tab>& tab : tabs_) tab->GetObject().area.size.x = std::min(share, kWidth);
}

Tab* TabGroup::GetTab(int tab) const {
  return tab >= 0 && tab < static_cast<int>(tabs_.size()) ? tabs_[tab].get() : nullptr;
}

void TabGroup::SwitchToTab(int tab, bool tell) {
  const Tab* clicked = GetTab(tab);
  if (!clicked || clicked->GetStatus() == Tab::Status::Selected) return;
  const bool isOff = clicked->GetStatus() == Tab::Status::UnInteraction;
  if (tell && onClick) onClick(tab);
  if (!isOff) Select(tab);
}

void TabGroup::Select(int selected) {
  for (int i = 0; i < static_cast<int>(tabs_.size()); ++i) {
    Tab* tab = GetTab(i);
    if (i == selected) {
      tab->SetStatus(Tab::Status::Selected);
    } else if (tab->GetStatus() != Tab::Status::UnInteraction) {
      tab->SetStatus(Tab::Status::Normal);
    }
  }
  selected_ = selected;
}

void Tabs::Bind(Object& object) {
  ComponentWidget::Bind(object);
  (*this)->onClick = onClick_;
}

Object& Tabs::Build(Object& parent, std::string_view name) {
  Object& row = parent.NewChild(name);
  LineLayout& line = row.Add<LineLayout>();
  line.spacing = {Kit::kGap / 2, 0};
  return row;
}

REGISTER_COMPONENT(Tab);
REGISTER_COMPONENT(TabGroup);

#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/app.h"
#include "engine/ui/widgets.h"

// One tab of a group: a label, a normal look and a selected one, and a red mark for what waits behind it.
class Tab final : public PointerListener {
 public:
  enum class Status : std::int8_t { Normal, Selected, UnInteraction };  // the last tells of a click, and stays as it is

  void InitTab(std::string name, Status status, std::function<void()> onClick);
  void SetStatus(Status status);
  Status GetStatus() const { return status_; }
  void ShowRedPoint(bool shown);
  void SetIcon(const Sprite& icon);

  bool Takes(PointerEvent::Kind kind) const override { return kind == PointerEvent::Click; }
  void OnPointer(const PointerEvent&) override {
    if (onClick_) onClick_();
  }
  std::string_view ClickSound() const override { return kClickSound; }

 private:
  Status status_{};
  std::function<void()> onClick_;
};

// The pages of a screen, one tab each, by their numbers. Tabs are the children of the group's object; missing ones are
// made.
//
//   Tabs pages{*this, "pages", &BagView::OnPage};       // void OnPage(int page)
//   pages->InitTabGroup({"Weapons", "Armour"}, 0);
class TabGroup final : public Component {
 public:
  std::function<void(int)> onClick;

  // Tells of the selected tab at once.
  void InitTabGroup(const std::vector<std::string>& names, int selected, const std::vector<int>& unInteraction = {});
  void ShareWidth();  // where a server says how many there are: none lies outside of the group
  void SwitchToTab(int tab, bool tell = true);
  void SwitchToNone() { Select(-1); }

  int Selected() const { return selected_; }
  Tab* GetTab(int tab) const;  // null where there is none

 private:
  void Select(int tab);

  std::vector<Weak<Tab>> tabs_;
  int selected_ = 0;
};

class Tabs : public ComponentWidget<TabGroup> {
 public:
  template <class Screen, class Method>
  Tabs(Screen& screen, std::string_view name, Method onClick)
      : ComponentWidget(screen, name, Kind::Tabs), onClick_(Listener<Screen, Method, int>(screen, name, onClick)) {}

  void Bind(Object& object) override;
  Object& Build(Object& parent, std::string_view name) override;

 private:
  std::function<void(int)> onClick_;
};

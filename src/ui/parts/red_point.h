#pragma once
#include <functional>

#include "engine/ui/widgets.h"
#include "ui/framework/renewal.h"

enum class TipPlace : std::int32_t;

// The mark that there is something to do here. It asks its rule after each change of the player's state. The marks of
// the server have a number in place of a rule.
//
//   RedPoint slotMark{*this, "slots/mark", [] { return Upgrades::AnySlot(); }};
//   RedPoint mailMark{*this, "mail/mark", Marks::Mail};
//
// What the data has no template for hangs at the upper right corner of what its name leads to.
class RedPoint : public Widget {
 public:
  RedPoint(Widgets& owner, std::string_view name, std::function<bool()> rule)
      : Widget(owner, name), rule_(std::move(rule)) {}
  RedPoint(Widgets& owner, std::string_view name, TipPlace tip) : RedPoint(owner, name, RuleOf(tip)) {}

  static std::function<bool()> RuleOf(TipPlace tip);
  void Check();  // a row that was filled anew shows something else

  void Bind(Object& object) override;
  Object& Build(Object& parent, std::string_view name) override;

 private:
  std::function<bool()> rule_;
};

// Watches over one mark from the object around it, since what is switched off hears nothing.
class RedPointWatch final : public Renewed {
 public:
  Weak<Object> mark;
  std::function<bool()> rule;

  void Renew() override {
    if (mark) mark->SetActive(rule());
  }
};

#include "ui/parts/red_point.h"

#include "engine/ui/kit.h"
#include "player/user_info_manager.h"

REGISTER_COMPONENT(RedPointWatch);

std::function<bool()> RedPoint::RuleOf(TipPlace tip) {
  return [tip] { return User().RedTip(tip); };
}

void RedPoint::Bind(Object& object) {
  Widget::Bind(object);
  object.SetActive(false);
  auto& watch = object.Parent()->Add<RedPointWatch>();
  watch.mark = &object;
  watch.rule = rule_;
}

Object& RedPoint::Build(Object& parent, std::string_view name) {
  return Kit::AddDrawing(parent, name, "dot", {{1, 1}, {1, 1}, {0.5f, 0.5f}, {-10, -10}, {36, 36}});
}

void RedPoint::Check() {
  for (RedPointWatch* watch : GetObject().Parent()->GetAll<RedPointWatch>()) watch->RenewSoon();
}

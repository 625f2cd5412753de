#pragma once
#include "base/message_bus.h"
#include "base/messages/viewmsg.h"
#include "core/common/view_type.h"

// Opens a screen, from wherever it is wanted. What else can be asked of screens stands in ui/framework/view_manager.h.
//
//   OpenScreen(ViewType::GuildHallView);
//   OpenScreen(Screens::PropsTipView{.item = &item});          core/common/screens/propstipview.h
//
// BeginShow reads the struct: const Screens::PropsTipView opened = args.
template <class... Arguments>
void OpenScreen(ViewType screen, const Arguments&... arguments) {
  MessageManager::Instance().Dispatch(ViewMsg::Show::kId, screen, nullptr, arguments...);
}

// `logic` can name a class derived from ViewLogicBase, which is attached to the screen.
template <HasFields Screen>
void OpenScreen(const Screen& screen, std::string_view logic = {}) {
  const auto open = [logic](const auto&... fields) {
    MessageManager::Instance().Dispatch(ViewMsg::Show::kId, Screen::kType, logic, fields...);
  };
  std::apply(open, Screen::FieldsOf(screen));
}

// As if the player had closed it.
inline void CloseScreen(ViewType screen) { Tell(ViewMsg::Hide{.screen = screen}); }

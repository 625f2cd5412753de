#pragma once
#include "base/message_bus.h"
#include "base/messages/viewmsg.h"
#include "core/common/screen_info.h"

// Opens a screen, from wherever it is wanted. What else can be asked of screens stands in ui/framework/view_manager.h.
//
//   OpenScreen(Screens::GuildHallView());                      core/common/screens/guildhallview.h
//   OpenScreen(Screens::PropsTipView{.item = &item});
//
// BeginShow reads the struct: const Screens::PropsTipView opened = args;
//
// `logic` can name a class derived from ViewLogicBase, which is attached to the screen.
template <HasFields Screen>
void OpenScreen(const Screen& screen, std::string_view logic = {}) {
  const auto open = [logic](const auto&... fields) {
    MessageManager::Instance().Dispatch(ViewMsg::Show::kId, Screen::kType, logic, fields...);
  };
  std::apply(open, Screen::FieldsOf(screen));
}

// One that is chosen while the client runs, with the values of its fields in order.
template <class... Arguments>
void OpenScreen(ViewType screen, const Arguments&... arguments) {
  MessageManager::Instance().Dispatch(ViewMsg::Show::kId, screen, nullptr, arguments...);
}

// As if the player had closed it.
inline void CloseScreen(ViewType screen) { Tell(ViewMsg::Hide{.screen = screen}); }
template <HasFields Screen>
void CloseScreen(const Screen&) {
  CloseScreen(Screen::kType);
}

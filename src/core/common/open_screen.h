#pragma once
#include "base/message_bus.h"
#include "core/common/view_type.h"

// Opens a screen, from wherever it is wanted; the arguments go to its BeginShow. What else can be asked of screens
// stands in ui/framework/view_manager.h.
//
//   OpenScreen(ViewType::GuildHallView);
//   OpenScreen(ViewType::PropsTipView, &item);
template <class... Arguments>
void OpenScreen(ViewType screen, const Arguments&... arguments) {
  MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, screen, nullptr, arguments...);
}

// As if the player had closed it.
inline void CloseScreen(ViewType screen) { MessageManager::Instance().Dispatch(MsgType::ViewMsg::hide, screen); }

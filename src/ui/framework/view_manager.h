#pragma once
#include <array>
#include <map>
#include <vector>

#include "base/messages/viewmsg.h"
#include "base/singleton.h"
#include "ui/framework/view.h"

// Makes screens and keeps them. A screen that was closed stays as it was until the scene changes.
class ViewLoadManager : public OwnedSingleton<ViewLoadManager>, public Owner {
 public:
  explicit ViewLoadManager(App& app);

  // The screen of that id, new ones switched off. Null, and a line in the log, where there is no such screen.
  View* Load(ViewType type);
  static bool Has(ViewType type);
  void CleanCache();  // before a change of scene

  static std::string GetPathByViewType(ViewType type);

 private:
  Object& Make(const ScreenInfo& info, const ComponentClass& view);

  App& app_;
  Weak<Object> cache_;
  std::map<ViewType, Weak<View>> loaded_;
};

// Puts screens on the canvases of a scene and takes them off, as six messages ask (base/messages/viewmsg.h):
//
//   Show         OpenScreen (core/common/open_screen.h); what the screen opens with stands behind its own fields
//   Hide         CloseScreen, as if the player had closed it
//   HideSelf     at once; none named: the one in front
//   ShowChild    the parent waits until the child closes
//   ShowParent   leads back to it
//   HideAllViews
//
// `logic` can name a class derived from ViewLogicBase, which is then attached to the screen. A screen lies on the
// canvas of its layer, in front of all others there. Each scene that has screens has one manager.
class ViewManager : public Component {
 public:
  // In the lobby, a screen is pushed down while another covers it, and the last one that closes leaves the hall.
  bool isLobby = true;

  ViewType currentView() const;  // the one in front, None without any
  View* GetView(ViewType type) const;
  Weak<Object> CardInFront() const;  // a pop-up, without what dims the rest: notes that pass by stand beside it
  Object& Canvas(ViewShowType layer) const { return *canvases_[std::size_t(layer)]; }
  void HideAllViews();  // also the operation of a button that leads from any screen back to the hall

  void OnCreate() override;
  void OnDestroy() override;
  void Describe(Fields& fields) override;

 private:
  struct Request {
    ViewType type{}, parent{}, child{};
    std::string_view logic{};
    Args args{};
  };
  void ShowBase(const Request& request);
  void HideBase(ViewType type);
  void PushDown(View& covered);
  void ShowLobbyView();

  void OnShow(const Args& args);
  void OnHide(const ViewMsg::Hide& message);
  void OnHideSelf(const ViewMsg::HideSelf& message);
  void OnShowChild(const Args& args);
  void OnShowParent(const Args& args);

  std::array<Weak<Object>, 4> canvases_;  // by ViewShowType
  std::vector<Weak<View>> existView_;
  std::vector<MessageManager::Subscription> subscriptions_;
};

// A part that some requests add to a screen.
class ViewLogicBase : public Component {
 public:
  virtual void BeginShowLogic() {}
};

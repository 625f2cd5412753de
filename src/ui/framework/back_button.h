#pragma once
#include <functional>
#include <vector>

#include "base/singleton.h"
#include "engine/component.h"

class App;

// Something that the back key closes. Every screen has one while it is shown; templates add more.
class UiBackButtonNode final : public Component {
 public:
  Weak<Object> backTargetObj;  // is clicked in place of closing the screen
  bool isBaseView = false;     // the scene's own interface: the key pauses the battle or offers to leave the game
  bool isGuideNode = false;    // of the tutorial: comes before all but boxes
  bool canBeClose = true;

  void ComeFirst();  // it was shown already, and is in front again

  void OnEnable() override;
  void OnDisable() override;
  void Describe(Fields& fields) override;
};

// Turns the back key into an action on what is in front. A screen that stays open, because it asks first or was
// refused, keeps the key.
class UiBackButtonMgr : public OwnedSingleton<UiBackButtonMgr>, public Owner {
 public:
  explicit UiBackButtonMgr(App& app);

  void Press();

  bool isInWebState = false;                                 // a web page is open and has the key
  std::function<bool()> pauseBattle = [] { return false; };  // false: there is none to pause

 private:
  friend class UiBackButtonNode;
  void Act(UiBackButtonNode& node);
  void AskToQuit();

  App& app_;
  std::vector<Weak<UiBackButtonNode>> nodes_;  // in the order in which they were shown
};

#pragma once
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "base/message_bus.h"
#include "base/replacements.h"
#include "config/enums/moneytype.h"
#include "config/enums/viewshowmode.h"
#include "core/common/open_screen.h"
#include "engine/component.h"
#include "engine/tween.h"
#include "engine/ui/widgets.h"
#include "net/protocol/requester.h"
#include "ui/framework/renewal.h"

// A screen declares its widgets and the messages that it hears as members, and then reads like a description of itself:
//
//   struct AccountPopView final : View {
//     Text   title{*this, "title", Lang::Login::AccountCentreTitle};
//     Button close{*this, "close", &AccountPopView::HideView};
//     On     bound{*this, &AccountPopView::OnBound};
//     On     newDay{*this, GlobalMsg::DailyRefresh::kId, &AccountPopView::AskAgain};
//
//     void BeginShow(const Args& args) override;         // const Screens::AccountPopView opened = args;
//     void OnBound(const SdkCallbackMsg::BindAccount& answer);
//     void AskAgain();
//   };
//   REGISTER_VIEW(AccountPopView);                     // in the source
//
// Screens open and close through the message bus (view_manager.h). What the data has no template for is arranged by the
// engine from the declarations.

class On;
class Every;

// What screens and the panels inside of them have in common: widgets, messages, requests to the game server. Where the
// data has a layout for the class, "Chinese/UI/Layout/<class>", it changes what was built: places, sizes, looks.
//
// A panel, as a page behind a tab, derives from it and is a member of its screen:
//
//   PanelOf<SkillPanel> skills{*this, "skills"};
//   skills->InitPanel(hero);
class UiPart : public Renewed, public Widgets, public Requester {
 public:
  void OnCreate() override;  // finds or builds the widgets, and begins to listen
  void OnEnable() override;
  bool IsReplaceable(std::string_view operation) const override;  // also the messages that it hears, and Renew

 protected:
  virtual std::string_view LayoutName() const { return Class().name; }  // classes that look alike can share one

 private:
  friend class On;
  friend class Every;
  void ApplyOwnLayout();

  std::vector<On*> listeners_;
  std::vector<Every*> ticks_;
};

// Hears a message from the first moment of its part to the last. A method that takes the message's struct says by that
// which one it is.
class On : public Owner {
 public:
  template <class Part, HasFields Message>
  On(Part& part, void (Part::*method)(const Message&)) : On(part, Message::kId, method) {}
  template <class Part, class... Parameters>
  On(Part& part, MsgId message, void (Part::*method)(Parameters...)) : part_(part), message_(message) {
    call_ = [&part, method]([[maybe_unused]] const Args& args) {
      if constexpr (sizeof...(Parameters) == 0) {
        (part.*method)();
      } else {
        (part.*method)(args);
      }
    };
    static_cast<UiPart&>(part).listeners_.push_back(this);
  }
  On(const On&) = delete;

 private:
  friend class UiPart;
  std::string_view Name() const;  // of the message, without its group
  void Begin() { subscription_ = {MessageManager::Instance(), message_, Bind<&On::Hear>(this)}; }
  void Hear(const Args& args);

  UiPart& part_;
  MsgId message_;
  std::function<void(const Args&)> call_;
  MessageManager::Subscription subscription_;
};

// Calls a method again and again while its part is shown, in real time: count-downs, what others may have changed.
//
//   Every tick{*this, 10, &MailItem::CalculateTime};
class Every {
 public:
  template <class Part>
  Every(Part& part, float seconds, void (Part::*method)())
      : seconds_(seconds), call_([&part, method] { (part.*method)(); }) {
    static_cast<UiPart&>(part).ticks_.push_back(this);
  }
  Every(const Every&) = delete;

 private:
  friend class UiPart;
  Routine Run();

  float seconds_;
  std::function<void()> call_;
};

// A text that says that a touch anywhere closes the pop-up, and makes it so while it is shown.
//
//   TouchToClose hint{*this, "hint"};
class TouchToClose : public Text {
 public:
  template <class Screen>
  TouchToClose(Screen& screen, std::string_view name) : TouchToClose(screen, name, OwnText()) {}
  template <class Screen>
  TouchToClose(Screen& screen, std::string_view name, std::string text)
      : TouchToClose(screen, name, std::move(text), &Screen::HideView) {}
  template <class Screen, class Method>
  TouchToClose(Screen& screen, std::string_view name, std::string text, Method onTouch)
      : Text(screen, name, std::move(text)), onTouch_(Listener<Screen, Method>(screen, name, onTouch)) {}

  void Bind(Object& object) override;

 private:
  static std::string OwnText();

  std::function<void()> onTouch_;
};

// The currencies that the bar on top shows while the screen is in front, and which of them have a button to get more.
struct MoneyTopInfo {
  std::vector<MoneyType> moneyTopTypes;
  std::vector<bool> showAddBtns;
};
inline const MoneyTopInfo kLobbyMoney{{MoneyType::Action, MoneyType::Diamond}, {true, true}};

// What lies behind a screen's widgets: a card around them, the world, or a quiet evening that hides it. Without the
// card they have all of the display.
enum class Backdrop { Card, World, Room };

class View : public UiPart {
 public:
  virtual const ScreenInfo& Info() const;  // its line in core/common/screens.txt, which names its class
  ViewType viewType() const { return Info().type; }

  // Each time it opens, with the arguments of the request: keeps them, fills text fields, and asks the server first
  // where that is needed. What there is to see is shown by Renew, which follows.
  virtual void BeginShow(const Args& /*args*/) {}
  // Instead of it, where the screen is open already.
  virtual void UpdateView(const Args& /*args*/) {}
  // Each time that the screen above it has closed: to ask for what only the server knows, as tasks and ranks.
  virtual void OnUncovered() {}

  void OpenView(const Args& args);  // by the ViewManager

  // A screen that was opened from another one leads back there.
  virtual void HideView();
  void HideViewSelf();
  void HideViewSoon();  // from a Renew, which finds that what it shows is gone

  void ShowEconomy();
  void ShowTitle(bool shown) const;  // the ribbon of a covered card would stick out behind that of the upper one

  // False while it waits for its server. Until then, what lies below stays as it is.
  bool HasCome() const { return hasCome_; }

  void Describe(Fields& fields) override;

 protected:
  MoneyTopInfo moneyTopInfo_;  // may be set in the constructor

  // The first request of a screen that is nothing without the answer, sent from BeginShow. A refusal shows its text and
  // closes the screen; else it ends its wait, and the handler fills it before anybody sees it. Who left in the meantime
  // finds a screen that asks again.
  //
  //   showMode = ViewShowMode::WaitNetwork;                    // in the constructor
  //   OpenWith<GetShopInfo>({}, &ShopView::OnShopInfo);
  template <class Command, class Screen, class... Parameters>
  void OpenWith(typename Command::Request request, void (Screen::*handler)(Parameters...),
                void (*onRefused)() = nullptr) {
    holdsBack_ = true;
    SendTelling<Command>(std::move(request), handler, [this, onRefused](bool isGranted) {
      if (!GetObject().Active()) return false;
      isGranted ? LoadViewEnd() : HideView();
      if (!isGranted && onRefused) onRefused();
      return isGranted;
    });
  }

 public:
  // With WaitNetwork and NeedAnimation it is masked until the answer to its first request; the latter then plays its
  // opening animation. With None it lies upon what is there, which keeps its currencies, and appears by itself.
  ViewShowMode showMode = ViewShowMode::Normal;
  Backdrop backdrop = Backdrop::Card;  // of one that is built
  std::string openSound = "Common/Music/Ui/Open", openAnimation;
  ViewType parentViewType{};  // the screen from which it was opened
  ViewType childViewType{};   // the one that led back here
  Weak<View> covered;         // what was in front before; tips cover nothing

 private:
  void LoadViewEnd();  // what it waited for is there
  Routine Reveal();
  Routine HideAfterRound();
  void ShowContent(bool shown);
  void Appear();
  void Come();
  void PlayViewSound();
  void PlayViewAnimation();

  bool hasCome_ = true;
  RoutineHandle reveal_;
  Weak<Tween> dimming_;
  mutable const ScreenInfo* info_ = nullptr;  // once it was asked for
};

const ScreenInfo& GetScreenInfo(ViewType type);  // of an id that isn't one: that of None

#define REGISTER_VIEW(Class) REGISTER_COMPONENT(Class)

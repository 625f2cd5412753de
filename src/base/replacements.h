#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/boxed.h"

// Operations of the client that a script replaced while it runs, named "Class.Operation". They are looked up where the
// client binds operations by name:
//
//   PlayerNews.OnRise      a method that others call later: listeners of messages, updates, timed calls
//   LoginScene.OnStart     what happens to a component: OnCreate, OnEnable, OnStart, OnDisable, OnDestroy
//   LoginView.Renew        a screen or a part of one shows the player's state anew
//   LoginView.start        a widget is used, by the name in its declaration
//   LoginView.startLogin   a screen or part hears the message Msg.GlobalMsg.startLogin by an On
//   LoginView.LoginAccount the reply to a request, by its command
//
// Class is the one that declares the method, the widget or the handler of the reply; for all else that of the
// component. Without any replacement that costs one test.
//
// The battle simulation binds its operations in its own way: a replacement on one machine would split a team battle.
namespace Replacements {

// Gets the arguments, as far as messages can carry such values, and what would have been called.
using Operation = std::function<void(const Args& args, const std::function<void()>& original)>;

void Set(std::string_view name, Operation operation);
void Remove(std::string_view name);
void Clear();

inline bool any = false;
const Operation* FindReplaced(std::string_view owner, std::string_view name);

// Null where the operation is the client's own.
inline const Operation* Find(std::string_view owner, std::string_view name) {
  return any ? FindReplaced(owner, name) : nullptr;
}

// A name that the compiler knows. It enters itself in a list before the program begins, so that a script can be told of
// names that match nothing. An owner alone stands for a class that has widgets.
struct Known {
  explicit Known(std::string_view owner, std::string_view operation = {}) : owner(owner), operation(operation) {}

  std::string_view owner, operation;
  const Known* next = std::exchange(first, this);
  inline static const Known* first = nullptr;
};
inline const Operation* Find(const Known& known) { return Find(known.owner, known.operation); }
bool IsKnown(std::string_view owner, std::string_view operation);

std::vector<std::string> Names();  // of what is replaced now

}  // namespace Replacements

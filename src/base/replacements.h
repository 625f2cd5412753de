#pragma once
#include <functional>
#include <string_view>

#include "base/boxed.h"

// Operations of the client that a script replaced while it runs, named "Class.Operation". They are looked up where the
// client binds operations by name: listeners of messages, update actions and timed calls by their method, hooks of
// components and screens, widgets ("LoginView.start") and replies ("HeroView.HeroEquip") by what they belong to.
// Without any replacement that costs one test.
//
// The battle simulation binds its operations in its own way: a replacement on one machine would split a team battle.
namespace Replacements {

// Gets the arguments, as far as messages can carry such values, and what would have been called.
using Operation = std::function<void(const Args& args, const std::function<void()>& original)>;

void Set(std::string_view name, Operation operation);
void Remove(std::string_view name);
void Clear();

inline bool any = false;
const Operation* FindReplaced(std::string_view name);
const Operation* FindReplaced(std::string_view owner, std::string_view name);

// Null where the operation is the client's own.
inline const Operation* Find(std::string_view name) { return any ? FindReplaced(name) : nullptr; }
inline const Operation* Find(std::string_view owner, std::string_view name) {
  return any ? FindReplaced(owner, name) : nullptr;
}

}  // namespace Replacements

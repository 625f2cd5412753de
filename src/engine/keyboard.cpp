#include "engine/keyboard.h"

#include <SDL.h>

#include <algorithm>
#include <iterator>
#include <utility>

#include "engine/input.h"

namespace {
constexpr std::pair<int, int> kPlaces[] = {
    {SDL_SCANCODE_BACKSPACE, kKeyBackspace}, {SDL_SCANCODE_TAB, kKeyTab},       {SDL_SCANCODE_RETURN, kKeyEnter},
    {SDL_SCANCODE_KP_ENTER, kKeyEnter},      {SDL_SCANCODE_ESCAPE, kKeyBack},   {SDL_SCANCODE_AC_BACK, kKeyBack},
    {SDL_SCANCODE_SPACE, kKeySpace},         {SDL_SCANCODE_DELETE, kKeyDelete}, {SDL_SCANCODE_LEFT, kKeyLeft},
    {SDL_SCANCODE_RIGHT, kKeyRight},         {SDL_SCANCODE_UP, kKeyUp},         {SDL_SCANCODE_DOWN, kKeyDown},
    {SDL_SCANCODE_HOME, kKeyHome},           {SDL_SCANCODE_END, kKeyEnd},       {SDL_SCANCODE_0, '0'}};
constexpr int kOthers = 2000;
}  // namespace

int KeyAt(int scancode) {
  if (SDL_SCANCODE_A <= scancode && scancode <= SDL_SCANCODE_Z) return 'A' + scancode - SDL_SCANCODE_A;
  if (SDL_SCANCODE_1 <= scancode && scancode <= SDL_SCANCODE_9) return '1' + scancode - SDL_SCANCODE_1;
  const auto* place = std::ranges::find(kPlaces, scancode, &std::pair<int, int>::first);
  return place == std::end(kPlaces) ? kOthers + scancode : place->second;
}

// Keyboards of other scripts have Latin letters beside their own, where those of the US have them.
std::string PrintedOn(int key) {
  if (key < 'A' || 'Z' < key) return {char(key)};
  const int code = SDL_GetKeyFromScancode(SDL_Scancode(SDL_SCANCODE_A + key - 'A'));
  if ('a' <= code && code <= 'z') return {char(code - 'a' + 'A')};
  return {char(' ' < code && code < 0x7f ? code : key)};
}

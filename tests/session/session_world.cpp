#include "session_world.h"

// clang 14 can't build this inside of the class: a routine in a header fails under its sanitizers.
Routine SessionWorld::Die(Avatar& hero) {
  hero.healthMgr->UpdateHp(-hero.healthMgr->curAvatarHp(), false);
  co_return;
}

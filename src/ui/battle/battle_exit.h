#pragma once
#include "core/common/view_type.h"

class View;

// From a result screen that may also be seen outside of battles, where it only closes. `next`: what the lobby opens, in
// place of where the fight began.
void LeaveResult(View& result, ViewType next = {});

#pragma once
#include <string>

#include "core/common/date_time.h"

// A day as the language of the moment writes it: "3 Apr 2026". With the time of day it is DateTime::Text.
std::string DateText(DateTime day);

#pragma once
#include <string>

#include "core/common/date_time.h"

// A day as the language of the moment writes it: "3 Apr 2026". With the time of day it is DateTime::Text.
std::string DateText(DateTime day);
// Its month for texts that take it apart: "Apr", or the number where the language has no names for them.
std::string MonthText(DateTime day);

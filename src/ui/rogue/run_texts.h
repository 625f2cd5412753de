#pragma once
#include <string>

std::string BlessingText(int buffId, int quality, int level);  // what it does, and how much

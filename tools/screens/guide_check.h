#pragma once
#include "checks/faults.h"

class App;

// The steps of the tutorial: what they lead to, say, do and point at. All screens have to be there already.
void CheckGuides(App& app, const JsonValue& document, const GameData::File& file, Faults& faults);

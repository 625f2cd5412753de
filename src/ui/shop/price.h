#pragma once
#include <string_view>

#include "config/cells.h"
#include "engine/ui/widgets.h"

// Of several prices the first that the player can pay, else the last.
ItemCount PriceToPay(std::string_view costChoice);

// What something costs, on a button or a cell: red where the player lacks some.
void ShowPrice(const ItemCount& price, Picture& icon, Text& count);

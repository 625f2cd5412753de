#pragma once
#include <string_view>

#include "config/cells.h"
#include "ui/framework/view.h"

// The money bar of a purchase shows what it takes.
MoneyTopInfo MoneyFor(const ItemCount& price);

// Of several prices the first that the player can pay, else the last.
ItemCount PriceToPay(std::string_view costChoice);

// What something costs, on a button or a cell: red where the player lacks some. `withHeld` also tells what he has.
void ShowPrice(const ItemCount& price, Picture& icon, Text& count, bool withHeld = false);

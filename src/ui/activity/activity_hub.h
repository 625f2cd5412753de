#pragma once
#include "base/message_bus.h"
#include "config/enums/activitytype.h"
#include "config/language_row.h"

class EntryPopups;

// The screens that show activities, five of one kind: each has those whose row names its type.
struct HubKind {
  ActivityType type{};
  MsgId select, update;  // a tab was chosen; something has changed on the server
  LangText name{};
  bool hasPicture = false;                 // its name is a picture
  bool hearsWhileHidden = false;           // of the two messages
  void (EntryPopups::*shown)() = nullptr;  // it may open by itself when the player comes, and this says that he saw it
};

const HubKind* HubOf(ActivityType type);  // null for a type without one

#pragma once

class View;

// The ways out of a battle. Whoever fights in a team's room decides for all: they see the result and leave together.

// The screen that tells of the result, by the battle's type. Main trials that offer a blessing ask for it first.
void OpenBattleResult();

// Where the result has little to say, it comes without being asked for. A team isn't hurried.
bool EndsByItself();

// From a result screen, with the others of the team. `next`: what the lobby opens, in place of where the fight began.
void LeaveBattle(ViewType next = {});

// From a result screen that may also be seen outside of battles, where it only closes.
void LeaveResult(View& result, ViewType next = {});

// In the middle of the fight, alone. A run first tells the server what it brought, and its result screen follows.
void GiveUpBattle();

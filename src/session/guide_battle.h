#pragma once

// The first battle of a new player, on a fixed map and with a hero that is dressed for it. The tutorial leads through
// it; the first run follows by itself.
void StartGuideBattle();

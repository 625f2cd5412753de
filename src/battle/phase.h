#pragma once

// The life of whatever runs in a battle for a while: effects, buffs, muzzles, bullets, weapons, skills, the games of
// rooms, and the battle's own course. What a kind does stands in hooks that are named alike everywhere, after when they
// run:
//
//   Begin()       once, when it begins
//   FirstFrame()  once, in the first frame after that
//   Frame()       in each frame that follows
//   End()         once, whoever ends it
//
// Their base does its own part around them, so no kind calls a hook of its base; only a mode of battle does that adds
// to another one. Finish() ends one from outside or inside.
//
// Two differ:
// - A muzzle lives anew with each trigger, and its hooks hold the work itself. A kind with hooks of its own does that,
//   too: Pay() in FirstFrame, FireStep() in Frame, Close() in End. Without Close() the weapon never hears that the shot
//   is over.
// - A bullet has no FirstFrame, and its Frame is the whole flight with the rules that end it. Whoever only flies
//   otherwise has an OnMove of his own.
enum class Phase { kNone, kBegun, kRunning, kOver };

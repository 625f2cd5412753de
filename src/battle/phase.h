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
enum class Phase { kNone, kBegun, kRunning, kOver };

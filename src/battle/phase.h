#pragma once

// The life of whatever runs in a battle for a while: effects, buffs, muzzles, bullets, weapons, skills, and the
// battle's own course. What a kind does stands in hooks that are named alike everywhere, after when they run:
//
//   Begin()       once, when it begins
//   FirstFrame()  once, in the first frame after that
//   Frame()       in each frame that follows
//   End()         once, whoever ends it
//
// Their base does its own part around them, so no kind calls a hook of its base. Finish() ends one from outside or
// inside.
enum class Phase { kNone, kBegun, kRunning, kOver };

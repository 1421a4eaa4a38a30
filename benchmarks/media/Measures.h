#pragma once

// Each prints its own lines.
void measureVideo();
void measureCall();
void measureIdle();
void measureJitter();

// An echo in simulated rooms: alone; in a talk whose delay jumps; while both talk from the first word on; where the
// speaker isn't as it was or should be; while both talk and the delay jumps; after the phone has been moved; and when
// the room's noise no longer covers it.
void measureEcho();
void measureTalk();
void measureBothAtOnce();
void measureLoudness();
void measureClipping();
void measureHeadphones();
void measureJumps();
void measureMoves();
void measureRevealed();

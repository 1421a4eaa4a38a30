#pragma once

/// Prints what a guest hears of himself, and how he hears a person at the host's, where the host is on the devices of a
/// real sound server and his microphone hears his loudspeaker. Afterwards this process finds no sound devices any more.
void measureEcho();

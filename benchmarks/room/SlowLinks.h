#pragma once

/// Two speak without pictures over a link that carries little more than that: after it has lost packets for a while,
/// and after their cameras have been on.
void measureSoundAlone();

#pragma once

/// Prints what the host's app costs in a group meeting with five guests. All six are the whole app, worked by taps.
void measureSix();

#pragma once

/// One way of the guest's link sways all the time, as a weak mobile link does: how long the picture that goes that way
/// stands, and how much of the sound is made up.
void measureWeakLink();

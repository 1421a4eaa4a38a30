#pragma once

/// The guest's way up sways all the time, as a weak mobile link does: how long the guest's picture stands for the host,
/// and how much of the guest's sound is made up.
void measureWeakUplink();

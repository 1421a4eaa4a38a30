#pragma once

#include <cstdint>
#include <string>

// The ring enabler: it knows where the tones of a call are, and stops those that play. For the main thread.

struct RmeTone {
    const char* label;
    /// Of its file in the ring folder, without the extension.
    const char* baseName;
};

int Rme_EnbStart();
/// Also forgets the folder.
void Rme_EnbStop();

/// "ring" until set.
int Rme_RingSetDir(std::string folder);
std::string Rme_RingGetDir();
/// Types 0 to 11 are the keys, 12 to 20 the signals of a call. Null for any other.
const RmeTone* Rme_RingGetTone(uint32_t type);

/// Takes a tone type, or MVC_SOUND_ALL.
int Rme_SndStop(uint32_t type);

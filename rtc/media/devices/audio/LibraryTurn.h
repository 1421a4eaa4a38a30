#pragma once

#include "rtc/media/devices/audio/SoundDevice.h"

#include <stop_token>

namespace qivmme::audio {

/// A device's thread holds it for as long as it may call the sound library. Any such call can hang, for ever or until a
/// sound server moves on, so nobody waits for the thread of a device that was closed. The next device
///  - gives the one before it half a second to close, since some sound cards take only one stream;
///  - then takes that one to hang, and opens beside it;
///  - but stays silent, and waits, while as many as `MostAtOnce` are in the library: a library that hangs for ever must
///    not gain a thread with each meeting.
class LibraryTurn {
public:
    /// Of microphones, and as many of speakers.
    static constexpr int MostAtOnce = 3;

    /// Returns when it is this device's turn, or when `stop` asks it to give up.
    LibraryTurn(Direction direction, const std::stop_token& stop);
    ~LibraryTurn();
    LibraryTurn(const LibraryTurn&) = delete;
    LibraryTurn& operator=(const LibraryTurn&) = delete;

private:
    int& _inLibrary;
};

} // namespace qivmme::audio

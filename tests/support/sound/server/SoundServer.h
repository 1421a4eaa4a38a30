#pragma once

#include "tests/support/Program.h"

namespace support {

/// A PulseAudio daemon whose default microphone hears its speaker. A second one, "deaf", hears nothing.
class SoundServer : public Program {
public:
    /// False when scripts/fetch-sound-server could not get the package.
    static bool isInstalled();
    /// From now on this process, and those that it starts, find no sound devices but those of a server in this folder.
    static void confineTo(const std::string& folder);

    /// Returns when it takes connections, and throws when it doesn't start.
    explicit SoundServer(const std::string& folder);
};

} // namespace support

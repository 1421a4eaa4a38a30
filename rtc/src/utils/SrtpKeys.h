#pragma once

#include "rtc/src/client/base/JsonValue.h"

namespace vyx {

/// The keys that a client offers in its join request, or that the server names in the reply.
struct SrtpKeys {
    std::string audio;
    std::string video;
    std::string screen;

    /// Three keys of 30 lower-case letters, from the secure random source.
    static SrtpKeys draw();
    JsonValue toJson() const;
};

} // namespace vyx

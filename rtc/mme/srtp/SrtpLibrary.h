#pragma once

namespace rtc {

/// Keeps libsrtp initialised: the first of these starts the library, and the last shuts it down. Each session holds
/// one, so that stopping the media environment doesn't pull the ciphers from under a stream that is still open.
class SrtpLibrary {
public:
    SrtpLibrary();
    ~SrtpLibrary();
    SrtpLibrary(const SrtpLibrary&) = delete;
    SrtpLibrary& operator=(const SrtpLibrary&) = delete;
};

} // namespace rtc

#pragma once

#include <cstdint>

namespace Common {

/// Tells a network that blocks UDP from one that is out. While a UDP connection owes an answer, it and its TCP partner
/// are both asked for a sign of life, and UDP is blocked if only TCP gives one. It has no lock: as a value that fits
/// into an atomic (for Clang only when it is aligned as a number of its size), any thread may look at it.
class alignas(uint64_t) BlockageWatch {
public:
    enum class Verdict {
        None,
        Ask, ///< ask both connections
        Blocked,
    };

    /// To be called every few hundredths of a second for as long as UDP owes its answer; then a new watch is due.
    Verdict judge(bool tcpHasAnswered, unsigned now);
    bool isRunning() const { return _isRunning; }

private:
    Verdict ask(unsigned now);

    uint32_t _askedAt = 0;
    uint16_t _patience = 1000;
    bool _isRunning = false;
    bool _wasOut = false; ///< TCP didn't answer in time either
};

} // namespace Common

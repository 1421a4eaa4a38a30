#pragma once

#include <cstdint>
#include <deque>
#include <optional>

namespace qivmme::audio {

/// Remembers when the network stood still for a moment, as Wi-Fi does each time that it looks for other networks, and
/// then delivered all that had waited at once. All times are in samples.
class StallMemory {
public:
    /// For each packet, with how much later it has come than the quickest ones do.
    void add(int64_t lateness, int64_t now, bool inOrder);

    /// How long to wait for what the next stall will hold up. Zero unless one has come again within half a minute.
    int64_t worthWaitingFor() const { return _worthWaitingFor; }
    /// Whether a packet may have come so late because of such a stall.
    bool explains(int64_t lateness) const { return _worthWaitingFor > 0 && lateness <= _longest; }

private:
    struct Stall {
        int64_t end = 0;
        int64_t length = 0;
    };

    void measure();

    std::deque<Stall> _stalls;
    int64_t _longest = 0;
    int64_t _worthWaitingFor = 0;
    /// A late packet that may be the first one of a stall.
    std::optional<Stall> _suspected;
    std::optional<int64_t> _lastTrouble;
};

} // namespace qivmme::audio

#pragma once

#include <chrono>
#include <cstddef>

namespace qivmme::audio {

/// Finds the silence that a sound system played because our sound came late. The system asks for new sound as it plays
/// the old, so all that it has asked for keeps pace with the clock, and falls behind for good with each such gap.
class PlayoutGaps {
public:
    using Clock = std::chrono::steady_clock;

    /// Takes note of a request. Gives the length of a gap that has become certain with it, in samples, and mostly 0.
    size_t onRequest(size_t samples, Clock::time_point now);
    /// The next stream's buffer holds so many more samples, which it asks for at once.
    void expectMore(size_t samples) { _usualLead += double(samples); }

private:
    Clock::time_point _start{};
    Clock::time_point _lastRequest{};
    int _requests = 0;
    size_t _requested = 0;
    /// By how many samples the requests are ahead of the clock: the most since the last look, and as a rule.
    double _lead = 0;
    double _usualLead = 0;
};

} // namespace qivmme::audio

#pragma once

#include "rtc/media/audio/jitter/JitterBuffer.h"
#include "tests/rtc/client/support/TestClient.h"

#include <set>

/// Plays what one member hears of the other, who speaks all the time.
class Ear {
public:
    Ear(support::TestClient& listener, const std::string& talker);

    /// Call it every 10 ms.
    void play(bool isMeasured);
    /// `mostConcealed` is the goal for the sound that is made up, in percent.
    void report(const std::string& line, double mostConcealed) const;
    /// Of all that was measured.
    double concealedPercent() const { return concealedPercent(0, _concealedMs.size()); }

private:
    double concealedPercent(size_t from, size_t frames) const;
    void receive(int64_t sentMs);

    const int64_t _startMs;
    const std::shared_ptr<qivmme::audio::Decoder> _decoder;
    qivmme::audio::JitterBuffer _buffer;
    std::set<int64_t> _received;
    // For each frame.
    std::vector<double> _delaysMs;
    std::vector<double> _concealedMs;
};

#pragma once

#include <cstdint>
#include <deque>

namespace qivmme {

/// How a stream is to be protected at the moment. A factor is the number of FEC packets for 255 media packets.
struct Protection {
    uint8_t deltaFactor = 0;
    uint8_t keyFactor = 0;
    bool nack = false;

    bool operator==(const Protection&) const = default;
};

/// Chooses the amount of FEC from the reported loss, the round trip and the size of the frames. It is given the time
/// and has no lock.
class LossProtection {
public:
    struct Methods {
        bool nack = false;
        bool fec = false;
        /// With both methods, FEC fades in between these round trips. -1 means no bound.
        int lowRttMs = -1;
        int highRttMs = -1;
    };

    void setMethods(const Methods& methods) { _methods = methods; }
    bool hasMethod() const { return _methods.nack || _methods.fec; }

    /// `loss` is in 1/256.
    void addReport(uint8_t loss, uint32_t rttMs, int64_t nowMs);
    void addFrame(float packets, bool keyFrame);

    /// The recent average; on a slow path, where a repeat comes too late, the recent maximum.
    float filteredLoss() const;
    Protection protection() const;

private:
    struct Report {
        int64_t timeMs;
        uint8_t loss;
    };

    double fecWeight() const;

    Methods _methods;
    std::deque<Report> _reports;
    uint32_t _rttMs = 0;
    float _packetsPerDeltaFrame = 1;
    float _packetsPerKeyFrame = 3;
};

} // namespace qivmme

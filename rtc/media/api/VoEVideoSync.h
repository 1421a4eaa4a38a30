#pragma once

#include <cstdint>
#include <optional>

namespace qivmme {

struct PlayoutPosition {
    /// From a packet's arrival until it is heard.
    int delayMs = 0;
    /// The RTP time stamp of the sound that is being heard.
    uint32_t rtpTimestamp = 0;
    /// The same instant on the sender's NTP clock, in milliseconds; known once a sender report has come.
    std::optional<int64_t> senderNtpMs;
};

/// For keeping pictures in step with a channel's sound.
class VoEVideoSync {
public:
    virtual ~VoEVideoSync() = default;

    /// Fails until the channel plays what it receives.
    virtual int GetPlayoutPosition(int channel, PlayoutPosition& position) = 0;
    /// Holds the sound back by at least so much, for pictures that arrive later than it.
    virtual int SetMinimumPlayoutDelay(int channel, int delayMs) = 0;
};

} // namespace qivmme

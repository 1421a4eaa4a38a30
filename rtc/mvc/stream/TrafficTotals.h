#pragma once

#include "rtc/media/api/VoiceTypes.h"

namespace rtc::mvc {

/// With the IP, UDP and RTP header of each packet. The engine's counters wrap, and so does this.
constexpr uint32_t bytesOnTheWire(uint32_t payloadBytes, uint32_t packets) {
    return payloadBytes + 40 * packets;
}

struct TrafficTotals {
    uint32_t sentBytes = 0;
    uint32_t receivedBytes = 0;

    void add(const qivmme::VoiceDataCounters& counters) {
        sentBytes += bytesOnTheWire(counters.bytesSent, counters.packetsSent);
        receivedBytes += bytesOnTheWire(counters.bytesReceived, counters.packetsReceived);
    }
};

} // namespace rtc::mvc

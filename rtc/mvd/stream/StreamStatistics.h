#pragma once

#include "rtc/media/api/VideoObservers.h"
#include "rtc/mvd/MvdEvents.h"
#include "rtc/mvd/MvdStatistics.h"
#include "rtc/mvd/stream/StreamTexts.h"

#include <chrono>

namespace rtc::mvd {

/// One direction's traffic at the last report.
struct Traffic {
    uint32_t bitRate = 0;
    uint64_t bytes = 0;
    uint32_t packets = 0;

    /// With the IP, UDP and RTP headers.
    uint64_t wireBytes() const { return bytes + 40 * uint64_t{packets}; }
};

struct TrafficStatistics {
    Traffic sent;
    Traffic received;

    static TrafficStatistics of(const qivmme::VideoDataCounters& counters);
};

/// What a stream knows of how it is doing: the engine's reports as texts, averages and quality levels. It is given the
/// figures and the time, and calls nothing but the log.
class StreamStatistics {
public:
    using Time = std::chrono::nanoseconds;

    /// What the engine says once a second; nothing where it can't tell.
    struct Measurements {
        std::optional<qivmme::VideoRtcpStatistics> sent;
        std::optional<qivmme::VideoRtcpStatistics> received;
        std::optional<qivmme::VideoDataCounters> rtp;
        qivmme::VideoDataCounters total;
    };

    struct Activity {
        bool sendWanted = false;
        bool receiveWanted = false;
        bool sending = false;
    };

    struct LevelChange {
        MvdDirection direction;
        uint32_t level;
    };

    StreamTexts& text() { return _text; }
    const StreamTexts& text() const { return _text; }
    const TrafficStatistics& traffic() const { return _traffic; }

    void onCaptureFrameRate(int frameRate);
    void onOutgoingRate(const qivmme::EncoderStatistics& encoder, Time now);
    void onProtectionRate(uint32_t fecBps, uint32_t nackBps);
    /// A size of 0 x 0 means the one before.
    void onEncodedSize(int width, int height);
    void onSendLevels(int width, int height, uint32_t levels);
    void onSendingStopped(Time now);

    void onPacketTimeout(qivmme::PacketTimeoutKind kind, Time now);
    void onNetworkClasses(int receiveClass, int sendClass);
    void onIncomingCodec(std::string_view name, int width, int height);
    void onIncomingRate(int frameRate, int kbps);
    void onRenderFrameRate(int frameRate);
    void onKeyFrameRequested() { ++_keyRequests; }
    void onReceivingStopped(Time now);

    /// The report of one second. The first complete one goes to the log.
    std::vector<LevelChange> report(const Measurements& measured, const Activity& activity, Time now);
    /// All but the codec and the address.
    MvdSessionReport sessionReport(const qivmme::VideoDataCounters& total, Time now) const;

private:
    struct Average {
        uint64_t sum = 0;
        uint32_t count = 0;

        void add(int64_t value);
        uint32_t value() const { return count == 0 ? 0 : static_cast<uint32_t>(sum / count); }
    };

    /// What sending and receiving have in common.
    struct Direction {
        struct Latest {
            uint32_t frameRate = 0;
            uint32_t width = 0;
            uint32_t height = 0;
        };

        Latest latest;
        Average frameRate;
        int networkClass = 0;
        std::optional<uint32_t> announcedLevel;
        std::optional<Time> start;
        Time earlier{};

        Time duration(Time now) const;
        void stop(Time now);
    };

    void keepSentSize(int width, int height);
    uint32_t reportSent(const std::optional<qivmme::VideoRtcpStatistics>& sent);
    uint32_t reportReceived(const std::optional<qivmme::VideoRtcpStatistics>& received);
    void reportPackets(const std::optional<qivmme::VideoDataCounters>& rtp, uint32_t lost);
    void measureTraffic(const qivmme::VideoDataCounters& total, Time now);

    StreamTexts _text;
    bool _logged = false;

    Direction _send;
    Direction _receive;
    /// Packets are arriving.
    bool _receiving = false;
    uint32_t _keyRequests = 0;
    Average _rttMs;
    Average _jitterMs;
    uint32_t _lossPerMille = 0;
    uint32_t _lastHighestSequence = 0;
    uint32_t _stalledReports = 0;

    TrafficStatistics _traffic;
    std::optional<Time> _trafficTime;
};

} // namespace rtc::mvd

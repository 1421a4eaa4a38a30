#pragma once

#include "rtc/mvc/MvcEvents.h"
#include "rtc/mvc/MvcStatistics.h"
#include "rtc/mvc/stream/AdaptiveRate.h"
#include "rtc/mvc/stream/StreamMedia.h"
#include "rtc/mvc/stream/StreamProtection.h"

#include <chrono>

namespace rtc::mvc {

/// The rates are those of the last sample, with the packets' headers; the counters are the channel's.
struct MvcTrafficStats {
    uint32_t sentBitRate = 0;
    uint32_t receivedBitRate = 0;
    qivmme::VoiceDataCounters counters;
};

/// The peer's last report on what a stream sends.
struct MvcRtcpStats {
    uint32_t recentLossPercent = 0;
    qivmme::VoiceRtcpStatistics report;
    qivmme::VoiceDataCounters counters;
};

/// Samples how a stream fares, writes that into its texts, rates it, and keeps the sums for its reports.
class StreamStatistics final : public StreamMedia::Listener {
public:
    /// The other parts of the stream. They need not exist yet when this is made.
    struct Sources {
        const StreamNetwork& network;
        const StreamMedia& media;
        const StreamProtection& protection;
        const AdaptiveRate& adaptiveRate;
    };

    StreamStatistics(StreamChannel& channel, Sources sources);

    void onSending(bool on) override;
    void onReceiving(bool on) override;

    /// Takes a sample of a stream that has its channel, and gives the events that follow from it.
    std::vector<MvcEvnt> StatsUpdate();

    std::string GetStatistics() const { return _channel.text.text(); }
    std::string GetConfigStats() const { return _channel.text.text(row::Codec); }
    std::string GetSentStats() const { return _sent.summary.text(); }
    std::string GetRecvStats() const { return _received.summary.text(); }

    MvcSessionReport GetSessionReport() const;
    MvcTrafficStats GetTrafficStatistics() const;
    int RtcpGetSta(MvcRtcpStats& statistics) const;

private:
    using Time = std::chrono::nanoseconds;

    struct Direction {
        Direction(MvcDirection whichWay, size_t firstRow);

        const MvcDirection way;
        /// The rows of packets, loss, loss ratio, jitter and bit rate follow one another.
        const size_t packetsRow;
        StatisticsText summary;
        std::optional<Time> startedAt;
        /// The last one that was announced.
        std::optional<uint32_t> rating;
        uint32_t packets = 0;
        uint32_t bytes = 0;
        uint32_t bitRate = 0;
    };

    std::optional<qivmme::VoiceRtcpStatistics> sendSide(Time now) const;
    std::optional<qivmme::VoiceRtcpStatistics> receiveSide() const;
    void show(const Direction& direction, const std::optional<qivmme::VoiceRtcpStatistics>& report);
    uint32_t addReceiveSample(const qivmme::VoiceRtcpStatistics& report);
    void announce(Direction& direction, uint32_t rating, std::vector<MvcEvnt>& events) const;
    bool sampleTraffic(Time now, uint32_t lost, bool fecOn);
    std::optional<float> sampleRate(Direction& direction, uint32_t packets, uint32_t bytes, Time elapsed);
    void sampleCodecRate(bool fecOn, std::vector<MvcEvnt>& events);
    Time sendingTime() const;

    StreamChannel& _channel;
    const Sources _sources;
    Direction _sent;
    Direction _received;
    std::optional<Time> _lastSampleAt;
    /// Of the spells of sending that have ended.
    Time _pastSendingTime{};
    uint32_t _highestSequence = 0;
    uint32_t _receiveSamples = 0;
    uint32_t _rttSum = 0;
    uint32_t _jitterSum = 0;
    uint32_t _lossPerMille = 0;
    bool _dumped = false;
};

} // namespace rtc::mvc

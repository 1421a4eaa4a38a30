#pragma once

#include "rtc/media/audio/channel/SendStream.h"
#include "rtc/media/rate/ReceiveBandwidthEstimator.h"
#include "rtc/media/rate/SendBandwidthEstimation.h"
#include "rtc/media/rtp/Session.h"

namespace qivmme::audio {

/// Fits what a channel sends to the path (ARS). Each end estimates the bandwidth from the packets that it receives and
/// tells the other in a header extension; the sender goes by that, and by the loss in RTCP reports. Where neither
/// comes, as in a room, the codec stays as it was set.
class AdaptiveRate {
public:
    AdaptiveRate(int channel, rtp::Session& session, SendStream& stream)
        : _channel(channel), _session(session), _stream(stream), _fromPeer(channel, _losses) {}

    void setOn(bool on, bool adaptsCodecRate);
    void setRange(int lowBps, int highBps);
    /// Starts from the codec's record again.
    void restart();

    void onPacket(const rtp::IncomingPacket& incoming, int64_t nowMs);
    void onFeedback(const rtp::Feedback& feedback, int64_t nowMs);

private:
    void apply(const std::optional<SendBandwidthEstimation::Update>& update);
    bool movesCodecRate() const;
    uint16_t rttMs() const;

    const int _channel;
    rtp::Session& _session;
    SendStream& _stream;

    bool _on = false;
    bool _adaptsCodecRate = false;
    int _lowBps = 8000;
    int _highBps = 42000;
    std::optional<SendBandwidthEstimation> _toPeer;
    LostRecorder _losses;
    ReceiveBandwidthEstimator _fromPeer;
};

} // namespace qivmme::audio

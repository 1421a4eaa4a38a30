#pragma once

#include "rtc/mvc/stream/StreamChannel.h"

namespace rtc::mvc {

/// How a stream guards against loss: redundant audio (RED) or the codec's own FEC, and retransmission (NACK).
class StreamProtection {
public:
    explicit StreamProtection(StreamChannel& channel) : _channel(channel), _rtp(channel.engine.rtpRtcp()) {}

    /// A negative payload type keeps the stored one. It stays off while a codec is sent that takes no redundancy.
    int RedEnable(bool enable, int payloadType);
    /// The same switch, straight to the engine. Payload type -1 means the codec's own FEC.
    int FecEnableX(bool enable, int payloadType);
    int TptEnableNack(bool enable);

    /// Without video there is room for more redundancy.
    int NotifyVideoStatus(bool videoActive);
    bool isVideoActive() const { return _videoActive; }

    /// Is told of every change of the send codec.
    void setCodecTakesRedundancy(bool takesIt) { _codecTakesRedundancy = takesIt; }
    int reapplyRed() { return RedEnable(_redEnable, _redPayloadType); }
    int reapplyNack() { return TptEnableNack(_nackEnable); }

private:
    StreamChannel& _channel;
    qivmme::VoERTP_RTCP& _rtp;
    bool _redEnable = false;
    int _redPayloadType = -1;
    bool _codecTakesRedundancy = false;
    bool _nackEnable = false;
    bool _videoActive = true;
};

} // namespace rtc::mvc

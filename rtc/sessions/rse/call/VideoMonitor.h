#pragma once

#include "rtc/sessions/names/MtcCallNames.h"

#include <functional>

namespace rtc::rse {

/// Decides whether a call's picture is worth sending. After six seconds without a frame it advises the peer to stop,
/// and to go on when the voice has been good for as long; the peer's advice to us it passes on to the app. The two
/// sides' monitors talk in RTCP application packets, each repeated until it is acknowledged.
class VideoMonitor {
public:
    enum Subtype : uint8_t { ReceiveState = 16, ReceiveStateAck = 17, Advice = 18, AdviceAck = 19 };

    struct Sink {
        std::function<void(Subtype subtype, uint32_t value)> send;
        /// A MTC_CALL_VIDEO_STATUS, or another code of the peer's.
        std::function<void(uint32_t status)> onStatus;
        std::function<void(bool send)> onSendAdvice;
    };

    /// What the engines have last reported. A quality is 1 (very bad) to 5.
    struct Readings {
        uint32_t renderFrameRate = 0;
        uint32_t voiceSendQuality = 3;
        uint32_t voiceReceiveQuality = 3;
    };

    explicit VideoMonitor(Sink sink) : _sink(std::move(sink)) {}

    /// Once a second.
    void tick(const Readings& readings);
    /// False for a subtype that is none of ours.
    bool receive(uint8_t subtype, uint32_t value);

private:
    /// One bit for each second, the latest lowest.
    struct History {
        uint32_t bits = 0;

        void add(bool holds) { bits = bits << 1 | holds; }
        bool heldFor(int seconds) const { return (~bits & ((1u << seconds) - 1)) == 0; }
    };

    void advisePeer(bool send);
    void setStatus(uint32_t status);
    void setSendAdvice(bool send);
    void takePeerState(uint32_t state);

    const Sink _sink;
    uint32_t _status = MTC_CALL_VIDEO_NORMAL;
    bool _sendAdvice = true;
    bool _adviceToPeer = true;
    bool _isAdviceAcknowledged = true;
    History _noFrames, _frames, _goodReceiving, _goodSending;
};

} // namespace rtc::rse

#pragma once

#include "rtc/mvd/core/Vie.h"

namespace rtc::mvd {

/// Lets each end of a stream zoom and pan the other's camera, through items of three bytes (x, y, scale) in the RTP
/// application extension. A request has the agreed subtype and is repeated until the peer reports its view under the
/// next subtype; the one after that acknowledges the report.
class RemoteImageControl {
public:
    /// A pinch: the focus and the pan are shares of the picture that is shown.
    struct Gesture {
        float focusX = 0;
        float focusY = 0;
        float zoom = 1;
        float panX = 0;
        float panY = 0;
    };

    /// `channel` is the stream's, and is followed as it changes.
    RemoteImageControl(const Vie& vie, const int& channel) : _vie(vie), _channel(channel) {}

    bool isActive() const { return _enabled && _requestType != 0; }

    void setRequestType(uint8_t requestType);
    /// Asks the peer for its whole picture, which also has it report its view.
    int RicSetEnable(bool on);
    /// Refused until the peer has answered the request before.
    int RicSetParm(const Gesture& gesture);
    int RtpExtAppSend(uint8_t subtype, ByteSpan data, uint8_t repeatCount);

    /// An item from the peer; `captureId` is our camera. True when the application is to hear of it.
    bool onItem(uint8_t subtype, ByteSpan data, int captureId);

private:
    void answerRequest(qivmme::Clipping wanted, int captureId);
    int request(const qivmme::Clipping& view);

    const Vie& _vie;
    const int& _channel;

    bool _enabled = false;
    /// The first request could not be sent, for want of a channel.
    bool _initPending = false;
    uint8_t _requestType = 0;
    qivmme::Clipping _peerView;
    bool _peerViewValid = false;
};

} // namespace rtc::mvd

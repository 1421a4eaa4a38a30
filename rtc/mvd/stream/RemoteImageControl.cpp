#include "rtc/mvd/stream/RemoteImageControl.h"

#include "rtc/mvd/core/Log.h"

#include <algorithm>
#include <utility>

namespace rtc::mvd {
namespace {

using qivmme::Clipping;
using Item = std::array<uint8_t, 3>;

// Repeat counts of an item.
constexpr uint8_t Withdraw = 0;
constexpr uint8_t Once = 1;
constexpr uint8_t UntilWithdrawn = 255;

constexpr float MinScale = 0.25f;

Item toItem(const Clipping& view) {
    const auto byte = [](float share) { return static_cast<uint8_t>(std::clamp(share, 0.f, 1.f) * 255); };
    return {byte(view.x), byte(view.y), byte(view.scale)};
}

Clipping toView(const Item& item) {
    return {item[0] / 255.f, item[1] / 255.f, item[2] / 255.f};
}

/// The point under the focus stays where it is while the scale changes.
Clipping after(const RemoteImageControl::Gesture& gesture, const Clipping& view) {
    if (gesture.zoom > 1 && view.scale <= MinScale)
        return view;
    const float scale = std::clamp(view.scale / gesture.zoom, MinScale, 1.f);
    const float kept = scale / view.scale;
    const auto moved = [&](float edge, float focus, float pan) {
        const float zoomed = edge * kept + std::min(1.f, edge + view.scale * focus) * (1 - kept);
        return std::clamp(std::clamp(zoomed, 0.f, 1 - scale) - std::clamp(scale * pan, -1.f, 1.f), 0.f, 1 - scale);
    };
    return {moved(view.x, gesture.focusX, gesture.panX), moved(view.y, gesture.focusY, gesture.panY), scale};
}

} // namespace

void RemoteImageControl::setRequestType(uint8_t requestType) {
    _requestType = requestType;
    _peerViewValid = false;
}

int RemoteImageControl::RicSetEnable(bool on) {
    _enabled = on;
    _initPending = on && _channel == NoChannel;
    if (_channel == NoChannel) {
        mvdLog.warn("ZoomInit failed.");
        return ZOS_FAILED;
    }
    request(Clipping{});
    return ZOS_OK;
}

int RemoteImageControl::RicSetParm(const Gesture& gesture) {
    if (_channel == NoChannel) {
        mvdLog.warn("SetZoom failed.");
        return ZOS_FAILED;
    }
    if (!_peerViewValid || !_enabled || !(gesture.zoom > 0))
        return ZOS_FAILED;
    _peerViewValid = false;
    request(after(gesture, _peerView));
    return ZOS_OK;
}

int RemoteImageControl::request(const Clipping& view) {
    return RtpExtAppSend(_requestType, toItem(view), UntilWithdrawn);
}

int RemoteImageControl::RtpExtAppSend(uint8_t subtype, ByteSpan data, uint8_t repeatCount) {
    if (_channel == NoChannel) {
        mvdLog.warn("RtpExtAppSend not send when suspended.");
        return ZOS_FAILED;
    }
    if (failed(_vie.rtp.SendApplicationDefinedRTPExtension(_channel, subtype, data, repeatCount),
               "SendApplicationDefinedRTPExtension."))
        return ZOS_FAILED;
    return std::exchange(_initPending, false) ? request(Clipping{}) : ZOS_OK;
}

bool RemoteImageControl::onItem(uint8_t subtype, ByteSpan data, int captureId) {
    // This is the rate byte of the peer's sender.
    if (subtype == 0)
        return false;
    if (_requestType == 0 || subtype < _requestType || subtype > _requestType + 2)
        return true;
    Item item{};
    std::copy_n(data.begin(), std::min(data.size(), item.size()), item.begin());

    if (subtype == _requestType) {
        answerRequest(toView(item), captureId);
        return false;
    }
    if (subtype == _requestType + 2) {
        RtpExtAppSend(_requestType + 1, item, Withdraw);
        return false;
    }
    _peerView = toView(item);
    _peerView.scale = std::max(_peerView.scale, 1 / 255.f);
    RtpExtAppSend(_requestType, item, Withdraw);
    RtpExtAppSend(_requestType + 2, item, Once);
    return !std::exchange(_peerViewValid, true);
}

/// The report travels with the first picture that shows the new view; at once when there will be none.
void RemoteImageControl::answerRequest(Clipping wanted, int captureId) {
    const uint8_t report = _requestType + 1;
    if (_vie.capture.SetClipping(captureId, wanted, true) != 0)
        RtpExtAppSend(report, toItem(wanted), UntilWithdrawn);
    else
        failed(_vie.codec.SetApplicationData(_channel, report, toItem(wanted), UntilWithdrawn, false),
               "send rtpext application packets to vieEncoder.", "SetRtpExtApplicationPackets");
}

} // namespace rtc::mvd

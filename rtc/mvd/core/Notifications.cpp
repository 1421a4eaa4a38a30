#include "rtc/mvd/core/Notifications.h"

#include "rtc/mvd/stream/MvdStream.h"
#include "rtc/src/clock/Clock.h"
#include "rtc/src/toolbox/Text.h"

namespace rtc::mvd {
namespace {

using qivmme::PacketTimeoutKind;

MVD_EVNT_ID eventOf(PacketTimeoutKind kind) {
    switch (kind) {
    case PacketTimeoutKind::TimedOut:
        return MVD_EVNT_RECV_TIMEOUT;
    case PacketTimeoutKind::PacketsAgain:
        return MVD_EVNT_RECV_AGAIN;
    case PacketTimeoutKind::FirstPacket:
        return MVD_EVNT_RECV_STARTED;
    case PacketTimeoutKind::RtcpTimedOut:
        return MVD_EVNT_RTCP_TIMEOUT;
    case PacketTimeoutKind::Paused:
        break;
    }
    return MVD_EVNT_RECV_STOPPED;
}

} // namespace

void Notifications::post(int channel, std::function<void(MvdStream&)> work) const {
    _task.post([this, channel, work = std::move(work)] {
        if (const auto stream = _streams.byChannel(channel))
            work(*stream);
    });
}

void Notifications::postEvent(int channel, MvdEvnt event) const {
    post(channel, [event = std::move(event)](MvdStream& stream) { stream.raise(event); });
}

void Notifications::onIncomingCodec(int channel, const qivmme::VideoCodec& codec) {
    const MvdCdcCfg record{.iPayload = static_cast<uint32_t>(codec.payloadType),
                           .pcName = codec.name,
                           .iBitRate = codec.startBitrate * 1000,
                           .iFrameRate = static_cast<uint32_t>(codec.maxFrameRate),
                           .iXRes = codec.width,
                           .iYRes = codec.height};
    post(channel, [record](MvdStream& stream) {
        stream.statistics().onIncomingCodec(record.pcName, record.iXRes, record.iYRes);
        stream.raise({.id = MVD_EVNT_RECV_CODEC, .codec = record});
    });
}

void Notifications::onIncomingRate(int channel, int frameRate, int kbps) {
    post(channel, [=](MvdStream& stream) { stream.onIncomingRate(frameRate, kbps); });
}

void Notifications::onDecodedPictures(int channel, int count) {
    if (count == 0)
        post(channel, &MvdStream::onNothingDecoded);
}

void Notifications::onKeyFrameWanted(int channel) {
    post(channel, &MvdStream::onKeyFrameWanted);
}

void Notifications::onDecodeError(int channel, int count) {
    postEvent(channel, {.id = MVD_EVNT_DECODER, .value = static_cast<uint32_t>(count)});
}

void Notifications::onOutgoingRate(int channel, const qivmme::EncoderStatistics& statistics) {
    post(channel, [=](MvdStream& stream) { stream.statistics().onOutgoingRate(statistics, monotonicTime()); });
}

void Notifications::onProtectionRate(int channel, uint32_t, uint32_t fecBps, uint32_t nackBps) {
    post(channel, [=](MvdStream& stream) { stream.statistics().onProtectionRate(fecBps, nackBps); });
}

void Notifications::onEncodeError() {
    _task.post([this] { _listeners.notify({.id = MVD_EVNT_ENCODER}); });
}

void Notifications::onEncodedSize(int channel, int width, int height) {
    post(channel, [=](MvdStream& stream) { stream.statistics().onEncodedSize(width, height); });
}

void Notifications::onSendLevels(int channel, int width, int height, uint32_t levels) {
    post(channel, [=](MvdStream& stream) { stream.statistics().onSendLevels(width, height, levels); });
}

void Notifications::onCaptureFrameRate(int captureId, int frameRate) {
    _task.post([=, this] {
        if (const auto stream = _streams.byCapture(captureId)) {
            stream->statistics().onCaptureFrameRate(frameRate);
            stream->raise({.id = MVD_EVNT_CAPTURE_RATE, .value = static_cast<uint32_t>(frameRate)});
        }
    });
}

void Notifications::onCaptureSize(int, int width, int height) {
    _task.post([=, this] {
        if (const auto first = _streams.first())
            first->statistics().text().set(Row::CaptureResolution, formatText("%dx%d", width, height));
        for (const auto& stream : _streams.all())
            stream->raise({.id = MVD_EVNT_CAPTURE_SIZE,
                           .width = static_cast<uint32_t>(width),
                           .height = static_cast<uint32_t>(height)});
    });
}

void Notifications::onRenderFormat(int channel, int width, int height, int degrees, bool backCamera) {
    postEvent(channel, {.id = MVD_EVNT_RECV_PICTURE,
                        .value = backCamera,
                        .width = static_cast<uint32_t>(width),
                        .height = static_cast<uint32_t>(height),
                        .quarterTurns = static_cast<uint32_t>((360 - degrees) % 360 / 90)});
}

void Notifications::onRenderFrameRate(int channel, int frameRate) {
    post(channel, [=](MvdStream& stream) { stream.onRenderFrameRate(frameRate); });
}

void Notifications::onPacketTimeout(int channel, PacketTimeoutKind kind) {
    post(channel, [=](MvdStream& stream) {
        stream.statistics().onPacketTimeout(kind, monotonicTime());
        stream.raise({.id = eventOf(kind)});
    });
}

void Notifications::onNetworkClasses(int channel, int receiveClass, int sendClass) {
    post(channel, [=](MvdStream& stream) { stream.statistics().onNetworkClasses(receiveClass, sendClass); });
}

void Notifications::onRtpApplicationData(int channel, uint8_t subtype, ByteSpan data, uint32_t timestamp) {
    const MvdEvnt event{
        .id = MVD_EVNT_IMAGE_CONTROL, .subtype = subtype, .timestamp = timestamp, .data = {data.begin(), data.end()}};
    post(channel, [event](MvdStream& stream) {
        if (stream.imageControl().onItem(event.subtype, event.data, stream.sources().captureId()))
            stream.raise(event);
    });
}

void Notifications::onRtcpApplicationData(int channel, uint8_t subtype, uint32_t name, ByteSpan data) {
    postEvent(channel, {.id = MVD_EVNT_RTCP_APP, .subtype = subtype, .name = name, .data = {data.begin(), data.end()}});
}

} // namespace rtc::mvd

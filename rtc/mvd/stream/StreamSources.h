#pragma once

#include "rtc/mvd/core/CaptureTable.h"
#include "rtc/mvd/core/ExternalCapture.h"
#include "rtc/mvd/stream/RemoteImageControl.h"
#include "rtc/mvd/stream/StreamCodecs.h"

namespace rtc::mvd {

/// Where a stream's pictures come from: a camera or file of the capture table, the application, or other streams. They
/// are connected to its channel while it sends.
class StreamSources {
public:
    StreamSources(StreamState& stream, CaptureTable& captures, const StreamCodecs& codecs,
                  const RemoteImageControl& imageControl)
        : _stream(stream), _captures(captures), _codecs(codecs), _imageControl(imageControl),
          _external(stream.vie.capture) {}

    int captureId() const { return _captureId; }
    /// -1 when the engine refuses the source.
    int CaptureAttach(std::string_view name);
    int CaptureDetach();

    int ExtCaptureStart(int width, int height);
    int ExtCaptureStop();
    int ExtCapture(int width, int height, ByteSpan picture, uint32_t format, int64_t timeMs);

    /// `from` must be detached before it goes.
    int RelayAttach(const StreamState& from, uint8_t type);
    int RelayDetach(MVD_STREAM_ID from);
    /// Its new channel takes the place of the one that was connected.
    void onResumed(MVD_STREAM_ID from);

    /// The steps around the start and the stop of sending.
    void connectOwnSources();
    void connectCapture();
    void disconnect();

private:
    struct Relay {
        const StreamState* from;
        uint8_t type;
    };

    std::vector<Relay>::iterator findRelay(MVD_STREAM_ID from);
    int connect(const Relay& relay) const;
    int disconnect(const Relay& relay) const;
    int connectAttached() const;
    int disconnectAttached() const;
    qivmme::CaptureCapability wantedCapability() const;

    StreamState& _stream;
    CaptureTable& _captures;
    const StreamCodecs& _codecs;
    const RemoteImageControl& _imageControl;

    int _captureId = NoCapture;
    ExternalCapture _external;
    std::vector<Relay> _relays;
};

} // namespace rtc::mvd

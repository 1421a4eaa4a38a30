#pragma once

#include "rtc/media/api/VideoTypes.h"
#include "rtc/src/toolbox/Bytes.h"

// What the video engine calls, on its own threads. Deregistering an object, like deleting its channel, waits for a call
// that is running; so a callback must not need a lock that is held around calls into the engine.
namespace qivmme {

class ViEDecoderObserver {
public:
    virtual ~ViEDecoderObserver() = default;
    /// The payload type or the size of the received pictures has changed.
    virtual void onIncomingCodec(int /*channel*/, const VideoCodec&) {}
    /// Once a second while receiving.
    virtual void onIncomingRate(int /*channel*/, int /*frameRate*/, int /*kbps*/) {}
    /// Once a second while receiving: how many pictures were decoded in that second.
    virtual void onDecodedPictures(int /*channel*/, int /*count*/) {}
    /// At most once a second, and only after ViECodec::SetKeyFrameRequestCallbackStatus.
    virtual void onKeyFrameWanted(int /*channel*/) {}
    /// The decoder has refused a frame; `count` is how many it has refused so far.
    virtual void onDecodeError(int /*channel*/, int /*count*/) {}
};

struct EncoderStatistics {
    int frameRate = 0;
    int kbps = 0;
    int qp = 0;
    int sliCount = 0; ///< the peer's picture-loss reports so far
    int idrCount = 0; ///< key frames so far
    int targetKbps = 0;
};

class ViEEncoderObserver {
public:
    virtual ~ViEEncoderObserver() = default;
    /// These two come once a second while sending.
    virtual void onOutgoingRate(int /*channel*/, const EncoderStatistics&) {}
    virtual void onProtectionRate(int /*channel*/, uint32_t /*videoBps*/, uint32_t /*fecBps*/, uint32_t /*nackBps*/) {}
    /// The encoder has failed on a picture.
    virtual void onEncodeError() {}
    /// The size of the largest picture that is sent, when it changes.
    virtual void onEncodedSize(int /*channel*/, int /*width*/, int /*height*/) {}
    /// The same with the send levels in force, when either changes.
    virtual void onSendLevels(int /*channel*/, int /*width*/, int /*height*/, uint32_t /*levels*/) {}
};

class ViECaptureObserver {
public:
    virtual ~ViECaptureObserver() = default;
    /// Once a second while pictures come.
    virtual void onCaptureFrameRate(int /*captureId*/, int /*frameRate*/) {}
    virtual void onCaptureSize(int /*captureId*/, int /*width*/, int /*height*/) {}
};

class ViERenderObserver {
public:
    virtual ~ViERenderObserver() = default;
    /// At the first picture, and when one of the values changes.
    virtual void onRenderFormat(int /*channel*/, int /*width*/, int /*height*/, int /*degrees*/, bool /*backCamera*/) {}
    /// Once a second while rendering, also when it is 0.
    virtual void onRenderFrameRate(int /*channel*/, int /*frameRate*/) {}
};

enum class PacketTimeoutKind {
    TimedOut = 0,     ///< no packet within the long time
    PacketsAgain = 1, ///< after TimedOut or Paused
    FirstPacket = 2,
    RtcpTimedOut = 3, ///< RTCP that had been arriving has stayed away for the long time
    Paused = 4,       ///< no packet within the short time
};

class ViENetworkObserver {
public:
    virtual ~ViENetworkObserver() = default;
    virtual void onPacketTimeout(int /*channel*/, PacketTimeoutKind) {}
    /// The classes run from 1 (very bad) to 5; 0 is unknown.
    virtual void onNetworkClasses(int /*channel*/, int /*receiveClass*/, int /*sendClass*/) {}
};

class ViEFileObserver {
public:
    virtual ~ViEFileObserver() = default;
    virtual void onFileStarted(int /*fileId*/) {}
    virtual void onFileEnded(int /*fileId*/) {}
};

class ViERTPObserver {
public:
    virtual ~ViERTPObserver() = default;
    /// An application item (at most 10 bytes) from the header extension of the packet with this time stamp.
    virtual void onRtpApplicationData(int channel, uint8_t subtype, rtc::ByteSpan data, uint32_t timestamp) = 0;
};

class ViERTCPObserver {
public:
    virtual ~ViERTCPObserver() = default;
    virtual void onRtcpApplicationData(int channel, uint8_t subtype, uint32_t name, rtc::ByteSpan data) = 0;
};

/// Takes a channel's coded video in place of RTP packets.
class ViENalTransport {
public:
    virtual ~ViENalTransport() = default;
    /// One NAL unit without start code, with its frame's 90 kHz time stamp. True when it was sent.
    virtual bool sendNalUnit(int channel, rtc::ByteSpan unit, uint32_t timestamp, bool lastOfFrame) = 0;
};

/// Takes a channel's received frames in place of its decoder.
class ViEDecodeProcess {
public:
    virtual ~ViEDecodeProcess() = default;
    /// A whole frame, each NAL unit with a start code.
    virtual void onCodedFrame(int channel, rtc::ByteSpan frame) = 0;
};

/// Changes the pictures that go into a recording.
class ViEEffectFilter {
public:
    virtual ~ViEEffectFilter() = default;
    virtual void transform(std::span<uint8_t> i420, int width, int height) = 0;
};

} // namespace qivmme

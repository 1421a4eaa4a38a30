#pragma once

#include "rtc/media/video/codecs/ReferenceTracker.h"
#include "rtc/media/video/codecs/VideoDecoder.h"
#include "rtc/media/video/codecs/VideoEncoder.h"

#include <memory>

namespace qivmme {

/// Where a frame stands in the stream of its spatial layer.
struct FramePlace {
    bool keyFrame = false;
    uint8_t spatialLayer = 0;
    uint8_t temporalLevel = 1;
    /// Counts the frames sent in this spatial layer.
    uint16_t number = 0;
    /// How many frames back the one lies that this is predicted from, and the last one of the lowest level.
    uint8_t referenceDistance = 0;
    uint8_t baseDistance = 0;

    uint16_t reference() const { return static_cast<uint16_t>(number - referenceDistance); }
    uint16_t base() const { return static_cast<uint16_t>(number - baseDistance); }
};

/// All that the engine needs to know of a codec: how its frames are made and read, how they are carried in RTP
/// payloads, and how they hang together. It has no state; what a stream must remember lies in the objects made here.
class Coding {
public:
    virtual ~Coding() = default;

    /// Null for a format that the codec refuses.
    virtual std::unique_ptr<VideoEncoder> makeEncoder(const VideoEncoder::Format& format,
                                                      const VideoEncoder::Rates& rates) const = 0;
    virtual std::unique_ptr<VideoDecoder> makeDecoder() const = 0;
    virtual std::unique_ptr<ReferenceTracker> makeTracker() const = 0;

    /// Lowers a size to the nearest that the codec has.
    virtual void fitSize(int& width, int& height) const;
    /// Whether it has spatial and temporal layers, of which a forwarder leaves some out.
    virtual bool isLayered() const { return false; }
    /// The longest unit that the encoder may make when a packet holds a payload of that length; 0 for no limit.
    virtual size_t maxUnitLength(const VideoCodec& codec, size_t maxPayload) const;
    /// A frame's units in one piece, as the decoder and a film take them.
    virtual rtc::Bytes join(const std::vector<rtc::Bytes>& units) const;

    /// The payloads of one frame.
    virtual std::vector<rtc::Bytes> packetise(const std::vector<rtc::Bytes>& units, const FramePlace& place,
                                              const VideoCodec& codec, size_t maxPayload) const = 0;
    virtual int spatialLayer(rtc::ByteSpan payload) const;
    /// Whether a frame can begin with this payload.
    virtual bool mayStartFrame(rtc::ByteSpan payload) const = 0;
    /// Appends the payload's part of the frame, as the decoder takes it. False for a malformed payload.
    virtual bool depacketise(rtc::ByteSpan payload, rtc::Bytes& frame) const = 0;
    /// The bits by which RTCP names the frame of this payload to its sender (RFC 4585, 6.3.3); empty without any.
    virtual rtc::Bytes nameOfFrame(rtc::ByteSpan payload) const;
};

} // namespace qivmme

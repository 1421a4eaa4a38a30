#include "rtc/media/video/codecs/h264/H264.h"

#include "rtc/media/video/codecs/h264/Decoder.h"
#include "rtc/media/video/codecs/h264/Encoder.h"
#include "rtc/media/video/codecs/h264/LayerHeader.h"
#include "rtc/media/video/codecs/h264/Packetisation.h"
#include "rtc/media/video/codecs/h264/References.h"

namespace qivmme::h264 {
namespace {

class PlainCoding : public Coding {
public:
    std::unique_ptr<VideoEncoder> makeEncoder(const VideoEncoder::Format& format,
                                              const VideoEncoder::Rates& rates) const override {
        return Encoder::create(format, rates);
    }
    std::unique_ptr<VideoDecoder> makeDecoder() const override { return std::make_unique<Decoder>(); }
    std::unique_ptr<ReferenceTracker> makeTracker() const override { return std::make_unique<PlainReferences>(); }

    size_t maxUnitLength(const VideoCodec& codec, size_t maxPayload) const override {
        return codec.h264.singleNalUnits ? maxPayload : 0;
    }

    rtc::Bytes join(const std::vector<rtc::Bytes>& units) const override {
        rtc::Bytes frame;
        for (const rtc::Bytes& unit : units)
            appendWithStartCode(frame, unit);
        return frame;
    }

    std::vector<rtc::Bytes> packetise(const std::vector<rtc::Bytes>& units, const FramePlace&, const VideoCodec& codec,
                                      size_t maxPayload) const override {
        return h264::packetise(units, maxPayload, !codec.h264.singleNalUnits);
    }
    bool mayStartFrame(rtc::ByteSpan payload) const override { return h264::mayStartFrame(payload); }
    bool depacketise(rtc::ByteSpan payload, rtc::Bytes& frame) const override {
        return h264::depacketise(payload, frame);
    }
};

class LayeredCoding final : public PlainCoding {
public:
    std::unique_ptr<ReferenceTracker> makeTracker() const override { return std::make_unique<LayeredReferences>(); }
    bool isLayered() const override { return true; }
    size_t maxUnitLength(const VideoCodec&, size_t) const override { return 0; }

    std::vector<rtc::Bytes> packetise(const std::vector<rtc::Bytes>& units, const FramePlace& place, const VideoCodec&,
                                      size_t maxPayload) const override {
        std::vector<rtc::Bytes> payloads = h264::packetise(units, maxPayload - LayerHeader::Length, true);
        LayerHeader header{true, place};
        for (rtc::Bytes& payload : payloads) {
            payload.insert(payload.begin(), LayerHeader::Length, 0);
            rtc::ByteWriter head(std::span<uint8_t>(payload).first(LayerHeader::Length));
            header.write(head);
            header.startsFrame = false;
        }
        return payloads;
    }
    int spatialLayer(rtc::ByteSpan payload) const override { return LayerHeader::of(payload).place.spatialLayer; }
    bool mayStartFrame(rtc::ByteSpan payload) const override { return LayerHeader::of(payload).startsFrame; }
    bool depacketise(rtc::ByteSpan payload, rtc::Bytes& frame) const override {
        return payload.size() > LayerHeader::Length && h264::depacketise(payload.subspan(LayerHeader::Length), frame);
    }
};

} // namespace

const Coding& plainCoding() {
    static const PlainCoding coding;
    return coding;
}

const Coding& layeredCoding() {
    static const LayeredCoding coding;
    return coding;
}

} // namespace qivmme::h264
